import "../parts"
import "../parts/icons.js" as Icons

ViewColumn {
    property string headerTitleIconName

    headerTitleIconSource: Icons.address(headerTitleIconName)
}
