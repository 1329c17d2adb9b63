// Magma and Kuznyechik: each record is a message with keys of its own, which change within long
// ones (RFC 9189, 4.1 and 4.4).
#include <twcrypt.h>

#include <algorithm>
#include <optional>
#include <utility>

#include "gostcontexts/calls.h"
#include "k4proto/tls/ciphers/ahead.h"
#include "k4proto/tls/ciphers/suites.h"

namespace tls {
namespace {

struct Parameters {
    std::uint32_t blockLength;
    std::uint64_t section;    // bytes of a record under the same key
    std::uint64_t levels[3];  // the bits of a record's number that decide each step of the tree
};
constexpr Parameters magma{8, 1024, {0xFFFFFFC000000000, 0xFFFFFFFFFE000000, 0xFFFFFFFFFFFFF000}};
constexpr Parameters kuznyechik{
    16, 4096, {0xFFFFFFFF00000000, 0xFFFFFFFFFFF80000, 0xFFFFFFFFFFFFFFC0}};

/// The tree from a connection's key to those of its records. Neighbours share most of the way, or
/// all of it.
class RecordKeys {
public:
    RecordKeys(const Parameters& parameters, const Key& key) : parameters(parameters), path_{key} {}

    /// False: `key` stays as it is.
    bool find(std::uint64_t number, Key& key) {
        static constexpr const char* labels[] = {"level1", "level2", "level3"};
        for (std::size_t i = 0; i < std::size(labels); ++i) {
            const std::uint64_t seed = __builtin_bswap64(number & parameters.levels[i]);
            if (i < known_ && seed == seeds_[i]) continue;
            known_ = i;
            const genkey_t last = kvr::gost::asKey(path_[i]);
            if (twcKDF256(&last, labels[i], 6, &seed, sizeof seed, path_[i + 1].data()))
                return false;
            seeds_[i] = seed;
            known_ = i + 1;
        }
        key = path_.back();
        return true;
    }

    /// For so many records from this one on the key stays the same.
    std::uint64_t lasts(std::uint64_t number) const {
        return (~parameters.levels[2] & ~number) + 1;
    }

    const Key& ofConnection() const { return path_.front(); }

    const Parameters& parameters;

private:
    std::array<Key, 4> path_;
    std::array<std::uint64_t, 3> seeds_{};
    std::size_t known_ = 0;  // so many steps
};

using Context = kvr::Wiped<twcGost15Ctx_t>;

void init(twcGost15Ctx_t& context, const Parameters& parameters, std::uint32_t mode) {
    context = {};
    context.block_length = parameters.blockLength;
    twcGost15CtxInit(&context, TWC_GOST15);
    twcGost15SetMode(&context, mode, 0);
}

class Gost15Cipher final : public Cipher {
public:
    Gost15Cipher(const Parameters& parameters, const Key& key, const std::uint8_t* iv)
        : keys_(parameters, key), ivLength_(parameters.blockLength / 2) {
        for (std::size_t i = 0; i < ivLength_; ++i) iv_ = iv_ << 8 | iv[i];
        init(context_, parameters, TWC_MODE_CTR_ACPKM);
        twcGost15SetParametersACPKM(&context_, parameters.section, 0);
    }

    bool startRecord(std::uint64_t number) override {
        number_ = number;
        return true;
    }
    bool crypt(const std::uint8_t* in, std::uint8_t* out, std::size_t length) override {
        const Bytes record(in, length);
        if (Ahead* const ahead = Ahead::current()) {
            const Ahead::Opener opener{keys_.parameters.blockLength, keys_.ofConnection(),
                                       [this](auto... record) { return cryptRecord(record...); }};
            const Bytes opened = ahead->open(opener, number_, record);
            if (!opened.empty()) {
                std::copy(opened.begin(), opened.end(), out);
                return true;
            }
        }
        return cryptRecord(number_, record, out);
    }

private:
    bool cryptRecord(std::uint64_t number, Bytes record, std::uint8_t* to) {
        const std::uint64_t iv = __builtin_bswap64((iv_ + number) << 8 * (8 - ivLength_));
        if (!keys_.find(number, key_) || twcGost15SetStateSimple(&context_, &iv, ivLength_))
            return false;
        const genkey_t key = kvr::gost::asKey(key_);
        return twcGost15EncryptSimple(&context_, &key, record.data(), to, record.size()) ==
               TWC_STATUS_OK;
    }

    RecordKeys keys_;
    std::uint64_t number_ = 0;
    const std::size_t ivLength_;
    std::uint64_t iv_ = 0;
    Key key_;
    Context context_;
};

class Gost15Mac final : public Mac {
public:
    Gost15Mac(const Parameters& parameters, const Key& key)
        : keys_(std::make_shared<RecordKeys>(parameters, key)) {
        init(context_, parameters, TWC_MODE_MAC);
    }
    std::unique_ptr<Mac> copy() const override { return std::make_unique<Gost15Mac>(*this); }
    bool startRecord(std::uint64_t number) override {
        number_ = number;
        wantsHeader_ = Ahead::current() != nullptr;
        return keys_->find(number, key_);
    }
    bool add(const std::uint8_t* data, std::size_t length) override {
        if (known_) return false;  // that of a whole record
        // The header comes first, and waits for the content.
        if (std::exchange(wantsHeader_, false) && length == sizeof(Ahead::Header)) {
            std::copy_n(data, length, header_.emplace().data());
            return true;
        }
        if (header_) {
            const Ahead::Keys keys{keys_->parameters.blockLength, key_, keys_->lasts(number_)};
            if (Ahead* const ahead = Ahead::current())
                known_ = ahead->macOf(keys, *header_, {data, length});
            if (known_) return true;
        }
        return addHeader() && addBytes(data, length);
    }
    bool value(std::uint8_t* out) override {
        if (known_) {
            std::ranges::copy(*known_, out);
            return true;
        }
        const genkey_t key = kvr::gost::asKey(key_);
        return addHeader() && !twcGost15MACGetValue(&context_, &key, out);
    }

private:
    bool addHeader() {
        const auto header = std::exchange(header_, {});
        return !header || addBytes(header->data(), header->size());
    }
    bool addBytes(const std::uint8_t* data, std::size_t length) {
        const genkey_t key = kvr::gost::asKey(key_);
        return length == 0 || !twcGost15MACSimple(&context_, &key, data, length);
    }

    std::shared_ptr<RecordKeys> keys_;  // with the copies for each record
    Key key_;
    Context context_;
    std::uint64_t number_ = 0;
    bool wantsHeader_ = false;
    std::optional<Ahead::Header> header_;  // while it waits
    std::optional<twc::MacValue> known_;   // made ahead
};

}  // namespace

std::unique_ptr<Cipher> makeMagmaCipher(const Key& key, const std::uint8_t* iv) {
    return std::make_unique<Gost15Cipher>(magma, key, iv);
}
std::unique_ptr<Mac> makeMagmaMac(const Key& key) {
    return std::make_unique<Gost15Mac>(magma, key);
}
std::unique_ptr<Cipher> makeKuznyechikCipher(const Key& key, const std::uint8_t* iv) {
    return std::make_unique<Gost15Cipher>(kuznyechik, key, iv);
}
std::unique_ptr<Mac> makeKuznyechikMac(const Key& key) {
    return std::make_unique<Gost15Mac>(kuznyechik, key);
}

}  // namespace tls
