// What the user prefers, kept in a file.
#include <utility>

#include "core/settings/guisettings.h"
#include "gui/app/autostart.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"

namespace Param = UserInterface::Param;

template <typename Value>
bool QmlExecutor::take(Value& preference, Value value, void (QmlExecutor::*changed)(Value)) {
    if (std::exchange(preference, value) == value) return false;
    emit(this->*changed)(value);
    return true;
}

/// The screens show the new value at once, whether or not it can be saved.
template <typename Value>
void QmlExecutor::prefer(Value& preference, Value value, void (QmlExecutor::*changed)(Value),
                         int parameter) {
    if (!take(preference, value, changed)) return;
    UserInterface::ParameterBag bag;
    bag.setParam(parameter, static_cast<std::int32_t>(value));
    executor_->run(UserInterface::Command::SetGuiSettings, bag);
}

void QmlExecutor::setColorTheme(int theme) {
    prefer(colorTheme_, theme, &QmlExecutor::colorThemeChanged, Param::ColorTheme);
}

void QmlExecutor::setAutoConnect(bool on) {
    prefer(autoConnect_, on, &QmlExecutor::autoConnectSettingsChanged, Param::AutoConnect);
}

void QmlExecutor::setAutoDisconnect(bool on) {
    prefer(autoDisconnect_, on, &QmlExecutor::autoDisconnectChanged, Param::AutoDisconnect);
}

void QmlExecutor::setMinimizeOnStart(bool on) {
    prefer(minimizeOnStart_, on, &QmlExecutor::minimizeOnStartChanged, Param::MinimizeOnStart);
}

void QmlExecutor::setConfirmConnectionReset(bool on) {
    prefer(confirmConnectionReset_, on, &QmlExecutor::confirmConnectionResetChanged,
           Param::ConfirmReset);
}

void QmlExecutor::setUseMagma(bool on) {
    prefer(useMagma_, on, &QmlExecutor::useMagmaChanged, Param::GuiUseMagma);
}

void QmlExecutor::setUseGrasshopper(bool on) {
    prefer(useGrasshopper_, on, &QmlExecutor::useGrasshopperChanged, Param::GuiUseGrasshopper);
}

void QmlExecutor::setAutoStart(bool on) {
    if (on == autoStart_) return;
    autostart::setEnabled(executor_->username, on);
    prefer(autoStart_, on, &QmlExecutor::autoStartChanged, Param::AutoStart);
}

void QmlExecutor::refreshGUISettings() {
    GuiSettings settings(executor_->username);
    settings.loadConfig();
    const GuiSettingsData data = settings.getData();
    take(colorTheme_, data.color_theme, &QmlExecutor::colorThemeChanged);
    take(autoConnect_, data.auto_connect, &QmlExecutor::autoConnectSettingsChanged);
    take(autoDisconnect_, data.auto_disconnect, &QmlExecutor::autoDisconnectChanged);
    take(minimizeOnStart_, data.minimize_on_start, &QmlExecutor::minimizeOnStartChanged);
    take(confirmConnectionReset_, data.confirm_connection_reset,
         &QmlExecutor::confirmConnectionResetChanged);
    take(useMagma_, data.use_magma, &QmlExecutor::useMagmaChanged);
    take(useGrasshopper_, data.use_grasshopper, &QmlExecutor::useGrasshopperChanged);

    // The file may come from another machine, or the entry may have been removed.
    if (data.auto_start != autoStart_ &&
        autostart::isEnabled(executor_->username) != data.auto_start)
        autostart::setEnabled(executor_->username, data.auto_start);
    take(autoStart_, data.auto_start, &QmlExecutor::autoStartChanged);
}
