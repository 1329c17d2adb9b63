#include "qmlkit/rows.h"

#include <QCollator>
#include <QDateTime>
#include <QRegularExpression>
#include <algorithm>
#include <numeric>
#include <variant>

namespace {

/// Of a column whose role the source lacks: its cells are empty.
constexpr int noRole = -1;

/// What a cell is sorted by. Numbers come before texts.
using SortKey = std::variant<double, QCollatorSortKey>;

SortKey sortKey(const QVariant& value, const QCollator& collator) {
    switch (value.userType()) {
        case QMetaType::Bool:
        case QMetaType::Int:
        case QMetaType::UInt:
        case QMetaType::LongLong:
        case QMetaType::ULongLong:
        case QMetaType::Double:
            return value.toDouble();
        case QMetaType::QDate:
        case QMetaType::QDateTime:
            return double(value.toDateTime().toMSecsSinceEpoch());
        default:
            return collator.sortKey(value.toString());
    }
}

/// "Branch 2" before "Branch 17", in any letter case.
QCollator textOrder() {
    const QLocale locale;
    // The C locale knows no such order.
    QCollator collator(locale.language() == QLocale::C ? QLocale(QLocale::English) : locale);
    collator.setNumericMode(true);
    collator.setCaseSensitivity(Qt::CaseInsensitive);
    return collator;
}

QRegularExpression wildcards(const QString& filter) {
    return QRegularExpression(
        QRegularExpression::escape(filter).replace("\\*", ".*").replace("\\?", "."));
}

}  // namespace

Rows::Rows(QObject* parent) : QAbstractListModel(parent) {
    setSelection(new QItemSelectionModel(nullptr, this));
}

// ---- Settings

void Rows::setSource(QAbstractItemModel* source) {
    if (source == source_) return;
    if (source_) source_->disconnect(this);
    source_ = source;
    selection_->clear();
    selection_->setModel(source);
    expanded_.clear();
    folded_.clear();

    const auto becomesStale = [this] { stale_ = true; };
    // What is selected may have another row number now.
    const auto changed = [this] {
        stale_ = true;
        arrangeLater();
        emit selectedCountChanged();
    };
    // Rows that are gone must not stay on the screen to be clicked.
    const auto lost = [this] {
        stale_ = true;
        arrange();
        emit selectedCountChanged();
    };
    if (source) {
        using Model = QAbstractItemModel;
        connect(source, &Model::modelAboutToBeReset, this, [this] {
            selection_->clear();
            expanded_.clear();
            folded_.clear();
            stale_ = true;
        });
        connect(source, &Model::rowsAboutToBeRemoved, this, becomesStale);
        connect(source, &Model::rowsAboutToBeInserted, this, becomesStale);
        connect(source, &Model::rowsAboutToBeMoved, this, becomesStale);
        connect(source, &Model::layoutAboutToBeChanged, this, becomesStale);
        connect(source, &Model::modelReset, this, lost);
        connect(source, &Model::rowsRemoved, this, lost);
        connect(source, &Model::rowsInserted, this, changed);
        connect(source, &Model::rowsMoved, this, changed);
        connect(source, &Model::layoutChanged, this, changed);
        connect(source, &Model::dataChanged, this, &Rows::forgetCells);
        connect(source, &QObject::destroyed, this, lost);
    }
    emit sourceChanged();
    changed();
}

void Rows::setSelection(QItemSelectionModel* selection) {
    if (selection_) selection_->disconnect(this);
    selection_ = selection;
    selection_->setModel(source_);
    connect(selection, &QItemSelectionModel::selectionChanged, this, &Rows::showSelection);
    connect(selection, &QItemSelectionModel::currentChanged, this, &Rows::showSelection);
    emit selectedCountChanged();
}

void Rows::setTree(bool tree) {
    tree_ = tree;
    stale_ = true;
    emit sourceChanged();
    arrangeLater();
}

void Rows::setColumns(const QStringList& roles) {
    if (roles == columns_) return;
    columns_ = roles;
    stale_ = true;
    emit columnsChanged();
    arrangeLater();
}

void Rows::setSearched(const QList<int>& columns) {
    if (columns == searched_) return;
    searched_ = columns;
    for (auto& entry : entries_) entry.text.reset();
    emit columnsChanged();
    arrangeLater();
}

void Rows::setFilter(const QString& filter) {
    if (filter == filter_) return;
    filter_ = filter;
    folded_.clear();
    emit filterChanged();
    setPage(1);
    arrangeLater();
}

void Rows::setWanted(const QVariantMap& wanted) {
    if (wanted == wanted_) return;
    wanted_ = wanted;
    emit filterChanged();
    setPage(1);
    arrangeLater();
}

void Rows::setSortColumn(int column) {
    if (column == sortColumn_) return;
    sortColumn_ = column;
    order_.clear();
    emit orderChanged();
    arrangeLater();
}

void Rows::setDescending(bool descending) {
    if (descending == descending_) return;
    descending_ = descending;
    order_.clear();
    emit orderChanged();
    arrangeLater();
}

void Rows::setPageSize(int size) {
    if (size == pageSize_) return;
    pageSize_ = size;
    emit pagesChanged();
    arrangeLater();
}

void Rows::setPage(int page) {
    if (page == page_) return;
    page_ = page;
    emit pagesChanged();
    arrangeLater();
}

// ---- The source

void Rows::takeStructure() {
    stale_ = false;
    entries_.clear();
    order_.clear();
    roles_.clear();
    if (!source_) return;
    const auto names = source_->roleNames();
    for (const auto& column : columns_) roles_.push_back(names.key(column.toUtf8(), noRole));
    takeChildren({}, -1, 0);
    // Models of QML have no roles before their first row.
    for (size_t i = 0; !entries_.empty() && i < roles_.size(); ++i) {
        if (roles_[i] != noRole || columns_[i].isEmpty() || unknown_.contains(columns_[i]))
            continue;
        unknown_ += columns_[i];
        qWarning("The rows have no \"%s\"", qPrintable(columns_[i]));
    }
}

void Rows::takeChildren(const QModelIndex& parent, int parentEntry, int depth) {
    const int count = source_->rowCount(parent);
    for (int row = 0; row < count; ++row) {
        const QModelIndex index = source_->index(row, 0, parent);
        entries_.push_back({index, parentEntry, depth, {}, {}});
        if (tree_) takeChildren(index, int(entries_.size()) - 1, depth + 1);
    }
}

void Rows::forgetCells(const QModelIndex& first, const QModelIndex& last) {
    if (!stale_)
        for (auto& entry : entries_)
            if (entry.index.row() >= first.row() && entry.index.row() <= last.row() &&
                entry.index.parent() == first.parent()) {
                entry.cells.clear();
                entry.text.reset();
            }
    order_.clear();
    arrangeLater();
}

const QVariant& Rows::cell(const Entry& entry, int column) const {
    entry.cells.resize(roles_.size());
    auto& cell = entry.cells[column];
    static const QVariant nothing;
    if (!cell && (stale_ || !source_ || roles_[column] == noRole)) return nothing;
    if (!cell) cell = source_->data(entry.index, roles_[column]);
    return *cell;
}

const QString& Rows::text(const Entry& entry) const {
    if (!entry.text) {
        entry.text = "";
        for (const int column : searched_)
            *entry.text += cell(entry, column).toString().toCaseFolded() + '\n';
    }
    return *entry.text;
}

// ---- Choosing and ordering

void Rows::arrangeLater() {
    if (unsettled_) return;
    unsettled_ = true;
    QMetaObject::invokeMethod(this, &Rows::settle, Qt::QueuedConnection);
}

void Rows::settle() {
    if (unsettled_) arrange();
}

void Rows::arrange() {
    unsettled_ = false;
    if (stale_) takeStructure();
    if (order_.empty()) order_ = sorted();

    const auto match = matches();
    std::vector<bool> isOpen(entries_.size());
    found_.clear();
    topLevelCount_ = 0;
    for (const int i : order_) {
        const auto& entry = entries_[i];
        if (!match[i] || (entry.parent >= 0 && !isOpen[entry.parent])) continue;
        isOpen[i] = tree_ && isExpanded(entry.index);
        found_.push_back(i);
        topLevelCount_ += entry.depth == 0;
    }

    const int count = int(found_.size());
    pageCount_ = pageSize_ > 0 ? (count + pageSize_ - 1) / pageSize_ : 0;
    // A source without rows is often filled again at once.
    if (pageCount_ > 0) page_ = std::clamp(page_, 1, pageCount_);
    const int begin = pageCount_ > 0 ? (page_ - 1) * pageSize_ : 0;
    const int end = pageSize_ > 0 ? std::min(count, begin + pageSize_) : count;
    show({found_.begin() + begin, found_.begin() + end});
    deselectHidden();
    emit topLevelCountChanged();
    emit pagesChanged();
}

std::vector<int> Rows::sorted() const {
    std::vector<int> order(entries_.size());
    std::iota(order.begin(), order.end(), 0);
    if (tree_ || sortColumn_ < 0 || sortColumn_ >= int(roles_.size())) return order;

    const QCollator collator = textOrder();
    std::vector<SortKey> keys;
    keys.reserve(entries_.size());
    for (const auto& entry : entries_) keys.push_back(sortKey(cell(entry, sortColumn_), collator));
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) {
        return descending_ ? keys[b] < keys[a] : keys[a] < keys[b];
    });
    return order;
}

std::vector<bool> Rows::matches() const {
    std::vector<bool> match(entries_.size(), true);
    const QString filter = filter_.toCaseFolded();
    const bool wild = filter.contains('*') || filter.contains('?');
    const auto pattern = wildcards(filter);
    for (size_t i = 0; i < entries_.size(); ++i) {
        if (!filter.isEmpty()) {
            const QString& text = this->text(entries_[i]);
            match[i] = wild ? pattern.match(text).hasMatch() : text.contains(filter);
        }
        for (auto want = wanted_.begin(); match[i] && want != wanted_.end(); ++want) {
            const QString value = want->toString();
            const int column = want.key().toInt();
            match[i] = value.isEmpty() || cell(entries_[i], column).toString() == value;
        }
    }
    for (size_t i = entries_.size(); i-- > 0;)
        if (match[i] && entries_[i].parent >= 0) match[entries_[i].parent] = true;
    return match;
}

/// The view hears of rows that come and go at the end, and of other content in those before. So it
/// keeps its items and its place, whatever is sorted, found or folded.
void Rows::show(std::vector<int> entries) {
    const int before = int(shown_.size());
    const int after = int(entries.size());
    if (after > before) beginInsertRows({}, before, after - 1);
    if (after < before) beginRemoveRows({}, after, before - 1);
    shown_ = std::move(entries);
    if (after > before) endInsertRows();
    if (after < before) endRemoveRows();
    if (const int kept = std::min(before, after)) emit dataChanged(index(0), index(kept - 1));
}

// ---- The view

int Rows::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : int(shown_.size());
}

QVariant Rows::data(const QModelIndex& index, int role) const {
    if (!checkIndex(index, CheckIndexOption::IndexIsValid)) return {};
    const int number = shown_[index.row()];
    if (number >= int(entries_.size())) return {};  // about to be removed
    const auto& entry = entries_[number];
    switch (role) {
        case Cells: {
            QVariantList cells;
            for (size_t i = 0; i < roles_.size(); ++i) cells += cell(entry, int(i));
            return cells;
        }
        case Depth:
            return entry.depth;
        case HasChildren:
            return number + 1 < int(entries_.size()) && entries_[number + 1].parent == number;
    }
    if (stale_) return {};
    switch (role) {
        case Index:
            return entry.index;
        case IsExpanded:
            return isExpanded(entry.index);
        case IsSelected:
            return selection_->isSelected(entry.index);
        case IsCurrent:
            return selection_->currentIndex() == entry.index;
    }
    return {};
}

QHash<int, QByteArray> Rows::roleNames() const {
    return {{Cells, "cells"},           {Index, "sourceIndex"},
            {Depth, "depth"},           {HasChildren, "hasChildren"},
            {IsExpanded, "isExpanded"}, {IsSelected, "isSelected"},
            {IsCurrent, "isCurrent"}};
}

QModelIndex Rows::sourceIndex(int position) {
    settle();
    return position >= 0 && position < int(shown_.size()) ? entries_[shown_[position]].index
                                                          : QModelIndex();
}

QModelIndex Rows::topLevelIndex(int number, int column) {
    settle();
    for (const int i : found_)
        if (entries_[i].depth == 0 && number-- == 0)
            return entries_[i].index.siblingAtColumn(column);
    return {};
}

int Rows::positionOf(const QModelIndex& index) {
    settle();
    const auto found = std::find_if(shown_.begin(), shown_.end(), [&](int i) {
        return entries_[i].index == index.siblingAtColumn(0);
    });
    return found == shown_.end() ? -1 : int(found - shown_.begin());
}

void Rows::turnTo(int sourceRow) {
    settle();
    const auto found = std::find(found_.begin(), found_.end(), sourceRow);
    if (found == found_.end()) return;
    const int position = int(found - found_.begin());
    if (pageSize_ > 0) setPage(position / pageSize_ + 1);
    settle();
    emit turnedTo(pageSize_ > 0 ? position % pageSize_ : position);
}

bool Rows::isExpanded(const QModelIndex& index) const {
    return filter_.isEmpty() ? expanded_.contains(index) : !folded_.contains(index);
}

void Rows::setExpanded(const QModelIndex& index, bool expanded) {
    if (!index.isValid()) return;
    auto& changed = filter_.isEmpty() ? expanded_ : folded_;
    if (expanded == filter_.isEmpty())
        changed.insert(index);
    else
        changed.remove(index);
    arrangeLater();
}

// ---- Selection

int Rows::selectedCount() const {
    int count = 0;
    for (const auto& range : selection_->selection()) count += range.height();
    return count;
}

void Rows::pick(int position, int modifiers) {
    const QModelIndex index = sourceIndex(position);
    if (!index.isValid()) return;
    const int anchor = modifiers & Qt::ShiftModifier ? positionOf(anchor_) : -1;
    if (anchor >= 0) {
        QItemSelection range;
        for (int i = std::min(anchor, position); i <= std::max(anchor, position); ++i)
            range.select(sourceIndex(i), sourceIndex(i));
        selection_->select(range, QItemSelectionModel::ClearAndSelect);
    } else {
        selection_->select(index, modifiers & Qt::ControlModifier
                                      ? QItemSelectionModel::Toggle
                                      : QItemSelectionModel::ClearAndSelect);
        anchor_ = index;
    }
    selection_->setCurrentIndex(index, QItemSelectionModel::NoUpdate);
}

QList<int> Rows::selectedRows() {
    settle();
    QSet<int> selected;
    for (const auto& range : selection_->selection())
        for (int row = range.top(); row <= range.bottom(); ++row) selected += row;
    QList<int> rows;
    for (const int i : order_)
        if (selected.contains(i)) rows += i;
    return rows;
}

void Rows::select(int sourceRow, bool selected) {
    if (!source_) return;
    const QModelIndex index = source_->index(sourceRow, 0);
    if (selected && positionOf(index) < 0) return;
    selection_->select(index,
                       selected ? QItemSelectionModel::Select : QItemSelectionModel::Deselect);
    if (!selected) return;
    anchor_ = index;
    selection_->setCurrentIndex(index, QItemSelectionModel::NoUpdate);
}

void Rows::deselectHidden() {
    if (selection_->hasSelection()) {
        QSet<QModelIndex> shown;
        for (const int i : shown_) shown += entries_[i].index;
        QItemSelection hidden;
        for (const QModelIndex& index : selection_->selectedIndexes())
            if (!shown.contains(index)) hidden.select(index, index);
        if (!hidden.empty()) selection_->select(hidden, QItemSelectionModel::Deselect);
    }
    if (selection_->currentIndex().isValid() && positionOf(selection_->currentIndex()) < 0)
        selection_->clearCurrentIndex();
}

void Rows::showSelection() {
    emit selectedCountChanged();
    if (!shown_.empty())
        emit dataChanged(index(0), index(int(shown_.size()) - 1), {IsSelected, IsCurrent});
}
