import QtQuick.Templates 2.15 as T

// What is typed has a second name, so that a field may tell something else as its text.
T.TextField {
    id: input

    property alias typed: input.text
}
