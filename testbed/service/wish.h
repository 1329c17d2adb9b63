// What a connect request asks for.
#pragma once

#include <string>
#include <vector>

#include "core/config/records.h"
#include "testbed/service/reader.h"

namespace service {

struct Wish {
    explicit Wish(Reader content);

    std::string user, profile;
    KvrPasswd password, pin;  // empty: those that the profile stores
    std::int32_t address;     // which one of the profile's; -1: one after the other
    bool storePassword, storePin;
};

/// Where the profile's gateways are to be sought, in this order. The profile's proxy is that of all
/// addresses without one of their own.
std::vector<ConnectionConfigStruct> addressesOf(const _Account& profile, std::int32_t wanted);

}  // namespace service
