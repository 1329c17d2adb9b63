import twcomponents 2.0

// Chooses one of a few pages.
TWTabBar {}
