// The language in which the program speaks: in its own texts, Qt's and the core's.
#pragma once

#include <QLocale>

/// Gives all parts of the program the texts of this locale, where there are any.
void speak(const QLocale& locale);
