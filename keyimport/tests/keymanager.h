// The screens of the key manager with doubles of what is behind them.
#pragma once

#include <QQmlEngine>
#include <QQuickWindow>
#include <QStandardItemModel>
#include <QVariantMap>
#include <memory>

/// A storage with three keys. QML has no trees of its own.
class KeysDouble : public QStandardItemModel {
    Q_OBJECT

public:
    enum ItemType { Storage, Key };
    Q_ENUM(ItemType)

    explicit KeysDouble(QObject* parent = nullptr);

    Q_INVOKABLE void refresh();
    Q_INVOKABLE QVariantMap getItem(const QModelIndex& index) const;
    Q_INVOKABLE QString updateExpirationDate(const QVariantMap& key);
    Q_INVOKABLE bool isInUse(const QModelIndex&) const { return inUse; }
    Q_INVOKABLE void removeKey(const QModelIndex& key) { note("removeKey", key); }
    Q_INVOKABLE void copyKey(const QModelIndex& key, const QVariantMap& storage) {
        note("copyKey", key, storage);
    }
    Q_INVOKABLE void moveKey(const QModelIndex& key, const QVariantMap& storage) {
        note("moveKey", key, storage);
    }
    Q_INVOKABLE void deleteKeyPassword(const QModelIndex& key) { note("deleteKeyPassword", key); }
    Q_INVOKABLE void deleteAllKeyPasswords() { note("deleteAllKeyPasswords", {}); }
    Q_INVOKABLE void setPkeyPassword(const QString&) {}
    Q_INVOKABLE void rejectPkeyPassword() {}

    QStringList names = {"ivanov", "Отдел №5", "petrov"};
    bool inUse = false;
    std::string calls;

signals:
    void showMessage(QString msgText);
    void modelDataAboutToBeRefreshed();
    void modelDataRefreshed();
    void requirePkeyPassword(QString keyName, int remainingTries);

private:
    void note(const char* function, const QModelIndex& key, const QVariantMap& storage = {});
};

class KeyManager {
public:
    KeyManager();

    QQuickWindow& window() const { return *window_; }
    /// An object that main.qml gives an id.
    QObject& operator[](const char* id) const;
    KeysDouble& keys() const { return static_cast<KeysDouble&>((*this)["keysStoragesModel"]); }

private:
    QQmlEngine engine_;
    std::unique_ptr<QQuickWindow> window_;
};
