import QtQuick 2.15

QtObject {
    enum FooterType { OneButton, TwoButton, Custom }
}
