#include "gui/shared/theme.h"

#include "core/settings/older.h"
#include "core/users/personals.h"
#include "gui/shared/realuser.h"

int storedColorTheme() {
    settings::GUI preferences(Personals::HomeDir(getRealUserName()));
    settings::load(preferences);
    return preferences.color_theme;
}
