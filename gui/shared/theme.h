// The colours that the user has chosen in the graphical client.
#pragma once

/// 0: light, 1: dark.
int storedColorTheme();
