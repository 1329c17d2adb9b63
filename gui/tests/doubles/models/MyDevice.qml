pragma Singleton
import QtQml 2.15

QtObject {
    readonly property real dp: 1
    property bool screenParamsValid: true
}
