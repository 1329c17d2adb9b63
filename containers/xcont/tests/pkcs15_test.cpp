#include "containers/xcont/tests/sealed.h"

using namespace sealed;

namespace {

// The whole container of 866 bytes; [n] stands for n bytes that differ from container to container.
constexpr std::string_view layout =
    "3082035e 020100"
    "315ba259 020104 3006040400000001 302006072a850302020d00 301506092a8503070102050101 0408[8]"
    "042a30280420[32]0404[4]"
    "300a06082a85030701010402 a10a06082a85030701010203"
    "30820232 060a2a864886f70d010f0301 a08202220482021e"
    "3082021a 020100"
    "a04e304c 040400000001 a0443042 06092a864886f70d01050c 3035 0420[32]020207d0 020120"
    "300a06082a85030701010402"
    "308201c3"
    "a781e0a081dda181da 30180c1252616e646f6d20496e697420566563746f72030206c0 a181bda281ba 020102"
    "315ba259 020104 3006040400000001 302006072a850302020d00 301506092a8503070102050101 0408[8]"
    "042a30280420[32]0404[4]"
    "3058 06092a864886f70d010701 301f06062a8503020215 30150408[8]06092a8503070102050101 802a[42]"
    "a081dda081da bb81d7 30110c0b50726976617465204b657903020780 300a04040000000203020640"
    "a181b5a281b2 020102"
    "315ba259 020104 3006040400000001 302006072a850302020d00 301506092a8503070102050101 0408[8]"
    "042a30280420[32]0404[4]"
    "3050 06092a864886f70d010701 301f06062a8503020215 30150408[8]06092a8503070102050101 8022[34]"
    "a26c 301906092a864886f70d010903310c060a2a864886f70d010f0301"
    "304f06092a864886f70d01090431420440[64]0440[64]";

TEST(Pkcs15, LayoutOfEveryKind) {
    expectLayout(layout, gost2012.seal());

    const struct {
        Kind kind;
        std::size_t size;
        std::string usage;
    } kinds[] = {
        {{1, 32, 0x01}, 786, "03020600"},  {{1, 32, 0x08}, 787, "0303070080"},
        {{2, 32, 0x30}, 866, "03020244"},  {{2, 32, 0x40}, 867, "0303060040"},
        {{2, 64, 0x80}, 898, "03020430"},  {{2, 64, 0x00}, 899, "03030674c0"},
        {{2, 32, 0x106}, 866, "03020430"},
    };
    const testbed::TemporaryFolder folder;
    for (const auto& [kind, size, usage] : kinds) {
        SCOPED_TRACE(usage);
        const Bytes bytes = kind.seal();
        EXPECT_EQ(bytes.size(), size);
        EXPECT_NE(hex(bytes).find("040400000002" + usage), std::string::npos);
        EXPECT_EQ(pkcs15_get_version(bytes.data()), kind.version);
        const auto file = folder.path() / "container";
        std::ofstream(file, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), size);
        EXPECT_NO_THROW(testbed::run("openssl asn1parse -inform DER -in " + file.string()));
    }
    EXPECT_EQ(pkcs15_create_conteiner(nullptr, nullptr, nullptr, nullptr, 0), 786u);
    EXPECT_EQ(pkcs15_create_conteiner_2012(nullptr, nullptr, nullptr, 0x10, nullptr, 0, 3), 0u);
    EXPECT_EQ(pkcs15_get_version(Bytes(866).data()), 0);
}

TEST(Pkcs15, OpenSslOpensWhatIsSealedAndUpdated) {
    for (const Kind& kind : {gost2001, gost2012, gost2012_512}) {
        SCOPED_TRACE(kind.version * 1000 + kind.key_length);
        Bytes container = kind.seal();
        OpenSsl sealed(container, kind.version);
        EXPECT_EQ(sealed.key(kind.key_length), kind.key());
        EXPECT_EQ(sealed.seed(), kind.seed());
        sealed.verify();

        EXPECT_EQ(kind.update(container), 0);
        OpenSsl updated(container, kind.version);
        EXPECT_EQ(updated.key(kind.key_length), kind.key());
        EXPECT_EQ(updated.seed(), kind.openSeed(container).bytes);
        EXPECT_NE(kind.openSeed(container).bytes, kind.seed());
        updated.verify();
    }
}

}  // namespace
