import QtQuick 2.15
import QtQuick.Layouts 1.15
import "../parts"

// A column that may be higher than its place. Where there is only text, arrow keys scroll.
Scroller {
    id: control

    default property alias items: column.data
    property alias spacing: column.spacing
    property bool textOnly: false
    property bool filled: false  // items with Layout.fillHeight get the room that is left

    padding: 16
    implicitWidth: column.implicitWidth + 2 * padding
    implicitHeight: contentHeight
    activeFocusOnTab: textOnly && clip
    Keys.onUpPressed: bar.decrease()
    Keys.onDownPressed: bar.increase()

    ColumnLayout {
        id: column
        x: control.padding
        y: control.padding
        width: control.width - 2 * control.padding
        spacing: 16
        // Not bound: where texts wrap, the layout finds its height only as somebody reads it, and tells of that at once.
        onImplicitHeightChanged: control.contentHeight = implicitHeight + 2 * control.padding
    }
    Binding {
        target: column
        property: "height"
        value: Math.max(control.contentHeight, control.height) - 2 * control.padding
        when: control.filled
        delayed: true  // a new height can change the implicit one
    }
    FocusRing {
        parent: control
        anchors.margins: 2
        visible: control.activeFocus
    }
}
