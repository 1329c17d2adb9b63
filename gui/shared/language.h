// The language in which the program speaks: in its own texts, Qt's and the core's.
#pragma once

#include <QLocale>
#include <QString>

/// Gives all parts of the program the texts of this locale, where there are any. Its own are in the
/// files "CATALOGUE_ru_RU.qm" and so on.
void speak(const QLocale& locale, const QString& catalogue = "kvrg");
