// What the desktop shows of the program beside its window: the icon with its menu, and messages.
#include <gmock/gmock.h>
#include <xcb/xcb.h>
#include <xcb/xcbext.h>

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QMenu>
#include <QProcess>
#include <QQuickItem>
#include <QQuickWindow>
#include <QStandardItemModel>
#include <QTest>
#include <QThread>
#include <filesystem>
#include <fstream>
#include <mutex>

#include "core/tests/ownmachine.h"
#include "gui/app/notifications.h"
#include "gui/app/popup.h"
#include "gui/app/systemtray.h"
#include "gui/app/xserver.h"
#include "gui/tests/application.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

/// A service of the desktop, which runs on a thread of its own.
class Service : public QObject {
    Q_OBJECT

public:
    Service(const QString& name, const QString& path) : bus_(connect()) {
        thread_.start();
        moveToThread(&thread_);
        bus_.registerObject(path, this,
                            QDBusConnection::ExportAllSlots | QDBusConnection::ExportAllProperties);
        EXPECT_TRUE(bus_.registerService(name));
    }
    ~Service() override {
        QDBusConnection::disconnectFromBus(bus_.name());
        hang();
    }

    /// It stays on the bus, but answers nothing any more.
    void hang() {
        thread_.quit();
        thread_.wait();
    }

    std::vector<std::string> heard() {
        const std::lock_guard lock(mutex_);
        return heard_;
    }

protected:
    void send(const QDBusMessage& message) const { bus_.send(message); }
    void hear(const QString& text) {
        const std::lock_guard lock(mutex_);
        heard_.push_back(text.toStdString());
    }

private:
    static QDBusConnection connect() {
        static int count = 0;
        return QDBusConnection::connectToBus(QDBusConnection::SessionBus, QString::number(++count));
    }

    QThread thread_;
    QDBusConnection bus_;
    std::mutex mutex_;
    std::vector<std::string> heard_;
};

class Tray : public Service {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.kde.StatusNotifierWatcher")
    Q_PROPERTY(bool IsStatusNotifierHostRegistered MEMBER ready_)

public:
    Tray() : Service("org.kde.StatusNotifierWatcher", "/StatusNotifierWatcher") {}

    void takeOut(const std::string& icon) const {
        send(QDBusMessage::createSignal("/StatusNotifierWatcher", "org.kde.StatusNotifierWatcher",
                                        "StatusNotifierItemUnregistered")
             << QString::fromStdString(icon));
    }

public slots:
    void RegisterStatusNotifierItem(const QString& icon) { hear(icon); }

private:
    bool ready_ = true;
};

class Notifier : public Service {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.freedesktop.Notifications")

public:
    Notifier() : Service("org.freedesktop.Notifications", "/org/freedesktop/Notifications") {}

    /// After what it has answered so far.
    void close(uint number) {
        constexpr uint expired = 1;
        const QDBusMessage signal =
            QDBusMessage::createSignal("/org/freedesktop/Notifications",
                                       "org.freedesktop.Notifications", "NotificationClosed")
            << number << expired;
        QMetaObject::invokeMethod(this, [=, this] { send(signal); });
    }

public slots:
    QStringList GetCapabilities() { return {"body", "body-markup"}; }
    uint Notify(const QString&, uint replaced, const QString& icon, const QString& title,
                const QString& text, const QStringList&, const QVariantMap&, int) {
        hear((replaced ? QString("in place of %1: ").arg(replaced) : "") + icon + "|" + title +
             "|" + text);
        return 7;
    }
    void CloseNotification(uint number) { hear(QString("close %1").arg(number)); }
};

/// As much of the list of profiles as the menu looks at.
class Profiles : public QStandardItemModel {
    Q_OBJECT

public:
    explicit Profiles(const std::vector<std::pair<QString, int>>& profiles) {
        constexpr int role = Qt::UserRole + 7;
        setItemRoleNames({{role - 1, "protocol"}, {role, "name"}});
        for (const auto& [name, state] : profiles) {
            auto* const item = new QStandardItem;
            item->setData("K4", role - 1);
            item->setData(name, role);
            appendRow(item);
            states_[name] = state;
        }
    }
    Q_INVOKABLE int getProfileStatusByName(const QString& name) { return states_[name]; }

private:
    std::map<QString, int> states_;
};

class DesktopTest : public OwnMachine {
protected:
    void SetUp() override {
        OwnMachine::SetUp();
        if (IsSkipped()) return;
        if (!display_) {
            setenv("USER", "ivan", 1);
            setenv("QT_QPA_PLATFORM", "xcb", 1);
            qputenv("DISPLAY", ":" + start(display_, "Xvfb", {"-displayfd", "1"}));
            // The session's own configuration would start the services that are installed.
            std::ofstream("/tmp/bus.conf") << R"(<busconfig>
                <listen>unix:tmpdir=/tmp</listen>
                <policy context="default">
                    <allow own="*"/><allow send_destination="*"/><allow receive_sender="*"/>
                </policy>
            </busconfig>)";
            qputenv("DBUS_SESSION_BUS_ADDRESS",
                    start(bus_, "dbus-daemon",
                          {"--config-file=/tmp/bus.conf", "--nofork", "--print-address"}));
            startApplication();
        }
        tray_ = SystemTray::instance();
    }
    void TearDown() override { SystemTray::deleteInstance(); }
    static void TearDownTestSuite() {
        display_.reset();
        bus_.reset();
    }

    static QMenu* menu() {
        for (QWidget* const widget : QApplication::topLevelWidgets())
            if (auto* const menu = qobject_cast<QMenu*>(widget); menu && !menu->parent())
                return menu;
        return nullptr;
    }
    static std::vector<std::string> texts(const QMenu* menu) {
        std::vector<std::string> texts;
        for (const QAction* const action : menu->actions())
            if (action->isVisible()) texts.push_back(action->text().toStdString());
        return texts;
    }
    static PopUp* popUp() {
        for (QWidget* const widget : QApplication::topLevelWidgets())
            if (auto* const popUp = qobject_cast<PopUp*>(widget)) return popUp;
        return nullptr;
    }

    SystemTray* tray_ = nullptr;

private:
    /// Answers the first line that the program prints.
    static QByteArray start(std::unique_ptr<QProcess>& process, const QString& program,
                            const QStringList& arguments) {
        process = std::make_unique<QProcess>();
        process->start(program, arguments);
        process->waitForReadyRead();
        return process->readLine().trimmed();
    }
    static inline std::unique_ptr<QProcess> display_, bus_;
};

// This one comes first: Qt looks for the tray only once.
TEST_F(DesktopTest, TheTrayMayComeLongAfterTheProgram) {
    int shown = 0;
    QObject::connect(tray_, &SystemTray::signalShow, [&] { ++shown; });
    tray_->showTray();
    ASSERT_TRUE(await([&] { return shown > 0; })) << "without a tray, only the window is left";
    EXPECT_FALSE(await([&] { return !tray_->isMissing(); }));
    Tray tray;
    EXPECT_TRUE(await([&] { return !tray.heard().empty(); }));
    EXPECT_FALSE(tray_->isMissing());
    EXPECT_EQ(shown, 1);

    // Some desktops lose an icon that is new, and tell so more than once.
    for (int i = 0; i < 2; ++i) tray.takeOut(tray.heard().front());
    EXPECT_TRUE(await([&] { return tray.heard().size() == 2; }));
}

TEST_F(DesktopTest, LookingForTheTrayCostsLittle) {
    const auto connections = [] {
        return QDBusConnection::sessionBus().interface()->registeredServiceNames().value().size();
    };
    Tray tray;
    tray_->showTray();
    ASSERT_TRUE(await([&] { return !tray.heard().empty(); }));
    const auto before = connections();
    for (int i = 0; i < 3; ++i) EXPECT_FALSE(tray_->isMissing());
    EXPECT_EQ(connections(), before);

    tray.hang();
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(tray_->isMissing()) << "it may only be busy";
    EXPECT_LT(std::chrono::steady_clock::now() - start, 5s);
}

TEST_F(DesktopTest, TheMenuOffersWhatCanBeReached) {
    std::vector<std::string> chosen;
    QObject::connect(tray_, &SystemTray::signalConnect,
                     [&](int row) { chosen.push_back(std::to_string(row)); });
    QObject::connect(tray_, &SystemTray::signalGoToLink,
                     [&](const QString& link) { chosen.push_back(link.toStdString()); });
    const auto submenu = [](int place) { return menu()->actions()[place]->menu(); };
    EXPECT_THAT(texts(menu()), ElementsAre("Establish a connection", "Favorite resources",
                                           "Break all TLS connections", "Settings", "Quit"));
    tray_->updateDefaultActionText("Connect \"R&D\"");
    EXPECT_EQ(texts(menu())[0], "Connect \"R&&D\"");

    Profiles profiles({{"ready", 0}, {"without a certificate", 1}, {"R&D", 6}});
    tray_->updateConnections(&profiles);
    EXPECT_THAT(texts(submenu(1)), ElementsAre("ready", "R&&D"));
    submenu(1)->actions()[1]->trigger();
    Profiles none({});
    tray_->updateConnections(&none);
    EXPECT_FALSE(submenu(1)->isEnabled());

    std::ofstream("/etc/kvr/tls-servers.json")
        << R"({"servers": [{"tlsServerId": 7, "name": "gateway", "host": "gw"}]})";
    std::filesystem::create_directories("/home/ivan/.kvr");
    const auto resource = [](const std::string& name, int type, int gateway, bool favorite) {
        return R"({"name": ")" + name + R"(", "host": "10.0.0.5", "remotePort": 443, "type": )" +
               std::to_string(type) + R"(, "tlsServerId": )" + std::to_string(gateway) +
               R"(, "isFavorite": )" + (favorite ? "true}" : "false}");
    };
    std::ofstream("/home/ivan/.kvr/protected-resources.json")
        << R"({"resources": [)" << resource("mail", 1, 7, true) << ","
        << resource("gateway gone", 1, 8, true) << "," << resource("wiki", 1, 0, true) << ","
        << resource("seldom used", 1, 7, false) << R"(], "tunnels": [)"
        << resource("tunnel", 2, 7, true) << "]}";
    tray_->refreshFavorites();
    EXPECT_THAT(texts(submenu(2)), ElementsAre("mail", "wiki"));
    submenu(2)->actions()[0]->trigger();
    EXPECT_THAT(chosen, ElementsAre("2", "10.0.0.5:443"));
}

TEST_F(DesktopTest, WindowsThatTheMenuOpensHaveTheKeyboard) {
    QQuickWindow window;
    menu()->popup({});
    ASSERT_TRUE(await([] { return menu()->windowHandle()->isActive(); }));
    window.show();
    window.requestActivate();
    ASSERT_TRUE(await([&] { return window.isActive(); }));
    EXPECT_TRUE(window.contentItem()->hasFocus());
    menu()->hide();
}

struct WindowManager {
    explicit WindowManager(std::uint32_t events) {
        xcb_change_window_attributes(server.get(), root, XCB_CW_EVENT_MASK, &events);
        xcb_flush(server.get());
    }
    void set(xcb_window_t window, const std::string& property, std::uint32_t value) const {
        const auto question =
            xcb_intern_atom(server.get(), false, property.size(), property.data());
        auto* const answer = xcb_intern_atom_reply(server.get(), question, nullptr);
        xcb_change_property(server.get(), XCB_PROP_MODE_REPLACE, window, answer->atom,
                            XCB_ATOM_CARDINAL, 32, 1, &value);
        xcb_flush(server.get());
        std::free(answer);
    }
    /// The kinds of the events since the last call.
    std::vector<int> heard() const {
        std::vector<int> kinds;
        while (auto* const event = xcb_poll_for_event(server.get())) {
            kinds.push_back(event->response_type & 0x7f);
            std::free(event);
        }
        return kinds;
    }

    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> server{
        xcb_connect(nullptr, nullptr), &xcb_disconnect};
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server.get())).data->root;
};

/// Real machines have ten input devices and more.
void addInputDevices(xcb_connection_t* server) {
    xcb_extension_t input{"XInputExtension", 0};
    const xcb_protocol_request_t changeHierarchy{1, &input, 43, true};
    std::uint32_t addMasters[] = {0, 1, 0x30001, 0x1010004, 0x65726f6d};  // and their slaves
    iovec parts[] = {{}, {}, {addMasters, sizeof addMasters}};
    xcb_send_request(server, 0, parts + 2, &changeHierarchy);
}

TEST_F(DesktopTest, TellsWhenTheUserIsAtWorkElsewhere) {
    const WindowManager manager(0);
    addInputDevices(manager.server.get());
    EXPECT_FALSE(tray_->isUserElsewhere()) << "he has just started the program";
    QThread::msleep(2100);
    EXPECT_FALSE(tray_->isUserElsewhere()) << "he rests";
    const auto press = [&] {
        auto* const server = manager.server.get();
        xcb_force_screen_saver(server, XCB_SCREEN_SAVER_RESET);  // like any key
        std::free(xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr));
    };
    press();
    EXPECT_TRUE(tray_->isUserElsewhere());
    QWindow window;
    window.show();
    window.requestActivate();
    EXPECT_TRUE(await([&] { return window.isActive(); }));
    EXPECT_FALSE(tray_->isUserElsewhere()) << "he has come back";

    QThread::msleep(600);
    press();
    QTest::keyClick(&window, Qt::Key_Return);
    window.close();
    EXPECT_FALSE(tray_->isUserElsewhere()) << "that was the answer";

    QThread::msleep(600);
    press();
    EXPECT_TRUE(tray_->isUserElsewhere());
    bool isElsewhere = true;
    QObject::connect(tray_, &SystemTray::signalConnect,
                     [&] { isElsewhere = tray_->isUserElsewhere(); });
    Profiles profiles({{"Office", 0}});
    tray_->updateConnections(&profiles);
    menu()->actions()[1]->menu()->actions().front()->trigger();
    EXPECT_FALSE(isElsewhere) << "he waits for what he has chosen";
    menu()->popup({});
    EXPECT_TRUE(tray_->isUserElsewhere()) << "he is still choosing";
    menu()->hide();
}

/// The X server forgets what it has not read when a connection ends.
TEST_F(DesktopTest, TheWindowManagerHearsOfEveryWindowThatIsWanted) {
    const WindowManager manager(XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY);
    QWindow window;
    window.create();
    std::ptrdiff_t heard = 0;
    for (int i = 0; i < 100; ++i) xserver::bringForward(window);
    EXPECT_TRUE(await([&] {
        heard += std::ranges::count(manager.heard(), XCB_CLIENT_MESSAGE);
        return heard == 100;
    })) << heard;
}

TEST_F(DesktopTest, AMinimizedWindowComesFromItsDesktopBeforeItOpens) {
    const WindowManager manager(XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT);
    QWindow window;
    window.showMinimized();
    manager.set(manager.root, "_NET_CURRENT_DESKTOP", 1);
    manager.set(window.winId(), "_NET_WM_DESKTOP", 0);
    ASSERT_TRUE(await([&] { return !manager.heard().empty(); }));
    tray_->bringHere(&window);
    std::vector<int> heard;
    EXPECT_TRUE(await([&] {
        for (const int kind : manager.heard()) heard.push_back(kind);
        return heard.size() > 1;
    }));
    EXPECT_THAT(heard, ElementsAre(XCB_CLIENT_MESSAGE, XCB_MAP_REQUEST));
}

TEST_F(DesktopTest, MessagesComeOneAfterAnother) {
    Notifier notifier;
    const auto start = std::chrono::steady_clock::now();
    tray_->showMessage("Title", "Error: <img> & more", 4);
    std::thread([&] { tray_->showMessage("from the service"); }).join();
    ASSERT_TRUE(await([&] { return notifier.heard().size() == 2; }));
    EXPECT_GE(std::chrono::steady_clock::now() - start, 1900ms);
    EXPECT_THAT(notifier.heard(),
                ElementsAre("dialog-information|Title|&lt;img&gt; &amp; more",
                            "dialog-warning|Kavrel Velt Client|from the service"));
}

TEST_F(DesktopTest, MessagesAboutTheConnectionReplaceEachOther) {
    Notifier notifier;
    const auto hears = [&](const std::string& message) {
        EXPECT_TRUE(await([&] { return notifier.heard().back() == message; })) << message;
    };
    tray_->showConnection("Warning", "lost", SystemTray::Warning);
    ASSERT_TRUE(await([&] { return !notifier.heard().empty(); }));
    for (const char* step : {"resolving", "unreachable", "up again"})
        tray_->showConnection("State", step, SystemTray::Information);
    hears("in place of 7: dialog-information|State|up again");
    tray_->forgetConnection();
    hears("close 7");
    EXPECT_EQ(notifier.heard().size(), 3u) << "steps that pass at once are not worth a look";
}

TEST_F(DesktopTest, ASecondFailureIsToldOf) {
    Notifier notifier;
    for (const std::size_t count : {1, 2}) {
        tray_->showConnection("Connecting", "to the office", SystemTray::Information);
        for (int i = 0; i < 2; ++i)
            tray_->showConnection("No login", "failed", SystemTray::Warning);  // told twice at once
        EXPECT_TRUE(await([&] { return notifier.heard().size() == count; })) << count;
    }
}

/// At login, the service may only be starting.
TEST_F(DesktopTest, AMessageOnItsWayIsReplaced) {
    Notifier notifier;
    Notifications notifications;
    for (const char* text : {"connecting", "configuring", "connected"})
        notifications.replace({"", text, 1});
    EXPECT_TRUE(await([&] { return notifier.heard().size() == 2; }));
    EXPECT_THAT(notifier.heard().back(), testing::MatchesRegex("in place of 7: .*connected"));
    notifications.replace({"", "lost", 1});
    notifications.replace({});
    EXPECT_TRUE(await([&] { return notifier.heard().back() == "close 7"; }));
}

/// Some desktops would not show what takes its place.
TEST_F(DesktopTest, AMessageThatHasGoneIsNotReplaced) {
    Notifier notifier;
    for (const std::size_t count : {1, 2}) {
        EXPECT_TRUE(await([&] {
            tray_->showConnection("Warning", "lost", SystemTray::Warning);
            return notifier.heard().size() == count;
        }));
        notifier.close(7);
    }
    EXPECT_THAT(notifier.heard(), testing::Each("dialog-warning|Warning|lost"));
}

TEST_F(DesktopTest, WithoutAServiceMessagesHaveAWindow) {
    tray_->showMessage("Title", "first", 3);
    ASSERT_TRUE(await([] { return popUp() && popUp()->isVisible(); }));
    const auto* const text = popUp()->findChild<ElidedLabel*>();
    EXPECT_EQ(popUp()->findChildren<QLabel*>()[1]->text(), "Kavrel Velt Client. Title");
    popUp()->showMessage({}, "second", 1, false);
    EXPECT_EQ(text->text(), "first");
    EXPECT_TRUE(await([&] { return text->text() == "second"; }));
}

TEST_F(DesktopTest, LongTextsShrinkOrAreCut) {
    const auto isCut = [](int words, bool allowEliding) {
        ElidedLabel label(QString("word ").repeated(words), nullptr, allowEliding);
        label.resize(280, 76);
        label.grab();
        return label.isElided();
    };
    EXPECT_FALSE(isCut(10, true));
    EXPECT_TRUE(isCut(50, true));
    EXPECT_FALSE(isCut(50, false));
    EXPECT_TRUE(isCut(1000, false));
}

}  // namespace

#include "desktop_test.moc"
