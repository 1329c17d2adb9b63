#include <map>
#include <memory>

#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/cipher/kuznyechik.h"
#include "gostcrypt/tests/vectors.h"

using namespace vectors;

namespace {

const std::map<std::string, std::uint32_t> modes = {{"ecb", TWC_MODE_ECB},
                                                    {"ctr", TWC_MODE_CTR},
                                                    {"ofb", TWC_MODE_OFB},
                                                    {"cbc", TWC_MODE_CBC},
                                                    {"cfb", TWC_MODE_CFB},
                                                    {"mac", TWC_MODE_MAC},
                                                    {"ctr-acpkm", TWC_MODE_CTR_ACPKM},
                                                    {"omac-acpkm", TWC_MODE_OMAC_ACPKM}};

constexpr std::size_t rest = SIZE_MAX;

/// A context for messages like those of a vector.
class Context {
public:
    explicit Context(const Vector& vector)
        : Context(vector["cipher"] == "magma" ? 8 : 16, modes.at(vector["mode"])) {
        if (vector.contains("section")) {
            EXPECT_EQ(twcGost15SetParametersACPKM(get(), vector["section"],
                                                  vector.value("master_section", 0)),
                      TWC_STATUS_OK);
        }
        const Bytes iv = field(vector, "iv");
        EXPECT_EQ(twcGost15SetStateSimple(get(), iv.data(), iv.size()), TWC_STATUS_OK);
    }
    Context(std::uint32_t block_length, std::uint32_t mode) : context(make(block_length)) {
        EXPECT_EQ(twcGost15SetMode(get(), mode, 0), TWC_STATUS_OK);
    }
    twcGost15Ctx_t* get() const { return context.get(); }

    /// The message goes on in another context.
    void move() {
        binstr_t size{};
        EXPECT_EQ(twcGost15SaveState(get(), nullptr, &size), TWC_STATUS_OK);
        Bytes state(size.length);
        EXPECT_EQ(twcGost15SaveState(get(), state.data(), &size), TWC_STATUS_OK);
        context = make(context->block_length);
        EXPECT_EQ(twcGost15RestoreState(get(), state.data(), state.size()), TWC_STATUS_OK);
    }
    void moveMac() {
        std::uint64_t size = 0;
        EXPECT_EQ(twcGost15MACSaveState(get(), nullptr, &size), TWC_STATUS_OK);
        Bytes state(size);
        EXPECT_EQ(twcGost15MACSaveState(get(), state.data(), &size), TWC_STATUS_OK);
        context = make(context->block_length);
        EXPECT_EQ(twcGost15MACRestoreState(get(), state.data(), state.size()), TWC_STATUS_OK);
    }

private:
    using Owner = std::unique_ptr<twcGost15Ctx_t, decltype(&twcGost15CtxFree)>;
    static Owner make(std::uint32_t block_length) {
        twcGost15Ctx_t* made = nullptr;
        EXPECT_EQ(twcGost15CtxAllocInitialized(&made, TWC_GOST15, block_length), TWC_STATUS_OK);
        return {made, twcGost15CtxFree};
    }
    Owner context;
};

/// Update for each piece, saving and restoring after it, then Final.
Bytes inPieces(const Vector& vector, bool encrypt, genkey_t* key, const Bytes& in,
               std::initializer_list<std::size_t> pieces) {
    const auto update = encrypt ? twcGost15EncryptUpdate : twcGost15DecryptUpdate;
    const auto final = encrypt ? twcGost15EncryptFinal : twcGost15DecryptFinal;
    Context context(vector);
    Bytes out;
    out.reserve(in.size() + 16);  // a null pointer would only ask for the size
    std::size_t done = 0;
    for (auto length : pieces) {
        length = std::min(length, in.size() - done);
        if (!length) continue;
        std::uint64_t size = 0;
        EXPECT_EQ(update(context.get(), key, in.data() + done, length, nullptr, &size),
                  TWC_STATUS_OK);
        out.resize(out.size() + size);
        EXPECT_EQ(update(context.get(), key, in.data() + done, length,
                         out.data() + out.size() - size, &size),
                  TWC_STATUS_OK);
        done += length;
        context.move();
    }
    std::uint64_t size = 0;
    EXPECT_EQ(final(context.get(), key, nullptr, &size), TWC_STATUS_OK);
    out.resize(out.size() + size);
    EXPECT_EQ(final(context.get(), key, out.data() + out.size() - size, &size), TWC_STATUS_OK);
    return out;
}

TEST(Gost15, PublishedMessagesAtEverySplit) {
    for (const auto& vector : load("gost3413")) {
        if (!vector.contains("ciphertext")) continue;
        SCOPED_TRACE(vector.dump());
        const Bytes plain = field(vector, "plaintext"), cipher = field(vector, "ciphertext");
        Key key(field(vector, "key"));
        Bytes out = plain;
        EXPECT_EQ(
            twcGost15EncryptSimple(Context(vector).get(), key, out.data(), out.data(), out.size()),
            TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(cipher));
        EXPECT_EQ(
            twcGost15DecryptSimple(Context(vector).get(), key, out.data(), out.data(), out.size()),
            TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(plain));
        for (std::size_t split = 0; split <= plain.size(); ++split) {
            ASSERT_EQ(inPieces(vector, true, key, plain, {split, rest}), cipher) << split;
            ASSERT_EQ(inPieces(vector, false, key, cipher, {split / 3, split - split / 3, rest}),
                      plain)
                << split;
        }
    }
}

TEST(Gost15, PublishedMacsAtEverySplit) {
    for (const auto& vector : load("gost3413")) {
        if (!vector.contains("mac")) continue;
        SCOPED_TRACE(vector.dump());
        const Bytes data = field(vector, "plaintext"), expected = field(vector, "mac");
        Key key(field(vector, "key"));
        Context context(vector);
        for (std::size_t split = 0; split <= data.size(); ++split) {
            for (const auto& [from, length] :
                 {std::pair(0ul, split), std::pair(split, data.size() - split)}) {
                EXPECT_EQ(twcGost15MACSimple(context.get(), key, data.data() + from, length),
                          length ? TWC_STATUS_OK : TWC_STATUS_END);
                context.moveMac();
            }
            Bytes mac(expected.size());
            ASSERT_EQ(twcGost15MACGetValue(context.get(), key, mac.data()), TWC_STATUS_OK);
            ASSERT_EQ(hex(mac), hex(expected)) << split;  // and the context takes the next message
        }
    }
}

}  // namespace
