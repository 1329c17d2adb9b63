import QtQuick 2.15
import twcomponents 2.0

// Shows what was chosen elsewhere. A click, or Return, leads there.
TWTextField {
    id: field

    textFieldItem.readOnly: true
    content: TWTextFieldContent.ActionButton
    actionButton.iconItem.name: "base-actions_edit"
    Keys.onReturnPressed: if (actionButton.enabled) actionButtonPressed()
    Keys.onEnterPressed: if (actionButton.enabled) actionButtonPressed()

    Connections {
        target: field.textFieldItem
        function onPressed(event) { if (event.button === Qt.LeftButton && actionButton.enabled) actionButtonPressed() }
    }
}
