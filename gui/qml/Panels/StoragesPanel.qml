import twcomponents 2.0

TWPanel {
    panelTitle: qsTr("Selecting a key store")
}
