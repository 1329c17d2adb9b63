pragma Singleton
import QtQuick 2.15
import "../types"

// The size class of the whole client.
QtObject {
    property int currentSize: SizeTypes.Medium

    // A size that is given for the medium class, in the class asked for.
    function dimen(size, value) {
        return Math.round(value * [0.75, 0.875, 1, 1.25][size])
    }
}
