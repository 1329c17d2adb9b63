#include "gui/shared/language.h"

#include <libintl.h>

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QTranslator>
#include <clocale>

#include "qmlkit/languagechooser.h"

namespace {

/// Looks in folders that belong to the program, never in the one that it happens to be started in.
void install(const QString& catalogue, const QStringList& folders) {
    auto* const translator = new QTranslator(qApp);
    for (const QString& folder : folders)
        if (translator->load(catalogue, folder)) break;
    QCoreApplication::installTranslator(translator);
}

}  // namespace

void speak(const QLocale& locale, const QString& catalogue) {
    // gettext takes the language from LANGUAGE, but only in a locale other than "C".
    qputenv("LANG", (locale.name() + ".UTF-8").toUtf8());
    qputenv("LANGUAGE", locale.name().toUtf8());
    const char* language = std::setlocale(LC_ALL, "");
    if (!language || language == std::string("C")) std::setlocale(LC_ALL, "C.UTF-8");
    bind_textdomain_codeset("kvr", "UTF-8");  // as Qt reads them, whatever the locale has

    const QString program = QCoreApplication::applicationDirPath();
    const QStringList own = {program + "/i18n", program + "/../share/kvr/i18n"};
    install("qtbase_" + locale.name(),
            QStringList(QLibraryInfo::location(QLibraryInfo::TranslationsPath)) + own);
    // Where a language lacks a text, mended English is better than that of the sources.
    for (const QString& language : {QString("en"), locale.name()})
        install(catalogue + "_" + language, own + QStringList(":/translations"));
    const bool russian = locale.language() == QLocale::Russian;
    TWLanguageChooser::getInstance().updateTranslation(QLocale(russian ? "ru_RU" : "en_US"));
}
