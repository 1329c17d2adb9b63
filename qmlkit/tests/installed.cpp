#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>

// Qt leaves much to the end of the process.
extern "C" const char* __asan_default_options() {
    return "detect_leaks=0";
}

int main(int arguments, char** values) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(arguments, values);
    TWLanguageChooser::getInstance();
    QQmlEngine engine;
    twcomponents::addTo(engine);
    QQmlComponent screen(&engine);
    screen.setData("import twcomponents 2.0; TWButton { type: TWButtonType.Accent }", QUrl());
    delete screen.create();
    return screen.isError();
}
