// Shows the screens with nothing behind them, for those who design them.
//
//     kvrg_preview [ru_RU] [SIGNAL ARGUMENT...]
//
// The signal is one of the controller, with all of its arguments: getPin Token true
#include <QApplication>
#include <QQuickWindow>

#include "gui/shared/language.h"
#include "gui/tests/doubles/screens.h"

int main(int count, char** values) {
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication application(count, values);
    QStringList arguments = application.arguments().mid(1);
    const QLocale locale(arguments.contains("ru_RU") ? "ru_RU" : "en_US");
    arguments.removeAll("ru_RU");
    speak(locale);

    Screens screens;
    screens.window().show();
    while (!arguments.empty() && arguments.first().contains('=')) {
        const QString setting = arguments.takeFirst();
        screens.executor.set(setting.section('=', 0, 0).toUtf8(), setting.section('=', 1));
    }
    if (!arguments.empty()) {
        const QByteArray signal = arguments.takeFirst().toUtf8();
        QVariantList given;
        for (const QString& argument : arguments) given += argument;
        screens.executor.ask(signal, given);
    }
    return QApplication::exec();
}
