/*
 * Reads certificate revocation lists through RevocationList and checks their fields, entries and
 * signatures. The first tests take the lists of three certificate sets and compare them with the
 * certificates in the same folder. The later ones build lists by hand with entry() and list(), to
 * reach optional fields, damaged entries and a very long list. The common rule is that a list
 * which cannot be read whole fails and leaves no entries.
 */
#include "gostcrypt/tests/records.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using namespace der;
using namespace kvr::literals;
using namespace records;

namespace {

class MadeByOpenssl : public testing::TestWithParam<const char*> {
protected:
    // Must stay first: members are initialised in the order of declaration, and both certificates
    // are read from this folder.
    const std::filesystem::path folder = testbed::certificates(GetParam());
    const Certificate issuer{testbed::read(folder / "intermediate.cer")};
    const Certificate root{testbed::read(folder / "root.cer")};
};
INSTANTIATE_TEST_SUITE_P(CRL, MadeByOpenssl, testing::Values("2001", "2012-256", "2012-512"));

TEST_P(MadeByOpenssl, ListsTheRevokedCertificate) {
    const RevocationList crl(testbed::read(folder / "intermediate.crl"));
    ASSERT_EQ(crl.status, TWC_STATUS_OK);
    EXPECT_EQ(crl.version, 1u);
    EXPECT_EQ(text(crl.issuer), text(issuer.subject));
    EXPECT_EQ(crl.nextUpdate.tm_year, crl.thisUpdate.tm_year + 10);
    // Compares addresses, so the identifier must be the library's own constant and not an equal
    // copy.
    EXPECT_EQ(crl.extensions.first->oid, &twcASNOidid_ce_authorityKeyIdentifier2);

    ASSERT_EQ(crl.entries.count, 1u);
    const auto& entry = *static_cast<twcX509CRLEntry_t*>(twcpVectorValue(&crl.entries, 0));
    const Certificate revoked(testbed::read(folder / "revoked.cer"));
    EXPECT_TRUE(binstr_equals(&entry.serialNumber, &revoked.serialNumber));
    EXPECT_EQ(entry.revocationDate.tm_mday, revoked.notBefore.tm_mday);
    // First and last being the same means the chain has exactly one extension.
    EXPECT_EQ(entry.extensions.first, entry.extensions.last);
    EXPECT_EQ(entry.extensions.first->oid, &twcASNOidid_ce_CRLReasons);
    // The value keeps its OCTET STRING header: 4, 3, then the ENUMERATED 10, 1, 1 with reason 1.
    EXPECT_EQ(bytes(entry.extensions.first->value), Bytes({4, 3, 10, 1, 1}));

    EXPECT_EQ(twcX509CRLVerify(&crl, &issuer), TWC_STATUS_OK);
    EXPECT_EQ(twcX509CRLVerify(&crl, &root), TWC_STATUS_FAILED);
}

TEST_P(MadeByOpenssl, MayBeEmpty) {
    const RevocationList crl(testbed::read(folder / "root.crl"));
    ASSERT_EQ(crl.status, TWC_STATUS_OK);
    EXPECT_EQ(crl.entries.count, 0u);
    EXPECT_EQ(twcX509CRLVerify(&crl, &root), TWC_STATUS_OK);
}

// ---- lists made by hand

const Bytes date = element(0x17, std::string("200101000000Z"));
const Bytes reason = sequence(sequence("0603551d15"_hex, "04030a0101"_hex));

// The serial number has a fixed width of three octets, highest first, so 100000 becomes 01 86 a0.
// The visitor in ListsManyInOrder relies on this width.
Bytes entry(std::uint32_t serial, const Bytes& tail = {}) {
    const Bytes number = {static_cast<std::uint8_t>(serial >> 16),
                          static_cast<std::uint8_t>(serial >> 8),
                          static_cast<std::uint8_t>(serial)};
    return sequence(element(0x02, number), date, tail);
}

/// What follows thisUpdate is given.
Bytes list(const Bytes& tail, const Bytes& version = {2, 1, 1}) {
    const Bytes algorithm = sequence("06082a85030701010302"_hex);
    const Bytes issuer = sequence(element(0x31, sequence("0603550403"_hex, "0c0141"_hex)));
    // The signature is two made-up octets, so these lists can be read but not verified. An empty
    // version or tail adds nothing.
    return sequence(sequence(version, algorithm, issuer, date, tail), algorithm, "030300abcd"_hex);
}

TEST(CRL, ReadsOptionalFields) {
    const Bytes number = element(0xA0, sequence(sequence("0603551d14"_hex, "0403020107"_hex)));
    const struct {
        const char* what;
        Bytes der;
        twcStatus_t status;
        std::uint64_t entries;
    } cases[] = {
        {"nothing", list({}), TWC_STATUS_OK, 0},
        {"no version", list({}, {}), TWC_STATUS_OK, 0},
        {"version 1", list({}, {2, 1, 0}), TWC_STATUS_SHORT_INPUT, 0},
        {"empty list", list(sequence()), TWC_STATUS_OK, 0},
        {"entries", list(sequence(entry(1), entry(2, reason))), TWC_STATUS_OK, 2},
        {"all", list(join({date, sequence(entry(1)), number})), TWC_STATUS_OK, 1},
    };
    for (const auto& [what, der, status, entries] : cases) {
        const RevocationList crl(der);
        EXPECT_EQ(crl.status, status) << what;
        EXPECT_EQ(crl.entries.count, entries) << what;
        // A list without a version also reads as 1; a refused one leaves 0.
        EXPECT_EQ(crl.version, status ? 0u : 1u) << what;
        EXPECT_EQ(crl.nextUpdate.tm_year, std::string(what) == "all" ? 120 : 0) << what;
        EXPECT_EQ(crl.extensions.first != nullptr, std::string(what) == "all") << what;
    }
}

// One unreadable entry must not make the others vanish.
TEST(CRL, FailsWithADamagedEntry) {
    // Ways to spoil an entry: cut claims 32 octets, more than the 23 left even when a good entry
    // of 22 follows; noDate stops after the serial number; foreign is an INTEGER; badDate has
    // month 13.
    const Bytes good = entry(1), cut = {0x30, 0x20, 0x02}, noDate = sequence("020101"_hex),
                foreign = {2, 1, 1},
                badDate = sequence("020101"_hex, element(0x17, std::string("201301000000Z")));
    for (const Bytes& bad : {cut, noDate, foreign, badDate, Bytes{0x30}})
        for (const Bytes& entries : {join({good, bad}), bad, join({good, good, bad, good})})
            for (const Bytes& next : {Bytes{}, date}) {
                const RevocationList crl(list(join({next, element(0x30, entries)})));
                EXPECT_NE(crl.status, TWC_STATUS_OK) << vectors::hex(entries);
                // Good entries before the bad one are dropped too, so a caller cannot take a part
                // for the whole.
                EXPECT_EQ(crl.entries.count, 0u);
            }
    // The list itself is longer than what holds it.
    EXPECT_NE(RevocationList(list(join({Bytes{0x30, 0x7F}, good}))).status, TWC_STATUS_OK);
    // nextUpdate hides the list.
    EXPECT_NE(RevocationList(list(join({Bytes{0x17, 0x7F}, sequence(good)}))).status,
              TWC_STATUS_OK);
}

TEST(CRL, ListsManyInOrder) {
    constexpr std::uint32_t count = 100'000;
    Bytes entries;
    for (std::uint32_t i = 0; i < count; ++i) {
        // Odd serial numbers carry a reason, even ones nothing, so a mix-up between neighbours
        // shows.
        const Bytes next = entry(i, i % 2 ? reason : Bytes{});
        entries.insert(entries.end(), next.begin(), next.end());
    }
    const RevocationList crl(list(sequence(entries)));
    ASSERT_EQ(crl.status, TWC_STATUS_OK);

    std::uint32_t seen = 0;
    // Without captures the lambda converts to a plain function pointer, which is why the counter
    // travels through user. A result other than 0 comes back from twcX509CRLForEach.
    const auto visit = [](const twcX509CRLEntry_t* entry, void* user) {
        auto& seen = *static_cast<std::uint32_t*>(user);
        const std::uint8_t* serial = entry->serialNumber.data;
        const std::uint32_t number = serial[0] << 16 | serial[1] << 8 | serial[2];
        const bool expected =
            number == seen && (entry->extensions.first != nullptr) == (number % 2 == 1);
        ++seen;
        return expected ? 0 : 1;
    };
    EXPECT_EQ(twcX509CRLForEach(&crl, visit, &seen), 0);
    EXPECT_EQ(seen, count);
    EXPECT_EQ(twcX509CRLForEach(&crl, visit, &seen),
              1);  // starts again, so the first one is unexpected
}

TEST(CRL, SurvivesDamage) {
    damage(testbed::read(testbed::certificates("2012-256") / "intermediate.crl"),
           [](const Bytes& der) {
               const RevocationList crl(der);
               // A refused list must hold nothing of what was read before the fault, its input
               // included. An accepted one must still have its one entry.
               if (crl.status)
                   EXPECT_FALSE(crl.entries.count || crl.extensions.first || crl.asn.input.data);
               else
                   EXPECT_EQ(crl.entries.count, 1u);
           });
}

}  // namespace
