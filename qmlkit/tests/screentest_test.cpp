// The inspector of screens finds what it should, and nothing else.
#include "qmlkit/screentest/screentest.h"

#include <gmock/gmock.h>

#include "qmlkit/tests/screen.h"

namespace {

using testing::HasSubstr;

std::string faultsOf(const QByteArray& content) {
    screentest::Inspector inspector;
    Screen screen(content);
    return inspector.look(screen.window(), "screen");
}

TEST(Inspector, FindsFaults) {
    const struct {
        const char *content, *fault;
    } cases[] = {
        {"TWButton { text: 'A long text on it'; width: 60 }", "cut off"},
        {"TWText { x: 580; text: 'beyond the edge' }", "cut off"},
        {"Item { width: 50; height: 50; clip: true; TWText { text: 'beyond the clip' } }",
         "cut off"},
        {"TWText { width: 20; text: 'overlapping' }", "cut off"},
        {"TWButton { contentType: TWButtonContentType.IconOnly }", "no name"},
        {"TWTextField {}", "no name"},
        {"TWTextField { echoMode: TextInput.Password }", "no name"},
        {"TWButton { text: 'a'; focusPolicy: Qt.ClickFocus }", "not reached by Tab"},
        {"TWIcon { name: 'base_unknown' }", "Failed to get image"},
        {"TWText { text: undefined.length }", "TypeError"},
    };
    for (const auto& [content, fault] : cases)
        EXPECT_THAT(faultsOf(content), HasSubstr(fault)) << content;
}

TEST(Inspector, LetsGoodScreensPass) {
    EXPECT_EQ(faultsOf(R"(
        ColumnLayout {
            width: 300
            TWButton { text: "Connect" }
            TWButton { text: "Disabled"; enabled: false }
            TWTextField { Accessible.name: "Password"; echoMode: TextInput.Password; text: "a" }
            TWText { Layout.fillWidth: true; wrapMode: Text.Wrap; text: "a text of many words that needs several lines" }
            TWTableView {
                sourceModel: ListModel { ListElement { name: "too long for its cell, which is allowed" } }
                TWTableViewColumn { role: "name"; title: "Name"; width: 100 }
                TWTableViewColumn { role: "name"; title: "Name" }
            }
        })"),
              "");
}

}  // namespace
