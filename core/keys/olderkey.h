// Names of the key files that the older gateways' tools write.
#pragma once

#include <string>

#include "common/api.h"
#include "k3crypto/keyconverter.h"

class KVR_API KavrelKeyContainerDecryptImpl : public KavrelKeyConteynerConvertImpl {
public:
    using KavrelKeyConteynerConvertImpl::KavrelKeyConteynerConvertImpl;

    /// Once for each object; needs no password. Empty for anything but such a file.
    std::string getDescription();
};
