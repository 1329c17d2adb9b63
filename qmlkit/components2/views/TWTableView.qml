import QtQuick 2.15
import twcomponents 2.0

FocusScope {
    id: control

    default property list<TWTableViewColumn> columns
    property var sourceModel
    property string filterString
    property bool pagingEnabled: false
    property int elementsInPage: 25
    property int currentPage: 1
    readonly property int numberOfPage: pagingEnabled ? Math.ceil(view.count / elementsInPage) : 0
    property string emptyDataText
    property bool deselectingInSingleMode: true
    property int sortIndicatorColumn: 0
    property int sortIndicatorOrder: Qt.AscendingOrder
    property alias contentY: view.contentY

    readonly property QtObject selectionSource: QtObject {
        property var rows: []
        readonly property int count: rows.length
        function selection() { return rows }
        function select(row) { if (rows.indexOf(row) < 0) rows = rows.concat([row]) }
        function deselect(row) { rows = rows.filter(function (other) { return other !== row }) }
        function clear() { rows = [] }
    }

    signal rowDoubleClick(int rowInModel)

    implicitWidth: 400
    implicitHeight: 200

    ListView {
        id: view
        anchors.fill: parent
        clip: true
        model: control.sourceModel
        delegate: TWListViewTextDelegate {
            text: control.columns.length > 1 && model[control.columns[1].role] || ""
            highlighted: control.selectionSource.rows.indexOf(index) >= 0
            onClicked: { control.selectionSource.clear(); control.selectionSource.select(index) }
            onDoubleClicked: control.rowDoubleClick(index)
        }
    }
}
