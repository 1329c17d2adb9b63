import twcomponents 2.0

TWPanel {
    panelTitle: qsTr("Certificate import")

    property string certificatePath
    property var certificateModel
}
