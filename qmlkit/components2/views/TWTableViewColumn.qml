import QtQuick 2.15
import twcomponents 2.0
import "../parts"

ViewColumn {
    property var inlineTypeRole  // plain text, as any column without a delegate

    // A choice in the header of what the cells must be; an empty value lets all of them through.
    property int headerSearchType: TWTableHeaderSearchType.None
    readonly property HeaderSearch comboBoxHeaderSearchItem: HeaderSearch {}
}
