// How the programs give their types to QML.
#pragma once

#include <QAbstractItemModel>
#include <QtQml>
#include <type_traits>

#include "gui/shared/guarded.h"

/// What views ask for is no call of QML, and needs a guard of its own.
template <typename Model>
class GuardedRows : public Guarded<Model> {
public:
    using Guarded<Model>::Guarded;

    QVariant data(const QModelIndex& index, int role) const override {
        QVariant value;
        guarded(Model::staticMetaObject.className(), [&] { value = Model::data(index, role); });
        return value;
    }
};

/// A model is the type of its name in the module of its name.
template <typename Model>
void registerModel(const char* name) {
    constexpr bool hasRows = std::is_base_of_v<QAbstractItemModel, Model>;
    using Type = typename std::conditional_t<hasRows, GuardedRows<Model>, Guarded<Model>>;
    qmlRegisterType<Type>(name, 1, 0, name);
}

/// An object that belongs to the program: by itself, the engine would delete it.
template <typename Object>
void registerSingleton(const char* module, const char* name) {
    qmlRegisterSingletonType<Object>(module, 1, 0, name, [](QQmlEngine*, QJSEngine*) -> QObject* {
        QQmlEngine::setObjectOwnership(Object::instance(), QQmlEngine::CppOwnership);
        return Object::instance();
    });
}
