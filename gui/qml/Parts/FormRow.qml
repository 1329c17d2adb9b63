import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

// A control with its name beside it, which is also what people hear who don't see it.
RowLayout {
    id: row

    default property Item control
    property string text
    property real labelWidth: 0  // 0: all that the others leave
    property real controlWidth: 250
    property alias link: link  // what else can be done, if it has a text
    readonly property bool isRead: control instanceof Text  // and not filled in

    Layout.fillWidth: true
    spacing: 16

    onControlChanged: {
        control.parent = place
        if (!isRead) control.Accessible.name = Qt.binding(function() { return row.text })
        // Switches keep their size.
        if (control.checkable) control.anchors.verticalCenter = place.verticalCenter
        else control.width = Qt.binding(function() { return place.width })
    }

    TWText {
        Layout.fillWidth: !labelWidth
        Layout.preferredWidth: labelWidth
        Layout.alignment: Qt.AlignTop
        Layout.topMargin: 8
        type: TWTextType.Small
        wrapMode: Text.Wrap
        text: row.text
        enabled: Boolean(control) && control.enabled
        Accessible.ignored: !isRead
    }
    Item {
        id: place
        Layout.fillWidth: labelWidth  // narrower where the link would lie beyond the edge
        Layout.preferredWidth: row.controlWidth
        Layout.maximumWidth: row.controlWidth
        implicitHeight: Math.max(32, row.control.height)
    }
    TWButton {
        id: link
        Layout.alignment: Qt.AlignTop
        Layout.preferredHeight: 32
        visible: text
        type: TWButtonType.LinkAccent
        size: SizeTypes.XSmall
    }
    Item {
        Layout.fillWidth: true
        visible: labelWidth
    }
}
