import QtQuick 2.15
import twcomponents 2.0

Column {
    property alias title: heading.text
    property alias textItem: body

    spacing: 4
    visible: body.text

    TWText {
        id: heading
        type: TWTextType.Small
        color: ThemeState.currentTheme.muted
    }
    TWText {
        id: body
    }
}
