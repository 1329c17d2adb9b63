import QtQuick 2.15
import QtQuick.Layouts 1.15
import QtQuick.Templates 2.15 as T
import QtQuick.Window 2.15
import twcomponents 2.0
import Product 1.0
import "../Dialogs"
import "../Main"

// The window of a small program: its content below a header that tells what it is.
T.ApplicationWindow {
    id: mainWindow

    default property alias content: body.data
    property real dp: 1
    property real preferredHeight: 720
    property int colorTheme: 0  // 1: dark
    property alias about: aboutBox

    // Dialogs come one after another, each with these properties set.
    function ask(dialog, properties) { line.add(dialog, properties) }
    function tell(header, text, then) { line.add(msgBox, { headerText: header, contentText: text }, 0, then) }
    function confirmDeletion(header, text, action) {
        line.add(confirmation, { headerText: header, contentText: text, action: action })
    }

    function activateAppWindow() {
        if (Screen.primaryOrientation === Qt.PortraitOrientation) showMaximized()
        else visible = true  // show() would shrink a maximized window
        requestActivate()
        raise()
    }

    readonly property int roomHeight: Screen.desktopAvailableHeight - 48  // without the window's frame
    width: Math.min(960 * dp, Screen.desktopAvailableWidth)
    height: Math.min(preferredHeight * dp, roomHeight)
    minimumWidth: Math.min(800 * dp, Screen.desktopAvailableWidth)
    minimumHeight: Math.min(540 * dp, roomHeight)
    x: Math.round((Screen.desktopAvailableWidth - width) / 2)
    y: Math.round((Screen.desktopAvailableHeight - height) / 2)
    color: ThemeState.currentTheme.defaultWindowColor
    onColorThemeChanged: ThemeState.currentTheme = colorTheme === 1 ? ThemeState.darkSardenaTheme
                                                                    : ThemeState.lightSardenaTheme
    Component.onCompleted: activateAppWindow()

    DialogLine { id: line }
    TWPopup {
        id: msgBox
        firstButtonText: qsTr("Close")
        firstButtonType: TWButtonType.Regular
        onFirstButtonClicked: close()
    }
    Confirmation {
        id: confirmation
        firstButtonText: qsTr("Delete")
        focusSecondButton: true
    }
    TWAbout {
        id: aboutBox
        siteText: "%1 <a href=\"%2\">%2</a>".arg(new Date().getFullYear()).arg(Product.website)
    }

    Rectangle {
        id: header
        width: parent.width
        height: 48
        color: ThemeState.currentTheme.popupBgColor

        RowLayout {
            anchors { fill: parent; leftMargin: 16; rightMargin: 16 }
            spacing: 16

            TWText {
                type: TWTextType.Heading
                text: qsTr("Trelwick")
            }
            Rectangle {
                Layout.preferredWidth: 2
                Layout.preferredHeight: 20
                color: ThemeState.currentTheme.line
            }
            TWText {
                Layout.fillWidth: true
                elide: Text.ElideRight
                text: mainWindow.title
            }
            TWTButton {
                text: qsTr("About program")
                iconItem { source: "qrc:/icons/icons_2.0/24x24/base/base_about.svg"; width: 24; height: 24 }
                onClicked: aboutBox.open()
            }
        }
        Rectangle {
            anchors.bottom: parent.bottom
            width: parent.width
            height: 1
            color: ThemeState.currentTheme.line
        }
    }
    Item {
        id: body
        anchors { fill: parent; topMargin: header.height }
    }
}
