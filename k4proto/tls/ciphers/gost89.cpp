// All records of a direction are one message, whose key changes every 1024 bytes (RFC 4357, 2.3.2).
#include <algorithm>

#include "common/hex.h"
#include "gostcontexts/calls.h"
#include "k4proto/tls/ciphers/suites.h"

namespace tls {
namespace {

constexpr std::size_t section = 1024;

/// A message, and the key that it has come to.
class Message {
public:
    Message(std::uint32_t mode, const Key& key) : key_(key) {
        twcGost89CtxInit(&context, 1, TWC_SBOX_TC26_Z);
        twcGost89SetMode(&context, mode, 0);
    }

    /// Calls `step`(key, offset, length) for the pieces that have the same key.
    bool take(std::size_t length, auto step) {
        const genkey_t key = kvr::gost::asKey(key_);
        for (std::size_t done = 0; done < length;) {
            if (left_ == 0 && !nextKey()) return false;
            const std::size_t count = std::min(length - done, left_);
            if (step(&key, done, count) != TWC_STATUS_OK) return false;
            done += count;
            left_ -= count;
        }
        return true;
    }

    kvr::Wiped<twcGost89Ctx_t> context;

private:
    bool nextKey() {
        using namespace kvr::literals;
        static constexpr auto constant =
            "6900722264c904238d3adb9646e92ac418feac9400ed0712c086dcc2ef4ca92b"_hex;
        twcGost89Ctx_t cipher;
        twcGost89CtxInit(&cipher, 1, TWC_SBOX_TC26_Z);
        twcGost89SetMode(&cipher, TWC_MODE_ECB, 0);
        const Key last = key_;
        const genkey_t key = kvr::gost::asKey(last);
        left_ = section;
        // The counter goes through the new cipher, as the IV did in the beginning.
        return !twcGost89DecryptSimple(&cipher, &key, constant.data(), key_.data(), key_.size()) &&
               (context.mode != TWC_MODE_CTR ||
                !twcGost89SetStateSimple(&context, context.state[0]));
    }

    Key key_;
    std::size_t left_ = section;
};

class Gost89Cipher final : public Cipher {
public:
    Gost89Cipher(const Key& key, const std::uint8_t* iv) : message_(TWC_MODE_CTR, key) {
        twcGost89SetStateSimple(&message_.context, iv);
    }
    bool crypt(const std::uint8_t* in, std::uint8_t* out, std::size_t length) override {
        return message_.take(length, [&](const genkey_t* key, std::size_t from, std::size_t count) {
            return twcGost89EncryptSimple(&message_.context, key, in + from, out + from, count);
        });
    }

private:
    Message message_;
};

class Gost89Mac final : public Mac {
public:
    explicit Gost89Mac(const Key& key) : message_(TWC_MODE_MAC, key) {}
    std::unique_ptr<Mac> copy() const override { return std::make_unique<Gost89Mac>(*this); }
    bool add(const std::uint8_t* data, std::size_t length) override {
        return message_.take(length, [&](const genkey_t* key, std::size_t from, std::size_t count) {
            return twcGost89MACSimple(&message_.context, key, data + from, count);
        });
    }
    bool value(std::uint8_t* out) override {
        return twcGost89MACGetValue(&message_.context, out) == TWC_STATUS_OK;
    }

private:
    Message message_;
};

}  // namespace

std::unique_ptr<Cipher> makeGost89Cipher(const Key& key, const std::uint8_t* iv) {
    return std::make_unique<Gost89Cipher>(key, iv);
}
std::unique_ptr<Mac> makeGost89Mac(const Key& key) {
    return std::make_unique<Gost89Mac>(key);
}

}  // namespace tls
