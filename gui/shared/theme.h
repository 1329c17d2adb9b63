// The colours that the user has chosen in the graphical client.
#pragma once

class QQmlEngine;

/// 0: light, 1: dark.
int storedColorTheme();
/// Gives them to what a program shows beside its screens, such as menus and file dialogs. The
/// engine has the kit.
void paintWidgets(QQmlEngine& engine, int colorTheme);
