// The language in which the program speaks: in its own texts, the core's, the kit's and Qt's.
#pragma once

#include <QLocale>
#include <QString>

/// Gives all parts of the program the texts of this locale, where there are any. Its own are in the
/// files "CATALOGUE_ru_RU.qm" and so on. Screens that are loaded already keep theirs.
void speak(const QLocale& locale, const QString& catalogue = "kvrg");
