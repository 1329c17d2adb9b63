import QtQuick 2.15
import QtQuick.Templates 2.15 as T
import twcomponents 2.0

// One line to type, with a message below it. A field whose label stands beside it gets that label as
// its Accessible.name.
FocusScope {
    id: control

    property alias text: input.text
    property alias placeholderText: input.placeholderText
    property alias validator: input.validator
    property alias acceptableInput: input.acceptableInput
    property alias echoMode: input.echoMode
    property alias hovered: input.hovered
    property string toolTipText

    // The message: an error, or else a hint.
    property bool isError: false
    property string errorMessage
    property string infoMessage
    property bool infoMessageVisible: false

    // What stands in the field beside the text.
    property int content: TWTextFieldContent.ClearButton
    property int counterType: TWTextFieldCounterType.Regular
    property alias textFieldIconItem: icon
    property alias actionButton: action

    property alias textFieldItem: input
    property alias backgroundItem: frame

    signal textEdited()
    signal returnPressed()
    signal clearButtonPressed()
    signal actionButtonPressed()
    signal counterIncreasePressed()
    signal counterDecreasePressed()

    implicitWidth: 200
    implicitHeight: message.visible ? 52 : 32
    Accessible.ignored: true

    T.TextField {
        id: input
        width: parent.width
        height: 32
        leftPadding: icon.visible ? 32 : 10
        rightPadding: 32
        verticalAlignment: TextInput.AlignVCenter
        focus: true
        hoverEnabled: true
        font.family: "Open Sans"
        font.pixelSize: 14
        color: ThemeState.currentTheme.text
        selectionColor: ThemeState.currentTheme.accent
        selectByMouse: true
        Accessible.name: control.Accessible.name || placeholderText || control.toolTipText
        onTextEdited: control.textEdited()
        Keys.onReturnPressed: control.returnPressed()
        Keys.onEnterPressed: control.returnPressed()

        background: Rectangle {
            id: frame
            radius: 6
            color: ThemeState.currentTheme.surface
            border.color: control.isError ? ThemeState.currentTheme.error : ThemeState.currentTheme.fieldBorder
        }
        TWText {
            anchors { left: parent.left; leftMargin: parent.leftPadding; verticalCenter: parent.verticalCenter }
            visible: !input.text
            text: input.placeholderText
            color: ThemeState.currentTheme.muted
        }
        TWIcon {
            id: icon
            anchors { left: parent.left; leftMargin: 10; verticalCenter: parent.verticalCenter }
            visible: control.content === TWTextFieldContent.TextFieldIcon
        }
        TWButton {
            id: action
            anchors.right: parent.right
            visible: control.content === TWTextFieldContent.ActionButton
            type: TWButtonType.Inline
            contentType: TWButtonContentType.IconOnly
            onClicked: control.actionButtonPressed()
        }
    }
    TWText {
        id: message
        y: 36
        width: parent.width
        visible: text
        type: TWTextType.Small
        text: control.isError ? control.errorMessage : control.infoMessageVisible ? control.infoMessage : ""
        color: control.isError ? ThemeState.currentTheme.error : ThemeState.currentTheme.muted
    }
}
