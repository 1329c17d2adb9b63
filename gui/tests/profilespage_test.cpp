// What can be done with profiles, in front of doubles of everything behind the screens.
#include <gmock/gmock.h>

#include <QClipboard>
#include <QTest>

#include "gui/app/enums.h"
#include "gui/app/qmlexecutor.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/tests/application.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;

namespace {

class ProfilesPage : public testing::Test {
protected:
    ProfilesPage() {
        screens.window().show();
        screens.executor.awaitCalls("onApplicationInitialized");
    }

    void edit(const char* profile) {
        hand.press(profile);
        hand.press("Edit");
        modelCalls();
    }
    void chooseKey() {
        hand.press("Key container");
        hand.press("ivanov");
        hand.press("Choose");
        hand.type("Password", "Secret1!");
        hand.press("Continue");
    }
    /// What changed the profiles since the last time.
    std::string modelCalls() {
        return screens.run("profilesModel.takeCalls()").toString().toStdString();
    }

    Screens screens;
    screentest::Hand hand{screens.window()};
};

TEST_F(ProfilesPage, OneClickConnectsTheDefaultProfile) {
    screens.run("profilesModel.stored[0].connections.splice(1); profilesModel.refresh()");
    hand.press("Connect");
    EXPECT_EQ(screens.executor.takeCalls(), "connectWithDefaultProfile(-1)\n");

    // Several addresses leave the choice to the user, who needs no mouse for it. They may be one
    // gateway with several ports.
    screens.run(R"(profilesModel.stored[2].connections.forEach(
        (connection, i) => Object.assign(connection, { address: "gw.ru", tcpPort: 443 + i })))");
    hand.press("Branch 17");
    hand.press("Connect");
    EXPECT_TRUE(hand.awaits("gw.ru:443"));
    hand.press(Qt::Key_Down);
    hand.press(Qt::Key_Return);
    EXPECT_EQ(screens.executor.takeCalls(), "connectWithProfile(Branch 17, , , 1)\n");
}

TEST_F(ProfilesPage, ConnectsWhatIsSelectedThoughAnotherIsTheDefaultByNow) {
    screens.run("profilesModel.stored[0].connections.splice(1); profilesModel.refresh()");
    screens.run(
        "profilesModel.profilesChanged.connect("
        "function() { profilesModel.defaultProfile = 'Branch 2' })");
    hand.press("Connect");
    EXPECT_THAT(screens.executor.takeCalls(), HasSubstr("connectWithProfile("));
}

TEST_F(ProfilesPage, NothingHappensToProfilesOutOfSight) {
    hand.press("Branch 17");
    hand.type("What do you want to find?", "archive");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !hand.canUse("Delete"); }));
    screens.run("profilesModel.refresh()");
    QTest::qWait(0);
    EXPECT_FALSE(hand.canUse("Connect"));
    hand.type("What do you want to find?", "");

    // Nor does a refresh turn the page, unless there is something new to see.
    screens.run(
        "for (var i = 100; i < 150; ++i) "
        "profilesModel.stored.push(profilesModel.profile('Branch ' + i, ['gw.ru']))");
    screens.run("profilesModel.refresh()");
    hand.press("Forward");
    ASSERT_TRUE(hand.awaits("2 of 3"));
    screens.run("profilesModel.refresh()");
    QTest::qWait(0);
    EXPECT_TRUE(hand.reads("2 of 3"));
    EXPECT_FALSE(hand.canUse("Edit"));
    screens.run("profilesPage.selectedProfile = 'Branch 149'");
    screens.run("profilesModel.refresh()");
    EXPECT_TRUE(hand.awaits("3 of 3"));
    EXPECT_TRUE(hand.canUse("Edit"));
}

TEST_F(ProfilesPage, AnotherProfileTakesTheTunnelOverOnlyAfterAYes) {
    screens.executor.set("connectionState", Enums::STATE_CONNECTED);
    screens.executor.set("currentConnection", "Branch 2");
    screens.tray.raise("signalConnect", {0});
    screens.tray.takeCalls();
    hand.press("Cancel");
    EXPECT_EQ(screens.tray.awaitCalls("showMessage"),
              "showMessage(Connecting, Action canceled by user, 1)\n");
    screens.executor.takeCalls();
    screens.tray.raise("signalConnect", {0});
    hand.press("Continue");
    EXPECT_EQ(screens.executor.awaitCalls("connectWithDefaultProfile"),
              "disconnectLink()\nconnectWithDefaultProfile(-1)\n");

    // One that still asks for its password would get that of the other.
    for (const int state : {Enums::STATE_CONNECTING, Enums::STATE_RECONNECTING}) {
        screens.executor.set("connectionState", state);
        screens.executor.ask("getPasswordCustom", {"Password", "", true, "Login", "ivanov", 5});
        screens.tray.raise("signalConnect", {0});
        EXPECT_THAT(screens.executor.takeCalls(),
                    HasSubstr("disconnectLink()\nconnectWithDefaultProfile(-1)\n"));
        screens.executor.answer();
    }

    // The one that is connected stays as it is.
    for (const char* script : {"profilesPage.connect(1, 1)", "profilesPage.edit(1)",
                               "profilesPage.remove('Branch 2')"}) {
        SCOPED_TRACE(script);
        screens.run(script);
        hand.press("Close");
        EXPECT_EQ(screens.executor.takeCalls() + modelCalls(), "");
    }
}

TEST_F(ProfilesPage, ProfilesAreDeletedWhereverTheyAreByThen) {
    hand.press("Branch 17");
    hand.press("Delete");
    screens.run("profilesModel.stored.shift(); profilesModel.refresh()");
    hand.press("Delete");
    EXPECT_TRUE(QTest::qWaitFor([&] { return modelCalls() == "remove[1]"; }));
}

/// Files may bring names with blanks around them.
TEST_F(ProfilesPage, WhatWasEditedStaysSelectedThoughAnotherLooksTheSame) {
    screens.run("profilesModel.stored[2].profileName = 'Branch 2 '; profilesModel.refresh()");
    for (const char* const end : {"Cancel", "Save"}) {
        screens.run("profilesPage.selectedProfile = 'Branch 2 '; profilesModel.refresh()");
        QTest::qWait(0);
        hand.press("Edit");
        hand.press(end);
        modelCalls();
        hand.press("Delete");
        hand.press("Delete");
        EXPECT_TRUE(QTest::qWaitFor([&] { return modelCalls() == "remove[2]"; })) << end;
    }
}

TEST_F(ProfilesPage, NewProfilesAreNamedAfterTheirFirstAddress) {
    hand.press("Add");
    EXPECT_FALSE(hand.canUse("Create"));
    screens.run("profilePanel.item.opened");
    hand.press("Add");
    hand.type("Address", "gw9.example.ru");
    hand.press("Add");
    EXPECT_THAT(
        modelCalls(),
        MatchesRegex(
            R"re(addConnection\[-1,"Connection_[A-Z0-9]{5}","gw9.example.ru","443",1,""\])re"));
    hand.press("Create");
    EXPECT_EQ(modelCalls(), R"(set[-1,{"protocol":1,"authenticationType":0,)"
                            R"("profileName":"gw9.example.ru","versionAs":4,"localPort":7500,)"
                            R"("certificateIndex":""}])");
}

TEST_F(ProfilesPage, StoredPasswordsStayUntilTheyAreTypedAnew) {
    const std::tuple<std::vector<int>, int, std::string> cases[] = {
        {{}, QmlExecutor::Acceptable, "secret"},
        {{Qt::Key_A, Qt::Key_B}, QmlExecutor::Acceptable, "ab"},
        {{Qt::Key_Backspace}, QmlExecutor::Acceptable, ""},
        {{Qt::Key_Space}, QmlExecutor::Invalid, "secret"}};
    for (const auto& [typed, state, saved] : cases) {
        SCOPED_TRACE(saved);
        screens.executor.results["validateProfilePassword"] = state;
        edit("Branch 2");
        hand.press("Password");
        for (const int key : typed) hand.press(static_cast<Qt::Key>(key));
        EXPECT_EQ(hand.reads("Only Latin letters, digits and signs, no spaces"),
                  state == QmlExecutor::Invalid);
        hand.press("Save");
        EXPECT_THAT(modelCalls(), HasSubstr("\"password\":\"" + saved + '"'));
    }
}

TEST_F(ProfilesPage, AreSavedOnceHoweverOftenTheButtonIsPressed) {
    edit("Branch 2");
    hand.pressTwice("Save");
    const std::string calls = modelCalls();
    EXPECT_THAT(calls, testing::StartsWith("set["));
    EXPECT_EQ(calls.find("set["), calls.rfind("set["));
}

TEST_F(ProfilesPage, AreSavedByReturnInAFieldButNotInTheSearch) {
    edit("Branch 2");
    hand.press("What do you want to find?");
    hand.press(Qt::Key_Return);
    EXPECT_EQ(modelCalls(), "");
    hand.press("Login");
    hand.press(Qt::Key_Return);
    EXPECT_THAT(modelCalls(), HasSubstr("set[1"));
}

TEST_F(ProfilesPage, TheTrayLeavesTheOpenEditorAlone) {
    edit("Branch 2");
    screens.tray.raise("signalConnect", {1});
    EXPECT_THAT(screens.executor.takeCalls(), HasSubstr("connectWithProfile(Branch 2, secret"));
    EXPECT_EQ(modelCalls(), "");
}

TEST_F(ProfilesPage, PastedPasswordsAreStoredWhole) {
    QGuiApplication::clipboard()->setText("Secret1!");
    for (const bool overAll : {false, true}) {
        edit("Branch 2");
        hand.press("Password");
        if (overAll) hand.press(Qt::Key_A, Qt::ControlModifier);
        hand.press(Qt::Key_V, Qt::ControlModifier);
        hand.press("Save");
        EXPECT_THAT(modelCalls(), HasSubstr(R"("password":"Secret1!")"));
    }
}

TEST_F(ProfilesPage, WhoeverUnsetsTheDefaultProfileHearsThatItsPasswordsGo) {
    const char* const warning = "Its saved passwords will be deleted, too";
    edit("Офис Москва");
    screens.executor.takeCalls();
    EXPECT_FALSE(hand.reads(warning));
    hand.press("Use as default");
    EXPECT_TRUE(hand.reads(warning));
    hand.type("Name", "Office");
    hand.press("Save");
    EXPECT_THAT(modelCalls(), HasSubstr("unsetDefaultProfile"));
    EXPECT_EQ(screens.executor.awaitCalls("deleteSavedPassword"), "deleteSavedPassword(Office)\n");

    screens.run("profilesModel.defaultProfile = 'Офис Москва'");
    for (const bool hasPasswords : {true, false}) {
        screens.run(hasPasswords ? "" : "profilesModel.stored[0].hasStoredPassword = false");
        hand.press("Set default profile");
        EXPECT_EQ(hand.reads(warning), hasPasswords);
        hand.press(Qt::Key_Return);
        EXPECT_EQ(modelCalls(), "");
    }

    // While a connection is being made, for instance, it stays what it is.
    screens.run("profilesModel.isBusy = true");
    hand.press("Set default profile");
    hand.press("Unset");
    EXPECT_TRUE(QTest::qWaitFor([&] { return modelCalls() == "unsetDefaultProfile[]"; }));
    EXPECT_EQ(screens.executor.takeCalls(), "");
}

TEST_F(ProfilesPage, TheNewDefaultProfileKeepsThePasswordOfItsKeyAndSaysSo) {
    for (const char* const authentication : {"Certificate", "Login/password"}) {
        const bool usesKey = authentication == std::string("Certificate");
        edit("Branch 17");
        hand.press("Use as default");
        chooseKey();
        hand.choose("Authentication type", authentication);
        EXPECT_EQ(hand.reads("The password of its key will be saved, too"), usesKey);
        if (!usesKey) hand.type("Login", "ivan");
        hand.press("Save");
        EXPECT_THAT(modelCalls(),
                    HasSubstr(usesKey ? R"(setDefaultProfile["Branch 17","Secret1!",""])"
                                      : R"(setDefaultProfile["Branch 17","",""])"));
    }
}

TEST_F(ProfilesPage, AnotherCertificateNeedsAnotherKey) {
    edit("Офис Москва");
    chooseKey();
    hand.press("Save");
    EXPECT_THAT(
        modelCalls(),
        HasSubstr(R"("certificateIndex":"0","keyStoragePath":"","keyStorageType":2,)"
                  R"("keyContainer":"ivanov","keyIndex":0,"keyPassword":"Secret1!","pin":"")"));
    edit("Офис Москва");
    chooseKey();
    hand.choose("Certificate", "Petrov Petr");
    hand.press("Save");
    EXPECT_THAT(modelCalls(),
                AllOf(HasSubstr(R"("certificateIndex":"3")"), Not(HasSubstr("keyIndex"))));
}

TEST_F(ProfilesPage, TellsWhichDiskHasTheKey) {
    screens.run("userCertsModel.certificates[0].key = '/media/ivan/WORK/ivanov'");
    edit("Офис Москва");
    EXPECT_EQ(hand.read("Key container"), "/media/ivan/WORK/ivanov");
}

TEST_F(ProfilesPage, CertificatesOfOneNameAreToldApart) {
    edit("Archive");  // with the same certificate
    hand.press("Cancel");
    edit("Офис Москва");
    EXPECT_TRUE(hand.reads("Valid until 01.02.2032"));
    hand.press("Certificate");
    hand.press("Rutoken/ivanov-2033");
    EXPECT_TRUE(hand.reads("Valid until 15.01.2033"));
    hand.press("Save");
    EXPECT_THAT(modelCalls(), HasSubstr(R"("certificateIndex":"b")"));
    edit("Офис Москва");
    hand.choose("Certificate", "Petrov Petr");
    EXPECT_FALSE(hand.reads("Valid until")) << "there is only one";
}

TEST_F(ProfilesPage, SmallScreensReachEveryAddress) {
    screens.window().setMinimumSize({});
    screens.window().resize(853, 400);
    edit("Archive");
    hand.pressTwice("archive.example.ru");
    EXPECT_TRUE(hand.awaits("Editing the access server address"));
}

TEST_F(ProfilesPage, ThePinOfATokenIsAskedForOnce) {
    edit("Офис Москва");
    hand.press("Key container");
    hand.choose("Storage type", "Rutoken 0821");
    hand.type("PIN", "12345678");
    hand.press("Continue");
    hand.press("director");
    hand.press("Choose");
    hand.type("Password", "Secret1!");
    hand.press("Continue");
    hand.press("Key container");
    EXPECT_TRUE(hand.awaits("romashka"));
    hand.press("Choose");  // it is still selected
    hand.type("Password", "Secret1!");
    hand.press("Continue");
    hand.press("Save");
    EXPECT_THAT(modelCalls(),
                HasSubstr(R"("keyIndex":1,"keyPassword":"Secret1!","pin":"12345678")"));
}

/// The service's lists are read at any time, which would undo what was done to the addresses.
TEST_F(ProfilesPage, TheListIsHeldStillWhileAProfileIsEdited) {
    const auto isHeld = [&] { return screens["profilesModel"].property("is_profile_locked"); };
    edit("Офис Москва");
    EXPECT_EQ(isHeld(), true);
    hand.press("Cancel");
    EXPECT_EQ(isHeld(), false);
}

}  // namespace
