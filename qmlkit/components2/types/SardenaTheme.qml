import QtQuick 2.15

// The colours and sizes of one theme. Texts keep a contrast of 4.6 on window, surface, hover and
// selected, and borders of fields 3.1.
QtObject {
    // What things are drawn in
    property color window
    property color surface
    property color hover
    property color selected
    property color line
    property color fieldBorder
    property color text
    property color muted
    property color disabled
    property color accent
    property color accentHover
    property color accentPressed
    property color textOnAccent
    property color error
    property color good
    property color warning

    readonly property color shade: "#73080D16"  // over a window that has to wait

    // What screens call them
    readonly property color defaultWindowColor: window
    readonly property color defaultModalShadowColor: hover
    readonly property color popupBgColor: surface
    readonly property color cmPopupBgBorderColor: fieldBorder
    readonly property color contMenuBgBorderColor: line
    readonly property color btnInlineDefaultBg: surface
    readonly property int tableFontSize: 14
    readonly property color tableFontColor: text
    readonly property color tableSelectedFontColor: text
    readonly property color tableDisabledFontColor: disabled
    readonly property int treeFontSize: 14
    readonly property color treeFontColor: text
    readonly property color treeSelectedFontColor: text
    readonly property int popupFooterHeight: 64
}
