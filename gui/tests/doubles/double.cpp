#include "gui/tests/doubles/double.h"

#include <QMetaMethod>
#include <QMetaProperty>
#include <QTest>
#include <stdexcept>

namespace {

constexpr int noType = QMetaType::UnknownType;

/// Enumerations of the class have no type of their own there.
QVariant valueOf(int type, const void* data) {
    return type == noType ? QVariant(*static_cast<const int*>(data)) : QVariant(type, data);
}

void assign(int type, void* place, QVariant value) {
    if (!value.convert(type)) value = QVariant(type, nullptr);
    QMetaType::destruct(type, place);
    QMetaType::construct(type, place, value.constData());
}

QString list(const QVariantList& values) {
    QStringList texts;
    for (const QVariant& value : values)
        texts += value.canConvert<QVariantList>() && value.userType() != QMetaType::QString
                     ? '[' + list(value.toList()) + ']'
                     : value.toString();
    return texts.join(", ");
}

}  // namespace

Double::Double(const QMetaObject& original) : shape_(original) {
    // Everything has to come through qt_metacall().
    shape_.d.static_metacall = nullptr;
    shape_.d.superdata = &QObject::staticMetaObject;
}

int Double::qt_metacall(QMetaObject::Call call, int id, void** arguments) {
    id = QObject::qt_metacall(call, id, arguments);
    if (id < 0) return id;
    if (call == QMetaObject::InvokeMetaMethod) {
        const QMetaMethod method = shape_.method(shape_.methodOffset() + id);
        if (method.methodType() == QMetaMethod::Signal)
            QMetaObject::activate(this, &shape_, id, arguments);
        else
            invoke(method, arguments);
        return id - (shape_.methodCount() - shape_.methodOffset());
    }
    if (call == QMetaObject::RegisterMethodArgumentMetaType) {
        *static_cast<int*>(arguments[0]) = -1;
        return id - (shape_.methodCount() - shape_.methodOffset());
    }
    const QMetaProperty property = shape_.property(shape_.propertyOffset() + id);
    if (call == QMetaObject::ReadProperty) {
        assign(property.userType(), arguments[0], read(property));
    } else if (call == QMetaObject::WriteProperty) {
        const QVariant value = valueOf(property.userType(), arguments[0]);
        calls_ += property.name() + (" = " + value.toString()).toStdString() + '\n';
        set(property.name(), value);
        called(property.name());
    }
    return id - (shape_.propertyCount() - shape_.propertyOffset());
}

QVariant Double::read(const QMetaProperty& property) const {
    return values_.value(property.name(), QVariant(property.userType(), nullptr));
}

void Double::invoke(const QMetaMethod& method, void** arguments) {
    QVariantList given;
    for (int i = 0; i < method.parameterCount(); ++i)
        given += valueOf(method.parameterType(i), arguments[i + 1]);
    calls_ += (method.name() + '(' + list(given).toUtf8() + ")\n").toStdString();
    if (const auto done = meanwhile.find(method.name()); done != meanwhile.end()) done->second();
    if (arguments[0] && method.returnType() != QMetaType::Void)
        assign(method.returnType(), arguments[0], results.value(method.name()));
    called(method.name());
}

void Double::set(const QByteArray& name, const QVariant& value) {
    const int index = shape_.indexOfProperty(name);
    if (index < 0) throw std::invalid_argument(name.toStdString());
    const QMetaProperty property = shape_.property(index);
    if (values_.contains(name) && values_[name] == value) return;
    values_[name] = value;
    const QMetaMethod changed = property.notifySignal();
    if (changed.isValid())
        raise(changed.name(), changed.parameterCount() ? QVariantList{value} : QVariantList{});
}

void Double::raise(const QByteArray& name, const QVariantList& arguments) {
    for (int i = shape_.methodOffset(); i < shape_.methodCount(); ++i) {
        const QMetaMethod signal = shape_.method(i);
        if (signal.name() != name || signal.parameterCount() != arguments.size()) continue;
        QVariantList given = arguments;
        std::vector<void*> places = {nullptr};
        for (int j = 0; j < given.size(); ++j) {
            given[j].convert(signal.parameterType(j));
            places.push_back(given[j].data());
        }
        QMetaObject::activate(this, &shape_, i - shape_.methodOffset(), places.data());
        return;
    }
    throw std::invalid_argument(name.toStdString());
}

std::string Double::takeCalls() {
    return std::exchange(calls_, {});
}

std::string Double::awaitCalls(const std::string& method) {
    (void)QTest::qWaitFor([&] { return calls_.find(method + '(') != std::string::npos; }, 2000);
    return takeCalls();
}
