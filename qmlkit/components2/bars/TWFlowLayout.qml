import QtQuick 2.15

Flow {
    spacing: 8
}
