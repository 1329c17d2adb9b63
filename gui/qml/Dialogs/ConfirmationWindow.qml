import twcomponents 2.0
import QmlExecutor 1.0

// A question of the controller that yes or no answers, about whom to trust.
QuestionWindow {
    id: dialog

    property alias msgText: dialog.contentText

    headerText: qsTr("Confirmation")
    firstButtonText: qsTr("Yes")
    secondButtonText: qsTr("No")
    focusSecondButton: true
    onFirstButtonClicked: Executor.yesNoDlgResult = "yes"
    onSecondButtonClicked: Executor.yesNoDlgResult = "no"
    onClosed: msgText = ""
}
