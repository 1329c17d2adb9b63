import twcomponents 2.0

TWTextField {
    property alias value: field.text

    id: field
    textFieldItem.maximumLength: 64
}
