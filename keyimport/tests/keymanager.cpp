#include "keyimport/tests/keymanager.h"

#include <QQmlComponent>
#include <QQmlContext>
#include <QTimer>
#include <stdexcept>

#include "gui/shared/product.h"
#include "gui/shared/qmltypes.h"
#include "qmlkit/kit.h"

namespace {

enum Role { Name = Qt::UserRole + 1, Type, StorageId, KeyId, ExpirationDate, IsLocked };

}  // namespace

KeysDouble::KeysDouble(QObject* parent) : QStandardItemModel(parent) {
    setItemRoleNames({{Name, "name"},
                      {Type, "type"},
                      {StorageId, "storageId"},
                      {KeyId, "keyId"},
                      {ExpirationDate, "expirationDate"},
                      {IsLocked, "isLocked"}});
    QTimer::singleShot(0, this, &KeysDouble::refresh);
}

void KeysDouble::refresh() {
    emit modelDataAboutToBeRefreshed();
    clear();
    for (const char* name : {"System", "Rutoken 0821"}) {
        auto* const storage = new QStandardItem;
        storage->setData(name, Name);
        storage->setData(Storage, Type);
        storage->setData(name != std::string("System"), IsLocked);
        appendRow(storage);
    }
    for (int i = 0; i < names.size(); ++i) {
        auto* const key = new QStandardItem;
        key->setData(names[i], Name);
        key->setData(Key, Type);
        key->setData(0, StorageId);
        key->setData(names[i].size(), KeyId);
        key->setData(i ? "Unavailable" : "12:00:00, 01 February 2031 ", ExpirationDate);
        item(0)->appendRow(key);
    }
    emit modelDataRefreshed();
}

QVariantMap KeysDouble::getItem(const QModelIndex& index) const {
    QVariantMap values;
    const auto roles = roleNames();
    for (int role : roles.keys())
        if (index.data(role).isValid()) values[roles[role]] = index.data(role);
    return values;
}

QString KeysDouble::updateExpirationDate(const QVariantMap& key) {
    emit requirePkeyPassword(key["name"].toString(), 5);
    return "12:00:00, 01 February 2031 ";
}

void KeysDouble::note(const char* function, const QModelIndex& key, const QVariantMap& storage) {
    calls = function + ("(" + key.data(Name).toString().toStdString()) + ") " +
            storage["printable_name"].toString().toStdString();
}

KeyManager::KeyManager() {
    for (const char* name : {"StoragesModel", "ImportKeyModel", "EntropyModel"})
        qmlRegisterType(QUrl(QString("qrc:/doubles/%1.qml").arg(name)), name, 1, 0, name);
    qmlRegisterSingletonType(QUrl("qrc:/doubles/MyDevice.qml"), "MyDevice", 1, 0, "MyDevice");
    qmlRegisterType<KeysDouble>("KeysStoragesModel", 1, 0, "KeysStoragesModel");
    registerSingleton<Product>("Product", "Product");
    twcomponents::addTo(engine_);
    QQmlComponent component(&engine_, QUrl("qrc:/main.qml"));
    window_.reset(qobject_cast<QQuickWindow*>(component.create()));
    if (!window_) throw std::runtime_error(component.errorString().toStdString());
}

QObject& KeyManager::operator[](const char* id) const {
    auto* const object =
        QQmlEngine::contextForObject(window_.get())->contextProperty(id).value<QObject*>();
    if (!object) throw std::invalid_argument(id);
    return *object;
}
