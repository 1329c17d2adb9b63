/*
 * Converts key files made by the testbed into stored key records and checks what the observer is
 * told. The fixture builds one good file, and convert() passes it, or a changed copy, through
 * Utils::convertKeyConteiner with a Told as observer. A record that comes out is opened again with
 * KeyFactory, so the test covers the way from file to usable key. Failures are checked twice, by
 * the error code and by the text in the log lines shared through Started.
 */
#include "k3crypto/keyconverter.h"

#include <cstring>

#include "k3crypto/interfaces.h"
#include "k3crypto/keyfactory.h"
#include "k3crypto/tests/started.h"
#include "testbed/keys/keys.h"

using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::SizeIs;
using enum K3Proto::KeyContainer::Observer::Error;

namespace {

// Collects the calls instead of judging them, so a test can also see that the other callback
// stayed quiet or that one came twice.
struct Told : K3Proto::KeyContainer::Observer {
    void onKeyContainerConvertSuccess(const std::string& storedKey) override {
        records.push_back(storedKey);
    }
    void onKeyContainerConvertError(Error error) override { errors.push_back(error); }

    std::vector<std::string> records;
    std::vector<Error> errors;
};

class KeyConverterTest : public Started {
protected:
    static std::string writeFile() {
        // The file is made with the shared keys that the library holds at this moment; with others
        // it would not be recognised.
        const auto& shared = K3Proto::System::sharedKeys();
        const auto file =
            testbed::keyFile({shared.magic, shared.internal_key, shared.new_key}, "password",
                             counting<8>(200), counting<32>(1), u"Office");
        return {file.begin(), file.end()};
    }
    static Told convert(const std::string& file, const std::string& password,
                        const std::string& seed) {
        Told told;
        const std::unique_ptr<K3Proto::Utils> utils(
            K3Proto::CryptoFactory::instance()->createUtils());
        utils->convertKeyConteiner(told, {file, password, seed});
        return told;
    }

    const std::string file = writeFile(), seed = std::string(40, 's');
};

TEST_F(KeyConverterTest, TheKeyKeepsItsPasswordAndGetsTheSeed) {
    // Bytes after the end of the file do no harm: four more are accepted here, while a file that
    // is one byte short fails below with "error key size".
    const auto told = convert(file + "more", "password", seed);
    EXPECT_THAT(told.errors, SizeIs(0));
    ASSERT_THAT(told.records, SizeIs(1));
    StoredPrivateKey record;
    // Must stop the test on a mismatch, since the memcpy below reads sizeof record bytes.
    ASSERT_EQ(told.records[0].size(), sizeof record);
    std::memcpy(&record, told.records[0].data(), sizeof record);

    KeyFactory::PrivateKey key;
    KeyFactory::Seed found_seed;
    EXPECT_TRUE(KeyFactory::decryptKey(record, &key, &found_seed,
                                       SecContainer(std::string_view("password"))));
    EXPECT_THAT(bytesOf(key), ElementsAreArray(counting<32>(1)));
    EXPECT_THAT(bytesOf(found_seed), ElementsAreArray(seed));
}

TEST_F(KeyConverterTest, EveryFailureHasItsCode) {
    // Flips one bit in a copy, so each case starts from the good file and has a single fault.
    const auto changed = [&](std::size_t at) {
        auto copy = file;
        copy[at] ^= 4;
        return copy;
    };
    // Damage at offsets 0 and 63 is reported as wrong magic. From offset 64 on it gives
    // WrongPassword, the same answer as for a password in the wrong case, so the two can't be told
    // apart. Seeds of 0 and 41 bytes fail with RecordFailed although file and password are good.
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
        // Without this, a complaint from an earlier case could satisfy the Contains below.
        lines.clear();
        const auto told = convert(bytes, password, given_seed);
        EXPECT_THAT(told.errors, testing::ElementsAre(error));
        EXPECT_THAT(told.records, SizeIs(0));
        EXPECT_THAT(lines, testing::Contains(HasSubstr(complaint)));
    }
    // File, password and seed are good here, but a new record needs random bytes. This stays last
    // because nothing in the test brings the entropy back.
    random_revoke_all_entropy(nullptr);
    EXPECT_THAT(convert(file, "password", seed).errors, testing::ElementsAre(RecordFailed));
}

TEST_F(KeyConverterTest, OthersReadTheOpenFile) {
    // Derived only to reach container_ between the steps. Password and seed may be empty, as the
    // test goes no further than DecryptPU.
    struct Reader : KavrelKeyConteynerConvertImpl {
        using KavrelKeyConteynerConvertImpl::KavrelKeyConteynerConvertImpl;
        std::string part(std::size_t from, std::size_t to) const {
            return {container_.data() + from, container_.data() + to};
        }
        std::size_t size() const { return container_.size(); }
    } reader(file + "more", "", "");
    ASSERT_TRUE(reader.Validate());
    reader.DecryptPU();
    ASSERT_EQ(reader.size(), 312);
    // These are the 64 bytes that Validate compares as magic; they no longer hold it after the two
    // calls.
    EXPECT_EQ(reader.part(0, 64), std::string(64, '\0'));
    // Six letters in UTF-16 with the low byte first take 12 bytes, and the closing zero takes 2,
    // which makes 14. The length is given because the string would otherwise end at the first zero
    // byte.
    EXPECT_EQ(reader.part(184, 198), std::string("O\0f\0f\0i\0c\0e\0\0\0", 14));
}

}  // namespace
