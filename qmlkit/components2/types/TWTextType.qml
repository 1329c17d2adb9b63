import QtQuick 2.15

QtObject {
    enum Type { Default, Small, Heading }
}
