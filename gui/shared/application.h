// What all graphical programs start with.
#pragma once

#include <QApplication>

class QQmlApplicationEngine;

/// What Qt has to know before there is an application.
void prepareQt();

/// Whatever an event handler throws ends in the log, not the program.
class Application : public QApplication {
public:
    using QApplication::QApplication;
    bool notify(QObject* receiver, QEvent* event) override;
};

/// Loads the program's window into an engine that has the kit. False: there is no window.
bool showWindow(QQmlApplicationEngine& engine);

/// One of the small programs, which are a window and what is behind it.
struct WindowProgram {
    const char* name;       // in the log
    const char* catalogue;  // of its translations
    const char* icon;
    void (*registerTypes)();
};
/// Its whole life, and its exit code. The argument "debug", after any number of dashes, makes the
/// log longer.
int run(const WindowProgram& program, int argc, char** argv);
