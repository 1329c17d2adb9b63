// The language of the controls' own texts.
#pragma once

#include <QTranslator>

#include "common/api.h"

class QLocale;

/// Each process has one, which must come into being after its application object.
class KVR_API TWLanguageChooser {
public:
    static TWLanguageChooser& getInstance();

    /// Takes the first of the locale's languages that the kit speaks. False: none, and the texts
    /// stay as they are. Screens that stand already need QQmlEngine::retranslate().
    bool updateTranslation(const QLocale& locale);

private:
    TWLanguageChooser();

    QTranslator translator_;
};
