/*
 * Plays the gateway's part in a handshake that ends with keys for frames. Replies come in as
 * packed messages, and each step stores what later ones need: the second request settles the
 * digest and the random values, the third checks the client's signature, agrees on a key and makes
 * the master secret. The transcript ties the steps together, since the validation values are
 * derived from its hash, so the requests must be made once each and in their order. cipher()
 * derives the frame keys from what the steps have left in the members.
 */
#define OPENSSL_SUPPRESS_DEPRECATED  // engines

#include "testbed/k3gateway/handshake.h"

#include <openssl/engine.h>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/x509.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <stdexcept>

namespace k3gateway {
namespace {

using namespace std::string_literals;

constexpr std::size_t publicKeyLength = 64;

/// The substitution table that wrapped keys have: id-Gost28147-89-CryptoPro-A-ParamSet.
constexpr char cryptoProA[] =
    "\x39\xee\x3b\xb1\x76\x74\xa5\xad\xe3\xa6\xd1\xf2\x92\xc2\xc9\x59"
    "\x88\xdb\x18\x07\xab\x13\x2d\xca\xf1\x3d\x0f\xe6\x07\x98\xb0\x80"
    "\x5a\x0c\x7e\x68\x24\x2f\x54\x2c\x6e\xb5\x92\x34\xcf\x4a\x43\x95"
    "\xbc\xf0\x8c\x1f\x40\x87\xf7\x73\xdd\x51\xea\xdb\x15\x69\x66\x4e";

// Reports the oldest queued OpenSSL error and empties the queue, so that a later failure does not
// show a stale reason. When nothing is queued, the text is `what` alone.
void must(bool success, const char* what) {
    if (success) return;
    const char* reason = ERR_reason_error_string(ERR_get_error());
    ERR_clear_error();
    throw std::runtime_error(what + (reason ? ": "s + reason : ""));
}

template <auto free>
struct Free {
    void operator()(auto* object) const { free(object); }
};
template <class Object, auto free>
using Owned = std::unique_ptr<Object, Free<free>>;

unsigned char* bytes(std::string& text) {
    return reinterpret_cast<unsigned char*>(text.data());
}
const unsigned char* bytes(std::string_view text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}

std::string randomBytes(int length) {
    std::string out(length, '\0');
    must(RAND_bytes(bytes(out), length) == 1, "random bytes");
    return out;
}

// The buffer fits the two digests that secondRequest() can choose, both 32 bytes long.
// EVP_Digest() is not told its size, so a longer digest would write past the end.
std::string hash(const EVP_MD* digest, std::string_view data) {
    std::string out(32, '\0');
    must(EVP_Digest(data.data(), data.size(), bytes(out), nullptr, digest, nullptr), "hash");
    return out;
}

/// With GOST R 34.11-2012 this is not the standard's HMAC, whose block has 64 bytes.
std::string hmac(const EVP_MD* digest, std::string_view key, std::string_view data) {
    std::string inner(32, '\x36'), outer(32, '\x5c');
    for (std::size_t i = 0; i < 32; ++i) {
        inner[i] ^= key.at(i);
        outer[i] ^= key.at(i);
    }
    return hash(digest, outer + hash(digest, inner.append(data)));
}

/// Each block is made from the one before.
std::string derive(const EVP_MD* digest, std::string_view secret, const std::string& seed,
                   std::size_t length) {
    // The first HMAC only starts the chain and is not output. For 48 bytes the loop runs twice,
    // gives 64, and the last 16 are cut off.
    std::string out, block = hmac(digest, secret, seed);
    while (out.size() < length) out += block = hmac(digest, secret, block + seed);
    return out.substr(0, length);
}

/// CryptoPro's key wrap (RFC 4357, 6.3 and 6.5): the encrypted key and its MAC.
std::string wrap(std::string key, std::string agreed, const std::string& ukm) {
    // Each of the 8 bytes of `ukm` changes the key once. Its bits sort the key's eight words into
    // two sums modulo 2^32: 0x03 adds words 0 and 1 to `chosen` and the other six to `others`. The
    // sums form the start value with which the key is encrypted under itself.
    for (const char choice : ukm) {
        std::uint32_t chosen = 0, others = 0;
        for (unsigned i = 0; i < 8; ++i)
            (choice >> i & 1 ? chosen : others) +=
                static_cast<std::uint32_t>(load(agreed.substr(4 * i, 4)));
        const std::uint64_t start = std::uint64_t{others} << 32 | chosen;
        agreed = Gost89(cryptoProA, agreed).encryptFeedback(start, agreed);
    }
    const Gost89 cipher(cryptoProA, agreed);
    const std::string encrypted = cipher.encryptBlocks(key);
    // The XOR lets a MAC that begins at zero act as if it began at `ukm`. It must follow the
    // encryption, which needs the key unchanged. `key` is a copy, so the caller's stays as it was.
    key.replace(0, 8, store(load(key) ^ load(ukm)));
    return encrypted + store(cipher.mac(key)).substr(0, 4);
}

/// Eight substitutions, as frames' ciphers take them.
std::string randomTable() {
    std::random_device random;
    std::string table(64, '\0');
    for (unsigned i = 0; i < 8; ++i) {
        std::array<unsigned char, 16> values;
        std::iota(values.begin(), values.end(), 0);
        std::ranges::shuffle(values, random);
        // For nibble value j, substitution i sits in byte 4 * j + i / 2, in the high half when i
        // is odd: i = 5 and j = 3 give the high half of byte 14. The OR relies on the zeroed
        // table.
        for (unsigned j = 0; j < 16; ++j) table[4 * j + i / 2] |= values[j] << 4 * (i % 2);
    }
    return table;
}

std::string certificateKey(const std::string& der) {
    const unsigned char* at = bytes(der);
    const Owned<X509, X509_free> cert(d2i_X509(nullptr, &at, static_cast<long>(der.size())));
    must(cert != nullptr, "the client's certificate");
    const ASN1_BIT_STRING* key = X509_get0_pubkey_bitstr(cert.get());
    // Points into the certificate, so the key is copied out before `cert` frees it.
    const std::string_view content(reinterpret_cast<const char*>(ASN1_STRING_get0_data(key)),
                                   ASN1_STRING_length(key));
    must(content.size() > publicKeyLength, "the key of the client's certificate");
    return std::string(content.substr(content.size() - publicKeyLength));
}

void loadGost() {
    if (EVP_get_digestbyname("md_gost94")) return;
    OPENSSL_init_crypto(OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
    const Owned<ENGINE, ENGINE_free> gost(ENGINE_by_id("gost"));
    must(gost && ENGINE_set_default(gost.get(), ENGINE_METHOD_ALL), "GOST engine");
}

}  // namespace

Handshake::Handshake(const Settings& settings) : settings_(settings) {
    // Must come first, because the PEM file holds a GOST key, which OpenSSL decodes only with the
    // engine.
    loadGost();
    const Owned<BIO, BIO_free> file(BIO_new_file(settings.key.c_str(), "r"));
    must(file != nullptr, "the gateway's key");
    key_.reset(PEM_read_bio_PrivateKey(file.get(), nullptr, nullptr, nullptr));
    must(key_ != nullptr, "the gateway's key");
}

std::string Handshake::request(const Message& message) {
    transcript_ += pack(message);
    Message sent = message;
    // The transcript already has the message as meant; only the copy is changed. A `flipped` of 0
    // matches no record type.
    for (auto& [type, data] : sent)
        if (type == settings_.flipped && !data.empty()) data[0] ^= 1;
    return pack(sent);
}

std::string Handshake::firstRequest() {
    return request({{Record::start, randomBytes(32)}});
}

std::string Handshake::secondRequest(std::string_view reply) {
    transcript_ += reply;
    const Message message = unpack(reply);
    clientRandom_ = find(message, Record::clientRandom);
    const std::string& version = find(message, Record::clientVersion);
    // The version settles the digest for the whole handshake, so nothing may hash with digest_
    // before this. The s suffix keeps the zero bytes in the literals.
    const bool is2012 = version == "\x37\0\0\x02"s;
    must(is2012 || version == "\x36\0\x30\x01"s || version == "\x36\0\x30\x03"s,
         "the client's version");
    digest_ = EVP_get_digestbyname(is2012 ? "md_gost12_256" : "md_gost94");
    serverRandom_ = randomBytes(32);
    return request({{Record::start, randomBytes(32)},
                    {Record::serverRandom, serverRandom_},
                    {Record::serverCertificates, settings_.certificates}});
}

/// A public key on the curve of the gateway's own.
Handshake::Key Handshake::clientKey(std::string_view key) const {
    // Encodes the gateway's own public key, overwrites the point at its end and decodes the
    // result, which thereby has the same curve and parameters. `key` must have 64 bytes, or the
    // lengths inside the DER no longer fit. The encoder moves `out` on, hence the extra pointer.
    std::string der(i2d_PUBKEY(key_.get(), nullptr), '\0');
    unsigned char* out = bytes(der);
    i2d_PUBKEY(key_.get(), &out);
    der.replace(der.size() - publicKeyLength, publicKeyLength, key);
    const unsigned char* in = bytes(std::string_view(der));
    Key read(d2i_PUBKEY(nullptr, &in, static_cast<long>(der.size())));
    must(read != nullptr, "the client's key");
    return read;
}

std::string Handshake::agree(EVP_PKEY* other, const std::string& ukm) const {
    const Owned<EVP_PKEY_CTX, EVP_PKEY_CTX_free> context(EVP_PKEY_CTX_new(key_.get(), nullptr));
    std::string agreed(32, '\0');
    std::size_t length = agreed.size();
    must(EVP_PKEY_derive_init(context.get()) > 0 &&
             EVP_PKEY_derive_set_peer(context.get(), other) > 0 &&
             EVP_PKEY_CTX_ctrl(context.get(), -1, -1, EVP_PKEY_CTRL_SET_IV, 8,
                               const_cast<char*>(ukm.data())) > 0 &&
             EVP_PKEY_derive(context.get(), bytes(agreed), &length) > 0,
         "key agreement");
    return agreed;
}

/// What proves that the gateway or the client saw the same messages.
std::string Handshake::value(std::string_view label) const {
    // The result depends on the moment of the call. thirdRequest() asks before its own request
    // enters the transcript, finish() after that but without adding the client's last reply.
    const std::string messages = hash(digest_, transcript_ + commonKey_);
    return derive(digest_, masterSecret_, std::string(label) + messages, 12);
}

std::string Handshake::thirdRequest(std::string_view reply) {
    transcript_ += reply;
    const Message message = unpack(reply);
    const std::string& blob = find(message, Record::clientKey);
    std::string signature = find(message, Record::clientSignature);
    std::ranges::reverse(signature);
    const Key signer = clientKey(certificateKey(find(message, Record::clientCertificate)));
    const Owned<EVP_PKEY_CTX, EVP_PKEY_CTX_free> check(EVP_PKEY_CTX_new(signer.get(), nullptr));
    const std::string signedHash = hash(digest_, blob);
    must(EVP_PKEY_verify_init(check.get()) > 0 &&
             EVP_PKEY_verify(check.get(), bytes(signature), signature.size(), bytes(signedHash),
                             signedHash.size()) == 1,
         "the client's signature");
    // The literal is the whole 36-byte header, so the parameters are fixed and substr(36) below is
    // exactly the 64-byte key.
    must(blob.size() == 36 + publicKeyLength &&
             blob.starts_with(
                 "\x06\x20\0\0\x23\x2E\0\0MAG1\0\x02\0\0\x30\x12"
                 "\x06\x07\x2A\x85\x03\x02\x02\x24\0\x06\x07\x2A\x85\x03\x02\x02\x1E\x01"s),
         "the client's ephemeral key");

    const std::string transitKey = randomBytes(32), ukm = randomBytes(8);
    const std::string agreed = agree(clientKey(blob.substr(36)).get(), ukm);
    const Gost89 cipher(cryptoProA, transitKey);
    // Draws secret and table anew until the ciphers of both directions are usable. They are built
    // from these members, so the members must be set before the test.
    do {
        masterSecret_ = randomBytes(32);
        table_ = randomTable();
    } while (!sending().isUsable() || !receiving().isUsable());
    // Stands after the loop, where randomTable() would overwrite it.
    if (settings_.keyless) table_.assign(table_.size(), '\0');
    // 32 and 64 bytes make 12 full blocks, so nothing is filled up. value() hashes this member, so
    // it must be set before the call below.
    commonKey_ = cipher.encryptBlocks(masterSecret_ + table_);
    std::string serverValue = value("server finished");
    if (settings_.wrongValue) serverValue.back() ^= 1;
    Message next{
        {Record::serverValue, serverValue},
        {Record::transitKey, "\x01\x20\0\0\x1E\x66\0\0\xFD\x51\x4A\x37\x1E\x66\0\0"s + ukm +
                                 wrap(transitKey, agreed, ukm) +
                                 "\x30\x09\x06\x07\x2A\x85\x03\x02\x02\x1F\x01"},
        {Record::commonKey, commonKey_},
        {Record::filterMode, {settings_.filterMode}},
        {Record::protectedNetworks, cipher.encryptBlocks(settings_.protectedNetworks)},
        {Record::filterNetworks, cipher.encryptBlocks(settings_.filterNetworks)},
    };
    if (!settings_.requirements.empty())
        next.push_back({Record::requirements, settings_.requirements});
    return request(next);
}

void Handshake::finish(std::string_view reply) {
    must(find(unpack(reply), Record::clientValue) == value("client_finished"),
         "the client's validation value");
}

FrameCipher Handshake::cipher(std::size_t start) const {
    // Both directions share bytes 0 to 31 as the key and differ in the 8 bytes after it: a `start`
    // of 32 takes 32 to 39, one of 40 takes 40 to 47.
    const std::string keys =
        derive(digest_, masterSecret_, clientRandom_ + serverRandom_ + "mutual key", 48);
    return {keys.substr(0, 32), keys.substr(start, 8), table_, settings_.mixKey};
}

}  // namespace k3gateway
