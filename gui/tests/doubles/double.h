// Stands in for an object of the program that screens call. It has the properties, methods and
// signals of the original by its meta object, but nothing behind them: properties hold what the
// test puts there, and calls are written down.
//
//     Double tray(SystemTray::staticMetaObject);
//     tray.raise("signalConnect", {2});
//     EXPECT_EQ(tray.takeCalls(), "showMessage(Connecting, No addresses, 1)\n");
#pragma once

#include <QObject>
#include <QVariant>
#include <functional>
#include <map>
#include <string>

class Double : public QObject {
public:
    explicit Double(const QMetaObject& original);

    const QMetaObject* metaObject() const override { return &shape_; }
    int qt_metacall(QMetaObject::Call call, int id, void** arguments) override;

    /// Also tells it, where the property has a signal for that.
    void set(const QByteArray& property, const QVariant& value);
    /// Emits a signal of the original.
    void raise(const QByteArray& signal, const QVariantList& arguments = {});

    /// What methods return, by name.
    QVariantMap results;
    /// What the user does while a method runs that handles events, by name.
    std::map<QByteArray, std::function<void()>> meanwhile;

    /// What was called and written since the last time, one call a line.
    std::string takeCalls();
    /// The same once the method was called, or isn't for a while.
    std::string awaitCalls(const std::string& method);

protected:
    /// A method of this name was called, or a property written.
    virtual void called(const QByteArray&) {}

private:
    QVariant read(const QMetaProperty& property) const;
    void invoke(const QMetaMethod& method, void** arguments);

    QMetaObject shape_;
    QVariantMap values_;
    std::string calls_;
};
