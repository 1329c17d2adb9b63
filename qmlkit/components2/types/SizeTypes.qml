import QtQuick 2.15

QtObject {
    enum Size { XSmall, Small, Medium, Large }
}
