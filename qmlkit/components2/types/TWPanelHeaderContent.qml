import QtQuick 2.15

QtObject {
    enum Content { CloseButton = 1, HeaderTitle = 2 }
}
