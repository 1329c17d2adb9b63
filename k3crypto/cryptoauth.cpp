/*
 * Runs the client's side of a handshake with a gateway, from unlocking the user's key to deriving
 * the mutual key. init() creates the Handshake in which the steps leave their results for later
 * ones: createDH() stores an ephemeral key, checkValidationValue() uses it to recover the common
 * key, and createValidationValue(), decodeECB() and GenerateKI() need what that leaves in
 * `agreed`. Messages pass through calcHash() into two transcripts, from which the validation
 * values are made. Both randoms must be set before GenerateKI(), which derives from them.
 */
#include "k3crypto/cryptoauth.h"

#include <iconv.h>

#include <algorithm>
#include <cstring>
#include <optional>
#include <string_view>
#include <utility>

#include "common/require.h"
#include "k3crypto/auth/initialkeyinfo.h"
#include "k3crypto/auth/keywrap.h"
#include "k3crypto/auth/prf.h"
#include "k3crypto/core/signature.h"
#include "k3crypto/log.h"
#include "k3crypto/random/random.h"

using namespace K3CRYPTO;
using namespace kvr::literals;
using K3Proto::ProtoVersion;

namespace {

using Transcript = std::shared_ptr<Crypto::Hash_Context>;
using Secret = std::array<std::uint8_t, 32>;
using PublicKey = std::array<std::uint8_t, Crypto::public_key_size>;
using ValidationValue = std::array<std::uint8_t, 12>;

/// A public key in CryptoAPI's form, with the identifiers of its curve and hash.
struct PublicKeyBlob {
    std::array<std::uint8_t, 36> header =
        "06200000232e00004d414731000200003012"
        "06072a85030202240006072a850302021e01"_hex;
    PublicKey key;
};

/// What the transit key encrypts.
struct CommonKey {
    Secret masterSecret;
    std::array<std::uint8_t, 64> sbox;
};

std::string text(const void* bytes, std::size_t length) {
    return {static_cast<const char*>(bytes), length};
}

Transcript makeHash(ProtoVersion version) {
    return version == ProtoVersion::Gost2012
               ? Crypto::create_hash_12_context(256)
               : Crypto::create_hash_context(Crypto::StandartSbox::Hash94);
}

// The gateways spell them like this.
constexpr std::string_view serverLabel = "server finished", clientLabel = "client_finished";

/// Ends the transcript, whose last part is the encrypted CommonKey.
ValidationValue validationValue(const Secret& masterSecret, std::string_view label,
                                const Transcript& transcript, std::string_view commonKey,
                                ProtoVersion version) {
    transcript->hash(commonKey.data(), commonKey.size());
    std::vector<std::uint8_t> seed(label.begin(), label.end());
    // The seed is the label and the digest, here 15 + 32 = 47 bytes. The labels differ, so the two
    // sides' values differ even over equal transcripts.
    seed.insert(seed.end(), transcript->result(), transcript->result() + 32);
    ValidationValue value;
    PRF_GOST(masterSecret, seed, version, value);
    return value;
}

/// Random bytes, unless somebody has taken the generator its seed since init().
template <std::size_t Size>
bool draw(std::array<std::uint8_t, Size>& out) {
    return Random::isReady() && Random::generate(out.data(), Size, nullptr);
}

/// Nothing when CP1251 does not have the bytes.
std::optional<std::string> convertCP1251ToUtf8(std::vector<char> bytes) {
    const iconv_t converter = iconv_open("UTF-8", "CP1251");
    KVR_REQUIRE(converter != reinterpret_cast<iconv_t>(-1), "convert: illegal encodings");
    // A CP1251 character takes at most 3 bytes in UTF-8. The unused rest is cut off below: 0xC0
    // becomes D0 90, which leaves 1 of 3 bytes and a length of 2.
    std::string converted(3 * bytes.size(), '\0');
    char *from = bytes.data(), *to = converted.data();
    std::size_t left = bytes.size(), room = converted.size();
    iconv(converter, &from, &left, &to, &room);
    iconv_close(converter);
    if (left) return {};
    converted.resize(converted.size() - room);
    return converted;
}

}  // namespace

struct CryptoAuth::Handshake {
    // Must come before the transcripts: members are initialised in order of declaration, and
    // makeHash() reads the version.
    ProtoVersion version;
    std::unique_ptr<const InitialKeyInfo> user;

    // All messages so far, for the gateway's validation value and for the client's. Each is gone
    // once its value is made.
    Transcript serverTranscript = makeHash(version), clientTranscript = makeHash(version);

    std::string clientRandom{}, serverRandom{};
    std::optional<CertChain> serverChain{};
    std::optional<kvr::Wiped<Secret>> ephemeralKey{};  // the private half of what createDH() sends

    /// What the gateway chose; there once it has proven itself.
    struct Agreed {
        std::shared_ptr<Crypto::Key> transitKey;
        std::string encryptedCommonKey;
        kvr::Wiped<CommonKey> commonKey;
    };
    std::optional<Agreed> agreed{};
};

CryptoAuth::CryptoAuth() = default;
CryptoAuth::~CryptoAuth() = default;

CryptoAuth::Handshake& CryptoAuth::handshake() const {
    KVR_REQUIRE(handshake_, "the handshake was not initialised");
    return *handshake_;
}

K3Proto::Auth::InitResult CryptoAuth::init(K3Proto::ClientId clientId,
                                           K3Proto::ICredProvider& credentials,
                                           const std::string& userCert, const std::string& caBundle,
                                           const std::string& crlBundle, ProtoVersion version) {
    KVR_REQUIRE(version <= ProtoVersion::Gost2001, "unknown protocol version");
    // Gone before the new key is unlocked, so that any result but Ready leaves no older handshake
    // in use.
    handshake_.reset();
    auto user = std::make_unique<InitialKeyInfo>(userCert, caBundle, crlBundle);
    const auto result = user->unlock(clientId, credentials);
    if (result == Ready) handshake_.reset(new Handshake{version, std::move(user)});
    return result;
}

bool CryptoAuth::calcHash(const char* data, std::size_t length) {
    // A transcript is null once its validation value was made. After checkValidationValue() has
    // used up the gateway's, further messages reach only the client's.
    for (const auto& transcript : {handshake().serverTranscript, handshake().clientTranscript})
        if (transcript) transcript->hash(data, length);
    return true;
}

bool CryptoAuth::generateClientRandom(std::string& clientRandom) {
    Secret fresh;
    if (!draw(fresh)) {
        Log::err("Auth::CreateDH: could not create client random");
        return false;
    }
    clientRandom = handshake().clientRandom = text(fresh.data(), fresh.size());
    return true;
}

bool CryptoAuth::getClientVersion(std::string& version) {
    const Handshake& state = handshake();
    const std::uint32_t base = state.version == ProtoVersion::Gost2012 ? 0x37000000 : 0x36003000;
    // The low byte is the certificate's answer: with Gost2012 and 2 the number is 0x37000002.
    // After the swap a little-endian machine sends it as 37 00 00 02.
    const std::uint32_t number = base | (state.user->cert.getClientVersion() & 0xFF);
    Log::inf("version_number = %X", number);
    const std::uint32_t sent = __builtin_bswap32(number);
    version = text(&sent, sizeof sent);
    return true;
}

bool CryptoAuth::setServerRandom(const std::string& serverRandom) {
    handshake().serverRandom = serverRandom;
    return true;
}

bool CryptoAuth::setServerCertChain(const std::string& serverChain) {
    handshake().serverChain.emplace(SecContainer(serverChain));
    return true;
}

bool CryptoAuth::verifyServerCertChain() {
    const Handshake& state = handshake();
    const auto& [authorities, crl] = std::tie(state.user->authorities, state.user->crl);
    // A chain that was never set counts as a server certificate error. Without a CRL the
    // verification gets null in its place.
    const auto status = state.serverChain
                            ? state.serverChain->Verify(authorities, crl ? &*crl : nullptr)
                            : ChainStatus::ServerCertError;
    if (status == ChainStatus::Ok) return true;
    // The numbers of the system's error texts.
    Log::err("verifyServerCertChain error: %d", status == ChainStatus::CertRevoked ? -1015 : -1017);
    return false;
}

void CryptoAuth::getServerCerts(std::string& cert, std::string& digest,
                                std::vector<std::string>& others) {
    const Handshake& state = handshake();
    if (!state.serverChain) return;
    const Cert* server = state.serverChain->getShownCert();
    // The comparison is by address, so only the very element that getShownCert() chose is left
    // out, not an equal copy. `others` is appended to, not cleared; with no shown certificate it
    // receives the whole chain.
    for (const Cert& other : state.serverChain->getChainList())
        if (&other != server) others.push_back(text(other.der().data(), other.der().size()));
    if (!server) return;
    cert = text(server->der().data(), server->der().size());
    digest = server->digest();
}

bool CryptoAuth::createDH(std::string& publicKeyBlob, std::string& signature) {
    Handshake& state = handshake();
    // Dropped first and set again only at the end, so a failure on the way leaves no key and
    // checkValidationValue() refuses to run.
    state.ephemeralKey.reset();
    kvr::Wiped<Secret> key;
    if (!draw(key)) {
        Log::err("Auth::CreateDH: could not create priv key");
        return false;
    }
    const auto context = Crypto::create_sig_context();
    PublicKeyBlob blob;
    if (!context->generate_key_pair(blob.key.data(), key.data())) {
        Log::err("Auth::CreateDH: could not generate key pair");
        return false;
    }
    const auto hash = makeHash(state.version);
    // The user's long-term key signs the ephemeral public key together with its identifiers, which
    // ties this exchange to the user's certificate.
    hash->hash(&blob, sizeof blob);
    SecContainer userKey;
    state.user->key.body(userKey);
    std::array<std::uint8_t, 64> bytes;
    if (!context->sign(userKey.data(), hash, bytes.data())) {
        Log::err("Auth::CreateDH: could not sign");
        return false;
    }
    publicKeyBlob = text(&blob, sizeof blob);
    signature = {bytes.rbegin(), bytes.rend()};  // as CryptoAPI writes it
    state.ephemeralKey = key;
    return true;
}

bool CryptoAuth::getClientCert(std::string& cert) {
    const auto der = handshake().user->cert.der();
    cert.assign(der.begin(), der.end());
    return true;
}

bool CryptoAuth::checkValidationValue(const std::string& commonKey, const std::string& transitKey,
                                      const std::string& serverValue) {
    Handshake& state = handshake();
    // A gateway may leave out what comes before, or try once more.
    if (!state.serverChain || !state.ephemeralKey || !state.serverTranscript) {
        Log::err("Auth::CheckValidationValue: not at this point of the handshake");
        return false;
    }
    const Cert* server = state.serverChain->getServerCert();
    if (!server) return false;
    PublicKey serverKey;
    if (!server->public_key(serverKey.data())) {
        Log::err("Auth::CheckValidationValue: could not get public key from server cert");
        return false;
    }
    WrappedKey wrapped;
    if (transitKey.size() != sizeof wrapped) {
        Log::err("Auth::CheckValidationValue: wrong size of transit key");
        return false;
    }
    if (commonKey.size() != sizeof(CommonKey) || serverValue.size() != sizeof(ValidationValue)) {
        Log::err("Auth::CheckValidationValue: wrong size of common key or validation value");
        return false;
    }
    std::memcpy(&wrapped, transitKey.data(), sizeof wrapped);

    const auto context = Crypto::create_sig_context();
    context->setProtoVer(state.version);
    // The client's ephemeral key and the key in the gateway's certificate agree on a secret that
    // serves to unwrap the transit key; the transit key in turn decrypts the common key.
    const auto agreedKey =
        context->make_key(serverKey.data(), state.ephemeralKey->data(), wrapped.ukm.data());
    if (!agreedKey) {
        Log::err("Auth::CheckValidationValue: could not make new key");
        return false;
    }
    // Kept in a local until the gateway's value has matched, so that later steps cannot use keys
    // from a gateway that has not proven itself.
    Handshake::Agreed agreed{unwrap(wrapped, *agreedKey), commonKey, {}};
    if (!agreed.transitKey) {
        Log::err("Auth::CheckValidationValue: tkey imit");
        return false;
    }
    Crypto::create_ecb_context(agreed.transitKey)
        ->decrypt(commonKey.data(), &agreed.commonKey, sizeof(CommonKey));
    // Taking the transcript out allows one comparison per handshake: after a mismatch a further
    // call is refused until init() starts afresh. Failures above this line leave it in place.
    const auto expected =
        validationValue(agreed.commonKey.masterSecret, serverLabel,
                        std::exchange(state.serverTranscript, nullptr), commonKey, state.version);
    if (std::memcmp(expected.data(), serverValue.data(), expected.size())) {
        Log::err("EAP: incorrect validation value");
        return false;
    }
    state.agreed = std::move(agreed);
    return true;
}

bool CryptoAuth::createValidationValue(std::string& clientValue) {
    Handshake& state = handshake();
    if (!state.agreed || !state.clientTranscript) {
        Log::err("Auth::CreateValidationValue: not at this point of the handshake");
        return false;
    }
    // The transcript is closed with the same encrypted common key that the gateway sent, which is
    // why Agreed keeps it. This works once; a second call finds no transcript.
    const auto value = validationValue(state.agreed->commonKey.masterSecret, clientLabel,
                                       std::exchange(state.clientTranscript, nullptr),
                                       state.agreed->encryptedCommonKey, state.version);
    clientValue.assign(value.begin(), value.end());
    return true;
}

bool CryptoAuth::decodeECB(char* data, std::size_t length) {
    const auto& agreed = handshake().agreed;
    // ECB works on whole blocks, so other lengths are refused before the data is touched.
    if (!agreed || length % Crypto::ECB_Context::blockLength) return false;
    Crypto::create_ecb_context(agreed->transitKey)->decrypt(data, data, length);
    return true;
}

void CryptoAuth::handleServerError(const EAP::Record& record) {
    // Whoever it is may write in one line of the log, and no more.
    std::vector<char> line = record.data;
    // The parameter is unsigned for a reason: as a signed char, a Cyrillic letter such as 0xCF
    // would be negative, count as below the space and be blanked. Zero bytes become spaces too, so
    // c_str() shows the whole text.
    std::ranges::replace_if(
        line, [](unsigned char byte) { return byte < ' '; }, ' ');
    if (const auto text = convertCP1251ToUtf8(std::move(line)))
        Log::err("The gateway refuses the client: %s", text->c_str());
    else
        Log::err("convert: invalid input sequence");
}

bool CryptoAuth::GenerateKI(kvr::Wiped<MutualKeyInfo>& out) const {
    const Handshake& state = handshake();
    if (!state.agreed) {
        Log::err("Auth::GenerateKI: the gateway has not proven itself");
        return false;
    }
    // The seed is the 32 bytes of the client's random, the gateway's random and 10 characters of
    // label. The order matters, as the gateway must arrive at the same key.
    const std::string seed = state.clientRandom + state.serverRandom + "mutual key";
    // The key and both start values, one after the other.
    PRF_GOST(state.agreed->commonKey.masterSecret,
             {reinterpret_cast<const std::uint8_t*>(seed.data()), seed.size()}, state.version,
             {reinterpret_cast<std::uint8_t*>(&out), offsetof(MutualKeyInfo, mask)});
    // The derived bytes end where `mask` begins, so moving a member across that border changes
    // what is derived. The table comes from the gateway's common key instead.
    out.sbox = state.agreed->commonKey.sbox;
    // The mask is local randomness. When drawing it fails, `out` already holds derived keys, but
    // the result is false and it must not be used.
    if (draw(out.mask)) return true;
    Log::err("Auth::GenerateKI: could not create random mask");
    return false;
}
