#include "gui/shared/language.h"

#include <gtest/gtest.h>
#include <libintl.h>

#include <QLabel>
#include <clocale>

#include "core/messages/codes.h"
#include "core/messages/messages.h"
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

/// A notification cuts a title of more than two lines, and nobody would miss the rest.
TEST(Language, LeavesRoomForTheReasonsOfFailures) {
    startApplication();
    bindtextdomain("kvr", LOCALES);
    using namespace kvr::result;
    for (const QLocale::Language language : {QLocale::English, QLocale::Russian}) {
        speak(QLocale(language));
        PopUp popUp;
        for (const int result :
             {authenticationFailed, serviceUnavailable, keyNotLoaded, keyOfAnotherCertificate,
              randomNotReady, certificateExpired, certificateCheckFailed, authorityExpired,
              certificateRevoked, rootCertificateNotLoaded, crlNotYetValid, crlNotFound,
              gatewayNotAuthentic, otherUserConnected}) {
            popUp.showMessage(failures::reason(result), failures::explanation(result), 2, true);
            for (const QLabel* label : popUp.findChildren<QLabel*>()) {
                const int another = label->fontMetrics().lineSpacing() / 2;
                EXPECT_LT(label->heightForWidth(label->width()), label->height() + another)
                    << label->text().toStdString();
            }
            popUp.hide();
        }
    }
}
