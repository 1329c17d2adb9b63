import QtQuick 2.15
import QtQuick.Layouts 1.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// The steps of a wizard.
T.Container {
    id: control

    implicitWidth: implicitContentWidth
    implicitHeight: 40
    Accessible.role: Accessible.Pane

    contentItem: RowLayout {
        spacing: 0
        Repeater {
            model: control.contentModel
        }
        Item {
            Layout.fillWidth: true
            Layout.preferredWidth: 0
        }
    }
}
