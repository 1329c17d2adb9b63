// The examples of R 1323565.1.026-2019 (RFC 9058), in one call and in pieces.
#include <vector>

#include "common/hex.h"
#include "gostcrypt/crypto/checks.h"
#include "gostcrypt/include/twcrypt/extra.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;
using namespace twc;

namespace {

using Buffer = std::vector<std::uint8_t>;

// One example, run in both directions on a context that the object allocates and frees, hence no
// copying. The byte ranges are views, so their data must live until check() returns.
class Example {
public:
    Example(Bytes key, Bytes nonce, Bytes associated, Bytes plaintext, Bytes ciphertext, Bytes tag)
        : key(asKey(key)),
          nonce(nonce),
          associated(associated),
          plaintext(plaintext),
          ciphertext(ciphertext),
          tag(tag) {
        // The nonce is one block long, so its size also picks the block length, 16 or 8 bytes.
        must(twcAEADCtxAllocInitialized(&context, 1, static_cast<std::uint32_t>(nonce.size())));
    }
    Example(const Example&) = delete;
    Example& operator=(const Example&) = delete;
    ~Example() { twcAEADCtxFree(context); }

    // Each of the four runs begins with start(), so they can share one context whatever the
    // previous run left in it.
    void check() {
        inOneCall(twcAEADEncryptSimple, plaintext, ciphertext);
        Buffer actual(tag.size());
        // The tag has to be read before the next start(), which sets the expected one.
        must(twcAEADImitGetValue(context, actual.data(), actual.size()));
        mustEqual(actual, tag);
        inOneCall(twcAEADDecryptSimple, ciphertext, plaintext);
        encryptInPieces();
        decryptInPieces();
    }

private:
    // The init comes first, then the nonce and the expected tag, which decryption needs for its
    // comparison.
    void start() {
        must(twcAEADCtxInit(context, 1));
        must(twcAEADSetNonce(context, nonce.data()));
        must(twcAEADImitSetValue(context, tag.data(), tag.size()));
    }

    // Serves both directions, since the two functions have the same signature. The output is as
    // long as the input.
    void inOneCall(decltype(twcAEADEncryptSimple)* crypt, Bytes in, Bytes expected) {
        start();
        Buffer out(in.size());
        must(crypt(context, &key, in.data(), out.data(), in.size(), associated.data(),
                   associated.size()));
        mustEqual(out, expected);
    }

    /// Feeds uneven pieces. After each the state is saved, and restored into the context started
    /// anew.
    void inPieces(Bytes data, auto feed) {
        // In the examples the cuts fall inside blocks, so the saved state has to carry a partial
        // one. The 41 bytes of associated data in the first example go as 5, 13, 21 and 2. Empty
        // data makes no call to feed.
        for (std::size_t length = 5; !data.empty(); length += 8) {
            const Bytes piece = data.first(std::min(length, data.size()));
            feed(piece);
            data = data.subspan(piece.size());
            std::uint64_t size = 0;
            must(twcAEADSaveState(context, nullptr, &size));
            Buffer state(size);
            must(twcAEADSaveState(context, state.data(), &size));
            start();
            must(twcAEADRestoreState(context, state.data(), size));
        }
    }

    void encryptInPieces() {
        start();
        // The extra byte keeps &out[written] inside the vector when the whole text has been
        // written, or when there is none.
        Buffer out(plaintext.size() + 1), actual(tag.size());
        std::uint64_t room = out.size(), written = 0;
        inPieces(associated, [&](Bytes data) {
            must(twcAEADEncryptUpdate(context, &key, data.data(), data.size(), TWC_AEAD_ASSOCIATED,
                                      nullptr, nullptr));
        });
        inPieces(plaintext, [&](Bytes data) {
            const auto encrypt = [&](std::uint8_t* to, std::uint64_t* size) {
                must(twcAEADEncryptUpdate(context, &key, data.data(), data.size(), TWC_AEAD_TEXT,
                                          to, size));
            };
            std::uint64_t size;
            // With a null output the call only tells how many bytes this piece yields. The
            // position moves on by that number and not by the length of the piece, as some bytes
            // may come out later.
            encrypt(nullptr, &size);
            encrypt(&out[written], &room);
            written += size;
        });
        // Gives the text still held back, if any, and the tag.
        must(
            twcAEADEncryptFinal(context, &key, &out[written], &room, actual.data(), actual.size()));
        mustEqual(Bytes(out).first(plaintext.size()), ciphertext);
        mustEqual(actual, tag);
    }

    void decryptInPieces() {
        start();
        Buffer out(ciphertext.size() + 1);
        std::uint64_t room = out.size();
        // Associated data must go before the text.
        for (const auto& [data, type] :
             {std::pair(associated, TWC_AEAD_ASSOCIATED), std::pair(ciphertext, TWC_AEAD_TEXT)})
            inPieces(data, [&](Bytes piece) {
                // There is no output here: the text comes out of the final call alone.
                must(twcAEADDecryptUpdate(context, &key, piece.data(), piece.size(), type));
            });
        must(twcAEADDecryptFinal(context, &key, out.data(), &room));
        mustEqual(Bytes(out).first(ciphertext.size()), plaintext);
    }

    const genkey_t key;
    const Bytes nonce, associated, plaintext, ciphertext, tag;
    twcAEADCtx_t* context = nullptr;
};

}  // namespace

// Each check() runs in the expression that makes its literals, so temporaries behind the views are
// still alive. The first and third examples end both associated data and text in a partial block,
// with 41 and 67 bytes.
twcStatus_t twc::aead_self_test() {
    return firstFailure([] {
        Example("8899aabbccddeeff0011223344556677fedcba98765432100123456789abcdef"_hex,
                "1122334455667700ffeeddccbbaa9988"_hex,
                "0202020202020202010101010101010104040404040404040303030303030303"
                "ea0505050505050505"_hex,
                "1122334455667700ffeeddccbbaa998800112233445566778899aabbcceeff0a"
                "112233445566778899aabbcceeff0a002233445566778899aabbcceeff0a0011"
                "aabbcc"_hex,
                "a9757b8147956e9055b8a33de89f42fc8075d2212bf9fd5bd3f7069aadc16b39"
                "497ab15915a6ba85936b5d0ea9f6851cc60c14d4d3f883d0ab94420695c76deb"
                "2c7552"_hex,
                "cf5d656f40c34f5c46e8bb0e29fcdb4c"_hex)
            .check();
        // One block of associated data and no text, so the tag is all there is to compare.
        Example("99aabbccddeeff0011223344556677fedcba98765432100123456789abcdef88"_hex,
                "1122334455667700ffeeddccbbaa9988"_hex, "01010101010101010101010101010101"_hex, {},
                {}, "7901e9ea2085cd247ed249695f9f8a85"_hex)
            .check();
        // From here on the nonce has 8 bytes, which selects the short block.
        Example("ffeeddccbbaa99887766554433221100f0f1f2f3f4f5f6f7f8f9fafbfcfdfeff"_hex,
                "12def06b3c130a59"_hex,
                "0101010101010101020202020202020203030303030303030404040404040404"
                "0505050505050505ea"_hex,
                "ffeeddccbbaa998811223344556677008899aabbcceeff0a0011223344556677"
                "99aabbcceeff0a001122334455667788aabbcceeff0a00112233445566778899"
                "aabbcc"_hex,
                "c795066c5f9ea03b85113342459185ae1f2e00d6bf2b785d940470b8bb9c8e7d"
                "9a5dd3731f7ddc70ec27cb0ace6fa57670f65c646abb75d547aa37c3bcb5c34e"
                "03bb9c"_hex,
                "a7928069aa10fd10"_hex)
            .check();
        // No associated data, and a single block of text that is cut into 5 and 3 bytes.
        Example("99aabbccddeeff0011223344556677fedcba98765432100123456789abcdef88"_hex,
                "0077665544332211"_hex, {}, "22334455667700ff"_hex, "6a95e1426b259d4e"_hex,
                "334ee270450bec9e"_hex)
            .check();
    });
}
