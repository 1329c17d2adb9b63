#include "gui/app/xserver.h"

#include <xcb/xcb.h>

#include <QGuiApplication>
#include <cstdlib>
#include <memory>
#include <string>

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
    xcb_client_message_event_t message = {};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = static_cast<xcb_window_t>(window.winId());
    message.type = server.atom("_NET_ACTIVE_WINDOW");
    message.data.data32[0] = forTheUser;
    if (!message.type) return;
    constexpr auto toWindowManager =
        XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
    xcb_send_event(server, false, server.root(), toWindowManager,
                   reinterpret_cast<const char*>(&message));
    // The server forgets what it has not read when a connection ends. So this waits for an answer.
    server.reply(xcb_get_input_focus_reply, xcb_get_input_focus(server));
}

}  // namespace xserver
