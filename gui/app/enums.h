// States that the screens know by name.
#pragma once

#include <QObject>

struct Enums {
    Q_GADGET
public:
    /// Of the tunnel.
    enum ConnectionState {
        STATE_FREE = 0,
        STATE_CONNECTING = 1,
        STATE_CONNECTED = 2,
        STATE_DISCONNECTING = 3,
        STATE_RECONNECTING = 4,  // the link was lost
        STATE_FAILED = 5,        // for a moment, then free
    };
    Q_ENUM(ConnectionState)

    /// Of one profile: whether it can connect, and why not.
    enum ProfileState {
        STATE_NOERROR = 0,
        STATE_CERT_NOT_BOUND = 1,
        STATE_ADDRESS_ERROR = 2,
        STATE_KEY_STORAGE_OPEN_FAIL = 3,
        STATE_INVALID_KEY_PATH = 4,
        STATE_PROFILE_LOGIN_ERROR = 5,
        STATE_INVALID_VALUE = 6,
    };
    Q_ENUM(ProfileState)
};
