// ./dev bench k3frame: frames of the older gateways, sent and received.
#include <gcrypt.h>
#include <openssl/evp.h>
#include <openssl/objects.h>

#include <array>
#include <cstdio>
#include <memory>
#include <vector>

#include "k3crypto/core/crypto.h"
#include "k3crypto/frame.h"
#include "k3crypto/log.h"
#include "k3crypto/system.h"
#include "testbed/peers/peers.h"

namespace {

using bench::must;
using Call = std::function<void()>;
using Buffer = std::vector<std::uint8_t>;

constexpr std::array<std::uint8_t, 32> key = {1, 2, 3, 4, 5, 6, 7, 8};
constexpr std::array<std::uint8_t, 8> iv = {9};

constexpr std::size_t atOnce = 16;

std::shared_ptr<CRYPTO::enc_info> direction() {
    const auto info = std::make_shared<CRYPTO::enc_info>();
    must(CRYPTO::InitEncryptKey(*info, key.data(), key.data(), iv.data(),
                                Crypto::Random::sbox_verba.data()));
    return info;
}

Call send(std::size_t size) {
    return [info = direction(), frame = Buffer(size + CRYPTO::frameOverhead)]() mutable {
        CRYPTO::EncryptFrame(*info, frame);
    };
}

Call sendMany(std::size_t size) {
    return [info = direction(),
            frames = std::vector<Buffer>(atOnce, Buffer(size + CRYPTO::frameOverhead))]() mutable {
        CRYPTO::EncryptFrames(*info,
                              std::vector<std::span<std::uint8_t>>(frames.begin(), frames.end()));
    };
}

/// The same frame again and again, so the receiver has to forget it each time.
Call receive(std::size_t size) {
    Buffer frame(size + CRYPTO::frameOverhead);
    CRYPTO::EncryptFrame(*direction(), frame);
    return [info = direction(), frame, copy = frame]() mutable {
        copy = frame;
        info->received.reset();
        must(CRYPTO::DecryptFrame(*info, copy));
    };
}

Call receiveMany(std::size_t size) {
    std::vector<Buffer> frames(atOnce, Buffer(size + CRYPTO::frameOverhead));
    for (const auto sender = direction(); Buffer & frame : frames)
        CRYPTO::EncryptFrame(*sender, frame);
    return [info = direction(), frames, copies = frames]() mutable {
        copies = frames;
        info->received.reset();
        std::vector<std::span<std::uint8_t>> received(copies.begin(), copies.end());
        CRYPTO::DecryptFrames(*info, received);
        must(received.size() == atOnce);
    };
}

// The peers keep one prepared key, without the work of a new one for each frame.

Call engine(std::size_t size, bool encrypt) {
    ENGINE* const gost = bench::gostEngine();
    const std::shared_ptr<EVP_CIPHER_CTX> cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    must(EVP_CipherInit_ex(cipher.get(), ENGINE_get_cipher(gost, OBJ_sn2nid("gost89")), gost,
                           key.data(), iv.data(), encrypt));
    const std::shared_ptr<EVP_PKEY> secret(
        EVP_PKEY_new_mac_key(OBJ_sn2nid("gost-mac"), gost, key.data(), key.size()), EVP_PKEY_free);
    const std::shared_ptr<EVP_MD_CTX> start(EVP_MD_CTX_new(), EVP_MD_CTX_free),
        mac(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    must(EVP_DigestSignInit(start.get(), nullptr, ENGINE_get_digest(gost, OBJ_sn2nid("gost-mac")),
                            gost, secret.get()));
    return [=, frame = Buffer(size + CRYPTO::frameOverhead)]() mutable {
        int length;
        std::size_t mac_length = 8;
        must(EVP_MD_CTX_copy_ex(mac.get(), start.get()) &&
             EVP_DigestSignUpdate(mac.get(), frame.data(), size + 8) &&
             EVP_DigestSignFinal(mac.get(), &frame[size + 8], &mac_length) &&
             EVP_CipherInit_ex(cipher.get(), nullptr, nullptr, nullptr, iv.data(), -1) &&
             EVP_CipherUpdate(cipher.get(), frame.data(), &length, frame.data(),
                              static_cast<int>(size)));
    };
}

Call gcrypt(std::size_t size, bool encrypt) {
    gcry_cipher_hd_t cipher;
    gcry_mac_hd_t mac;
    must(!gcry_cipher_open(&cipher, GCRY_CIPHER_GOST28147, GCRY_CIPHER_MODE_CFB, 0) &&
         !gcry_cipher_setkey(cipher, key.data(), key.size()) &&
         !gcry_mac_open(&mac, GCRY_MAC_GOST28147_IMIT, 0, nullptr) &&
         !gcry_mac_setkey(mac, key.data(), key.size()));
    return [=, frame = Buffer(size + CRYPTO::frameOverhead)]() mutable {
        const auto crypt = encrypt ? gcry_cipher_encrypt : gcry_cipher_decrypt;
        std::size_t mac_length = 4;
        must(!gcry_mac_reset(mac) && !gcry_mac_write(mac, frame.data(), size + 8) &&
             !gcry_mac_read(mac, &frame[size + 8], &mac_length) &&
             !gcry_cipher_setiv(cipher, iv.data(), iv.size()) &&
             !crypt(cipher, frame.data(), size, nullptr, 0));
    };
}

void print(const bench::Row& row, std::size_t frames = 1) {
    auto [ours, engine, gcrypt] = bench::measure(row);
    ours /= static_cast<double>(frames);
    std::printf("| %-10s | %5zu | %8.0f | %5.0f | %11.0f | x %-5.2f | %11.0f | x %-5.2f |\n",
                row.name.c_str(), row.size, 1 / ours, row.size / ours / 1e6,
                row.size / engine / 1e6, engine / ours, row.size / gcrypt / 1e6, gcrypt / ours);
}

}  // namespace

int main() {
    bench::start();
    K3Proto::System::setSharedKeys({});
    must(K3Proto::System::initialize());
    std::printf(
        "Cipher and MAC of whole frames on one core. Ratios say how many times faster this "
        "library\n"
        "is, although it makes a new key for each frame and the others keep theirs.\n\n"
        "| frames     | bytes | frames/s |  MB/s | GOST engine | ratio   |   libgcrypt | ratio   "
        "|\n"
        "|---|---|---|---|---|---|---|---|\n");
    for (const std::size_t size : {64, 512, 1400}) {
        print({"sent", size, send(size), engine(size, true), gcrypt(size, true)});
        print({"16 at once", size, sendMany(size), engine(size, true), gcrypt(size, true)}, atOnce);
        print({"received", size, receive(size), engine(size, false), gcrypt(size, false)});
        print({"16 at once", size, receiveMany(size), engine(size, false), gcrypt(size, false)},
              atOnce);
    }
}
