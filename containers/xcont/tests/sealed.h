// Containers of both forms, made and opened the way their users do.
#pragma once

#include "containers/tests/keycontainer.h"
#include "xcont/pkcs15.h"

namespace sealed {

/// One way to make and open containers.
struct Kind {
    int version;
    std::size_t key_length;
    std::uint16_t usage;

    Bytes key() const { return counting(key_length, 1); }
    Bytes seed() const { return counting(40, 100); }

    Bytes seal(std::string_view secret = password) const {
        Bytes out(call(nullptr, secret));
        EXPECT_EQ(call(out.data(), secret), out.size());
        return out;
    }

    struct Opened {
        int status;
        Bytes bytes;
    };
    Opened openKey(const Bytes& container, std::string_view secret = password) const {
        TSecretKey key;
        std::fill(std::begin(key.bytes), std::end(key.bytes), 0xEE);
        gost_key_type type = SEC_KEY_256;
        int status;
        if (version == 1) {
            type_u256 short_key;
            status = pkcs15_get_key(container.data(), &short_key, secret.data(), secret.size());
            std::copy_n(short_key.bytes, 32, key.bytes);
        } else {
            status = pkcs15_get_key_2012_key_type(container.data(), &key, secret.data(),
                                                  secret.size(), &type);
        }
        return {status, Bytes(key.bytes, key.bytes + (type == SEC_KEY_512 ? 64 : 32))};
    }
    Opened openSeed(const Bytes& container, std::string_view secret = password) const {
        Opened out{0, Bytes(40, 0xEE)};
        const auto open = version == 1 ? pkcs15_get_rnd : pkcs15_get_rnd_2012;
        out.status = open(container.data(), out.bytes.data(), secret.data(), secret.size());
        return out;
    }
    int update(Bytes& container, std::string_view secret = password) const {
        const auto update = version == 1 ? pkcs15_update : pkcs15_update_2012;
        return update(container.data(), secret.data(), secret.size(), seed().data());
    }

private:
    std::uint32_t call(std::uint8_t* out, std::string_view secret) const {
        TSecretKey long_key{};
        type_u256 short_key{};
        const Bytes bytes = key();
        std::copy(bytes.begin(), bytes.end(), long_key.bytes);
        std::copy_n(bytes.begin(), 32, short_key.bytes);
        if (version == 1)
            return pkcs15_create_conteiner_new(out, &short_key, seed().data(), secret.data(),
                                               secret.size(), usage);
        return pkcs15_create_conteiner_2012(out, &long_key, seed().data(), usage, secret.data(),
                                            secret.size(),
                                            key_length == 64 ? SEC_KEY_512 : SEC_KEY_256);
    }
};

inline constexpr Kind gost2001{1, 32, 0x10}, gost2012{2, 32, 0x10}, gost2012_512{2, 64, 0x10};

}  // namespace sealed
