import QtQuick 2.15
import QtQml.Models 2.15
import twcomponents 2.0

// Speaks indexes of its source model everywhere.
FocusScope {
    id: control

    default property list<TWTreeViewColumn> columns
    property var sourceModel
    property string filterString
    property string emptyDataText
    property bool headerVisible: true
    property alias contentY: view.contentY

    readonly property QtObject model: QtObject {
        readonly property int count: view.count
        function index(row, column) { return control.sourceModel.index(row, column) }
        function mapToSource(index) { return index }
    }
    readonly property ItemSelectionModel selection: ItemSelectionModel { model: control.sourceModel || null }

    signal rowDoubleClick(var index)

    function expand(index) {}
    function isExpanded(index) { return false }

    implicitWidth: 400
    implicitHeight: 200

    ListView {
        id: view
        anchors.fill: parent
        clip: true
        model: control.sourceModel
        delegate: TWListViewTextDelegate {
            text: control.columns.length && model[control.columns[0].role] || ""
            highlighted: control.selection.currentIndex.row === index
            onClicked: control.selection.setCurrentIndex(control.sourceModel.index(index, 0), ItemSelectionModel.ClearAndSelect)
            onDoubleClicked: control.rowDoubleClick(control.sourceModel.index(index, 0))
        }
    }
}
