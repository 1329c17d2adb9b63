import QtQuick 2.15

QtObject {
    enum SearchType { None, ComboBox }
}
