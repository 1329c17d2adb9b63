import QtQuick 2.15
import twcomponents 2.0
import "../parts"

// One line to type, with a message below it. A field whose label stands beside it gets that label as
// its Accessible.name.
FocusScope {
    id: control

    property alias text: input.typed
    property string placeholderText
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

    // What stands in the field beside the text. The counter's buttons change nothing themselves.
    property int content: TWTextFieldContent.ClearButton
    property int counterType: TWTextFieldCounterType.Regular
    property alias textFieldIconItem: icon
    property alias actionButton: action

    property alias textFieldItem: input
    property alias backgroundItem: frame

    // By the user; returnPressed whether the text is valid or not. In a dialog, Return also answers it.
    signal textEdited()
    signal returnPressed()
    signal clearButtonPressed()
    signal actionButtonPressed()
    signal counterIncreasePressed()
    signal counterDecreasePressed()

    readonly property bool counts: content === TWTextFieldContent.CounterButton

    function tellReturn(event) {
        returnPressed()
        event.accepted = false
    }

    implicitWidth: 200
    implicitHeight: message.text ? message.y + message.height : 32
    Accessible.ignored: true

    TypedText {
        id: input

        readonly property string text: displayText  // all that screen readers get, even of passwords
        readonly property string label: control.Accessible.name || control.placeholderText || control.toolTipText

        width: control.width
        height: 32
        leftPadding: icon.visible ? 32 : 10
        rightPadding: Math.max(10, buttons.width)
        verticalAlignment: TextInput.AlignVCenter
        focus: true
        activeFocusOnTab: true
        hoverEnabled: true
        selectByMouse: true
        autoScroll: activeFocus  // a long text that is given shows its beginning
        renderType: ThemeState.textRendering
        font { family: "Open Sans"; pixelSize: 14 }
        color: ThemeState.currentTheme.text  // its frame tells whether it can be changed
        selectionColor: ThemeState.currentTheme.accent
        selectedTextColor: ThemeState.currentTheme.textOnAccent
        Accessible.name: label
        // Qt keeps the names of password fields to itself, and at first describes every field by its placeholderText.
        placeholderText: [Accessible.passwordEdit ? label : "", message.text].filter(Boolean).join(", ")
        Accessible.description: placeholderText
        Accessible.passwordEdit: echoMode !== TextInput.Normal
        persistentSelection: menu.item && menu.item.visible
        onPressed: if (event.button === Qt.RightButton) menu.popup()
        onTextEdited: control.textEdited()
        Keys.onPressed: {
            event.accepted = event.matches(StandardKey.Paste)
            // Ctrl+Shift+Insert does what the middle button does.
            if (event.accepted) TWClipboard.paste(input, event.modifiers === (Qt.ControlModifier | Qt.ShiftModifier))
        }
        Keys.onReturnPressed: tellReturn(event)
        Keys.onEnterPressed: tellReturn(event)
        Keys.onUpPressed: control.counts ? control.counterIncreasePressed() : event.accepted = false
        Keys.onDownPressed: control.counts ? control.counterDecreasePressed() : event.accepted = false

        background: FieldFrame {
            id: frame
            active: input.activeFocus
            hovered: input.hovered
            isError: control.isError
        }
        MouseArea {
            anchors.fill: parent
            acceptedButtons: Qt.MiddleButton
            cursorShape: Qt.IBeamCursor
            onPressed: {
                input.forceActiveFocus()
                input.cursorPosition = input.positionAt(mouse.x, mouse.y)
                TWClipboard.paste(input, true)
            }
        }
        Label {
            anchors { fill: parent; leftMargin: parent.leftPadding; rightMargin: parent.rightPadding }
            verticalAlignment: Text.AlignVCenter
            visible: !input.length && !input.preeditText
            elide: Text.ElideRight
            text: control.placeholderText
            color: enabled ? ThemeState.currentTheme.muted : ThemeState.currentTheme.disabled
        }
        TWIcon {
            id: icon
            anchors { left: parent.left; leftMargin: 10; verticalCenter: parent.verticalCenter }
            visible: control.content === TWTextFieldContent.TextFieldIcon
            color: enabled ? ThemeState.currentTheme.muted : ThemeState.currentTheme.disabled
        }
        Row {
            id: buttons
            anchors { right: parent.right; top: parent.top; bottom: parent.bottom }

            InnerButton {
                width: 32
                visible: input.length && input.enabled && !input.readOnly
                         && (control.content === TWTextFieldContent.ClearButton
                             || control.content === TWTextFieldContent.TextFieldIcon)
                iconItem.name: "base-actions_close"
                onClicked: {
                    input.clear()
                    input.forceActiveFocus()
                    control.clearButtonPressed()
                }
            }
            TWButton {
                id: action
                anchors.verticalCenter: parent.verticalCenter
                height: 28
                width: 30
                visible: control.content === TWTextFieldContent.ActionButton
                type: TWButtonType.Inline
                contentType: TWButtonContentType.IconOnly
                text: control.Accessible.name
                toolTipText: ""
                onClicked: control.actionButtonPressed()
            }
            Grid {
                readonly property bool stacked: control.counterType === TWTextFieldCounterType.Compact

                columns: stacked ? 1 : 2
                layoutDirection: Qt.RightToLeft
                visible: control.counts
                InnerButton {
                    width: 26
                    height: parent.stacked ? 16 : 32
                    autoRepeat: true
                    iconItem.name: parent.stacked ? "table_table_up" : "base-actions_add"
                    onClicked: control.counterIncreasePressed()
                }
                InnerButton {
                    width: 26
                    height: parent.stacked ? 16 : 32
                    autoRepeat: true
                    iconItem.name: parent.stacked ? "table_table_down" : "base_partly"
                    onClicked: control.counterDecreasePressed()
                }
            }
        }
        EditMenu {
            id: menu
            field: input
        }
        Tip {
            wanted: input.hovered
            text: control.toolTipText
        }
    }
    Message {
        id: message
        isError: control.isError
        text: control.isError ? control.errorMessage : control.infoMessageVisible ? control.infoMessage : ""
    }
}
