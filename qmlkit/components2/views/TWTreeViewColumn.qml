import "../parts"

ViewColumn {
    property string headerTitleIconName

    headerTitleIconSource: headerTitleIconName
                           ? "qrc:/icons/icons_2.0/16x16/" + headerTitleIconName.split("_")[0] + "/" + headerTitleIconName + ".svg" : ""
}
