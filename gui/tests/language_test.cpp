#include "gui/shared/language.h"

#include <gtest/gtest.h>
#include <libintl.h>

#include <QLabel>
#include <QTranslator>
#include <clocale>

#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "gui/app/elidedlabel.h"
#include "gui/app/failures.h"
#include "gui/app/popup.h"
#include "gui/app/qmlexecutor.h"
#include "gui/tests/application.h"

TEST(Language, IsTheChosenOneWhateverTheSystemSpeaks) {
    startApplication();
    bindtextdomain("kvr", LOCALES);
    for (const char* system : {"C", "en_US.UTF-8"}) {
        for (const char* variable : {"LANG", "LC_ALL"}) setenv(variable, system, 1);
        speak(QLocale("ru_RU"));
        EXPECT_STREQ(kvr::messages::log_level(3), "Ошибка") << system;
        EXPECT_EQ(QmlExecutor::tr("Password"), "Пароль") << system;
    }
}

/// A notification cuts a title of more than two lines, and nobody would miss the rest. Long
/// advice gets smaller letters, from the fifth line on.
TEST(Language, LeavesRoomForTheReasonsOfFailures) {
    startApplication();
    bindtextdomain("kvr", LOCALES);
    using namespace kvr::result;
    for (const QLocale::Language language : {QLocale::English, QLocale::Russian}) {
        for (QTranslator* const spoken : qApp->findChildren<QTranslator*>()) delete spoken;
        speak(QLocale(language));
        PopUp popUp;
        const auto* const text = popUp.findChild<ElidedLabel*>();
        const QRect room = text->rect();
        QFont font = text->font();
        font.setPixelSize(12);  // what its points are on most screens, not on this one
        const QFontMetrics letters(font);
        for (const int result :
             {authenticationFailed, serviceUnavailable, keyNotLoaded, keyOfAnotherCertificate,
              randomNotReady, certificateExpired, certificateCheckFailed, authorityExpired,
              gatewayCertificateExpired, certificateRevoked, rootCertificateNotLoaded,
              crlNotYetValid, crlNotFound, crlOutdated, gatewayNotAuthentic, gatewayNotReached,
              otherUserConnected}) {
            const QString advice = failures::explanation(result);
            popUp.showMessage(failures::reason(result), advice, 2, true);
            for (const QLabel* label : popUp.findChildren<QLabel*>())
                EXPECT_LE(label->heightForWidth(label->width()), label->height())
                    << label->text().toStdString();
            EXPECT_LE(letters.boundingRect(room, Qt::TextWordWrap, advice).height(), room.height())
                << advice.toStdString();
            popUp.hide();
        }
    }
}
