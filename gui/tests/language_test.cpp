#include "gui/shared/language.h"

#include <gtest/gtest.h>
#include <libintl.h>

#include <clocale>

#include "core/messages/messages.h"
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
