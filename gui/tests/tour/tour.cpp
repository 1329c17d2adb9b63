// Shows the client around by itself: linked with the program's own sources, it uses the window with
// mouse and keyboard, opens the tunnel of each stored profile, and photographs what people see.
//
// TOUR names the folder for the pictures. The program ends with 0 when a ping came back through
// every tunnel.
#include <QCoreApplication>
#include <QDir>
#include <QGuiApplication>
#include <QLocale>
#include <QProcess>
#include <QQuickWindow>
#include <QScreen>
#include <QTest>
#include <QTimer>
#include <cstdio>
#include <stdexcept>

#include "qmlkit/screentest/hand.h"
#include "testbed/machine/office.h"

namespace {

using testbed::Office;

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
        try {
            show();
        } catch (const std::exception&) {
            QGuiApplication::primaryScreen()->grabWindow(0).save(path("failure"));
            throw;
        }
    }

private:
    void show() {
        hand_.awaits(Office::older);  // the last
        for (const char* profile : Office::profiles) connect(profile);
        for (int i = 0; i < 2; ++i) {
            photographAll();
            hand_.press(text("Change theme", "Сменить тему"));
        }
    }

    void connect(const char* profile) {
        std::printf("  %s: ", profile);
        std::fflush(stdout);
        hand_.press(profile);
        hand_.press(text("Connect", "Подключить"));
        demand(hand_.awaits(text("Connected to %1", "Подключено: %1").arg(profile)),
               "no connection");
        QProcess ping;
        ping.start("ping", {"-c", "1", "-W", "3", Office::address});
        while (!ping.waitForFinished(0) && ping.state() != QProcess::NotRunning) QTest::qWait(10);
        demand(ping.exitCode() == 0, "no ping comes back");
        std::puts("connected, a ping came back");
        if (profile == Office::withPassword) photograph("connected");
        hand_.press(text("Disconnect", "Отключить"));
        screentest::Hand(question()).press(text("Disconnect", "Отключить"));
        demand(hand_.awaits(text("Not connected", "Не подключено")), "the tunnel stays");
    }

    /// Some questions have a window of their own.
    static QQuickWindow& question() {
        for (int waited = 0; waited < 5000; waited += 50) {
            if (auto* window = qobject_cast<QQuickWindow*>(QGuiApplication::modalWindow()))
                return *window;
            QTest::qWait(50);
        }
        throw std::runtime_error("no question");
    }

    void photographAll() {
        photograph("profiles");
        hand_.press(Office::withPassword);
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
        demand(window_.grabWindow().save(path(name)), "a picture cannot be written");
    }

    QString path(const QString& name) {
        const bool isDark = hand_.isChecked(text("Change theme", "Сменить тему"));
        const QString file =
            QString("%1-%2-%3.png").arg(name, isDark ? "dark" : "light", text("en", "ru"));
        return QDir(qEnvironmentVariable("TOUR")).filePath(file);
    }

    QQuickWindow& window_ = mainWindow();
    screentest::Hand hand_{window_};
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
