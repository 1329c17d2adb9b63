// Every format, cut and altered in every place. The sanitizers see reads beyond the end.
#include "containers/quelcrypt/tests/keys.h"
#include "containers/quelcrypt/tests/provider.h"
#include "containers/shared/asn1.h"
#include "containers/tests/quick_passwords.h"
#include "quelcrypt/cms.h"
#include "quelcrypt/cryptopro.h"
#include "quelcrypt/library.h"
#include "quelcrypt/pkcs12.h"
#include "quelcrypt/pkcs15.h"
#include "quelcrypt/x509.h"

using vectors::Bytes;

namespace {

const auto folder = testbed::certificates("2001");
// The 64 bytes of `key` serve as a key of either length.
const Bytes certificate = testbed::read(folder / "user.cer"), seed(40, 3), key(64, 1);

// Takes const away, so writing through the result is sound only for bytes that were not const, as
// `found_key` below.
template <typename Value>
Value* as(const Bytes& bytes) {
    return reinterpret_cast<Value*>(const_cast<std::uint8_t*>(bytes.data()));
}

/// Makes the bytes one element again, as callers see to it: what was cut says so, and what
/// announces more has more.
Bytes whole(Bytes damaged) {
    const std::size_t header = damaged.size() < 2 ? 0 : ASN1_header_legth(damaged.data());
    // What is too short for a tag and a length, or has no readable header, becomes an empty
    // SEQUENCE.
    if (header == 0 || damaged.size() < header) return {0x30, 0};
    const std::size_t announced = header + ASN1_get_block_length(damaged.data());
    // Up to 255 missing bytes are taken for a cut, and the length is corrected. In all other cases
    // the announced length wins, and the bytes are cut or filled up with zeros to match it.
    if (announced > damaged.size() && announced < damaged.size() + 256) {
        std::size_t length = damaged.size() - header;
        // Writes the length from its last byte backwards. In a header of 2 the byte at offset 1 is
        // the length itself; in a longer one it counts the length bytes and so stays. With a
        // header of 4 and 596 bytes, 0x0254, offset 3 gets 0x54 and offset 2 gets 0x02.
        for (std::size_t i = header; i-- > (header == 2 ? 1 : 2); length >>= 8)
            damaged[i] = static_cast<std::uint8_t>(length);
    } else {
        damaged.resize(announced);
    }
    return damaged;
}

// The results do not matter here, only that no call reads outside the bytes.
void readCertificate(const Bytes& bytes) {
    const std::uint8_t* data = bytes.data();
    x_509_check_certificate(data, nullptr);
    x_509_get_open_key_parametrs_ds_512bit(data);
    x_509_get_key_usage(data);
    x_509_get_textbox_of_cer(data);
    const auto fields = x_509_get_field_pointers(data);
    x_509_parse_Name_field(fields.subject.element);
    // An octet string of 64 zeros is a block without signed attributes, enough to pass the damaged
    // certificate in as the signer.
    const Bytes block = der::element(4, Bytes(64));
    CMS_SignedData_create(nullptr, 0, block.data(), block.size(), data, 1, nullptr);
}

void readMessage(const Bytes& bytes) {
    CMS_get_version(bytes.data());
    const auto parts = CMS_SignedData_parse(bytes.data());
    if (parts.error) return;
    CMS_SignedAttr_MIME_type(parts.signedAttrs);
    // The certificate inside may be the damaged part, so the good one is tried too and lets the
    // check get on to attributes and signature.
    for (const std::uint8_t* signer :
         {static_cast<const std::uint8_t*>(parts.cert), certificate.data()})
        CMS_SignedData_check(parts.signedAttrs, nullptr, parts.content, parts.contentLen, signer,
                             reinterpret_cast<const type_u512*>(parts.signature));
}

void readPkcs15(const Bytes& bytes) {
    const std::uint8_t* data = bytes.data();
    TSecretKey found;
    Bytes found_seed(40);
    pkcs15_get_key(data, reinterpret_cast<type_u256*>(&found), "", 0);
    pkcs15_get_key_2012(data, &found, "", 0);
    pkcs15_get_rnd(data, found_seed.data(), "", 0);
    pkcs15_get_rnd_2012(data, found_seed.data(), "", 0);
    // An update works on a copy and must either succeed or leave it unchanged.
    for (const auto update : {pkcs15_update, pkcs15_update_2012}) {
        Bytes copy = bytes;
        const int status = update(copy.data(), "", 0);
        EXPECT_TRUE(status == 0 || copy == bytes);
    }
    if (const std::uint8_t* management = pkcs15_get_pkcs15content(data))
        pkcs15_get_pkcs15_KEK(management);
}

void readPkcs12(const Bytes& bytes) {
    Bytes found_key(32), found_seed(40), copy = bytes;
    const int status =
        pkcs12_open_conteiner(as<type_u256>(found_key), found_seed.data(), "", 0, bytes.data());
    EXPECT_TRUE(status == 0 || found_key == Bytes(32));
    // Must give the same status as opening for every damaged container, and leave the bytes alone
    // when it fails.
    EXPECT_EQ(pkcs12_close_conteiner(seed.data(), "", 0, copy.data()), status);
    EXPECT_TRUE(status == 0 || copy == bytes);
    const std::uint8_t* at = bytes.data();
    pkcs12_check_header(&at);
    // Offset 60 exists because only containers of full size are passed in.
    pkcs12_check_algorithm(&bytes[60]);
}

void readProvider(const provider::Container& container) {
    type_u256 first, second;
    Bytes found_seed(40);
    provider::Container copy = container;
    const int status =
        CryptoPro_conteiner_get_no_pass_chek(container.primary.data(), container.masks.data(),
                                             found_seed.data(), &first, &second, "", 0);
    // Reading and updating must refuse the same containers with the same status.
    EXPECT_EQ(CryptoPro_conteiner_update(copy.primary.data(), copy.masks.data(), "", 0), status);
    EXPECT_TRUE(status == 0 || copy == container);
}

class Damage : public testing::Test {
protected:
    // Updating a container needs a seeded generator.
    Damage() { EXPECT_EQ(PRNG_init(seed.data()), 0); }

    static void elements(const Bytes& sample, auto read) {
        der::damage(sample, [&](const Bytes& damaged) { read(whole(damaged)); });
    }
};

TEST_F(Damage, Certificates) {
    elements(certificate, readCertificate);
}

TEST_F(Damage, Messages) {
    const std::string text = "1.2.3.4:BQA=", content = "content";
    Bytes block(CMS_create_SignedAttr(text.data(), text.size(), nullptr, 0, nullptr, 0, nullptr));
    block.resize(
        CMS_create_SignedAttr(text.data(), text.size(), nullptr, 0, nullptr, 0, block.data()));
    const Bytes secret = privateKey(folder / "user.key");
    ASSERT_EQ(
        CMS_sig_SignedAttr(block.data(), content.data(), content.size(), as<type_u256>(secret)), 0);
    const auto create = [&](const Bytes& from, std::uint8_t* out) {
        return CMS_SignedData_create(content.data(), content.size(), from.data(), from.size(),
                                     certificate.data(), 1, out);
    };
    Bytes message(create(block, nullptr));
    create(block, message.data());
    elements(message, readMessage);
    // The block goes along with its size, so it need not be made `whole`, and cut ones arrive as
    // they are.
    der::damage(block, [&](const Bytes& damaged) { create(damaged, nullptr); });
}

TEST_F(Damage, KeyContainers) {
    Bytes old(pkcs15_create_conteiner(nullptr, as<type_u256>(key), seed.data(), "", 0, 0));
    pkcs15_create_conteiner(old.data(), as<type_u256>(key), seed.data(), "", 0, 0);
    elements(old, readPkcs15);
    Bytes pkcs15(
        pkcs15_create_conteiner_2012(nullptr, as<TSecretKey>(key), seed.data(), "", 0, 0, 2));
    pkcs15_create_conteiner_2012(pkcs15.data(), as<TSecretKey>(key), seed.data(), "", 0, 0, 2);
    elements(pkcs15, readPkcs15);

    Bytes pkcs12(428);
    pkcs12_create_conteiner(pkcs12.data(), 0, as<type_u256>(key), seed.data(), "", 0, key.data(),
                            key.data());
    // A container of the other format has version 0 here, and updating it is refused with 30.
    EXPECT_EQ(pkcs15_get_version(pkcs12.data()), 0);
    EXPECT_EQ(pkcs15_update(pkcs12.data(), "", 0), 30);
    der::damage(pkcs12, [&](const Bytes& damaged) {
        // The functions get no length, so shortened containers are left out.
        if (damaged.size() == pkcs12.size()) readPkcs12(damaged);
    });
}

TEST_F(Damage, ContainersOfTheOtherProvider) {
    const provider::Container container = provider::write({Bytes(32, 1), Bytes(32, 2)}, "");
    // Only one half is damaged at a time. The other stays good, so a refusal can come only from
    // the damaged one.
    elements(container.primary, [&](const Bytes& damaged) {
        readProvider({damaged, container.masks});
    });
    elements(container.masks, [&](const Bytes& damaged) {
        readProvider({container.primary, damaged});
    });
    const Bytes header =
        der::sequence(der::sequence(der::element(0x80, Bytes{1}), der::element(0x85, key)));
    elements(header,
             [](const Bytes& damaged) { CryptoPro_conteiner_get_certificate(damaged.data()); });
}

}  // namespace
