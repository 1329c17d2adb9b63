import QtQuick 2.15
import twcomponents 2.0
import "../../Parts"

// One of the texts that tell who the certificate is for. Not every kind of owner has each of them.
FormRow {
    id: row

    property bool shown: true
    property bool required: false
    property string errorMessage  // about a text that isn't complete
    property alias value: field.text
    property alias pattern: validator.regExp
    property int maximumLength: 32767
    property alias field: field

    // The model drops blanks at the ends, where the patterns refuse them.
    readonly property string savedValue: shown ? value.trim() : ""
    // The field itself would cut it without a word, and the certificate would bear half a name.
    readonly property bool isTooLong: savedValue.length > maximumLength
    readonly property bool isValid: !shown || (savedValue ? !isTooLong && (field.acceptableInput || value.endsWith(" "))
                                                          : !required)

    visible: shown
    labelWidth: 188
    controlWidth: 411

    TWTextField {
        id: field
        isError: !row.isValid
        errorMessage: isTooLong ? qsTr("At most %1 characters").arg(maximumLength)
                    : savedValue ? row.errorMessage : qsTr("It is necessary to fill in")
        validator: RegExpValidator { id: validator }
    }
}
