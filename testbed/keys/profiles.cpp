/*
 * Makes connection profiles from the files of a certificate set. userOf collects key and
 * certificates, documentV4 or documentV3 puts them into JSON together with a key record that the
 * caller has sealed, and profileV4 or profileV3 encrypts that text under a password. The two
 * versions differ in key derivation, cipher mode and the way they protect integrity, so a document
 * has to go to the function of its own version.
 */
#include "testbed/keys/profiles.h"

#include <gcrypt.h>
#include <openssl/evp.h>

#include <nlohmann/json.hpp>

#include "testbed/certificates/openssl.h"

namespace testbed {
namespace {

using nlohmann::json;

View view(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

std::string base64(View bytes) {
    // EVP_EncodeBlock also writes a closing zero byte, hence 5 and not 4: one byte of input needs
    // 0 + 4 + 1. The resize then cuts the text to the length returned, without that zero.
    std::string text(bytes.size() / 3 * 4 + 5, '\0');
    text.resize(EVP_EncodeBlock(reinterpret_cast<std::uint8_t*>(text.data()), bytes.data(),
                                static_cast<int>(bytes.size())));
    return text;
}

}  // namespace

User userOf(const std::filesystem::path& certificates) {
    const auto output = [&](const std::string& command) {
        const std::string bytes = run("cd '" + certificates.string() + "'; " + command);
        return Bytes(bytes.begin(), bytes.end());
    };
    // Dropping the lines that begin with a dash leaves the Base64 body of the PEM file. The
    // private value is taken from the last 32 bytes of the decoded key.
    const Bytes key = output("sed /^-/d user.key | base64 -d");
    Bytes seed(40);
    // The seed is random, so two calls for the same folder give different users.
    gcry_create_nonce(seed.data(), seed.size());
    return {.key = {key.end() - 32, key.end()},
            .seed = seed,
            .certificate = read(certificates / "user.cer"),
            .roots = read(certificates / "root.p7b"),
            .chain = output("(cat root.pem; openssl x509 -in user.pem) |"
                            "openssl crl2pkcs7 -nocrl -certfile /dev/stdin -outform DER")};
}

std::string documentV4(const User& user, View keyRecord, std::string_view keyName) {
    const json connection = {
        {"name", "Main"}, {"host", "gateway.test"}, {"tcpPort", 443}, {"udpPort", 4433}};
    // An extra pair of braces around an object makes a list with that one entry. The profile
    // refers to its user through cert_uuid, which has to equal the uuid above it.
    return json{
        {"version", 4},
        {"keys",
         {{{"key", base64(keyRecord)}, {"seed", base64(user.seed)}, {"containerName", keyName}}}},
        {"user",
         {{{"uuid", "user"},
           {"key_uuid", "key"},
           {"cert", "-----BEGIN CERTIFICATE-----\n" + base64(user.certificate) +
                        "\n-----END CERTIFICATE-----\n"}}}},
        {"root", {base64(user.roots)}},
        {"profiles",
         {{{"name", "Office"},
           {"cert_uuid", "user"},
           {"default", true},
           {"connections", json::array({connection})}}}}}
        .dump();
}

std::string documentV3(const User& user, View keyRecord) {
    return json{
        {"common",
         {{"connection_name", "Office"},
          {"as_address", "gateway.test"},
          {"as_port", 4433},
          {"set_connection_as_default", true}}},
        {"auth", {{"user_key", base64(keyRecord)}, {"user_cert_chain", base64(user.chain)}}}}
        .dump();
}

Bytes profileV4(const ProfileKind& kind, std::string_view password, std::string_view document) {
    Bytes file{0x74, 0x23, 0x96, 0x32, 0x82, 0x34, 0x00, 0x35};
    // The document keeps its length in CFB. The MAC is taken over the plain text and cut to 4
    // bytes, so the file is 12 bytes longer than the document.
    append(file, encrypt(newTable, pbkdf2(password, view(kind.salt)), Bytes(8), view(document)));
    append(file, View(magmaMac(kind.mac, view(document))).first(4));
    return file;
}

Bytes profileV3(std::string_view password, std::string_view document) {
    Bytes file{0x89, 0x92, 0x47, 0x34, 0x12, 0x00, 0x82, 0x57, 0, 0, 0, 0};
    // The length goes in least significant byte first: 300 becomes 2C 01 00 00. It tells the
    // reader where the document ends and its hash begins, as padding follows.
    for (int i = 0; i < 4; ++i) file.push_back(static_cast<std::uint8_t>(document.size() >> 8 * i));
    Bytes body(document.begin(), document.end());
    append(body, hash2012(view(document)));
    // ECB needs whole blocks: a document of 100 bytes and its hash of 32 make 132, padded with
    // zeros to 136.
    body.resize((body.size() + 7) / 8 * 8);
    append(file, encrypt(cipherTable, hash2012(view(password)), {}, body));
    return file;
}

}  // namespace testbed
