// Shows the client around by itself: linked with the program's own sources, it uses the window with
// mouse and keyboard, opens the tunnel of each stored profile, and photographs what people see.
//
// TOUR names the folder for the pictures. The program ends with 0 when a ping came back through every
// tunnel.
#include <QCoreApplication>
#include <QDir>
#include <QGuiApplication>
#include <QLocale>
#include <QProcess>
#include <QQuickWindow>
#include <QTest>
#include <QTimer>
#include <cstdio>
#include <stdexcept>

#include "qmlkit/screentest/hand.h"

namespace {

/// A text of the screens in the language of this tour.
QString text(const char* english, const char* russian) {
    static const bool isRussian = QCoreApplication::arguments().contains("ru_RU");
    return isRussian ? russian : english;
}

void demand(bool condition, const char* what) {
    if (!condition) throw std::runtime_error(what);
}

QQuickWindow& mainWindow() {
    for (int waited = 0; waited < 20000; waited += 50) {
        for (QWindow* window : QGuiApplication::topLevelWindows())
            if (auto* quick = qobject_cast<QQuickWindow*>(window); quick && quick->isExposed())
                return *quick;
        QTest::qWait(50);
    }
    throw std::runtime_error("no window");
}

class Tour {
public:
    void run() {
        hand_.awaits("K3");  // the last of the profiles
        QTest::qWait(500);
        for (const char* profile : {"Password", "Certificate", "K3"}) connect(profile);
        photographAll("light");
        hand_.press(text("Change theme", "Сменить тему"));
        photographAll("dark");
    }

private:
    void connect(const char* profile) {
        std::printf("  %s: ", profile);
        std::fflush(stdout);
        hand_.press(profile);
        hand_.press(text("Connect", "Подключить"));
        demand(hand_.awaits(text("Connected to %1", "Подключено: %1").arg(profile)), "no connection");
        QProcess ping;
        ping.start("ping", {"-c", "1", "-W", "3", "10.8.0.1"});
        while (!ping.waitForFinished(0) && ping.state() != QProcess::NotRunning) QTest::qWait(10);
        demand(ping.exitCode() == 0, "no ping comes back");
        std::puts("connected, a ping came back");
        if (QString(profile) == "Password") photograph("connected");
        hand_.press(text("Disconnect", "Отключить"));
        demand(hand_.awaits(text("Not connected", "Не подключено")), "the tunnel stays");
    }

    void photographAll(const QString& theme) {
        theme_ = theme;
        photograph("profiles");
        hand_.press("Password");
        hand_.press(text("Edit", "Изменить"));
        photograph("profile-editor");
        hand_.press(Qt::Key_Escape);
        QTest::qWait(400);
        hand_.press(text("Delete", "Удалить"));
        photograph("question");
        hand_.press(Qt::Key_Escape);
        QTest::qWait(400);
        hand_.press(text("Settings", "Настройки"));
        photograph("settings");
        hand_.press(Qt::Key_Escape);
        QTest::qWait(400);
    }

    void photograph(const QString& name) {
        QTest::qWait(600);  // until nothing moves
        const QString language = text("en", "ru");
        const QString file = QString("%1-%2-%3.png").arg(name, theme_, language);
        demand(window_.grabWindow().save(QDir(qEnvironmentVariable("TOUR")).filePath(file)),
               "a picture cannot be written");
    }

    QQuickWindow& window_ = mainWindow();
    screentest::Hand hand_{window_};
    QString theme_ = "light";
};

void start() {
    QTimer::singleShot(0, [] {
        int status = 1;
        try {
            Tour().run();
            status = 0;
        } catch (const std::exception& error) {
            std::printf("FAILED: %s\n", error.what());
        }
        QCoreApplication::exit(status);
    });
}

}  // namespace

Q_COREAPP_STARTUP_FUNCTION(start)
