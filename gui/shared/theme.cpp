#include "gui/shared/theme.h"

#include <QApplication>
#include <QFont>
#include <QPalette>

#include "core/settings/older.h"
#include "core/users/personals.h"
#include "gui/shared/realuser.h"
#include "qmlkit/kit.h"

int storedColorTheme() {
    settings::GUI preferences(Personals::HomeDir(getRealUserName()));
    settings::load(preferences);
    return preferences.color_theme;
}

void paintWidgets(QQmlEngine& engine, int colorTheme) {
    QApplication::setPalette(twcomponents::palette(engine, colorTheme == 1));
    QApplication::setFont(QFont("Open Sans", 10));
}
