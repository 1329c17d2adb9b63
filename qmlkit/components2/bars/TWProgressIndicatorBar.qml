import QtQuick 2.15
import QtQuick.Layouts 1.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// The steps of a wizard.
T.Container {
    id: control

    implicitWidth: steps.implicitWidth
    implicitHeight: steps.implicitHeight

    contentItem: Item {
        RowLayout {
            id: steps
            anchors.fill: parent
            spacing: 0
            Repeater {
                model: control.contentModel
            }
            Item { Layout.fillWidth: true }
        }
    }
}
