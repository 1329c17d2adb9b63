import QtQuick 2.15
import twcomponents 2.0

// The name of something that has an address, too. Left empty it stands for the address.
TWTextField {
    property string address
    readonly property string name: text.trim() || address

    placeholderText: address
    validator: RegExpValidator {
        regExp: /(?!.{65})[a-zA-Zа-яА-ЯёЁ0-9"!#$'*,./=?[\]«»_-]+(\s[a-zA-Zа-яА-ЯёЁ0-9"!#$'*,./=?[\]«»_-]+)*/
    }
    onVisibleChanged: if (!visible) focus = false  // its panel has closed
    onFocusChanged: {  // not as another window gets the keyboard, where somebody looks up the rest
        if (focus) text = text || address
        else text = text.trim() === address ? "" : text.trim()
    }
}
