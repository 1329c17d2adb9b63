#include "k3crypto/keyconverter.h"

#include <cstring>

#include "k3crypto/keyfactory.h"
#include "k3crypto/tests/started.h"
#include "testbed/keys/keys.h"

using testing::ElementsAreArray;
using testing::HasSubstr;
using enum K3Proto::KeyContainer::Observer::Error;

namespace {

class KeyConverterTest : public Started {
protected:
    static std::string writeFile() {
        const auto& shared = K3Proto::System::sharedKeys();
        const auto file = testbed::keyFile({shared.magic, shared.internal_key, shared.new_key},
                                           "password", counting<8>(200), counting<32>(1), "Office");
        return {file.begin(), file.end()};
    }

    const std::string file = writeFile(), seed = std::string(40, 's');
};

TEST_F(KeyConverterTest, TheKeyKeepsItsPasswordAndGetsTheSeed) {
    KavrelKeyConteynerConvertImpl converter(file + "more", "password", seed);
    ASSERT_TRUE(converter.convert());
    StoredPrivateKey record;
    ASSERT_EQ(converter.result().size(), sizeof record);
    std::memcpy(&record, converter.result().data(), sizeof record);

    KeyFactory::PrivateKey key;
    KeyFactory::Seed found_seed;
    EXPECT_TRUE(KeyFactory::decryptKey(record, &key, &found_seed,
                                       SecContainer(std::string_view("password"))));
    EXPECT_THAT(bytesOf(key), ElementsAreArray(counting<32>(1)));
    EXPECT_THAT(bytesOf(found_seed), ElementsAreArray(seed));
}

TEST_F(KeyConverterTest, EveryFailureHasItsCode) {
    const auto changed = [&](std::size_t at) {
        auto copy = file;
        copy[at] ^= 4;
        return copy;
    };
    const struct {
        std::string file, password, seed;
        K3Proto::KeyContainer::Observer::Error error;
        const char* complaint;
    } cases[] = {
        {file.substr(1), "password", seed, WrongContainer, "Validate: error key size"},
        {"", "password", seed, WrongContainer, "Validate: error key size"},
        {changed(0), "password", seed, WrongContainer, "Validate: error magic"},
        {changed(63), "password", seed, WrongContainer, "Validate: error magic"},
        {file, "Password", seed, WrongPassword, "conver: Load err"},
        {changed(64), "password", seed, WrongPassword, "conver: Load err"},
        {changed(103), "password", seed, WrongPassword, "conver: Load err"},
        {changed(111), "password", seed, WrongPassword, "conver: Load err"},
        {file, "password", "", RecordFailed, "conver: Load err"},
        {file, "password", seed + "s", RecordFailed, "conver: Load err"},
    };
    for (const auto& [bytes, password, given_seed, error, complaint] : cases) {
        lines.clear();
        KavrelKeyConteynerConvertImpl converter(bytes, password, given_seed);
        EXPECT_FALSE(converter.convert());
        EXPECT_EQ(converter.error(), error);
        EXPECT_THAT(lines, testing::Contains(HasSubstr(complaint)));
        EXPECT_EQ(converter.result(), "");
    }

    random_revoke_all_entropy(nullptr);
    KavrelKeyConteynerConvertImpl converter(file, "password", seed);
    EXPECT_FALSE(converter.convert());
    EXPECT_EQ(converter.error(), RecordFailed);
}

TEST_F(KeyConverterTest, OthersReadTheOpenFile) {
    struct Reader : KavrelKeyConteynerConvertImpl {
        using KavrelKeyConteynerConvertImpl::container_;
        using KavrelKeyConteynerConvertImpl::KavrelKeyConteynerConvertImpl;
    } reader(file + "more", "", "");
    ASSERT_TRUE(reader.Validate());
    reader.DecryptPU();
    ASSERT_EQ(reader.container_.size(), 312);
    EXPECT_EQ(std::string(64, '\0'),
              std::string(reader.container_.data(), &reader.container_.data()[64]));
    EXPECT_EQ(std::string(&reader.container_.data()[184], &reader.container_.data()[198]),
              std::string("O\0f\0f\0i\0c\0e\0\0\0", 14));
}

}  // namespace
