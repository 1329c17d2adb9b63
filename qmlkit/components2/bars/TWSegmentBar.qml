import twcomponents 2.0

// Chooses one of a few pages, in a bar that has a border of its own.
TWTabBar {
    underlined: false
}
