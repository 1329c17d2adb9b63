// The models behind the screens of kvrg.
//
// One file, or a few for a large one, for each: NAME.h, NAME.cpp, NAME_what.cpp. In QML, a model is
// the type of its name in the module of its name. What both graphical programs use lies in
// gui/shared.
#pragma once

void registerModels();
