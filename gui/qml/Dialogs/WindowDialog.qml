import QtQuick 2.15

// A question whose answer somebody else handles. Beside the one for a certificate, both can be seen.
QuestionWindow {
    id: dialog

    property alias header: dialog.headerText
    property alias text: dialog.contentText
    property alias acceptButtonText: dialog.firstButtonText
    property alias rejectButtonText: dialog.secondButtonText

    signal acceptButtonClicked()
    signal rejectButtonClicked()

    width: 550
    offset: userCertDialog.item && userCertDialog.item.visible ? 30 : 0
    acceptButtonText: qsTr("Yes")
    rejectButtonText: qsTr("No")
    onFirstButtonClicked: {
        acceptButtonClicked()
        close()
    }
    onSecondButtonClicked: {
        rejectButtonClicked()
        close()
    }
}
