import twcomponents 2.0

TWPopup {
    property real progress: 0
}
