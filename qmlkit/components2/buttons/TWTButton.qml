import twcomponents 2.0

// A button of a tool bar: an icon, whose text shows as its tip.
TWButton {
    type: TWButtonType.Inline
    contentType: TWTButtonContentType.IconOnly
}
