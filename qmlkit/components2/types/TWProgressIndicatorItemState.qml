import QtQuick 2.15

QtObject {
    enum State { Next, Current, Done }
}
