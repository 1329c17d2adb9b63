#include "qmlkit/languagechooser.h"

#include <QCoreApplication>
#include <QLocale>

TWLanguageChooser::TWLanguageChooser() {
    QCoreApplication::installTranslator(&translator_);
}

TWLanguageChooser& TWLanguageChooser::getInstance() {
    static TWLanguageChooser chooser;
    return chooser;
}

bool TWLanguageChooser::updateTranslation(const QLocale& locale) {
    return translator_.load(locale, QStringLiteral("qml-kit"), QStringLiteral("_"),
                            QStringLiteral(":/translations"));
}
