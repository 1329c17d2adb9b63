#include "k3crypto/frame.h"

#include <numeric>
#include <random>

#include "common/hex.h"
#include "k3crypto/tests/started.h"

using namespace CRYPTO;
using namespace kvr::literals;
using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

constexpr auto sbox =
    "39ee3bb17674a5ade3a6d1f292c2c95988db1807ab132dcaf13d0fe60798b080"
    "5a0c7e68242f542c6eb59234cf4a4395bcf08c1f4087f773dd51eadb1569664e"_hex;

class FrameTest : public Started {
protected:
    FrameTest() {
        auto shared = K3Proto::readSharedKeys();
        shared.mix_key = counting<32>(0x80);
        K3Proto::System::setSharedKeys(shared);
        for (enc_info* info : {&sender, &receiver})
            EXPECT_TRUE(InitEncryptKey(*info, counting<32>(0).data(), counting<32>(0x33).data(),
                                       counting<8>(0x40).data(), sbox.data()));
    }

    std::vector<unsigned char> send(std::vector<unsigned char> payload) {
        payload.resize(payload.size() + frameOverhead);
        EncryptFrame(sender, payload);
        return payload;
    }
    /// The frame with this counter.
    std::vector<unsigned char> sendNumber(std::uint64_t counter) {
        sender.counter = counter - 1;
        return send({1, 2, 3});
    }
    std::size_t receive(std::vector<unsigned char> frame) { return DecryptFrame(receiver, frame); }

    enc_info sender, receiver;
};

TEST_F(FrameTest, GatewaysReadTheFrames) {
    const auto payload = counting<13>(0xa0);
    const std::vector plain(payload.begin(), payload.end());
    EXPECT_THAT(send(plain),
                ElementsAreArray("6d8d59e6e690aa011660d3c56e000000000000000154d5f94bcfa4b58d"_hex));
    EXPECT_THAT(send(plain),
                ElementsAreArray("3f7caae1be4cf95f0c636518c3000000000000000215461222bd1db4eb"_hex));
}

TEST_F(FrameTest, EveryLengthComesBack) {
    for (std::size_t length = 1; length < 70; ++length) {
        std::vector<unsigned char> payload(length);
        system_random(payload.data(), length);
        auto frame = send(payload);
        ASSERT_EQ(DecryptFrame(receiver, frame), length);
        frame.resize(length);
        EXPECT_EQ(frame, payload);
    }
    EXPECT_EQ(receive(send({})), 0);
}

TEST_F(FrameTest, SeveralAtOnceAreTheSameFrames) {
    const std::vector<std::vector<std::size_t>> sizes = {
        {},
        {1400},
        {0, 1, 7, 8, 9, 15, 16, 17, 24, 1400, 40, 63, 64, 65, 100, 99, 5, 1400, 1399, 1401},
        std::vector<std::size_t>(40, 60)};
    for (const auto& lengths : sizes) {
        std::vector<std::vector<unsigned char>> together, alone;
        for (const std::size_t length : lengths) {
            std::vector<unsigned char> payload(length);
            std::iota(payload.begin(), payload.end(), alone.size());
            alone.push_back(send(payload));
            payload.resize(length + frameOverhead, 0xEE);
            together.push_back(payload);
        }
        sender.counter -= lengths.size();
        EncryptFrames(sender,
                      std::vector<std::span<std::uint8_t>>(together.begin(), together.end()));
        EXPECT_EQ(together, alone);
    }
}

TEST_F(FrameTest, SeveralAtOncePassLikeOneByOne) {
    enc_info together;
    EXPECT_TRUE(InitEncryptKey(together, counting<32>(0).data(), counting<32>(0x33).data(),
                               counting<8>(0x40).data(), sbox.data()));
    std::mt19937 random(1);
    const auto below = [&](std::size_t limit) { return random() % limit; };
    std::vector<std::vector<unsigned char>> sent;
    std::size_t passed = 0, refused = 0;
    for (int batch = 0; batch < 2000; ++batch) {
        const std::size_t longest = below(2) ? 1400 : 20;
        std::vector<std::vector<unsigned char>> frames(below(40));
        for (auto& frame : frames) {
            if (below(100) == 0) sender.counter += below(1500);
            sent.push_back(send(std::vector<unsigned char>(below(longest), 7)));
            // Some come late or twice, are damaged or cut.
            const std::size_t behind = below(5) ? 0 : below(below(2) ? 5 : 1500);
            frame = sent[sent.size() - 1 - std::min(behind, sent.size() - 1)];
            if (below(10) == 0) frame[below(frame.size())] ^= 1 << below(8);
            if (below(50) == 0) frame.resize(below(frame.size()));
        }
        auto copies = frames;
        std::vector<std::span<std::uint8_t>> payloads(copies.begin(), copies.end());
        DecryptFrames(together, payloads);
        std::size_t next = 0;
        for (auto& frame : frames) {
            frame.resize(DecryptFrame(receiver, frame));
            if (frame.empty()) continue;
            ASSERT_LT(next, payloads.size());
            ASSERT_TRUE(std::ranges::equal(payloads[next++], frame));
        }
        ASSERT_EQ(next, payloads.size());
        ASSERT_EQ(together.counter, receiver.counter);
        ASSERT_EQ(together.received, receiver.received);
        passed += next;
        refused += frames.size() - next;
    }
    EXPECT_GT(passed, 20'000);
    EXPECT_GT(refused, 4'000);
}

TEST_F(FrameTest, AChangedFrameIsRefusedAndCountsForNothing) {
    const auto frame = send(std::vector<unsigned char>(21, 7));
    for (std::size_t i = 0; i < frame.size(); ++i) {
        auto changed = frame;
        changed[i] ^= 0x10;
        EXPECT_EQ(receive(changed), 0) << i;
        EXPECT_THAT(lines.back(), HasSubstr("imit does not match")) << i;
    }
    EXPECT_EQ(receiver.counter, 0);
    EXPECT_EQ(receive(frame), 21);

    EXPECT_EQ(receive(std::vector<unsigned char>(16)), 0);
    EXPECT_THAT(lines.back(), HasSubstr("invalid packet size"));
}

TEST_F(FrameTest, LateFramesPassOnceAndOldOnesNever) {
    EXPECT_EQ(receive(sendNumber(2000)), 3);
    EXPECT_EQ(receive(sendNumber(976)), 0);
    EXPECT_THAT(lines.back(), HasSubstr("counter does not match (received 976,expected 2001)"));
    for (const std::uint64_t counter : {977, 1999, 2003, 2001, 2100, 2005, 9000})
        EXPECT_EQ(receive(sendNumber(counter)), 3) << counter;
    for (const std::uint64_t counter : {977, 2000, 2003, 2100, 7976, 9000})
        EXPECT_EQ(receive(sendNumber(counter)), 0) << counter;
    EXPECT_EQ(receive(sendNumber(7977)), 3);
    EXPECT_EQ(receiver.counter, 9000);
}

TEST_F(FrameTest, NothingOfAConnectionStaysInMemory) {
    alignas(enc_info) std::array<unsigned char, sizeof(enc_info)> memory;
    auto* info = new (&memory) enc_info;
    EXPECT_TRUE(InitEncryptKey(*info, counting<32>(0).data(), counting<32>(0).data(),
                               counting<8>(0).data(), sbox.data()));
    info->~enc_info();
    EXPECT_THAT(memory, testing::Each(0));
}

TEST_F(FrameTest, ADegenerateSubstitutionTableEndsTheStart) {
    const std::array<unsigned char, 64> zeros{};
    EXPECT_FALSE(InitEncryptKey(sender, counting<32>(0).data(), counting<32>(0).data(),
                                counting<8>(0).data(), zeros.data()));
}

}  // namespace
