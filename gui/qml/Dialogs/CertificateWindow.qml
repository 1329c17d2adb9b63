import QtQuick 2.15

// Lets the user choose one of his certificates that have a key.
QuestionWindow {
    property var certificates: []  // as the model's get() gives them, with their row

    function find() {
        var found = []
        for (var row = 0; row < userCertsModel.rowCount(); ++row)
            if (userCertsModel.certHasKey(row)) found.push(Object.assign(userCertsModel.get(row), { row: row }))
        return found
    }

    width: 550
    firstButtonText: qsTr("Apply")
    onVisibleChanged: if (visible) certificates = find()
}
