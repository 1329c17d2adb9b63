#include "k3crypto/sharedkeys.h"

#include "common/keyfile.h"

K3Proto::SharedKeys K3Proto::readSharedKeys() {
    using kvr::keyfile::bytes;
    return {.mix_key = bytes<32>("mix_key"),
            .updater_public_key = bytes<64>("updater_public_key"),
            .legacy_record_key = bytes<32>("legacy_record_key"),
            .new_key = bytes<32>("new_key"),
            .internal_key = bytes<32>("internal_key"),
            .magic = bytes<64>("magic")};
}
