#include <gmock/gmock.h>

#include <chrono>
#include <csignal>
#include <memory>
#include <thread>

#include "common/keyfile.h"
#include "core/keys/storagesmanager.h"
#include "core/messages/codes.h"
#include "testbed/keys/keys.h"
#include "testbed/machine/card.h"
#include "testbed/machine/machine.h"

using testbed::Card;
using testing::AllOf;
using testing::ElementsAre;
using testing::Field;

namespace {

SecContainer key(std::size_t size, char fill) {
    return SecContainer(std::string(size, fill));
}

class KeyCards : public testing::Test {
protected:
    static void SetUpTestSuite() {
        try {
            testbed::enterOwnMachine();
            ready_ = true;
        } catch (const std::exception& error) {
            std::puts(error.what());
        }
    }
    void SetUp() override {
        if (!ready_) GTEST_SKIP() << "needs the right to have a machine of its own";
        card.emplace();
    }

    std::unique_ptr<KeyStorage> open(std::string_view pin = Card::pin) {
        return std::unique_ptr<KeyStorage>(
            KeyStorage::Open(&context, Card::serial, pin, KeyStorage::RUTOKEN));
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

    std::optional<Card> card;
    Context context;

private:
    static inline bool ready_ = false;
};

TEST_F(KeyCards, AreListedAndKeepKeys) {
    std::vector<StoragesManager::StorageInfo> list;
    EXPECT_EQ(StoragesManager::getStoragesList(list, true), 1u);
    EXPECT_THAT(list,
                ElementsAre(AllOf(
                    Field(&StoragesManager::StorageInfo::mountPoint, Card::serial),
                    Field(&StoragesManager::StorageInfo::printableName, "Rutoken [00:1A:2B:3C]"),
                    Field(&StoragesManager::StorageInfo::type, KeyStorage::RUTOKEN))));

    const auto storage = open();
    ASSERT_NE(storage, nullptr);
    EXPECT_THAT(indexes(*storage), ElementsAre());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(storage->Add(key(905, 'a' + i)), 0x1000 + i);
    EXPECT_THAT(indexes(*storage), ElementsAre(0x1000, 0x1001, 0x1002));
    EXPECT_EQ(contents(*storage, 0x1001), std::string(905, 'b'));
    EXPECT_EQ(storage->Update(key(905, 'n'), 0x1001, 905), 0);
    EXPECT_EQ(contents(*storage, 0x1001), std::string(905, 'n'));
    EXPECT_EQ(storage->Del(0x1001), -1);
}

TEST_F(KeyCards, HideNoOtherStorageWhileTheirServiceIsSilent) {
    using namespace std::chrono_literals;
    std::vector<StoragesManager::StorageInfo> list;
    kill(card->daemon().process(), SIGSTOP);
    for (const auto patience : {15s, 1s}) {
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(StoragesManager::getStoragesList(list, false), 1u);
        EXPECT_LT(std::chrono::steady_clock::now() - start, patience);
    }
    kill(card->daemon().process(), SIGCONT);
    for (int tries = 0; list.size() < 2 && tries < 100; ++tries) {
        std::this_thread::sleep_for(50ms);
        StoragesManager::getStoragesList(list, false);
    }
    EXPECT_EQ(list.size(), 2u) << "it is back";
}

TEST_F(KeyCards, GiveBackWhatTheyWereGiven) {
    const auto storage = open();
    ASSERT_NE(storage, nullptr);
    for (const std::size_t size : {120, 130, 905, 950})
        for (const std::size_t zeros : {0, 1, 3}) {
            // Only a key part may end in zeros, not a name.
            SecContainer container = key(size, 'k');
            if (size == 120 || size == 905) std::fill_n(container.data() + size - zeros, zeros, 0);
            const int index = storage->Add(container);
            EXPECT_EQ(contents(*storage, index), container.text()) << size << ' ' << zeros;
            EXPECT_EQ(contents(*storage, index, 100), std::string(100, 'k'));
        }
}

TEST_F(KeyCards, ThatRefuseKeepTheOldKey) {
    const auto storage = open();
    ASSERT_NE(storage, nullptr);
    ASSERT_EQ(storage->Add(key(905, 'o')), 0x1000);
    for (const std::size_t size : {905, 1100})
        for (const int writes : {0, 1, 3, 5, 7}) {
            card->commands.refuseAfter = writes;
            EXPECT_EQ(storage->Update(key(size, 'n'), 0x1000, -1), kvr::result::keyNotSaved)
                << size << ' ' << writes;
            EXPECT_EQ(contents(*storage, 0x1000), std::string(905, 'o')) << size << ' ' << writes;
            if (writes > 3) continue;  // than it takes
            card->commands.refuseAfter = writes;
            EXPECT_EQ(storage->Add(key(size, 'n')), -1);
            EXPECT_THAT(indexes(*storage), ElementsAre(0x1000));
        }
    EXPECT_EQ(storage->Update(key(1100, 'n'), 0x1000, -1), 0);
    EXPECT_EQ(contents(*storage, 0x1000), std::string(1100, 'n'));
    for (const int index : {0x0FFF, 0x1001})
        EXPECT_EQ(storage->Update(key(905, 'n'), index, -1), kvr::result::keyNotLoaded);
}

TEST_F(KeyCards, PulledOutMeanwhileKeepTheOldKey) {
    ASSERT_EQ(open()->Add(key(905, 'o')), 0x1000);
    for (const std::size_t size : {905, 1100}) {
        int writes = 0, result = -1;
        for (; result != 0; ++writes) {
            const auto storage = open();
            ASSERT_NE(storage, nullptr);
            card->commands.pulledAfter = writes;
            result = storage->Update(key(size, 'n'), 0x1000, -1);
            card->commands.pulledAfter = -1;
            EXPECT_EQ(contents(*open(), 0x1000),
                      result ? std::string(905, 'o') : std::string(size, 'n'))
                << size << ' ' << writes;
        }
        EXPECT_GT(writes, 8);
        EXPECT_EQ(open()->Update(key(905, 'o'), 0x1000, -1), 0);
    }
}

TEST_F(KeyCards, AreSharedByAllWhoKnowThePin) {
    EXPECT_EQ(open(""), nullptr);
    EXPECT_EQ(card->commands.wrongPins, 0);
    EXPECT_EQ(open("87654321"), nullptr);
    EXPECT_EQ(card->commands.wrongPins, 1);

    const auto storage = open();
    ASSERT_NE(storage, nullptr);
    ASSERT_EQ(storage->Add(key(905, 'k')), 0x1000);
    EXPECT_EQ(open("87654321"), nullptr);
    EXPECT_EQ(card->commands.wrongPins, 1);
    EXPECT_EQ(contents(*open(), 0x1000), std::string(905, 'k'));
    EXPECT_EQ(contents(*storage, 0x1000), std::string(905, 'k'));

    // Another program that is done with the card logs out for all.
    card->commands.loggedIn = false;
    EXPECT_EQ(contents(*storage, 0x1000), std::string(905, 'k'));
    card->commands.loggedIn = false;
    EXPECT_EQ(storage->Update(key(905, 'n'), 0x1000, -1), 0);
    card->commands.loggedIn = false;
    EXPECT_EQ(storage->Add(key(905, 'k')), 0x1001);
    EXPECT_EQ(card->commands.wrongPins, 1);
}

TEST_F(KeyCards, HoldKeysOfOlderPrograms) {
    const auto tag = kvr::keyfile::bytes<64>("magic");
    const auto body = kvr::keyfile::bytes<32>("internal_key"),
               mixer = kvr::keyfile::bytes<32>("new_key");
    testbed::Bytes file(8);
    testbed::append(file, testbed::keyFile({tag, body, mixer}, "password", testbed::Bytes(8),
                                           testbed::Bytes(32), u"Иванов"));
    card->commands.put({0x5419, 0x0001}, file);
    card->commands.put({0x5419, 0x0002}, testbed::Bytes(320, 'x'));
    card->commands.put({0x3010, 0x0005}, testbed::Bytes(120, 'd'));

    const auto storage = open();
    ASSERT_NE(storage, nullptr);
    std::vector<KeyStorage::key_param> list;
    ASSERT_EQ(storage->ImportedList(list), 1);
    EXPECT_EQ(list[0].name, "Иванов");
    SecContainer container;
    EXPECT_EQ(storage->GetImportedKey(container, list[0].path), 312);
    EXPECT_EQ(contents(*storage, 0x10005), std::string(120, 'd'));
    for (const int index : {-1, 0x1005, 0x20000}) EXPECT_EQ(contents(*storage, index), "-1");
    EXPECT_THAT(indexes(*storage), ElementsAre());

    card->commands.put({0x5419, 0x0003}, testbed::Bytes(7, 'x'));
    EXPECT_EQ(storage->ImportedList(list), -1);
}

}  // namespace
