import QtQuick 2.15

QtObject {
    enum ContentType { IconOnly = 1 }
}
