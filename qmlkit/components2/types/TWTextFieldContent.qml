import QtQuick 2.15

QtObject {
    enum Content { ClearButton, NoAdditional, TextFieldIcon, ActionButton, CounterButton }
}
