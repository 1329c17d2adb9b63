import QtQuick 2.15
import QtQuick.Layouts 1.15
import QtQml.Models 2.15
import twcomponents 2.0
import QmlExecutor 1.0
import TlsResourcesModel 1.0
import "../Panels"
import "../Parts"
import "Resources"

// What the user reaches through TLS servers: as a tree below the servers, or as a list.
Rectangle {
    id: page

    property bool isTree: true
    property var selected: ({})  // the item, or nothing

    readonly property bool isServer: selected.type === TlsResourcesModel.Server && selected.id !== 0
    readonly property bool isResource: selected.type !== undefined && selected.type !== TlsResourcesModel.Server
    readonly property bool isOwn: isResource && selected.serverId === 0

    // Indexes change with every refresh, at any time. What is to be kept is known by its type and id.
    // Resources that came without an id share one: the rest tells them apart.
    function indexOf(item) {
        var found = [], none = tlsResourcesModel.index(-1, 0)
        function isLike(index, names) {
            var other = tlsResourcesModel.getItem(index)
            return names.every(function(name) { return other[name] === item[name] })
        }
        function search(parent) {
            for (var row = 0; row < tlsResourcesModel.rowCount(parent); ++row) {
                var index = tlsResourcesModel.index(row, 0, parent)
                if (isLike(index, ["type", "id"])) found.push(index)
                search(index)
            }
        }
        search(none)
        if (found.length > 1)
            found = found.filter(function(index) { return isLike(index, ["name", "host", "remotePort"]) })
        return found.length ? found[0] : none
    }

    // The selected item as it is by now.
    function current() {
        return tlsResourcesModel.getItem(isTree ? tree.selection.currentIndex
                                                : tlsResourcesModel.index(table.selectionSource.selection()[0], 0))
    }

    function open(item) {
        if (item.type !== TlsResourcesModel.Server) resourcePanel.edit(item)
        else if (item.id !== 0) serverPanel.edit(item)
    }
    function remove(item) {
        var isShared = item.type === TlsResourcesModel.Server
        var text = (isShared ? qsTr("Are you sure you want to delete the selected server and all its resources?")
                             : qsTr("Are you sure you want to delete the selected resource?")) + "\n\n" + item.name
        if (isShared) text += "\n\n" + qsTr("It will be deleted for all users of this computer.")
        mainWindow.confirmDeletion(qsTr("Confirmation"), text, function() { tlsResourcesModel.removeItem(indexOf(item)) })
    }

    function showView(tree) {
        if (tree === isTree) return
        view.save()
        isTree = tree
        selected = {}
        if (isTree) tlsResourcesModel.switchToTree()
        else tlsResourcesModel.switchToList()
        view.restore()
    }

    color: ThemeState.currentTheme.defaultWindowColor

    // How the views are, from one refresh to the next.
    QtObject {
        id: view

        property var expanded: [0]  // servers; at first, the group of what the user has added
        property real treeY: 0
        property real listY: 0

        function topLevel() {
            var indexes = []
            for (var row = 0; row < tlsResourcesModel.rowCount(); ++row) indexes.push(tlsResourcesModel.index(row, 0))
            return indexes
        }
        function save() {
            if (!isTree) return listY = table.contentY
            treeY = tree.contentY
            if (tlsResourcesModel.rowCount())
                expanded = topLevel().filter(tree.isExpanded).map(function(index) { return tlsResourcesModel.getItem(index).id })
        }
        function restore() {
            if (!isTree) return table.scrollTo(listY)
            topLevel().forEach(function(index) {
                if (expanded.includes(tlsResourcesModel.getItem(index).id)) tree.expand(index)
            })
            tree.scrollTo(treeY)
        }
    }
    TlsResourcesModel {
        id: tlsResourcesModel
        onFavoritesUpdated: systemTray.refreshFavorites()
        onModelDataAboutToBeRefreshed: {
            view.save()
            tree.selection.clear()
        }
        onModelDataRefreshed: Qt.callLater(view.restore)
        onResourceAddedByUser: {
            view.save()
            view.expanded = view.expanded.concat([0])
            Qt.callLater(view.restore)
        }
    }
    Connections {
        target: Executor
        function onTlsResourcesConfigUpdated() { tlsResourcesModel.refresh() }
    }

    ColumnLayout {
        anchors { fill: parent; margins: 16 }
        spacing: 8

        TWToolBar {
            Layout.fillWidth: true
            spacing: 2

            TWDropDown {
                type: TWButtonType.InlineAccent
                text: qsTr("Add")
                toolTipText: qsTr("Add resource")
                menuWidth: 160
                menu: TWContextMenu {
                    TWContextMenuItem { text: qsTr("Resource"); onClicked: resourcePanel.edit(null) }
                    TWContextMenuItem { text: qsTr("Server"); onClicked: serverPanel.edit(null) }
                }
            }
            TWTButton {
                text: qsTr("Edit")
                iconItem.name: "base-actions_edit"
                enabled: isServer || isOwn
                onClicked: page.open(current())
            }
            TWTButton {
                text: qsTr("Delete")
                iconItem.name: "base-actions_delete"
                enabled: isServer || isOwn
                onClicked: remove(current())
            }
            TWTButton {
                text: qsTr("Make favorites")
                iconItem.name: "base-actions_favorite"
                enabled: selected.type === TlsResourcesModel.ProxyResource
                onClicked: tlsResourcesModel.toggleIsFavoriteFlag(indexOf(current()))
            }
            TWTButton {
                text: qsTr("Update configuration")
                iconItem.name: "base-actions_refresh"
                enabled: isServer
                onClicked: Executor.checkConfigUpdateForServer(current().host)
            }
            TWDropDown {
                type: TWButtonType.Inline
                contentType: TWButtonContentType.IconOnly
                text: qsTr("List/tree")
                iconItem.name: "display_view"
                menuWidth: 160
                menu: TWContextMenu {
                    TWContextMenuItem {
                        text: qsTr("Tree")
                        contentType: TWContextMenuItem.Icon
                        iconItem.name: "view_treetable"
                        onClicked: showView(true)
                    }
                    TWContextMenuItem {
                        text: qsTr("List")
                        contentType: TWContextMenuItem.Icon
                        iconItem.name: "view_list"
                        onClicked: showView(false)
                    }
                }
            }
            SearchField {
                id: search
                Layout.fillWidth: true
                Layout.leftMargin: 6
            }
        }
        TWTreeView {
            id: tree

            // The group of what the user has added is no item, and arrow keys pass over it.
            function passOver(group, previous) {
                var place = rows.positionOf(group), before = previous.valid ? rows.positionOf(previous) : -1
                if (before === place - 1) {
                    expand(group)
                    move(place + 1)
                } else if (before === place + 1 && place > 0) {
                    move(place - 1)
                } else if (previous.valid) {
                    selection.setCurrentIndex(previous, ItemSelectionModel.ClearAndSelect)
                } else {
                    selection.clear()
                }
            }

            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: isTree
            sourceModel: isTree ? tlsResourcesModel : null
            filterString: search.text
            emptyDataText: qsTr("No Data")
            selection.onCurrentChanged: {
                var item = tlsResourcesModel.getItem(current)
                if (item.type === TlsResourcesModel.Server && item.id === 0) Qt.callLater(passOver, current, previous)
                else selected = item
            }
            onRowDoubleClick: page.open(tlsResourcesModel.getItem(index))

            TWTreeViewColumn {
                role: "name"
                title: qsTr("Resource")
                width: 450
                minimumWidth: 350
                headerTitleIconName: "base-actions_favorite"
                customDelegate: ResourceName {
                    isResource: customStyleData.style.depth > 0
                    type: customStyleData.cells[2] || 0
                    status: customStyleData.cells[3] || "good"
                    isFavorite: Boolean(customStyleData.cells[4])
                }
            }
            TWTreeViewColumn { role: "host"; title: qsTr("Address") }
            TWTreeViewColumn { role: "type"; visible: false }
            TWTreeViewColumn { role: "status"; visible: false }
            TWTreeViewColumn { role: "isFavorite"; visible: false }
        }
        TWTableView {
            id: table
            Layout.fillWidth: true
            Layout.fillHeight: true
            visible: !isTree
            enabled: !isTree
            sourceModel: isTree ? null : tlsResourcesModel
            filterString: search.text
            pagingEnabled: true
            sortIndicatorColumn: 1
            emptyDataText: qsTr("No Data")
            rows.onSelectedCountChanged: {
                var chosen = selectionSource.selection()
                selected = chosen.length === 1 ? tlsResourcesModel.getItem(tlsResourcesModel.index(chosen[0], 0)) : {}
            }
            onRowDoubleClick: page.open(tlsResourcesModel.getItem(tlsResourcesModel.index(rowInModel, 0)))

            TWTableViewColumn {
                role: "isFavorite"
                textOf: function(isFavorite) { return isFavorite ? qsTr("Favorite") : "" }
                width: 50
                resizable: false
                enableFilter: false
                headerTitleIconSource: "qrc:/icons/icons_2.0/16x16/base-actions/base-actions_favorite.svg"
                customDelegate: Item {
                    TWIcon {
                        anchors.centerIn: parent
                        visible: Boolean(customStyleData.value)
                        name: "base-actions_favorite"
                    }
                }
            }
            TWTableViewColumn {
                role: "name"
                title: qsTr("Resource")
                width: 300
                minimumWidth: 250
                enableSort: true
                customDelegate: ResourceName {
                    type: customStyleData.cells[4] || 0
                    status: customStyleData.cells[5] || "good"
                }
            }
            TWTableViewColumn {
                role: "host"
                title: qsTr("Address")
                width: 300
                minimumWidth: 250
                enableSort: true
            }
            TWTableViewColumn {
                role: "serverDescription"
                title: qsTr("Server")
                minimumWidth: 150
                enableSort: true
            }
            TWTableViewColumn { role: "type"; visible: false }
            TWTableViewColumn { role: "status"; visible: false }
        }
        PagingBar {
            Layout.fillWidth: true
            table: table
            countsFromOne: true
        }
    }

    TlsResourcePanel {
        id: resourcePanel
        model: tlsResourcesModel
        onSaved: item ? tlsResourcesModel.setResourceParams(indexOf(item), values) : tlsResourcesModel.addResource(values)
    }
    TlsServerPanel {
        id: serverPanel
        model: tlsResourcesModel
        onSaved: item ? tlsResourcesModel.setServerParams(indexOf(item), values) : tlsResourcesModel.addServer(values)
    }
}
