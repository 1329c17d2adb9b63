import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// The steps of a wizard.
T.Container {
    id: control

    implicitWidth: contentWidth
    implicitHeight: 40
    contentItem: ListView {
        model: control.contentModel
        currentIndex: control.currentIndex
        orientation: ListView.Horizontal
        interactive: false
    }
}
