import QtQuick 2.15
import twcomponents 2.0

// A password that somebody asks for. After a failure it tells how many attempts are left.
TWTextField {
    property int tryCount: 5  // all of them, before the first failure
    property string failure   // in place of the usual text
    property bool isWeak: false
    readonly property bool isWrong: tryCount !== 5 && tryCount !== 0

    echoMode: TextInput.Password
    isError: isWrong || isWeak
    errorMessage: isWrong ? failure || qsTr("Wrong password. Attempts left:") + " " + tryCount : infoMessage
}
