// What the page of resources lets its user do, and with which of them.
#include <gtest/gtest.h>

#include <QTest>

#include "gui/tests/doubles/resources.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/tests/application.h"

namespace {

class ResourcesPage : public testing::Test {
protected:
    ResourcesPage() {
        screens.window().show();
        hand.press("Resources");
        auto* page = screens["resourcesPage"].property("item").value<QObject*>();
        model = page->findChild<ResourcesDouble*>();
    }

    Screens screens;
    screentest::Hand hand{screens.window()};
    ResourcesDouble* model;
};

TEST_F(ResourcesPage, AddsWhatIsNotThereYet) {
    hand.press("Add");
    hand.press("Resource");
    hand.type("Address", "wiki.example.ru");
    EXPECT_TRUE(hand.reads("Resource with such address and port is already added"));
    EXPECT_FALSE(hand.canUse("Add"));
    hand.type("Port", "80");
    EXPECT_FALSE(hand.canUse("Add"));
    hand.type("Port", "8080");
    hand.press("Add");
    EXPECT_EQ(
        model->takeCalls(),
        R"(addResource() {"description":"","hasStartPage":false,"host":"wiki.example.ru",)"
        R"("isFavorite":false,"name":"wiki.example.ru","remotePort":8080,"serverId":0,"type":1})"
        "\n");
}

TEST_F(ResourcesPage, NamesWhatHasNoNameAfterItsAddress) {
    model->setData(model->index(0, 0, model->index(2, 0)), "wiki.example.ru",
                   model->roleNames().key("name"));
    for (int time = 0; time < 2; ++time) {
        hand.press("wiki.example.ru");
        hand.press("Edit");
        EXPECT_EQ(hand.read("Name"), "wiki.example.ru") << time;
        hand.press(Qt::Key_Escape);
    }
}

TEST_F(ResourcesPage, TakesAddressesFromABrowser) {
    hand.press("Add");
    hand.press("Resource");
    hand.type("Address", "https://mail.example.ru:8443/start");
    EXPECT_FALSE(hand.canUse("Add")) << "the port has its own field";
    hand.type("Address", "https://mail.example.ru/start?a=b#c");
    hand.press("Add");
    EXPECT_NE(model->takeCalls().find(R"("host":"mail.example.ru")"), std::string::npos);
}

TEST_F(ResourcesPage, EditsTheSameResourceAfterARefresh) {
    hand.press("Wiki");
    const int host = model->roleNames().key("host");
    const auto group = model->index(2, 0);
    model->setData(model->index(0, 0, group), "wiki2.example.ru", host);
    hand.press("Edit");
    EXPECT_EQ(hand.read("Address"), "wiki2.example.ru");
    EXPECT_FALSE(hand.canUse("Save"));
    model->refresh();
    hand.press("Favorite");
    hand.press("Save");
    EXPECT_EQ(model->takeCalls().substr(0, 23), "setResourceParams(Wiki)");
    // The refresh has left the group open, but nothing selected.
    EXPECT_TRUE(hand.canUse("Wiki"));
}

TEST_F(ResourcesPage, TellsResourcesWithTheSameIdApart) {
    const auto other = model->index(1, 0, model->index(0, 0));
    for (const char* role : {"type", "id"}) model->setData(other, 1, model->roleNames().key(role));
    hand.press("Центральный офис");
    hand.press(Qt::Key_Right);
    hand.press("База данных");
    hand.press("Make favorites");
    EXPECT_EQ(model->takeCalls(), "toggleIsFavoriteFlag(База данных) {}\n");
}

TEST_F(ResourcesPage, OnlyShowsWhatServersHaveSent) {
    hand.press("Центральный офис");
    hand.press(Qt::Key_Right);
    hand.pressTwice("Портал");
    EXPECT_TRUE(hand.awaits("View resource information"));
    EXPECT_FALSE(hand.canUse("Save"));
    EXPECT_FALSE(hand.canUse("Address"));
    hand.press(Qt::Key_Escape);
    EXPECT_FALSE(hand.canUse("Delete"));
    EXPECT_TRUE(hand.canUse("Make favorites"));
}

TEST_F(ResourcesPage, ArrowKeysPassOverTheGroupOfOnesOwn) {
    hand.press("Branch");
    EXPECT_TRUE(hand.canUse("Update configuration"));
    hand.press(Qt::Key_Down);
    EXPECT_TRUE(QTest::qWaitFor([&] { return hand.canUse("Make favorites"); }));
    hand.press(Qt::Key_Up);
    EXPECT_TRUE(QTest::qWaitFor([&] { return hand.canUse("Update configuration"); }));
    hand.press("Delete");
    EXPECT_TRUE(hand.awaits("Are you sure you want to delete the selected server"));
    EXPECT_TRUE(hand.awaits("It will be deleted for all users of this computer."));
    hand.press("Delete");
    EXPECT_TRUE(QTest::qWaitFor([&] { return model->takeCalls() == "removeItem(Branch) {}\n"; }));
}

TEST_F(ResourcesPage, ListsResourcesWithoutTheirServers) {
    hand.press("List/tree");
    hand.press("List");
    hand.press("Портал");
    hand.press("Make favorites");
    EXPECT_EQ(model->takeCalls(), "toggleIsFavoriteFlag(Портал) {}\n");
}

}  // namespace
