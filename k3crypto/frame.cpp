#include "k3crypto/frame.h"

#include <cstring>

#include "common/require.h"
#include "gostcontexts/calls.h"
#include "gostcrypt/crypto/processor.h"
#include "k3crypto/frame_avx2.h"
#include "k3crypto/log.h"
#include "k3crypto/system.h"

namespace CRYPTO {
namespace {

using namespace twc::gost89;
using FrameKey = kvr::Wiped<RoundKeys>;

constexpr std::size_t blockLength = sizeof(Halves);

std::uint64_t loadCounter(const std::uint8_t* bytes) {
    std::uint64_t counter;
    std::memcpy(&counter, bytes, sizeof counter);
    return __builtin_bswap64(counter);
}

void storeCounter(std::uint8_t* bytes, std::uint64_t counter) {
    counter = __builtin_bswap64(counter);
    std::memcpy(bytes, &counter, sizeof counter);
}

FrameKey unmaskedKey(const enc_info& info) {
    FrameKey key;
    for (std::size_t i = 0; i < key.size(); ++i) key[i] = info.masked_key[i] - info.mask[i];
    return key;
}

/// CFB over the table, anew from the IV for each try.
bool makeTable(enc_info& info) {
    const FrameKey key = unmaskedKey(info);
    info.table = {};
    const auto noise = std::as_writable_bytes(std::span(info.table));
    for (int i = 0; i < keyTableTries; ++i) {
        Halves state = load(info.iv.data());
        for (std::size_t at = 0; at < noise.size(); at += blockLength) {
            state = encrypt(info.sbox, key, state) ^ load(&noise[at]);
            store(&noise[at], state);
        }
        if (isUsable(info.table)) return true;
    }
    return false;
}

/// Each byte of the encrypted counter picks two values of the table. Decrypted, they are the key.
RoundKeys pick(const KeyTable& table, Halves encryptedCounter) {
    const auto places = std::bit_cast<std::array<std::uint8_t, 8>>(encryptedCounter);
    RoundKeys picked;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const std::uint32_t high = table[2 * i][places[i] >> 4],
                            low = table[2 * i + 1][places[i] & 0xF];
        picked[i] = __builtin_bswap32(high << 16 | low);
    }
    return picked;
}

FrameKey makeKey(const enc_info& info, std::uint64_t counter) {
    const Halves start = std::bit_cast<Halves>(__builtin_bswap64(counter));
    const auto blocks = std::bit_cast<std::array<Halves, 4>>(
        pick(info.table, encrypt(info.sbox, info.mix_key, start)));
    return FrameKey(std::bit_cast<RoundKeys>(decrypt(info.sbox, unmaskedKey(info), blocks)));
}

/// In place, as the library does it: many blocks at a time, unless they wait for each other.
void crypt(const enc_info& info, const RoundKeys& key, std::uint32_t mode,
           decltype(twcGost89EncryptSimple) operation, void* data, std::size_t length) {
    const genkey_t secret{
        kvr::gost::asString(kvr::gost::view(key.data(), sizeof key)), {}, {}, TWC_MASK_NONE};
    kvr::Wiped<twcGost89Ctx_t> context;
    twcGost89CtxInit(&context, 1, reinterpret_cast<twcSbox_t>(&info.sbox));
    twcGost89SetMode(&context, mode, 0);
    twcGost89SetStateSimple(&context, info.iv.data());
    operation(&context, &secret, data, data, length);
}

using FrameKeys = kvr::Wiped<std::array<RoundKeys, sideBySide>>;

/// By the counters that the frames have already.
FrameKeys makeKeys(const enc_info& info, std::span<const std::span<std::uint8_t>> frames) {
    std::array<Halves, sideBySide> counters;
    std::ranges::transform(frames, counters.begin(),
                           [](auto frame) { return load(&frame[frame.size() - frameOverhead]); });
    crypt(info, info.mix_key, TWC_MODE_ECB, twcGost89EncryptSimple, counters.data(),
          frames.size() * sizeof(Halves));
    FrameKeys keys;
    for (std::size_t i = 0; i < frames.size(); ++i) keys[i] = pick(info.table, counters[i]);
    crypt(info, unmaskedKey(info), TWC_MODE_ECB, twcGost89DecryptSimple, keys.data(),
          frames.size() * sizeof(RoundKeys));
    return keys;
}

/// Side by side they take three times as long as the longest alone.
bool gainSideBySide(std::span<const std::span<std::uint8_t>> frames) {
    std::size_t longest = 0, all = 0;
    for (const auto frame : frames) {
        longest = std::max(longest, frame.size());
        all += frame.size();
    }
    return twc::processor::hasAvx2() && all >= 3 * longest;
}

/// Payload and counter: a last block that is not whole is filled up with zeros.
Halves lastBlock(const std::uint8_t* bytes, std::size_t count) {
    Halves block{};
    std::memcpy(&block, bytes, count);
    return block;
}

Halves frameMac(const enc_info& info, const RoundKeys& key, const std::uint8_t* data,
                std::size_t length, Halves mac) {
    for (; length >= blockLength; length -= blockLength, data += blockLength)
        mac = macStep(info.sbox, key, mac ^ load(data));
    return length ? macStep(info.sbox, key, mac ^ lastBlock(data, length)) : mac;
}

/// Whether the counter is newer than all others, or late and still missing.
bool isExpected(const enc_info& info, std::uint64_t counter) {
    if (counter > info.counter) return true;
    const std::uint64_t behind = info.counter - counter;
    return behind < info.received.size() && !info.received[behind];
}

void markReceived(enc_info& info, std::uint64_t counter) {
    if (counter > info.counter) {
        info.received <<= counter - info.counter;
        info.counter = counter;
    }
    info.received.set(info.counter - counter);
}

std::uint64_t counterOf(std::span<const std::uint8_t> frame) {
    return loadCounter(&frame[frame.size() - frameOverhead]);
}

/// Whether it may be one that is missing, as far as that can be told before it is decrypted.
bool mayPass(const enc_info& info, std::span<const std::uint8_t> frame) {
    if (frame.size() <= frameOverhead) {
        Log::err("decryption error - invalid packet size\n");
        return false;
    }
    const std::uint64_t counter = counterOf(frame);
    if (isExpected(info, counter)) return true;
    Log::err("decryption error - counter does not match (received %lli,expected %lli)\n",
             static_cast<long long>(counter), static_cast<long long>(info.counter + 1));
    return false;
}

void decryptPayload(const enc_info& info, const RoundKeys& key, std::span<std::uint8_t> frame) {
    crypt(info, key, TWC_MODE_CFB, twcGost89DecryptSimple, frame.data(),
          frame.size() - frameOverhead);
}

/// Whether the MAC is the right one.
bool decryptAlone(const enc_info& info, std::span<std::uint8_t> frame) {
    const std::size_t end = frame.size() - sizeof(Halves);
    const FrameKey key = makeKey(info, counterOf(frame));
    decryptPayload(info, key, frame);
    return !std::bit_cast<std::uint64_t>(frameMac(info, key, frame.data(), end, {}) ^
                                         load(&frame[end]));
}

/// The length of the payload, or 0.
std::size_t accept(enc_info& info, std::span<const std::uint8_t> frame, bool rightMac) {
    if (!rightMac) {
        Log::err("decryption error - imit does not match \n");
        return 0;
    }
    markReceived(info, counterOf(frame));
    return frame.size() - frameOverhead;
}

}  // namespace

bool InitEncryptKey(enc_info& info, const std::uint8_t* key, const std::uint8_t* mask,
                    const std::uint8_t* iv, const std::uint8_t* packed_sbox) {
    info.sbox = {};
    if (twcGost89SboxInit(reinterpret_cast<twcSbox_t>(&info.sbox), packed_sbox)) return false;
    std::memcpy(info.masked_key.data(), key, sizeof info.masked_key);
    std::memcpy(info.mask.data(), mask, sizeof info.mask);
    for (std::size_t i = 0; i < info.mask.size(); ++i) info.masked_key[i] += info.mask[i];
    std::memcpy(info.mix_key.data(), K3Proto::System::sharedKeys().mix_key.data(),
                sizeof info.mix_key);
    std::memcpy(info.iv.data(), iv, sizeof info.iv);
    return makeTable(info);
}

void EncryptFrame(enc_info& info, std::span<std::uint8_t> frame) {
    KVR_REQUIRE(frame.size() >= frameOverhead);
    std::uint8_t* data = frame.data();
    std::size_t length = frame.size() - frameOverhead;
    const FrameKey key = makeKey(info, ++info.counter);
    storeCounter(data + length, info.counter);

    // Each block of ciphertext waits for the one before, which leaves time for the MAC.
    Halves state = load(info.iv.data()), mac{};
    for (; length >= blockLength; length -= blockLength, data += blockLength) {
        const Halves plain = load(data);
        mac = mac ^ plain;
        encryptWithMac(info.sbox, key, state, mac);
        state = state ^ plain;
        store(data, state);
    }
    mac = frameMac(info, key, data, length + sizeof info.counter, mac);
    if (length) {
        state = encrypt(info.sbox, key, state) ^ lastBlock(data, length);
        std::memcpy(data, &state, length);
    }
    store(frame.data() + frame.size() - sizeof mac, mac);
}

void EncryptFrames(enc_info& info, std::span<const std::span<std::uint8_t>> frames) {
    while (!frames.empty()) {
        const auto next = frames.first(std::min(frames.size(), sideBySide));
        frames = frames.subspan(next.size());
        if (!gainSideBySide(next)) {
            for (const auto frame : next) EncryptFrame(info, frame);
            continue;
        }
        for (const auto frame : next) {
            KVR_REQUIRE(frame.size() >= frameOverhead);
            storeCounter(&frame[frame.size() - frameOverhead], ++info.counter);
        }
        encryptSideBySide(info, next, makeKeys(info, next).data());
    }
}

std::size_t DecryptFrame(enc_info& info, std::span<std::uint8_t> frame) {
    return mayPass(info, frame) ? accept(info, frame, decryptAlone(info, frame)) : 0;
}

void DecryptFrames(enc_info& info, std::vector<std::span<std::uint8_t>>& frames) {
    std::erase_if(frames, [&](auto frame) { return !mayPass(info, frame); });
    for (std::span rest(frames); !rest.empty();) {
        const auto next = rest.first(std::min(rest.size(), sideBySide));
        rest = rest.subspan(next.size());
        std::bitset<sideBySide> right;
        if (gainSideBySide(next)) {
            const FrameKeys keys = makeKeys(info, next);
            for (std::size_t i = 0; i < next.size(); ++i) decryptPayload(info, keys[i], next[i]);
            right = checkSideBySide(info, next, keys.data());
        } else {
            for (std::size_t i = 0; i < next.size(); ++i) right[i] = decryptAlone(info, next[i]);
        }
        // One may be there twice.
        for (std::size_t i = 0; i < next.size(); ++i)
            next[i] = next[i].first(mayPass(info, next[i]) ? accept(info, next[i], right[i]) : 0);
    }
    std::erase_if(frames, [](auto frame) { return frame.empty(); });
}

}  // namespace CRYPTO
