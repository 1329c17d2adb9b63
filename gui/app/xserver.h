// What Qt does not do with the X server by itself.
#pragma once

#include <QWindow>
#include <chrono>

namespace xserver {

/// Whether the desktop has a tray of the kind that is found through the X server.
bool hasTray();

/// Puts a window in front of all others because the user asked for it. Desktops leave windows where
/// they are when only the program wants that.
void bringForward(const QWindow& window);

/// In whatever program.
std::chrono::milliseconds timeSinceLastKey();

/// Whether one of our windows gets the keys. Qt takes it for granted where one has asked for them.
bool hasKeyboard();

/// Moves a window that is open on another virtual desktop to the one that the user looks at.
void bringHere(const QWindow& window);

}  // namespace xserver
