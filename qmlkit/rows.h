// The rows that a table or a tree shows: those of any model, searched, sorted and cut into pages.
//
// Two steps lead there. The first takes over the source's structure: every row with its depth,
// whose cells are then read once and kept until the source changes them. The second, arrange(),
// chooses and orders. That is all a keystroke in a search field or a click on a header costs.
#pragma once

#include <QAbstractListModel>
#include <QItemSelectionModel>
#include <QPointer>
#include <QSet>
#include <optional>
#include <vector>

/// Everything outside speaks rows and indexes of the source; "position" is a row of this list.
class Rows : public QAbstractListModel {
    Q_OBJECT

    Q_PROPERTY(QAbstractItemModel* source MEMBER source_ WRITE setSource NOTIFY sourceChanged)
    /// With children; a table shows top-level rows only.
    Q_PROPERTY(bool tree MEMBER tree_ WRITE setTree NOTIFY sourceChanged)
    /// The role of each column, and which of them the search looks at.
    Q_PROPERTY(QStringList columns MEMBER columns_ WRITE setColumns NOTIFY columnsChanged)
    Q_PROPERTY(QList<int> searched MEMBER searched_ WRITE setSearched NOTIFY columnsChanged)

    /// Rows must contain this text, whose * and ? stand for others. Parents of hits stay, too.
    Q_PROPERTY(QString filter MEMBER filter_ WRITE setFilter NOTIFY filterChanged)
    /// By column, what its cells must be; without an entry, or with an empty one, anything.
    Q_PROPERTY(QVariantMap wanted MEMBER wanted_ WRITE setWanted NOTIFY filterChanged)
    /// Tables only; -1 keeps the source's order.
    Q_PROPERTY(int sortColumn MEMBER sortColumn_ WRITE setSortColumn NOTIFY orderChanged)
    Q_PROPERTY(bool descending MEMBER descending_ WRITE setDescending NOTIFY orderChanged)

    /// Pages count from 1; without a size there are none.
    Q_PROPERTY(int pageSize MEMBER pageSize_ WRITE setPageSize NOTIFY pagesChanged)
    Q_PROPERTY(int page READ page WRITE setPage NOTIFY pagesChanged)
    Q_PROPERTY(int pageCount READ pageCount NOTIFY pagesChanged)

    Q_PROPERTY(int topLevelCount READ topLevelCount NOTIFY topLevelCountChanged)
    Q_PROPERTY(int selectedCount READ selectedCount NOTIFY selectedCountChanged)
    /// Of the source, but only of rows that are shown: nobody deletes what he doesn't see. The list
    /// has one of its own until it gets another.
    Q_PROPERTY(QItemSelectionModel* selection READ selection WRITE setSelection NOTIFY
                   selectedCountChanged)

public:
    enum Role {
        Cells = Qt::UserRole,
        Index,
        Depth,
        HasChildren,
        IsExpanded,
        IsSelected,
        IsCurrent
    };

    explicit Rows(QObject* parent = nullptr);

    void setSource(QAbstractItemModel* source);
    void setTree(bool tree);
    void setColumns(const QStringList& roles);
    void setSearched(const QList<int>& columns);
    void setFilter(const QString& filter);
    void setWanted(const QVariantMap& wanted);
    void setSortColumn(int column);
    void setDescending(bool descending);
    void setPageSize(int size);
    void setPage(int page);

    int page() const { return page_; }
    int pageCount() const { return pageCount_; }
    int topLevelCount() const { return topLevelCount_; }
    int selectedCount() const;
    QItemSelectionModel* selection() const { return selection_; }
    void setSelection(QItemSelectionModel* selection);

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    Q_INVOKABLE QModelIndex sourceIndex(int position);
    Q_INVOKABLE QModelIndex topLevelIndex(int number, int column);
    /// -1 when the index isn't shown.
    Q_INVOKABLE int positionOf(const QModelIndex& index);
    /// The page that shows a row becomes the current one, and the view scrolls there.
    Q_INVOKABLE void turnTo(int sourceRow);

    Q_INVOKABLE bool isExpanded(const QModelIndex& index) const;
    Q_INVOKABLE void setExpanded(const QModelIndex& index, bool expanded);

    /// What a click or an arrow key does to the selection: Ctrl adds or removes, Shift extends.
    Q_INVOKABLE void pick(int position, int modifiers);
    /// The selected rows of the source, in the order in which they are shown.
    Q_INVOKABLE QList<int> selectedRows();
    /// Selects nothing that isn't shown.
    Q_INVOKABLE void select(int sourceRow, bool selected);

signals:
    void sourceChanged();
    void columnsChanged();
    void filterChanged();
    void orderChanged();
    void pagesChanged();
    void topLevelCountChanged();
    void selectedCountChanged();
    void turnedTo(int position);

private:
    struct Entry {
        QModelIndex index;
        int parent;  // its place among the entries, or -1
        int depth;
        mutable std::vector<std::optional<QVariant>> cells;
        mutable std::optional<QString> text;  // what the search looks at
    };

    void takeStructure();
    void takeChildren(const QModelIndex& parent, int parentEntry, int depth);
    void forgetCells(const QModelIndex& first, const QModelIndex& last);
    const QVariant& cell(const Entry& entry, int column) const;
    const QString& text(const Entry& entry) const;

    /// At the latest before the next event; until then the view keeps what it shows.
    void arrangeLater();
    void settle();
    void arrange();
    std::vector<int> sorted() const;
    std::vector<bool> matches() const;
    void show(std::vector<int> entries);
    void deselectHidden();
    void showSelection();

    QPointer<QAbstractItemModel> source_;
    bool tree_ = false;
    QStringList columns_;
    QList<int> searched_;
    QString filter_;
    QVariantMap wanted_;
    int sortColumn_ = -1;
    bool descending_ = false;
    int pageSize_ = 0;
    int page_ = 1;
    int pageCount_ = 0;
    int topLevelCount_ = 0;

    std::vector<Entry> entries_;  // in the source's order, parents before their children
    std::vector<int> roles_;      // of the columns
    QStringList unknown_;         // columns whose role the source lacks, as the log knows already
    std::vector<int> order_;      // all entries, sorted; empty when that is to be done
    std::vector<int> found_;      // those that match, and in a tree aren't folded away
    std::vector<int> shown_;      // those of the current page
    bool stale_ = true;           // the source has other rows by now: its indexes mean nothing
    bool unsettled_ = false;

    QItemSelectionModel* selection_ = nullptr;
    QPersistentModelIndex anchor_;  // where Shift extends from
    QSet<QPersistentModelIndex> expanded_;
    QSet<QPersistentModelIndex> folded_;  // a search opens all but these
};
