// Shows every control of the kit, for those who design with it.
#include <QGuiApplication>

#include "qmlkit/gallery/gallery.h"

int main(int arguments, char** values) {
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QGuiApplication application(arguments, values);
    const Gallery gallery;
    return gallery.window() ? QGuiApplication::exec() : 1;
}
