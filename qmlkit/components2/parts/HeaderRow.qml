import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// The titles of the columns. A click on one sorts, a pull at its right edge resizes.
Item {
    id: control

    property Item view

    Row {
        x: 1
        Repeater {
            model: control.view.columns.length

            T.AbstractButton {
                id: cell

                readonly property int number: index
                readonly property ViewColumn column: control.view.columns[index]
                readonly property bool sorted: column.enableSort && control.view.rows.sortColumn === index
                readonly property SardenaTheme theme: control.view.theme
                readonly property color ink: hovered && column.enableSort ? theme.text : theme.muted

                width: control.view.columnWidths[index] || 0
                height: control.height
                z: -index  // its right edge lies over the next cell
                visible: column.visible
                leftPadding: 12
                focusPolicy: column.enableSort ? Qt.StrongFocus : Qt.NoFocus
                hoverEnabled: true
                Accessible.ignored: !column.enableSort
                Accessible.name: column.title
                onClicked: if (column.enableSort) control.view.sortBy(index)
                Keys.onReturnPressed: clicked()
                Keys.onEnterPressed: clicked()

                contentItem: Item {
                    TWIcon {
                        id: icon
                        anchors.verticalCenter: parent.verticalCenter
                        // Alone it stands above those of the rows.
                        x: title.text ? 0 : (parent.width - 8 - width) / 2
                        visible: String(cell.column.headerTitleIconSource)
                        source: cell.column.headerTitleIconSource
                        color: cell.ink
                    }
                    Label {
                        id: title
                        x: icon.visible ? 24 : 0
                        anchors.verticalCenter: parent.verticalCenter
                        width: Math.min(implicitWidth, parent.width - x - (arrow.visible ? 20 : 8))
                        type: TWTextType.Small
                        font.weight: Font.DemiBold
                        elide: Text.ElideRight
                        text: cell.column.title
                        color: cell.ink
                    }
                    TWIcon {
                        id: arrow
                        anchors { left: title.right; leftMargin: 6; verticalCenter: parent.verticalCenter }
                        width: 12
                        height: 12
                        visible: cell.sorted
                        name: control.view.rows.descending ? "table_table_down" : "table_table_up"
                        color: cell.ink
                    }
                    Loader {
                        anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
                        active: cell.column.headerSearchType === TWTableHeaderSearchType.ComboBox
                        sourceComponent: HeaderFilter {
                            search: cell.column.comboBoxHeaderSearchItem
                            onChosen: control.view.want(cell.number, value)
                        }
                    }
                }
                FocusRing {
                    anchors.margins: 2
                    visible: cell.visualFocus
                }
                MouseArea {
                    anchors { right: parent.right; rightMargin: -4; top: parent.top; bottom: parent.bottom }
                    width: 8
                    enabled: cell.column.resizable && index < control.view.lastColumn
                    cursorShape: enabled ? Qt.SplitHCursor : Qt.ArrowCursor
                    preventStealing: true
                    onPositionChanged: {
                        var right = mapToItem(cell, mouse.x, 0).x
                        cell.column.width = Math.max(cell.column.minimumWidth, right)
                    }
                    Rectangle {
                        anchors.centerIn: parent
                        width: 1
                        height: 16
                        visible: parent.enabled && control.view.hovered
                        color: control.view.theme.line
                    }
                }
            }
        }
    }
    Rectangle {
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
        height: 1
        color: control.view.theme.line
    }
}
