import twcomponents 2.0

TWPanel {
    panelTitle: qsTr("Certificate")
}
