import QtQuick 2.15

QtObject {
    enum ContentType { TextOnly, IconOnly, IconRight }
}
