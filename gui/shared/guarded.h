// An object whose exceptions do not end the program: nothing may throw through the QML engine.
#pragma once

#include <QMetaMethod>
#include <QObject>
#include <exception>
#include <utility>

#include "core/log/log.h"

/// Runs a function. False, and a line in the log, when it throws.
template <typename Function>
bool guarded(const char* where, Function&& function) {
    try {
        std::forward<Function>(function)();
        return true;
    } catch (const std::exception& error) {
        kvr::log::error("%s: %s") % where % error.what();
    } catch (...) {
        kvr::log::error("%s: unknown exception") % where;
    }
    return false;
}

/// For what is given to QML. A method that throws answers there false or -4, the code of commands
/// that failed like that.
template <typename Object>
class Guarded : public Object {
public:
    using Object::Object;

    int qt_metacall(QMetaObject::Call call, int id, void** arguments) override {
        int rest = -1;  // nothing is left to do
        if (guarded(Object::staticMetaObject.className(),
                    [&] { rest = Object::qt_metacall(call, id, arguments); }))
            return rest;
        if (call == QMetaObject::InvokeMetaMethod && arguments[0]) {
            const int type = this->metaObject()->method(id).returnType();
            if (type == QMetaType::Bool) *static_cast<bool*>(arguments[0]) = false;
            if (type == QMetaType::Int) *static_cast<int*>(arguments[0]) = -4;
        }
        return rest;
    }
};
