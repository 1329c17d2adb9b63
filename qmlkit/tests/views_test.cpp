// Tables and trees in use.
#include <gmock/gmock.h>

#include <QElapsedTimer>
#include <QStandardItemModel>
#include <QStyleHints>

#include "qmlkit/screentest/items.h"
#include "qmlkit/tests/screen.h"

namespace {

constexpr int rowHeight = 32;
/// The middle of a row below the header, from 0.
QPoint row(int number) {
    return {60, rowHeight * (number + 1) + rowHeight / 2};
}

class Table : public testing::Test {
protected:
    Table() {
        for (const char* name : {"c", "a", "b"}) model.appendRow(new QStandardItem(name));
    }

    QStandardItemModel model;
    Screen screen{R"(
        TWTableView {
            objectName: "table"; width: 400; height: 300; focus: true
            sourceModel: window.model
            onRowDoubleClick: hear("open " + rowInModel)
            TWTableViewColumn {
                role: "display"; title: "Name"; enableSort: true
                customDelegate: TWText { text: customStyleData.value + customStyleData.style.row }
            }
            TWTableViewColumn { role: "toolTip"; title: "Hidden"; visible: false }

            readonly property string bound: selected()
            function selected() { return selectionSource.selection().join() }
            function show(row) { selectionSource.select(row) }
            selectionSource.onCountChanged: hear("selected " + selected())
        })",
                  {{"model", QVariant::fromValue<QObject*>(&model)}}};
    QObject& table = screen["table"];
};

TEST_F(Table, SelectsByMouseInRowsOfTheSource) {
    screen.click(row(0));
    screen.click(row(2), Qt::ShiftModifier);
    screen.click(row(1), Qt::ControlModifier);
    EXPECT_EQ(screen.heard(), "selected 1,selected 1,2,0,selected 1,0");
    const auto clickTwice = [&] {
        screen.click(row(2));
        QTest::qWait(QGuiApplication::styleHints()->mouseDoubleClickInterval() + 1);
        screen.click(row(2));
        return screen.heard();
    };
    QGuiApplication::styleHints()->setMouseDoubleClickInterval(10);
    EXPECT_EQ(clickTwice(), "selected 0,selected ");
    table.setProperty("deselectingInSingleMode", false);
    EXPECT_EQ(clickTwice(), "selected 0");
    QGuiApplication::styleHints()->setMouseDoubleClickInterval(-1);  // the usual one
}

TEST_F(Table, TellsWhoeverIsBoundToItsSelection) {
    for (const int line : {0, 1}) {
        screen.click(row(line));
        EXPECT_EQ(table.property("bound"), QString::number(line + 1));
    }
    model.removeRow(0);
    EXPECT_EQ(table.property("bound"), "1");
}

TEST_F(Table, OpensRowsByDoubleClickAndReturn) {
    screen.click(row(0));
    screen.heard();
    QTest::mouseDClick(&screen.window(), Qt::LeftButton, {}, row(2));
    screen.press(Qt::Key_Up);
    screen.press(Qt::Key_Return);
    screen.press(Qt::Key_Home);
    screen.press(Qt::Key_Enter);
    EXPECT_EQ(screen.heard(), "open 0,open 2,open 1");
}

TEST_F(Table, OpensNoRowWhenTheFirstClickWasForSomethingElse) {
    screen.click({500, 350});
    QTest::mousePress(&screen.window(), Qt::LeftButton, {}, row(1));
    QMouseEvent second(QEvent::MouseButtonDblClick, row(1), Qt::LeftButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&screen.window(), &second);
    QTest::mouseRelease(&screen.window(), Qt::LeftButton, {}, row(1));
    EXPECT_EQ(screen.heard(), "selected 2");
}

TEST_F(Table, OpensRowsByDoubleTap) {
    QTouchDevice* const finger = QTest::createTouchDevice();
    for (int tap = 0; tap < 2; ++tap) {
        screen.window().grabWindow();  // the rows lie where they are shown
        QTest::touchEvent(&screen.window(), finger).press(0, row(1), &screen.window());
        QTest::touchEvent(&screen.window(), finger).release(0, row(1), &screen.window());
        QCoreApplication::processEvents();
    }
    EXPECT_EQ(screen.heard(), "selected 2,open 2");
}

TEST_F(Table, SortsByItsHeader) {
    screen.click({40, 16});
    EXPECT_EQ(table.property("sortIndicatorOrder"), Qt::DescendingOrder);
    screen.click(row(0));
    EXPECT_EQ(screen.heard(), "selected 0");
}

TEST_F(Table, ScrollsToWhatTheScreenSelects) {
    for (int i = 0; i < 50; ++i) model.appendRow(new QStandardItem("row"));
    QMetaObject::invokeMethod(&table, "show", Q_ARG(QVariant, 40));
    EXPECT_EQ(screen.heard(), "selected 40");
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return table.property("contentY").toInt() > 30 * rowHeight; }));
}

TEST_F(Table, SharesItsWidthAmongColumns) {
    Screen screen(R"(
        TWTableView {
            objectName: "table"; width: 402
            TWTableViewColumn { width: 50 }
            TWTableViewColumn { width: 100; visible: false }
            TWTableViewColumn { minimumWidth: 100 }
            TWTableViewColumn { minimumWidth: 50 }
        })");
    const auto widths = [&] {
        return screen["table"].property("columnWidths").value<QJSValue>().toString().toStdString();
    };
    EXPECT_EQ(widths(), "50,0,200,150");
    screen["table"].setProperty("width", 152);
    const auto narrow = widths();
    EXPECT_TRUE(narrow.starts_with("50,0,") && narrow.ends_with(",50")) << narrow;
}

TEST(Tree, ScrollsToRowsThatAreNew) {
    QStandardItemModel model;
    Screen screen(R"(
        TWTreeView {
            objectName: "tree"; width: 400; height: 300
            sourceModel: window.model
            TWTreeViewColumn { role: "display" }
            function restore(y) { expand(sourceModel.index(49, 0)); scrollTo(y) }
        })",
                  {{"model", QVariant::fromValue<QObject*>(&model)}});
    const int place = 100 * rowHeight;
    for (int time = 0; time < 3; ++time) {
        model.clear();
        for (int i = 0; i < 50; ++i) model.appendRow(new QStandardItem("row"));
        for (int i = 0; i < 100; ++i) model.item(49)->appendRow(new QStandardItem("child"));
        QMetaObject::invokeMethod(&screen["tree"], "restore", Q_ARG(QVariant, place));
        QTest::qWait(50);
        EXPECT_EQ(screen["tree"].property("contentY"), place);
    }
}

TEST(Tree, IsUsedByMouseAndKeyboard) {
    QStandardItemModel model;
    for (const char* name : {"A", "B"}) {
        model.appendRow(new QStandardItem(name));
        model.item(model.rowCount() - 1)->appendRow(new QStandardItem("child"));
    }
    Screen screen(R"(
        TWTreeView {
            objectName: "tree"; width: 400; height: 300; focus: true
            sourceModel: window.model
            onRowDoubleClick: hear("open " + sourceModel.data(index))
            selection.onCurrentChanged: hear(window.model.data(current))
            TWTreeViewColumn { role: "display"; title: "Name" }
        })",
                  {{"model", QVariant::fromValue<QObject*>(&model)}});
    screen.click(row(0));
    screen.press(Qt::Key_Right);
    screen.press(Qt::Key_Right);
    screen.press(Qt::Key_Return);
    screen.press(Qt::Key_Left);
    screen.press(Qt::Key_Left);
    screen.press(Qt::Key_Down);
    EXPECT_EQ(screen.heard(), "A,child,open child,A,B");
    screen.click({18, row(1).y()});  // the arrow of B
    screen.click(row(2));
    EXPECT_EQ(screen.heard(), "child");

    // A search has hidden it, but it is still seen.
    screen["tree"].setProperty("filterString", "A");
    QTest::mouseDClick(&screen.window(), Qt::LeftButton, {}, row(2));
    EXPECT_EQ(screen.heard(), "");
}

TEST(Tree, KeepsNamesInTheirRows) {
    QStandardItemModel model;
    model.appendRow(new QStandardItem("Two\nlines"));
    Screen screen(R"(
        TWTreeView {
            width: 400; height: 300; sourceModel: window.model
            TWTreeViewColumn { role: "display" }
        })",
                  {{"model", QVariant::fromValue<QObject*>(&model)}});
    QList<QQuickItem*> items;
    screentest::collect(screen.window().contentItem(), items);
    const auto name = std::ranges::find(items, QVariant("Two\nlines"),
                                        [](auto* item) { return item->property("text"); });
    ASSERT_NE(name, items.end());
    EXPECT_LE((*name)->height(), rowHeight);
}

TEST(ScrollArea, MovesForWhoeverTypesAndNotUnderThePointer) {
    Screen screen(R"(
        TWScrollArea {
            objectName: "area"; width: 300; height: 124
            Item { implicitHeight: 80 }
            TWComboBox { Layout.fillWidth: true; model: ["a", "b"]; onActivated: hear(index) }
            TWTextField { Layout.fillWidth: true }
            Item { implicitHeight: 200 }
        })");
    auto& area = screen["area"];
    const auto place = [&] { return area.property("contentY").toInt(); };
    const QPoint edge(100, 118);
    screen.click(edge);
    EXPECT_EQ(place(), 0);
    QWheelEvent wheel(QPoint(100, 50), screen.window().mapToGlobal({100, 50}), {}, {0, -120}, {},
                      {}, Qt::NoScrollPhase, false);
    for (int time = 1; time < 4; ++time) {
        wheel.setTimestamp(100 * time);
        QCoreApplication::sendEvent(&screen.window(), &wheel);
    }
    QTest::qWait(50);
    EXPECT_EQ(place(), 0) << "the list stays at its box";
    screen.press(Qt::Key_Down);
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "1");

    area.setProperty("contentY", 48);  // the field lies where the box was
    screen.click(edge);
    EXPECT_EQ(place(), 16 + 80 + 16 + 32 + 16 + 32 + 16 - 124);
    area.setProperty("contentY", 200);  // below the field, which still has the keyboard
    screen.press(Qt::Key_A);
    EXPECT_EQ(place(), 16 + 80 + 16 + 32);
}

}  // namespace
