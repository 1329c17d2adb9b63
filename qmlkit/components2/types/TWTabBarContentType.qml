import QtQuick 2.15

QtObject {
    enum ContentType { NoAdditionalContent }
}
