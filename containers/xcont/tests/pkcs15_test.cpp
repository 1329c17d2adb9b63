#include "containers/xcont/tests/sealed.h"
#include "testbed/certificates/openssl.h"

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
    const std::string container = hex(gost2012.seal());
    std::string expected;
    for (std::size_t i = 0; i < layout.size(); ++i) {
        if (layout[i] == '[') {
            const int count = std::atoi(&layout[i + 1]);
            expected += container.substr(expected.size(), 2 * count);
            i = layout.find(']', i);
        } else if (layout[i] != ' ') {
            expected += layout[i];
        }
    }
    EXPECT_EQ(container, expected);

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

/// Opens a container with nothing but the openssl command and the places where things are.
class OpenSsl {
public:
    OpenSsl(const Bytes& container, int version)
        : at_(version == 1 ? form2001 : form2012), container_(container) {
        password_key_ = run("kdf -binary -keylen 32 -kdfopt iter:2000 -kdfopt digest:" + at_.hash +
                            " -kdfopt pass:'" + std::string(password) +
                            "' -kdfopt hexsalt:" + hex(part(at_.salt, 32)) + " PBKDF2");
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
        const std::string file = folder_.path() / "input";
        std::ofstream(file, std::ios::binary)
            .write(reinterpret_cast<const char*>(input.data()), input.size());
        const std::string output =
            testbed::run("export CRYPT_PARAMS=" + at_.sbox + "; openssl " + command + " <" + file);
        return {output.begin(), output.end()};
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
    const testbed::TemporaryFolder folder_;
    Bytes password_key_;
};

const OpenSsl::Places OpenSsl::form2001{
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
const OpenSsl::Places OpenSsl::form2012{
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
