// How a program finds the controls: it links this library and calls
//
//     twcomponents::addTo(engine);
//
// before it loads its first screen. The module lies in the folder "qml" beside the library, in the
// build tree as well as installed, and the library is found through the program's own run path. So
// the working folder never matters.
#pragma once

#include "common/api.h"

class QPalette;
class QQmlEngine;

namespace twcomponents {

/// Lets screens of this engine import twcomponents.
KVR_API void addTo(QQmlEngine& engine);

/// The colours of a theme, for what a program shows beside its screens: menus, file dialogs.
KVR_API QPalette palette(QQmlEngine& engine, bool dark);

}  // namespace twcomponents
