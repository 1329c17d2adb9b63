/*
 * Seals a private key and a seed with libxcont and puts a record with the password's time, the
 * salt and a short MAC behind them, all in stored_. To get at a stored key or seed, the methods
 * first let extractInfo check the password against the record and then let open unseal the
 * container, so a wrong password and damaged content give different errors. New containers come
 * from generateImpl, which replaces stored_ only once the bytes are complete. upgrage is the
 * exception that opens a container without a record.
 */
#include "k4proto/keys/pkcs15_container.h"

#include <xcont/pkcs15.h>

#include <algorithm>
#include <cstring>

#include "common/text.h"
#include "containers/shared/asn1.h"
#include "gostcontexts/passwordseal.h"
#include "k4proto/keys/platform.h"
#include "k4proto/log.h"

using k4proto::log::fail;

namespace crypto {
namespace {

using PrivateKey = K4MaskedSecContainer<32>;
using Seed = K4MaskedSecContainer<40>;
using Mac = std::array<std::uint8_t, 4>;

constexpr int ver_gost2012 = 2;
constexpr std::size_t sealed_size = 866, longest_password = 255;
// 866 + 35 + 4 = 905 bytes: the container, the record, then the MAC.
constexpr std::size_t stored_size = sealed_size + sizeof(StoredInfo) + sizeof(Mac);

const std::uint8_t* bytesOf(const std::vector<char>& bytes) {
    return reinterpret_cast<const std::uint8_t*>(bytes.data());
}

/// libxcont reads as far as the container's header says.
bool isWhole(const std::vector<char>& container) {
    // The header must be present before a length can be read from it. Bytes behind the block are
    // allowed, as in stored_, where the record and its MAC follow.
    if (container.size() < 6) return false;
    const std::uint64_t header = ASN1_header_legth(bytesOf(container));
    return header + ASN1_get_block_length(bytesOf(container)) <= container.size();
}

/// libxcont takes the length as one byte. Older containers under longer passwords still open so.
std::uint8_t lengthOf(const K4SecContainer& password) {
    // Keeps the low byte: 255 stays 255, but 300 becomes 44. New passwords above longest_password
    // are therefore refused before they are sealed.
    return static_cast<std::uint8_t>(password.size());
}

/// Opens a container of libxcont's. Both outputs may be null.
cryptoError open(const std::vector<char>& container, const K4SecContainer& password,
                 PrivateKey* pkey, Seed* seed) {
    if (!isWhole(container)) return cryptoError::InvalidData;
    // The readers take any password and any content. An update looks at all MACs.
    constexpr std::uint8_t no_seed[Seed::capacity] = {};
    // The update writes into the buffer it is given, so it gets a copy that is dropped afterwards.
    // Only its status counts here; the container itself stays unchanged.
    std::vector<char> copy = container;
    const int status = pkcs15_update_2012(reinterpret_cast<std::uint8_t*>(copy.data()),
                                          password.data(), lengthOf(password), no_seed);
    constexpr int wrong_password = 32;
    if (status == wrong_password) return cryptoError::WrongPassword;
    if (status) return cryptoError::InvalidData;

    // Reached only when the update has accepted the password. A key of another type than
    // SEC_KEY_256 is refused, because the output takes exactly 32 bytes.
    if (pkey) {
        kvr::Wiped<TSecretKey> key;
        gost_key_type type;
        if (pkcs15_get_key_2012_key_type(bytesOf(container), &key, password.data(),
                                         lengthOf(password), &type) ||
            type != SEC_KEY_256)
            return cryptoError::InvalidData;
        pkey->assign(key.bytes, PrivateKey::capacity);
    }
    if (seed) {
        K4SecContainer plain;
        // Makes room for the 40 bytes before libxcont writes through the raw pointer.
        plain.init(Seed::capacity);
        if (pkcs15_get_rnd_2012(bytesOf(container), plain.data(), password.data(),
                                lengthOf(password)))
            return cryptoError::InvalidData;
        seed->assign(plain);
    }
    return cryptoError::NoError;
}

// Derives a 32-byte key from the password and the record's own salt with PBKDF2, then computes a
// Magma MAC over all 35 bytes of the record. A change to the time or the version therefore
// invalidates the MAC just as another password does. The count of 2000 is fixed here and not read
// from info.iterations, so the two have to be kept equal by hand.
Mac macOf(const StoredInfo& info, const K4SecContainer& password) {
    kvr::Wiped<std::array<std::uint8_t, 32>> bytes;
    kvr::gost::pbkdf2(password, info.salt, 2000, bytes);
    const genkey_t key{{bytes.size(), bytes.data()}, {}, {}, TWC_MASK_NONE};
    kvr::Wiped<twcGost15Ctx_t> magma;
    magma.block_length = TWC_BLOCK_MAGMA;
    std::array<std::uint8_t, TWC_BLOCK_MAGMA> block;
    KVR_REQUIRE(!twcGost15CtxInit(&magma, TWC_GOST15) &&
                !twcGost15SetMode(&magma, TWC_MODE_MAC, 0) &&
                !twcGost15MACSimple(&magma, &key, &info, sizeof info) &&
                !twcGost15MACGetValue(&magma, &key, block.data()));
    Mac mac;
    // Only the first 4 of the block's 8 bytes are kept.
    std::copy_n(block.begin(), mac.size(), mac.begin());
    return mac;
}

}  // namespace

bool pkcs15Container::load(const std::vector<char>& bytes) {
    if (bytes.size() != stored_size) {
        k4proto::log::error("pkcs15Container::load, illegal size {}", bytes.size());
        return false;
    }
    // isWhole goes first, since reading the version already parses the container. The MAC is not
    // checked, as there is no password yet to compute it with.
    if (!isWhole(bytes) || pkcs15_get_version(bytesOf(bytes)) != ver_gost2012) return false;
    k4proto::log::info("pkcs15Container::load ver {}", ver_gost2012);
    stored_ = bytes;
    return true;
}

bool pkcs15Container::generate(const PrivateKey& pkey, const Seed& seed,
                               const K4SecContainer& password, const K4SecContainer& salt,
                               unsigned long long time) {
    StoredInfo info;
    // The copy below fills a fixed array of 24 bytes, so a longer salt would run past its end and
    // a shorter one would leave zeros.
    if (salt.size() != info.salt.size()) {
        k4proto::log::error("pkcs15Container::generate wrong salt size {}", salt.size());
        return false;
    }
    if (password.size() > longest_password) {
        k4proto::log::error("pkcs15Container::generate password too long");
        return false;
    }
    std::ranges::copy(salt, info.salt.begin());
    const std::int64_t now = platform::time();
    // A time of 0 or one in the future is replaced by the present: with now at 1000, 900 is kept
    // and 1100 becomes 1000.
    info.time = time && time <= static_cast<unsigned long long>(now) ? time : now;
    return generateImpl(pkey, seed, password, info);
}

cryptoError pkcs15Container::changePassword(const K4SecContainer& password,
                                            const K4SecContainer& newPassword) {
    auto info = extractInfo(password);
    if (!info)
        return fail(cryptoError::WrongPassword, "pkcs15Container::changePassword wrong passw");
    PrivateKey pkey;
    Seed seed;
    // The record has already confirmed the password, so a failure from here on is put down to the
    // data.
    if (open(stored_, password, &pkey, &seed) != cryptoError::NoError)
        return fail(cryptoError::InvalidData, "pkcs15Container::changePassword can`t extract pkey");
    // The salt is carried over from the old record; only the time is renewed.
    info->time = platform::time();
    // generateImpl does not check the length itself and would pass libxcont only its low byte.
    if (newPassword.size() > longest_password || !generateImpl(pkey, seed, newPassword, *info))
        return fail(cryptoError::GenerateFail, "pkcs15Container::changePassword can`t generate");
    return cryptoError::NoError;
}

cryptoError pkcs15Container::updateSeed(const Seed& seed, const K4SecContainer& password) {
    const auto info = extractInfo(password);
    if (!info) return fail(cryptoError::WrongPassword, "pkcs15Container::updateSeed wrong passw");
    PrivateKey pkey;
    // The old seed is about to be replaced, so only the key is asked for.
    if (open(stored_, password, &pkey, nullptr) != cryptoError::NoError)
        return fail(cryptoError::InvalidData, "pkcs15Container::updateSeed can`t extract pkey");
    // The record goes back unchanged, so a new seed does not make the password look newly set.
    if (!generateImpl(pkey, seed, password, *info))
        return fail(cryptoError::GenerateFail, "pkcs15Container::updateSeed can`t generate");
    return cryptoError::NoError;
}

cryptoError pkcs15Container::extractPkey(PrivateKey& pkey, const K4SecContainer& password) const {
    if (!extractInfo(password))
        return fail(cryptoError::WrongPassword, "pkcs15Container::extractPkey wrong passw");
    if (open(stored_, password, &pkey, nullptr) != cryptoError::NoError)
        return fail(cryptoError::InvalidData, "pkcs15Container::extractPkey wrong data");
    return cryptoError::NoError;
}

cryptoError pkcs15Container::extractSeed(Seed& seed, const K4SecContainer& password) const {
    if (!extractInfo(password))
        return fail(cryptoError::WrongPassword, "pkcs15Container::extractSeed wrong passw");
    if (open(stored_, password, nullptr, &seed) != cryptoError::NoError)
        return fail(cryptoError::InvalidData, "pkcs15Container::extractSeed wrong data");
    return cryptoError::NoError;
}

cryptoError pkcs15Container::upgrage(const std::vector<char>& oldContainer,
                                     const K4SecContainer& password, const K4SecContainer& salt) {
    if (salt.size() != sizeof StoredInfo::salt) {
        k4proto::log::error("pkcs15Container::upgrage wrong salt size {}", salt.size());
        return cryptoError::InvalidData;
    }
    PrivateKey pkey;
    Seed seed;
    // A bare container has no record to ask, so open alone judges the password, and its error is
    // passed on as it is.
    if (const auto error = open(oldContainer, password, &pkey, &seed);
        error != cryptoError::NoError)
        return fail(error, "pkcs15Container::upgrage wrong data");
    // The 0 makes the moment of the upgrade count as the time when the password was set.
    return generate(pkey, seed, password, salt, 0) ? cryptoError::NoError
                                                   : cryptoError::InvalidData;
}

cryptoError pkcs15Container::passwordSetTime(const K4SecContainer& password, long& time) const {
    // The time is given out only when the MAC over it matches, which is why reading it takes the
    // password.
    const auto info = extractInfo(password);
    if (!info)
        return fail(cryptoError::WrongPassword, "pkcs15Container::getPasswordTime wrong passw");
    time = info->time;
    k4proto::log::info("pkcs15Container::passwordSetTime {}",
                       kvr::localTime(time, "%a, %d.%m.%Y %H:%M:%S"));
    return cryptoError::NoError;
}

bool pkcs15Container::generateImpl(const PrivateKey& pkey, const Seed& seed,
                                   const K4SecContainer& password, const StoredInfo& info) {
    kvr::Wiped<TSecretKey> key;
    std::ranges::copy(pkey.body(), key.bytes);
    constexpr unsigned short data_encipherment = 0x10;
    // Has the full 905 bytes from the start, so the record and the MAC can be copied in behind the
    // container without resizing.
    std::vector<char> sealed(stored_size);
    const auto length = pkcs15_create_conteiner_2012(
        reinterpret_cast<std::uint8_t*>(sealed.data()), &key, seed.body().data(), data_encipherment,
        password.data(), lengthOf(password), SEC_KEY_256);
    // extractInfo looks for the record at a fixed offset, so a container of another length would
    // put it in the wrong place.
    if (length != sealed_size) {
        k4proto::log::error("pkcs15Container::generate pkcs15 error,  len {}", length);
        return false;
    }
    const Mac mac = macOf(info, password);
    // Bytes 0 to 865 hold the container, 866 to 900 the record and 901 to 904 the MAC.
    std::memcpy(&sealed[sealed_size], &info, sizeof info);
    std::memcpy(&sealed[sealed_size + sizeof info], mac.data(), mac.size());
    stored_ = std::move(sealed);
    k4proto::log::info("pkcs15Container::generate {} byte`s", stored_.size());
    return true;
}

std::optional<StoredInfo> pkcs15Container::extractInfo(const K4SecContainer& password) const {
    if (stored_.empty()) {
        k4proto::log::error("pkcs15Container::extractInfo illegal size {} wait_size {}", 0,
                            stored_size);
        return {};
    }
    StoredInfo info;
    // load and generateImpl store exactly 905 bytes, so once stored_ is not empty these offsets
    // lie inside it.
    std::memcpy(&info, &stored_[sealed_size], sizeof info);
    const Mac mac = macOf(info, password);
    // A mismatch gives the same empty result as an object without a container, and the callers
    // report both as WrongPassword.
    if (std::memcmp(mac.data(), &stored_[sealed_size + sizeof info], mac.size())) return {};
    return info;
}

std::shared_ptr<pkeyContainer> createPcks15Container() {
    return std::make_shared<pkcs15Container>();
}

}  // namespace crypto
