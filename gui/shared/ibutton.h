// Waiting for the user to touch the iButton reader, while the screens stay alive.
#pragma once

#include <QObject>
#include <QString>
#include <chrono>

#include "core/request/ibuttonui.h"

/// Handles events until an identifier is there. False: the time is up.
bool awaitIButton(const iButtonUi& reader, std::chrono::milliseconds limit);

QString requestForIButton();

/// The same with a request on the screens, for a model with the signals for that.
template <typename Model>
bool askForIButton(Model& model, const iButtonUi& reader, std::chrono::milliseconds limit) {
    if (reader.checkiButton() == 0) return true;
    emit model.showIButtonRequest(requestForIButton());
    const bool touched = awaitIButton(reader, limit);
    emit model.closeIButtonRequest();
    return touched;
}
