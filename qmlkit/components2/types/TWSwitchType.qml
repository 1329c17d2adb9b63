import QtQuick 2.15

QtObject {
    enum Type { Regular, Small }
}
