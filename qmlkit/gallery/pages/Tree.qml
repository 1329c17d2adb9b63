import QtQuick 2.15
import twcomponents 2.0

TWTreeView {
    id: tree

    sourceModel: exampleResources
    emptyDataText: gallery.say("No Data", "Нет данных")
    Component.onCompleted: {
        expand(sourceModel.index(0, 0))
        expand(sourceModel.index(3, 0))
        selection.setCurrentIndex(sourceModel.index(1, 0, sourceModel.index(0, 0)), 3)
    }

    TWTreeViewColumn {
        role: "display"; title: gallery.say("Resource", "Ресурс"); minimumWidth: 400
        headerTitleIconName: "base-actions_favorite"
    }
    TWTreeViewColumn { role: "toolTip"; title: gallery.say("Address", "Адрес") }
}
