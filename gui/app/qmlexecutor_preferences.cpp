// What the user prefers, kept in a file.
#include <chrono>
#include <utility>

#include "core/settings/guisettings.h"
#include "gui/app/autostart.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/shared/texts.h"

using namespace std::chrono_literals;
namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

template <typename Value>
bool QmlExecutor::take(Value& preference, Value value, void (QmlExecutor::*changed)(Value)) {
    if (std::exchange(preference, value) == value) return false;
    emit(this->*changed)(value);
    return true;
}

/// One message for all that are saved together. Whoever tries again wants to know anew.
void QmlExecutor::checkSaved(bool isSaved, const std::string& file) {
    if (isSaved || !lossIsKnown_.hasExpired()) return;
    lossIsKnown_.setRemainingTime(5s);
    tell(tr("Your preferences cannot be saved"),
         tr("The disk is full, or this file is damaged or write-protected:\n\n%1").arg(qt(file)));
}

/// The screens show the new value at once, whether or not it can be saved.
template <typename Value>
void QmlExecutor::prefer(Value& preference, Value value, void (QmlExecutor::*changed)(Value),
                         int parameter) {
    if (!take(preference, value, changed)) return;
    UserInterface::ParameterBag bag;
    bag.setParam(parameter, static_cast<std::int32_t>(value));
    // Whoever has changed the theme goes on at once. All others are saved by a panel, which waits.
    const int result = parameter == Param::ColorTheme
                           ? executor_->runBeside(Command::SetGuiSettings, bag)
                           : executor_->run(Command::SetGuiSettings, bag);
    checkSaved(result == 0, GuiSettings(executor_->username).getPath());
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
    checkSaved(autostart::setEnabled(executor_->username, on),
               autostart::entry(executor_->username));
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

    // The file may come from another machine, the entry may be gone, or the program elsewhere.
    if (data.auto_start != autoStart_ &&
        autostart::isEnabled(executor_->username) != data.auto_start)
        autostart::setEnabled(executor_->username, data.auto_start);
    take(autoStart_, data.auto_start, &QmlExecutor::autoStartChanged);
}
