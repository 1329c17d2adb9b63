// The examples of GOST R 34.13-2015 and R 1323565.1.017-2018, in one call and in pieces.
#include <array>

#include "common/hex.h"
#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/checks.h"
#include "gostcrypt/crypto/cipher/gost15_context.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;
using namespace twc;
using twc::gost15::ScopedContext;

namespace {

/// What the examples of a cipher have in common. Their texts are the beginning of `text`.
struct Examples {
    std::uint32_t block_length;
    Bytes key, text;
};

// The AVX-independent `key` serves both Kuznyechik and the ACPKM examples of Magma; `magmaKey`
// belongs to the other Magma examples.
constexpr auto key = "8899aabbccddeeff0011223344556677fedcba98765432100123456789abcdef"_hex;
constexpr auto magmaKey = "ffeeddccbbaa99887766554433221100f0f1f2f3f4f5f6f7f8f9fafbfcfdfeff"_hex;
constexpr auto text =
    "1122334455667700ffeeddccbbaa998800112233445566778899aabbcceeff0a"
    "112233445566778899aabbcceeff0a002233445566778899aabbcceeff0a0011"
    "33445566778899aabbcceeff0a001122445566778899aabbcceeff0a00112233"
    "5566778899aabbcceeff0a0011223344"_hex;
constexpr auto magmaText = "92def06b3c130a59db54c704f8189d204a98fb2e67a8024c8912409b17b57e41"_hex;

constexpr Examples kuznyechik{TWC_BLOCK_KUZNYECHIK, key, text};
constexpr Examples magma{TWC_BLOCK_MAGMA, magmaKey, magmaText};
// Differs from `kuznyechik` only in its block length: the ACPKM examples of Magma take this key
// and text, not those of `magma`.
constexpr Examples meshedMagma{TWC_BLOCK_MAGMA, key, text};

/// Where four uneven pieces of a message end.
std::array<std::size_t, 4> pieces(std::size_t length) {
    // A length of 64 gives 10, 22, 42 and 64, so the first three ends fall inside blocks of 16
    // bytes. The ends must not decrease, as callers subtract neighbours without a sign: a length
    // of 1 would give 1, 1, 0, 1.
    return {length / 7 + 1, length / 3 + 1, length * 2 / 3, length};
}

// Runs one example of a mode in both directions, in one call and in pieces. Each of the four runs
// has a context of its own, so none depends on what another left behind.
class Encryption {
public:
    Encryption(const Examples& examples, std::uint32_t mode, Bytes iv, std::uint64_t section_size)
        : examples(examples),
          secret(asKey(examples.key)),
          mode(mode),
          iv(iv),
          section_size(section_size) {}

    void check(Bytes expected) const {
        // The length of `expected` decides how much of the text is taken: 64 bytes for Kuznyechik
        // in ECB, the full 112 in CTR_ACPKM. It must not exceed the text.
        const Bytes plain = examples.text.first(expected.size());
        inOneCall(twcGost15EncryptSimple, plain, expected);
        inOneCall(twcGost15DecryptSimple, expected, plain);
        inPieces(twcGost15EncryptUpdate, twcGost15EncryptFinal, plain, expected);
        inPieces(twcGost15DecryptUpdate, twcGost15DecryptFinal, expected, plain);
    }

private:
    using Text = std::array<std::uint8_t, text.size()>;

    // The mode and section size go in first, then the IV. ECB takes the same path with an empty
    // IV. The 0 is the master section size, which only mac() needs.
    void start(ScopedContext& context) const {
        must(context.start(mode, section_size, 0));
        must(twcGost15SetStateSimple(context, iv.data(), iv.size()));
    }

    void inOneCall(decltype(twcGost15EncryptSimple)* crypt, Bytes in, Bytes expected) const {
        ScopedContext context(examples.block_length);
        // Has room for the longest example; only the first `in.size()` bytes are written and
        // compared for a shorter one.
        Text out;
        start(context);
        must(crypt(context, &secret, in.data(), out.data(), in.size()));
        mustEqual(Bytes(out).first(in.size()), expected);
    }

    void inPieces(decltype(twcGost15EncryptUpdate)* update, decltype(twcGost15EncryptFinal)* finish,
                  Bytes in, Bytes expected) const {
        ScopedContext context(examples.block_length);
        Text out;
        std::uint64_t room = out.size(), from = 0, written = 0;
        start(context);
        for (const std::size_t to : pieces(in.size())) {
            std::uint64_t size;
            // Asks for the size without an output. The same piece is passed again on the next
            // line, so the query must leave the context as it was, or the result would differ from
            // `expected`.
            must(update(context, &secret, &in[from], to - from, nullptr, &size));
            must(update(context, &secret, &in[from], to - from, out.data() + written, &room));
            from = to;
            // Advances by the size the query announced, so a wrong announcement puts the next
            // piece in the wrong place and shows up in the comparison.
            written += size;
        }
        // Whatever the updates held back has to come out here, behind the bytes already written.
        must(finish(context, &secret, out.data() + written, &room));
        mustEqual(Bytes(out).first(in.size()), expected);
    }

    // A reference: the Examples must outlive this object, as the constants above do.
    const Examples& examples;
    const genkey_t secret;
    const std::uint32_t mode;
    const Bytes iv;
    const std::uint64_t section_size;
};

/// After each of four pieces the message moves to another context, and has the same MAC as in one
/// call.
void mac(const Examples& examples, std::uint32_t mode, std::size_t length, Bytes expected,
         std::uint64_t section_size = 0, std::uint64_t master_section_size = 0) {
    const genkey_t secret = asKey(examples.key);
    const std::size_t n = examples.block_length;
    std::array<std::uint8_t, 2 * 16 + 53> state;
    // Saving accepts only the exact size: 85 bytes for blocks of 16, which fills `state`, and 69
    // for blocks of 8.
    std::uint64_t size = 2 * n + 53;
    std::array<std::uint8_t, 16> whole, inPieces;
    ScopedContext first(examples.block_length);
    must(first.start(mode, section_size, master_section_size));
    // This context has seen no data yet, so the first piece already starts from a restored state.
    // The mode and both section sizes travel in it, which is why the contexts in the loop are
    // never started.
    must(twcGost15MACSaveState(first, state.data(), &size));
    std::size_t from = 0;
    for (const std::size_t to : pieces(length)) {
        ScopedContext context(examples.block_length);
        must(twcGost15MACRestoreState(context, state.data(), size));
        must(twcGost15MACSimple(context, &secret, &examples.text[from], to - from));
        // Saved before the MAC is taken, so nothing that finishing does to this context can reach
        // the next piece.
        must(twcGost15MACSaveState(context, state.data(), &size));
        must(twcGost15MACGetValue(context, &secret, inPieces.data()));
        const binstr_t data{to, const_cast<std::uint8_t*>(examples.text.data())};
        // Computes the MAC of the message from its beginning up to `to`, not of the piece alone.
        // With a length of 37 the prefixes have 6, 13, 24 and 37 bytes.
        must(gost15_mac_message(&data, &secret, mode, whole.data(), examples.block_length,
                                section_size, master_section_size));
        mustEqual(Bytes(inPieces).first(n), Bytes(whole).first(n));
        from = to;
    }
    // The last prefix is the message itself, so `whole` now holds its MAC, and `inPieces` has just
    // been found equal to it.
    mustEqual(Bytes(whole).first(n), expected);
}

void cipher(const Examples& examples, std::uint32_t mode, Bytes iv, Bytes expected,
            std::uint64_t section_size = 0) {
    Encryption(examples, mode, iv, section_size).check(expected);
}

void checkAll() {
    cipher(kuznyechik, TWC_MODE_ECB, {},
           "7f679d90bebc24305a468d42b9d4edcdb429912c6e0032f9285452d76718d08b"
           "f0ca33549d247ceef3f5a5313bd4b157d0b09ccde830b9eb3a02c4c5aa8ada98"_hex);
    // The IV for counter mode is half a block: 8 bytes here, 4 for Magma.
    cipher(kuznyechik, TWC_MODE_CTR, "1234567890abcef0"_hex,
           "f195d8bec10ed1dbd57b5fa240bda1b885eee733f6a13e5df33ce4b33c45dee4"
           "a5eae88be6356ed3d5e877f13564a3a5cb91fab1f20cbab6d1c6d15820bdba73"_hex);
    // An IV of two blocks makes the mode keep a register longer than one block.
    cipher(kuznyechik, TWC_MODE_OFB,
           "1234567890abcef0a1b2c3d4e5f0011223344556677889901213141516171819"_hex,
           "81800a59b1842b24ff1f795e897abd95ed5b47a7048cfab48fb521369d9326bf"
           "66a257ac3ca0b8b1c80fe7fc10288a13203ebbc066138660a0292243f6903150"_hex);
    cipher(kuznyechik, TWC_MODE_CBC,
           "1234567890abcef0a1b2c3d4e5f0011223344556677889901213141516171819"_hex,
           "689972d4a085fa4d90e52e3d6d7dcc272826e661b478eca6af1e8e448d5ea5ac"
           "fe7babf1e91999e85640e8b0f49d90d0167688065a895c631a2d9a1560b63970"_hex);
    // The first 32 bytes equal those of OFB, since both modes encrypt the two blocks of the IV
    // first. They part at the third block, where CFB feeds back ciphertext.
    cipher(kuznyechik, TWC_MODE_CFB,
           "1234567890abcef0a1b2c3d4e5f0011223344556677889901213141516171819"_hex,
           "81800a59b1842b24ff1f795e897abd95ed5b47a7048cfab48fb521369d9326bf"
           "79f2a8eb5cc68d38842d264e97a238b54ffebecd4e922de6c75bd9dd44fbf4d1"_hex);
    cipher(magma, TWC_MODE_ECB, {},
           "2b073f0494f372a0de70e715d3556e4811d8d9e9eacfbc1e7c68260996c67efb"_hex);
    cipher(magma, TWC_MODE_CTR, "12345678"_hex,
           "4e98110c97b7b93c3e250d93d6e85d69136d868807b2dbef568eb680ab52a12d"_hex);
    cipher(magma, TWC_MODE_OFB, "1234567890abcdef234567890abcdef1"_hex,
           "db37e0e266903c830d46644c1f9a089ca0f83062430e327ec824efb8bd4fdb05"_hex);
    // Three blocks of IV, so the fourth block is the first to be chained to ciphertext.
    cipher(magma, TWC_MODE_CBC, "1234567890abcdef234567890abcdef134567890abcdef12"_hex,
           "96d1b05eea683919aff76129abb937b95058b4a1c4bc001920b78b1a7cd7e667"_hex);
    cipher(magma, TWC_MODE_CFB, "1234567890abcdef234567890abcdef1"_hex,
           "db37e0e266903c830d46644c1f9a089c24bdd2035315d38bbcc0321421075505"_hex);
    // Sections have 32 bytes, so the first two blocks equal those of plain CTR with the same key
    // and IV; from the third on the key is another. The 112 bytes end in the middle of the fourth
    // section.
    cipher(kuznyechik, TWC_MODE_CTR_ACPKM, "1234567890abcef0"_hex,
           "f195d8bec10ed1dbd57b5fa240bda1b885eee733f6a13e5df33ce4b33c45dee4"
           "4bceeb8f646f4c55001706275e85e800587c4df568d094393e4834afd0805046"
           "cf30f57686aeece11cfc6c316b8a896edffd07ec813636460c4f3b743423163e"
           "6409a9c282fac8d469d221e7fbd6de5d"_hex,
           32);
    // 56 bytes are seven blocks in sections of two, so the last section is only half used.
    cipher(meshedMagma, TWC_MODE_CTR_ACPKM, "12345678"_hex,
           "2ab81deeeb1e4cab68e104c4bd6b94eac72c67af6c2e5b6b0eafb61770f1b32e"
           "a1ae71149eed1382abd467180672ec6f84a2f15b3fca72c1"_hex,
           16);
    mac(kuznyechik, TWC_MODE_MAC, 64, "336f4d296059fbe34ddeb35b37749c67"_hex);
    mac(magma, TWC_MODE_MAC, 32, "154e72102030c5bb"_hex);
    // 37 bytes are two blocks and 5 bytes, so the last block is incomplete, as it is with 21 bytes
    // for Magma below.
    mac(kuznyechik, TWC_MODE_MAC, 37, "bd541f40c8e2617a136891baee50c2a3"_hex);
    mac(magma, TWC_MODE_MAC, 21, "3649c61ae51c7983"_hex);
    // 24 bytes stay within the first section of 32; the 80 bytes of the next example reach the
    // third. The master section sizes, 96 and 80, must be multiples of the cipher's portion
    // length, or restoring a state would fail.
    mac(kuznyechik, TWC_MODE_OMAC_ACPKM, 24, "b5367f47b62b995eeb2a648c5843145e"_hex, 32, 96);
    mac(kuznyechik, TWC_MODE_OMAC_ACPKM, 80, "fbb8dcee45bea67c35f58c5700898e5d"_hex, 32, 96);
    mac(meshedMagma, TWC_MODE_OMAC_ACPKM, 12, "a0540e3730acbcf3"_hex, 16, 80);
    mac(meshedMagma, TWC_MODE_OMAC_ACPKM, 40, "34008dad5496bb8e"_hex, 16, 80);
}

}  // namespace

twcStatus_t twc::gost15_self_test() {
    // checkAll returns nothing, so it is handed over, not called here: a failed check reaches the
    // status through firstFailure.
    return firstFailure(checkAll);
}
