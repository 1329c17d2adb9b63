// An object whose exceptions do not end the program: nothing may throw through the QML engine.
#pragma once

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

/// For what is given to QML. A method that throws answers the default of its type there.
template <typename Object>
class Guarded : public Object {
public:
    using Object::Object;

    int qt_metacall(QMetaObject::Call call, int id, void** arguments) override {
        int result = -1;  // handled
        guarded(Object::staticMetaObject.className(),
                [&] { result = Object::qt_metacall(call, id, arguments); });
        return result;
    }
};
