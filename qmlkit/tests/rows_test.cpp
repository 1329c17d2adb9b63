// The model under tables and trees.
#include "qmlkit/rows.h"

#include <gmock/gmock.h>

#include <QAbstractItemModelTester>
#include <QCoreApplication>
#include <QStandardItemModel>

#include "qmlkit/tests/application.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Counts how often a cell is asked for.
class Source : public QStandardItemModel {
public:
    QVariant data(const QModelIndex& index, int role) const override {
        ++reads;
        return QStandardItemModel::data(index, role);
    }
    mutable int reads = 0;
};

class RowsTest : public testing::Test {
protected:
    RowsTest() {
        rows.setColumns({"display", "toolTip"});
        rows.setSearched({0, 1});
        rows.setSource(&source);
    }

    static QStandardItem* item(const QString& name, const QVariant& number = {}) {
        auto* item = new QStandardItem(name);
        item->setData(number, Qt::ToolTipRole);
        return item;
    }
    void fill(const QStringList& names) {
        for (const auto& name : names) source.appendRow(item(name, source.rowCount()));
    }

    /// What the view shows, as its first column.
    std::vector<std::string> shown() {
        QCoreApplication::processEvents();
        std::vector<std::string> names;
        for (int i = 0; i < rows.rowCount(); ++i)
            names.push_back(
                rows.data(rows.index(i), Rows::Cells).toList()[0].toString().toStdString());
        return names;
    }

    Source source;
    Rows rows;
    QAbstractItemModelTester tester{&rows, QAbstractItemModelTester::FailureReportingMode::Fatal};
};

TEST_F(RowsTest, AreSortedAsPeopleCount) {
    fill({"Branch 17", "branch 2", "Офис", "Branch 1"});
    EXPECT_THAT(shown(), ElementsAre("Branch 17", "branch 2", "Офис", "Branch 1"));
    rows.setSortColumn(0);
    EXPECT_THAT(shown(), ElementsAre("Branch 1", "branch 2", "Branch 17", "Офис"));
    rows.setDescending(true);
    EXPECT_THAT(shown(), ElementsAre("Офис", "Branch 17", "branch 2", "Branch 1"));
    rows.setSortColumn(1);
    EXPECT_THAT(shown(), ElementsAre("Branch 1", "Офис", "branch 2", "Branch 17"));
}

TEST_F(RowsTest, AreFoundByPartsAndWildcards) {
    fill({"Филиал 1", "филиал 12", "a[b]"});
    const struct {
        const char* filter;
        std::vector<std::string> found;
    } cases[] = {{"ФИЛ", {"Филиал 1", "филиал 12"}},
                 {"фил*2", {"филиал 12"}},
                 {"л 1?", {"филиал 12"}},
                 {"[b]", {"a[b]"}},
                 {"nothing", {}},
                 {"", {"Филиал 1", "филиал 12", "a[b]"}}};
    for (const auto& [filter, found] : cases) {
        rows.setFilter(filter);
        EXPECT_EQ(shown(), found) << filter;
    }
    rows.setWanted({{"1", "2"}});
    EXPECT_THAT(shown(), ElementsAre("a[b]"));
}

TEST_F(RowsTest, ReadEachCellOnce) {
    fill({"a", "b", "c"});
    rows.setSortColumn(0);
    shown();
    source.reads = 0;
    for (const char* filter : {"a", "ab", "", "b"}) {
        rows.setFilter(filter);
        rows.setDescending(!rows.property("descending").toBool());
        shown();
    }
    EXPECT_LE(source.reads, 6);
    source.item(1)->setText("x");
    EXPECT_THAT(shown(), IsEmpty());
}

TEST_F(RowsTest, ComeInPages) {
    EXPECT_EQ(rows.pageCount(), 0);
    fill({"a", "b", "c", "d", "e"});
    rows.setPageSize(2);
    EXPECT_THAT(shown(), ElementsAre("a", "b"));
    EXPECT_EQ(rows.pageCount(), 3);
    rows.setPage(3);
    EXPECT_THAT(shown(), ElementsAre("e"));
    source.removeRow(4);
    EXPECT_THAT(shown(), ElementsAre("c", "d"));
    EXPECT_EQ(rows.page(), 2);
    rows.setFilter("a");
    EXPECT_THAT(shown(), ElementsAre("a"));
    EXPECT_EQ(rows.page(), 1);
    rows.setFilter("");
    rows.turnTo(3);
    EXPECT_THAT(shown(), ElementsAre("c", "d"));
}

TEST_F(RowsTest, LoseTheirSelectionWithTheirSight) {
    fill({"a", "b", "c", "d"});
    const auto selectAll = [&] {
        rows.pick(0, Qt::NoModifier);
        rows.pick(rows.rowCount() - 1, Qt::ShiftModifier);
    };
    shown();
    selectAll();
    rows.setFilter("c");
    EXPECT_THAT(rows.selectedRows(), ElementsAre(2));
    rows.select(0, true);
    EXPECT_THAT(rows.selectedRows(), ElementsAre(2));
    rows.setFilter("");
    rows.setPageSize(2);
    EXPECT_THAT(rows.selectedRows(), IsEmpty());
    EXPECT_FALSE(rows.selection()->currentIndex().isValid());
    selectAll();
    rows.setPage(2);
    EXPECT_THAT(rows.selectedRows(), IsEmpty());
    rows.turnTo(1);
    rows.select(1, true);
    EXPECT_THAT(rows.selectedRows(), ElementsAre(1));
}

TEST_F(RowsTest, HaveEmptyCellsWhereTheSourceHasNone) {
    QStringList log;
    static QStringList* heard;
    heard = &log;
    fill({"a", "b"});
    const auto before = qInstallMessageHandler(
        [](QtMsgType, const QMessageLogContext&, const QString& text) { *heard += text; });
    rows.setColumns({"display", "unheard-of"});
    rows.setSortColumn(1);
    EXPECT_THAT(shown(), ElementsAre("a", "b"));
    source.appendRow(item("c"));
    shown();
    qInstallMessageHandler(before);
    EXPECT_EQ(rows.data(rows.index(0), Rows::Cells).toList(), QVariantList({"a", QVariant()}));
    EXPECT_EQ(log, QStringList("The rows have no \"unheard-of\""));
}

TEST_F(RowsTest, KeepTheirSelectionUntilTheSourceIsReset) {
    fill({"d", "c", "b", "a"});
    rows.setSortColumn(0);
    rows.pick(0, Qt::NoModifier);
    EXPECT_THAT(rows.selectedRows(), ElementsAre(3));
    rows.pick(2, Qt::ShiftModifier);
    EXPECT_THAT(rows.selectedRows(), ElementsAre(3, 2, 1));
    rows.pick(1, Qt::ControlModifier);
    EXPECT_THAT(rows.selectedRows(), ElementsAre(3, 1));
    rows.setSortColumn(-1);
    EXPECT_THAT(rows.selectedRows(), ElementsAre(1, 3));
    source.removeRow(0);
    EXPECT_THAT(rows.selectedRows(), ElementsAre(0, 2));
    rows.select(2, false);
    EXPECT_EQ(rows.selectedCount(), 1);
    source.clear();
    EXPECT_EQ(rows.selectedCount(), 0);
}

class TreeRows : public RowsTest {
protected:
    TreeRows() {
        rows.setTree(true);
        fill({"A", "B"});
        source.item(0)->appendRow({item("a1")});
        source.item(0)->appendRow({item("a2")});
        source.item(0)->child(1)->appendRow({item("deep")});
        source.item(1)->appendRow({item("b1")});
    }
};

TEST_F(TreeRows, OpenAndClose) {
    EXPECT_THAT(shown(), ElementsAre("A", "B"));
    rows.setExpanded(source.index(0, 0), true);
    EXPECT_THAT(shown(), ElementsAre("A", "a1", "a2", "B"));
    EXPECT_EQ(rows.topLevelCount(), 2);
    EXPECT_EQ(rows.topLevelIndex(1, 0), source.index(1, 0));
    source.insertRow(0, item("new"));
    EXPECT_THAT(shown(), ElementsAre("new", "A", "a1", "a2", "B"));
    rows.setExpanded(source.index(1, 0), false);
    EXPECT_THAT(shown(), ElementsAre("new", "A", "B"));
}

TEST_F(TreeRows, AreFoundWithTheirParents) {
    rows.setFilter("deep");
    EXPECT_THAT(shown(), ElementsAre("A", "a2", "deep"));
    EXPECT_EQ(rows.topLevelCount(), 1);
    rows.setExpanded(source.index(0, 0), false);
    EXPECT_THAT(shown(), ElementsAre("A"));
    rows.setFilter("b1");
    EXPECT_THAT(shown(), ElementsAre("B", "b1"));
    rows.setFilter("");
    EXPECT_THAT(shown(), ElementsAre("A", "B"));
}

TEST_F(TreeRows, ForgetAResetSource) {
    rows.setExpanded(source.index(0, 0), true);
    rows.selection()->setCurrentIndex(source.index(0, 0), QItemSelectionModel::ClearAndSelect);
    source.clear();
    EXPECT_THAT(shown(), IsEmpty());
    EXPECT_FALSE(rows.selection()->currentIndex().isValid());
    fill({"A"});
    EXPECT_THAT(shown(), ElementsAre("A"));
}

TEST(Rows, OutliveTheirSource) {
    Rows rows;
    rows.setColumns({"display"});
    {
        QStandardItemModel source;
        source.appendRow(new QStandardItem("a"));
        rows.setSource(&source);
        QCoreApplication::processEvents();
        EXPECT_EQ(rows.rowCount(), 1);
        rows.pick(0, 0);
    }
    QCoreApplication::processEvents();
    EXPECT_EQ(rows.rowCount(), 0);
    EXPECT_EQ(rows.selectedCount(), 0);
}

}  // namespace
