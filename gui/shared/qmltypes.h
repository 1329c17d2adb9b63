// How the programs give their types to QML.
#pragma once

#include <QtQml>

#include "gui/shared/guarded.h"

/// A model is the type of its name in the module of its name.
template <typename Model>
void registerModel(const char* name) {
    qmlRegisterType<Guarded<Model>>(name, 1, 0, name);
}

/// An object that belongs to the program: by itself, the engine would delete it.
template <typename Object>
void registerSingleton(const char* module, const char* name) {
    qmlRegisterSingletonType<Object>(module, 1, 0, name, [](QQmlEngine*, QJSEngine*) -> QObject* {
        QQmlEngine::setObjectOwnership(Object::instance(), QQmlEngine::CppOwnership);
        return Object::instance();
    });
}
