// What the tests of both libraries know about key containers.
#pragma once

#include <gtest/gtest.h>

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "testbed/certificates/openssl.h"

namespace sealed {

using Bytes = std::vector<std::uint8_t>;

inline constexpr std::string_view password = "correct horse";

inline Bytes counting(std::size_t count, std::uint8_t first) {
    Bytes out(count);
    for (auto& byte : out) byte = first++;
    return out;
}

inline std::string hex(std::span<const std::uint8_t> bytes) {
    std::string out;
    for (const auto byte : bytes) {
        out += "0123456789abcdef"[byte >> 4];
        out += "0123456789abcdef"[byte & 15];
    }
    return out;
}

/// Compares bytes with a text of hexadecimal digits, where [n] stands for any n bytes.
inline void expectLayout(std::string_view layout, const Bytes& bytes) {
    const std::string actual = hex(bytes);
    std::string expected;
    for (std::size_t i = 0; i < layout.size(); ++i) {
        if (layout[i] == '[') {
            expected += actual.substr(expected.size(), 2 * std::atoi(&layout[i + 1]));
            i = layout.find(']', i);
        } else if (layout[i] != ' ') {
            expected += layout[i];
        }
    }
    EXPECT_EQ(actual, expected);
}

/// Runs the openssl command, with one of GOST 28147-89's S-boxes.
class OpenSslCommand {
public:
    explicit OpenSslCommand(std::string sbox) : sbox_(std::move(sbox)) {}

    Bytes run(const std::string& command, const Bytes& input = {}) const {
        const std::string file = folder_.path() / "input";
        std::ofstream(file, std::ios::binary)
            .write(reinterpret_cast<const char*>(input.data()), input.size());
        const std::string output =
            testbed::run("export CRYPT_PARAMS=" + sbox_ + "; openssl " + command + " <" + file);
        return {output.begin(), output.end()};
    }

private:
    const std::string sbox_;
    const testbed::TemporaryFolder folder_;
};

/// Opens a container with nothing but the openssl command and the places where things are.
class OpenSsl {
public:
    /// `salt` is how much of the salt counts.
    OpenSsl(const Bytes& container, int version, std::size_t salt = 32)
        : at_(version == 1 ? form2001 : form2012), container_(container) {
        password_key_ = run("kdf -binary -keylen 32 -kdfopt iter:2000 -kdfopt digest:" + at_.hash +
                            " -kdfopt pass:'" + std::string(password) +
                            "' -kdfopt hexsalt:" + hex(part(at_.salt, salt)) + " PBKDF2");
    }

    Bytes seed() { return open(at_.seed, 40); }
    Bytes key(std::size_t length) { return open(at_.key, length); }

    /// Computes the digest and the MAC, and expects those of the container.
    void verify() {
        const std::size_t length = at_.digest_length, mac = container_.size() - length,
                          attributes = mac - 2 - (46 + length);
        EXPECT_EQ(run("dgst -binary -" + at_.hash, part(at_.token, attributes - at_.token)),
                  part(attributes + 46, length));
        Bytes covered = part(attributes, 46 + length);
        covered[0] = 0x82;
        EXPECT_EQ(run("dgst -binary -" + at_.hash +
                          " -mac HMAC -macopt hexkey:" + hex(unwrap(at_.mac_key)),
                      covered),
                  part(mac, length));
    }

private:
    struct Places {
        std::size_t salt, token, mac_key, seed, key;  // the three keys begin with their UKM
        std::size_t ciphertext;                       // behind the UKM
        std::size_t digest_length;
        std::string hash, mac, sbox;
    };
    static const Places form2001, form2012;

    Bytes part(std::size_t offset, std::size_t length) const {
        return {container_.begin() + offset, container_.begin() + offset + length};
    }

    Bytes run(const std::string& command, const Bytes& input = {}) const {
        return openssl_.run(command, input);
    }

    Bytes decrypt(const std::string& cipher, const Bytes& key, const Bytes& iv, const Bytes& text) {
        return run("enc -d -" + cipher + " -K " + hex(key) + " -iv " + hex(iv), text);
    }

    Bytes unwrap(std::size_t ukm) {
        const Bytes wrapped = part(ukm + 14, 32);
        // ECB is CBC without the ciphertext that it adds.
        Bytes key = decrypt("gost89-cbc -nopad", password_key_, Bytes(8), wrapped);
        for (std::size_t i = 8; i < key.size(); ++i) key[i] ^= wrapped[i - 8];
        // A MAC may start from the UKM, or have it added to the message's first block.
        Bytes message = key;
        for (std::size_t i = 0; i < 8; ++i) message[i] ^= container_[ukm + i];
        const Bytes mac =
            run("dgst -r -mac " + at_.mac + " -macopt hexkey:" + hex(password_key_), message);
        EXPECT_EQ(std::string(mac.begin(), mac.begin() + 8), hex(part(ukm + 48, 4)));
        return key;
    }

    Bytes open(std::size_t ukm, std::size_t length) {
        const Bytes plain = decrypt("gost89", unwrap(ukm), part(ukm + 79, 8),
                                    part(ukm + at_.ciphertext, 2 + length));
        EXPECT_EQ(plain[0], 0x04);
        EXPECT_EQ(plain[1], length);
        return {plain.begin() + 2, plain.end()};
    }

    const Places& at_;
    const Bytes container_;
    const OpenSslCommand openssl_{at_.sbox};
    Bytes password_key_;
};

inline const OpenSsl::Places OpenSsl::form2001{
    .salt = 178,
    .token = 142,
    .mac_key = 46,
    .seed = 314,
    .key = 542,
    .ciphertext = 98,
    .digest_length = 32,
    .hash = "md_gost94",
    .mac = "gost-mac",
    .sbox = "id-Gost28147-89-CryptoPro-A-ParamSet",
};
inline const OpenSsl::Places OpenSsl::form2012{
    .salt = 184,
    .token = 148,
    .mac_key = 48,
    .seed = 324,
    .key = 556,
    .ciphertext = 100,
    .digest_length = 64,
    .hash = "md_gost12_512",
    .mac = "gost-mac-12",
    .sbox = "id-tc26-gost-28147-param-Z",
};

}  // namespace sealed
