import twcomponents 2.0

TWPopup {}
