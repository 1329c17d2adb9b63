#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <map>
#include <memory>
#include <set>
#include <thread>

#include "core/keys/storagesmanager.h"
#include "core/messages/codes.h"
#include "testbed/certificates/openssl.h"
#include "testbed/machine/machine.h"
#include "testbed/machine/tokens.h"

namespace fs = std::filesystem;
using testbed::run;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;

/// Whoever writes down the module's calls forgets to free something.
extern "C" KVR_API const char* __lsan_default_suppressions() {
    return "leak:libisbc_pkcs11_main.so";
}

namespace {

constexpr const char* pin = "1234";
constexpr const char* calls = "/tmp/calls";

SecContainer key(std::size_t size, char fill) {
    return SecContainer(std::string(size, fill));
}

class KeyTokens : public testing::Test {
protected:
    static void SetUpTestSuite() {
        try {
            testbed::enterOwnMachine();
            tokens_.emplace();
            // The module writes down what it is asked.
            const fs::path module = "/usr/lib64/libisbc_pkcs11_main.so";
            setenv("PKCS11SPY", fs::read_symlink(module).c_str(), 1);
            setenv("PKCS11SPY_OUTPUT", calls, 1);
            fs::remove(module);
            fs::create_symlink("/usr/lib/x86_64-linux-gnu/pkcs11-spy.so", module);
        } catch (const std::exception& error) {
            std::puts(error.what());
        }
    }
    void SetUp() override {
        if (!tokens_) GTEST_SKIP() << "needs the right to have a machine of its own";
        serial = tokens_->add(pin);
    }

    std::unique_ptr<KeyStorage> open(std::string_view secret = pin) {
        return std::unique_ptr<KeyStorage>(
            KeyStorage::Open(&context, serial, secret, KeyStorage::ESMART));
    }
    /// For programs that work at the same time. At each login the software behind these tokens
    /// writes them anew, and others find none meanwhile.
    std::unique_ptr<KeyStorage> openBesideOthers() {
        for (;;)
            if (auto storage = open()) return storage;
    }
    static std::string contents(KeyStorage& storage, int index, int length = -1) {
        SecContainer out;
        const int result = storage.Get(out, index, length);
        return result < 0 ? std::to_string(result) : std::string(out.text());
    }
    static std::list<int> indexes(KeyStorage& storage) {
        std::list<int> list;
        storage.List(list);
        return list;
    }

    Context context;
    std::string serial;

private:
    static inline std::optional<testbed::Tokens> tokens_;
};

TEST_F(KeyTokens, AreListedAndKeepKeys) {
    std::vector<StoragesManager::StorageInfo> list;
    StoragesManager::getStoragesList(list, false);
    EXPECT_EQ(list[0].printableName, "System");
    EXPECT_THAT(list,
                Contains(AllOf(Field(&StoragesManager::StorageInfo::mountPoint, serial),
                               Field(&StoragesManager::StorageInfo::printableName,
                                     "SoftHSM v2 [ " + serial + " ]"),
                               Field(&StoragesManager::StorageInfo::type, KeyStorage::ESMART))));

    const auto storage = open();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(storage->Add(key(905, 'a' + i)), i);
    EXPECT_EQ(contents(*storage, 1), std::string(905, 'b'));
    EXPECT_EQ(contents(*storage, 1, 120), std::string(120, 'b'));
    EXPECT_EQ(storage->Del(1), 0);
    EXPECT_EQ(storage->Del(1), -1);
    EXPECT_EQ(storage->Update(key(950, 'n'), 2, 950), 2);  // not the free index 1
    EXPECT_EQ(contents(*storage, 2), std::string(950, 'n'));
    EXPECT_EQ(contents(*storage, 1), "-1");
    EXPECT_EQ(storage->Add(key(120, 'd')), 1);
    EXPECT_THAT(indexes(*storage), testing::UnorderedElementsAre(0, 1, 2));
    std::vector<KeyStorage::key_param> imported;
    EXPECT_EQ(storage->ImportedList(imported), -1);
}

TEST_F(KeyTokens, ThatRefuseKeepTheOldKey) {
    const auto storage = open();
    ASSERT_EQ(storage->Add(key(905, 'o')), 0);
    const std::string folder = testbed::Tokens::folder;
    run("mount --bind " + folder + " " + folder + "; mount -o remount,bind,ro " + folder);
    EXPECT_EQ(storage->Update(key(905, 'n'), 0, 905), kvr::result::keyNotSaved);
    EXPECT_EQ(storage->Add(key(905, 'n')), -1);
    run("umount " + folder);
    EXPECT_THAT(indexes(*storage), ElementsAre(0));
    EXPECT_EQ(contents(*open(), 0), std::string(905, 'o'));
}

TEST_F(KeyTokens, AreSharedByAllWhoKnowThePin) {
    const auto storage = open();
    ASSERT_NE(storage, nullptr);
    EXPECT_EQ(open("4321"), nullptr);
    EXPECT_NE(open(), nullptr);

    std::atomic<bool> done = false;
    std::thread refresh([&] {
        while (!done) {
            std::vector<StoragesManager::StorageInfo> list;
            EXPECT_GT(StoragesManager::getTokenStoragesList(list), 0u);
        }
    });
    for (int i = 0; i < 10; ++i) {
        EXPECT_EQ(storage->Add(key(905, 'k')), i);
        EXPECT_EQ(contents(*open(), i), std::string(905, 'k'));
    }
    done = true;
    refresh.join();
}

TEST_F(KeyTokens, GiveTwoProgramsTwoIndexes) {
    for (std::size_t round = 1; round <= 10; ++round) {
        for (const char fill : {'a', 'b'})
            if (fork() == 0) _exit(openBesideOthers()->Add(key(905, fill)));
        while (wait(nullptr) > 0) {
        }
        const auto all = indexes(*open());
        EXPECT_EQ(std::set(all.begin(), all.end()).size(), 2 * round);
    }
}

TEST_F(KeyTokens, KeepOneKeyWhenSeveralProgramsChangeIt) {
    ASSERT_EQ(open()->Add(key(905, 'o')), 0);
    int others = 0;
    for (int round = 0; round < 20; ++round) {
        const std::string fills = "abcdefgh";
        std::map<pid_t, char> programs;
        for (const char fill : fills) {
            const pid_t program = fork();
            if (program == 0) _exit(openBesideOthers()->Update(key(905, fill), 0, 905) < 0);
            programs[program] = fill;
        }
        std::string changed;
        for (int status; !programs.empty();) {
            const pid_t program = wait(&status);
            if (status == 0) changed += programs[program];
            programs.erase(program);
        }
        const auto storage = open();
        const char left = contents(*storage, 0)[0];
        EXPECT_NE(changed.find(left), changed.npos) << left << " of " << changed;
        for (const int index : indexes(*storage)) {
            if (index == 0) continue;
            EXPECT_EQ(storage->Del(index), 0);
            ++others;
        }
    }
    // On a busy machine the software behind these tokens hides a new object from others for a
    // moment, once in some hundred rounds. If nobody took care, it would be several in each.
    EXPECT_LE(others, 3);
}

TEST_F(KeyTokens, AreNotTouchedWithoutAPin) {
    for (int i = 0; i < 20; ++i) {
        EXPECT_EQ(open(""), nullptr);
        EXPECT_EQ(KeyStorage::Open(&context, "serial", "", KeyStorage::RUTOKEN), nullptr);
    }
    EXPECT_THAT(run("pkcs11-tool --module /usr/lib/softhsm/libsofthsm2.so -L"),
                Not(HasSubstr("PIN count low")));
    EXPECT_EQ(open("4321"), nullptr);
    EXPECT_THAT(run("pkcs11-tool --module /usr/lib/softhsm/libsofthsm2.so -L"),
                HasSubstr("PIN count low"));
}

TEST_F(KeyTokens, AreReadOnceForAListing) {
    {
        const auto storage = open();
        for (int i = 0; i < 20; ++i) storage->Add(key(950, 'k'));
    }
    fs::resize_file(calls, 0);
    std::vector<KeyStorage::key_param> list;
    EXPECT_EQ(KeyStorage::keyContainerList(&context, serial, KeyStorage::ESMART, pin, list), 20);
    EXPECT_EQ(run(std::string("grep -c C_FindObjectsInit ") + calls), "1\n");
}

TEST_F(KeyTokens, GiveWhatCanBeRead) {
    for (const char fill : {'a', 'b', 'c'}) open()->Add(key(905, fill));
    // The newest object's value is encrypted, and its end tells whether it is whole. Before it
    // stand its kind and its length.
    std::string path = run("ls -t $(find /tmp/tokens -name '*.object' -size +900c) | head -1");
    path.pop_back();
    std::fstream object(path);
    const std::string bytes(std::istreambuf_iterator<char>(object), {});
    const std::string before("\x11\0\0\0\0\0\0\0\3\0\0\0\0\0\0\3\xa0", 17);
    object.seekp(bytes.find(before) + before.size() + 0x3a0 - 16);
    object << "another end" << std::flush;

    fs::resize_file(calls, 0);
    EXPECT_THAT(indexes(*open()), testing::SizeIs(2));
    EXPECT_EQ(run(std::string("grep -c C_FindObjectsInit ") + calls), "2\n");
}

TEST_F(KeyTokens, HoldWhatOtherProgramsReadAndWrite) {
    const auto storage = open();
    ASSERT_EQ(storage->Add(key(905, 'a')), 0);
    const std::string tool =
        "pkcs11-tool --module /usr/lib/softhsm/libsofthsm2.so --type data --label "
        "KVR_LINUX_PRIVATE_KEY "
        "--login --pin 1234 --slot $(softhsm2-util --show-slots | grep -B20 " +
        serial + " | sed -n 's/^Slot //p' | tail -1) ";
    run(tool + "--read-object --output-file /tmp/object");
    EXPECT_EQ(run("cat /tmp/object"), std::string(4, '\0') + std::string(905, 'a'));
    run("printf '\\007\\000\\000\\000theirs' > /tmp/object");
    run(tool + "--write-object /tmp/object --private");
    EXPECT_EQ(contents(*storage, 7), "theirs");
    // A second one with that index: neither is touched before they can be told apart.
    run("printf '\\007\\000\\000\\000others' > /tmp/object");
    run(tool + "--write-object /tmp/object --private");
    EXPECT_EQ(storage->Update(key(905, 'n'), 7, 905), kvr::result::keyNotSaved);
    EXPECT_THAT(indexes(*storage), testing::UnorderedElementsAre(0, 1, 7));
    EXPECT_THAT((std::set{contents(*storage, 1), contents(*storage, 7)}),
                ElementsAre("others", "theirs"));
    EXPECT_EQ(storage->Del(1), 0);
    // Too short for an index, and not counted.
    run("printf 'abc' > /tmp/object");
    run(tool + "--write-object /tmp/object --private");
    EXPECT_THAT(indexes(*storage), testing::UnorderedElementsAre(0, 7));
    EXPECT_EQ(storage->Add(key(905, 'b')), 1);
}

}  // namespace
