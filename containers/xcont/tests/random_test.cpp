// Where salts, keys and vectors come from. The container shows some of them, so none may be known
// from elsewhere.
#include <algorithm>
#include <iterator>
#include <set>

#include "containers/xcont/tests/sealed.h"

using namespace sealed;

namespace {

/// The part of a container that starts here.
template <typename T>
const T& at(const Bytes& container, std::size_t offset) {
    return *reinterpret_cast<const T*>(&container.at(offset));
}

const twcGost89Sbox_t* paramZ() {
    static twcGost89Ctx_t context;
    twcGost89CtxInit(&context, 1, TWC_SBOX_TC26_Z);
    return context.sbox;
}

template <typename T>
std::string text(const T& value) {
    return hex(value.bytes);
}

std::string eightBytes(const type_u256& value, std::size_t offset) {
    return hex(std::span(value.bytes).subspan(offset, 8));
}

type_u256 unwrapped(const type_u256& kek, const Bytes& data, std::size_t ukm) {
    type_u256 key = at<type_u256>(data, ukm + 14);
    GOST_28147_89_R_ECB(&key, sizeof key, &kek, paramZ());
    return key;
}

/// What one creation draws.
std::multiset<std::string> randomValues(const Bytes& container, std::string_view secret) {
    type_u256 kek;
    pkcs5_PBKDF2_2012(secret.data(), secret.size(), &container[184], 32, 2000, &kek);
    std::multiset<std::string> out{text(at<type_u256>(container, 184))};
    for (const std::size_t ukm : {48, 324, 556}) {
        out.insert(text(at<type_u64>(container, ukm)));
        out.insert(text(unwrapped(kek, container, ukm)));
        if (ukm != 48) out.insert(text(at<type_u64>(container, ukm + 79)));
    }
    return out;
}

class Generator {
public:
    explicit Generator(const Bytes& seed) {
        random_init(&state);
        EXPECT_EQ(random_set_custom_seed(
                      &state, reinterpret_cast<const random_seed_t*>(seed.data()), &next),
                  0);
    }
    ~Generator() { random_cleanup(&state); }
    type_u256 draw() {
        type_u256 out;
        EXPECT_EQ(random_generate(&state, &out, sizeof out, nullptr, &next), 0);
        return out;
    }
    random_t state;
    random_seed_t next;
};

TEST(Random, NothingRepeatsAndNothingFollowsFromTheStoredSeed) {
    std::multiset<std::string> values;
    const auto add = [&](const Bytes& container, std::string_view secret) {
        values.merge(randomValues(container, secret));
    };
    add(gost2012.seal(), password);
    add(gost2012.seal(), password);
    add(gost2012.seal("another password"), "another password");
    Generator next_session(gost2012.seed());
    for (int i = 0; i < 100; ++i) {
        const type_u256 block = next_session.draw();
        values.insert(text(block));
        values.insert(eightBytes(block, 0));
    }
    EXPECT_EQ(values.size(), 3u * 9 + 200);
    EXPECT_EQ(std::set(values.begin(), values.end()).size(), values.size());
}

TEST(Random, UpdateRenewsTheSeedAndItsKeys) {
    Bytes container = gost2012.seal();
    const auto before = randomValues(container, password);
    ASSERT_EQ(gost2012.update(container), 0);
    const auto after = randomValues(container, password);
    std::vector<std::string> kept;
    std::ranges::set_intersection(before, after, std::back_inserter(kept));
    EXPECT_EQ(kept.size(), 4u);  // the salt, and what seals the private key
}

TEST(Random, StepsOfCreationDrawFromTheCallersGenerator) {
    const type_u256 kek{{1, 2, 3}};
    const Bytes value = counting(32, 1);
    Generator generator(counting(40, 7)), same(counting(40, 7));
    const auto seal = [&](std::uint8_t* out, random_t* from) {
        return pkcs15_content_create_2012(value.data(), value.size(), &kek, 0, out, from,
                                          &generator.next);
    };
    Bytes content(seal(nullptr, nullptr));
    ASSERT_EQ(content.size(), 178u);
    ASSERT_EQ(seal(content.data(), &generator.state), content.size());
    EXPECT_EQ(text(unwrapped(kek, content, 44)), text(same.draw()));
    const type_u256 vectors = same.draw();
    EXPECT_EQ(text(at<type_u64>(content, 123)), eightBytes(vectors, 0));
    EXPECT_EQ(text(at<type_u64>(content, 44)), eightBytes(vectors, 8));

    const Bytes encapsulated{0x30, 0x08, 0x06, 0x01, 0x2A, 0xA0, 0x03, 0x04, 0x01, 0x55};
    const auto enclose = [&](Bytes& out, random_t* from) {
        return CMS_AuthenticatedData_pkcs15_create_2012(out.data(), encapsulated.size(), &kek, 0,
                                                        out.data(), from, &generator.next);
    };
    const std::size_t size = encapsulated.size() + 296 + 4;
    EXPECT_EQ(CMS_AuthenticatedData_pkcs15_create_2012(nullptr, encapsulated.size(), &kek, 0,
                                                       nullptr, nullptr, nullptr),
              size);
    Bytes out = encapsulated;
    out.resize(size);
    EXPECT_EQ(enclose(out, &generator.state), size);
    EXPECT_EQ(text(at<type_u64>(out, 48)), eightBytes(same.draw(), 0));
    EXPECT_EQ(text(unwrapped(kek, out, 48)), text(same.draw()));

    Bytes no_content(size, 0x30);
    EXPECT_EQ(enclose(no_content, &generator.state), 0u);
    random_t unseeded;
    random_init(&unseeded);
    EXPECT_EQ(seal(content.data(), &unseeded), 0u);
    random_cleanup(&unseeded);
}

}  // namespace
