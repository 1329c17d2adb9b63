#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>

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
