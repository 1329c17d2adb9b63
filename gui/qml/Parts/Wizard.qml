import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0

// A panel that leads through steps. Leaving it early wants to be confirmed; whichever way it closes, it
// begins anew the next time.
TWPanel {
    id: wizard

    default property alias pages: pageStack.data  // one for each step
    property var steps: []                        // their names; without one, a step is left out
    readonly property int step: progress.currentIndex
    property bool isReady: true                   // to go on
    property string lastButtonText
    property string cancelHeader
    property string cancelText

    signal accepted()  // the step; goOn() leads to the next
    signal ended()

    function goOn() { progress.setCurrentIndex(neighbour(1)) }
    function neighbour(way) {
        for (var next = step + way; next > 0 && !steps[next];) next += way
        return next
    }

    function askToCancel() { mainWindow.confirmLoss(cancelHeader, cancelText, qsTr("Yes"), close, qsTr("No")) }
    function aboutToCloseByHeaderButton() {
        askToCancel()
        return true
    }

    // The keyboard begins each step in its first field.
    function begin() { if (opened) pageStack.itemAt(step).nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason) }

    onStepChanged: Qt.callLater(begin)
    onOpenedChanged: {
        if (opened) return
        progress.setCurrentIndex(0)
        ended()
    }

    ColumnLayout {
        anchors { fill: parent; bottomMargin: footer.height }
        spacing: 0

        TWProgressIndicatorBar {
            id: progress
            Layout.fillWidth: true
            Layout.leftMargin: 16
            Layout.topMargin: 8
            Repeater {
                model: wizard.steps.length  // not the names: items that change places confuse the bar
                TWProgressIndicatorItem {
                    visible: text
                    text: wizard.steps[index]
                    state: index === wizard.step ? TWProgressIndicatorItemState.Current
                         : index < wizard.step ? TWProgressIndicatorItemState.Done : TWProgressIndicatorItemState.Next
                }
            }
        }
        StackLayout {
            id: pageStack
            currentIndex: wizard.step
        }
    }
    PanelFooter {
        id: footer
        buttonWidth: 225
        firstButton.enabled: wizard.isReady
        firstButton.text: wizard.step === wizard.steps.length - 1 ? wizard.lastButtonText : qsTr("Next")
        secondButton.text: wizard.step === 0 ? qsTr("Cancel") : qsTr("Back")
        onAccepted: wizard.accepted()
        onRejected: {
            if (wizard.step === 0) return wizard.askToCancel()
            progress.setCurrentIndex(wizard.neighbour(-1))
        }
    }
}
