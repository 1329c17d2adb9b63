#include "gui/app/xserver.h"

#include <xcb/xcb.h>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusReply>
#include <QGuiApplication>
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// Its macros would spoil Qt's headers.
#include <X11/Xlib.h>
#include <X11/extensions/sync.h>

namespace xserver {

namespace {

class Connection {
public:
    explicit operator bool() const { return !xcb_connection_has_error(server_.get()); }
    operator xcb_connection_t*() const { return server_.get(); }

    int screen() const { return screen_; }
    xcb_window_t root() const {
        auto screens = xcb_setup_roots_iterator(xcb_get_setup(server_.get()));
        for (int i = 0; i < screen_; ++i) xcb_screen_next(&screens);
        return screens.data->root;
    }
    /// Null: none came.
    template <typename Answer, typename Cookie>
    auto reply(Answer answer, Cookie cookie) const {
        auto* const data = answer(server_.get(), cookie, nullptr);
        return std::unique_ptr<std::remove_pointer_t<decltype(data)>, decltype(&std::free)>(
            data, &std::free);
    }
    /// 0: nobody has spoken of it yet.
    xcb_atom_t atom(const std::string& name) const {
        const auto found = reply(xcb_intern_atom_reply,
                                 xcb_intern_atom(server_.get(), true, name.size(), name.data()));
        return found ? found->atom : 0;
    }

    /// What a window's property holds.
    std::optional<std::uint32_t> number(xcb_window_t window, const char* property) const {
        const auto found = reply(xcb_get_property_reply,
                                 xcb_get_property(server_.get(), false, window, atom(property),
                                                  XCB_ATOM_CARDINAL, 0, 1));
        if (!found || xcb_get_property_value_length(found.get()) != 4) return {};
        return *static_cast<std::uint32_t*>(xcb_get_property_value(found.get()));
    }
    /// Asks the window manager for a change of a window.
    void ask(xcb_window_t window, const char* change, std::uint32_t value) const {
        xcb_client_message_event_t message = {};
        message.response_type = XCB_CLIENT_MESSAGE;
        message.format = 32;
        message.window = window;
        message.type = atom(change);
        message.data.data32[0] = value;
        if (!message.type) return;
        constexpr auto toWindowManager =
            XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
        xcb_send_event(server_.get(), false, root(), toWindowManager,
                       reinterpret_cast<const char*>(&message));
        // The server forgets what it has not read when a connection ends. So this waits for an
        // answer.
        reply(xcb_get_input_focus_reply, xcb_get_input_focus(server_.get()));
    }

private:
    int screen_ = 0;
    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> server_{
        xcb_connect(nullptr, &screen_), &xcb_disconnect};
};

}  // namespace

bool hasTray() {
    const Connection server;
    if (!server) return false;
    const xcb_atom_t tray = server.atom("_NET_SYSTEM_TRAY_S" + std::to_string(server.screen()));
    if (!tray) return false;
    const auto owner =
        server.reply(xcb_get_selection_owner_reply, xcb_get_selection_owner(server, tray));
    return owner && owner->owner;
}

void bringForward(const QWindow& window) {
    const Connection server;
    if (!server || QGuiApplication::platformName() != "xcb") return;
    constexpr std::uint32_t forTheUser = 2;
    server.ask(window.winId(), "_NET_ACTIVE_WINDOW", forTheUser);
}

std::chrono::milliseconds timeSinceLastKey() {
    constexpr std::chrono::hours unknown(1);
    if (QGuiApplication::platformName() != "xcb") return unknown;
    // Under Wayland, the server hears nothing of other windows than its own. GNOME does, though of
    // the mouse, too.
    if (qEnvironmentVariableIsSet("WAYLAND_DISPLAY")) {
        const QString monitor = "org.gnome.Mutter.IdleMonitor";
        constexpr int patience = 500;  // milliseconds, for which the screens stand still
        const QDBusReply<qulonglong> idle = QDBusConnection::sessionBus().call(
            QDBusMessage::createMethodCall(monitor, "/org/gnome/Mutter/IdleMonitor/Core", monitor,
                                           "GetIdletime"),
            QDBus::Block, patience);
        if (idle.isValid()) return std::chrono::milliseconds(idle.value());
    }
    const std::unique_ptr<Display, decltype(&XCloseDisplay)> display(XOpenDisplay(nullptr),
                                                                     &XCloseDisplay);
    int major = 0, minor = 0, count = 0;
    if (!display || !XSyncInitialize(display.get(), &major, &minor)) return unknown;
    const std::unique_ptr<XSyncSystemCounter, decltype(&XSyncFreeSystemCounterList)> counters(
        XSyncListSystemCounters(display.get(), &count), &XSyncFreeSystemCounterList);
    constexpr std::string_view ofAllKeyboards = "DEVICEIDLETIME 3";
    for (const XSyncSystemCounter& each : std::span(counters.get(), count)) {
        XSyncValue time{};
        if (each.name == ofAllKeyboards && XSyncQueryCounter(display.get(), each.counter, &time))
            return std::chrono::milliseconds(XSyncValueLow32(time));
    }
    return unknown;
}

bool hasKeyboard() {
    const Connection server;
    if (!server || QGuiApplication::platformName() != "xcb") return false;
    const auto state = server.reply(xcb_get_input_focus_reply, xcb_get_input_focus(server));
    return state && std::ranges::any_of(QGuiApplication::topLevelWindows(), [&](QWindow* window) {
               return window->isVisible() && window->winId() == state->focus;
           });
}

void bringHere(const QWindow& window) {
    const Connection server;
    if (!server || QGuiApplication::platformName() != "xcb") return;
    constexpr std::uint32_t everywhere = 0xffffffff;
    const auto current = server.number(server.root(), "_NET_CURRENT_DESKTOP"),
               own = server.number(window.winId(), "_NET_WM_DESKTOP");
    if (current && own && own != current && own != everywhere)
        server.ask(window.winId(), "_NET_WM_DESKTOP", *current);
}

}  // namespace xserver
