#include <gmock/gmock.h>

#include <filesystem>
#include <memory>

#include "common/keyfile.h"
#include "common/tests/fulldisk.h"
#include "common/tests/ownroot.h"
#include "core/cryptoloader.h"
#include "core/keys/convertedkey.h"
#include "core/keys/storagesmanager.h"
#include "core/messages/codes.h"
#include "testbed/keys/keys.h"

namespace fs = std::filesystem;
using testing::AllOf;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;

namespace {

constexpr uid_t ann = 1001;

SecContainer key(std::size_t size, char fill = 'k') {
    return SecContainer(std::string(size, fill));
}

class KeyFiles : public OwnRoot {
protected:
    void SetUp() override {
        CryptoLoader::init();
        OwnRoot::SetUp();
        if (IsSkipped()) return;
        write("/etc/passwd", "ann:x:1001:1001::/home/ann:/bin/sh\n");
        fs::create_directories("/home/ann");
        fs::create_directory("/tmp");
        ASSERT_EQ(chown("/home/ann", ann, ann), 0);
        context.username = "ann";
    }
    void TearDown() override {
        OwnRoot::TearDown();
        CryptoLoader::destroy();
    }

    std::unique_ptr<KeyStorage> open(StorageType type = KeyStorage::FS, const char* path = "") {
        return std::unique_ptr<KeyStorage>(KeyStorage::Open(&context, path, "", type));
    }
    static std::list<int> indexes(KeyStorage& storage) {
        std::list<int> list;
        const int count = storage.List(list);
        EXPECT_EQ(count, static_cast<int>(list.size()));
        return list;
    }
    static std::string contents(KeyStorage& storage, int index, int length = -1) {
        SecContainer out;
        const int result = storage.Get(out, index, length);
        return result < 0 ? std::to_string(result) : std::string(out.text());
    }

    /// A disk as the kernel shows it, mounted at a place that the table of mounts may spell
    /// differently.
    static void plugIn(const std::string& disk, const std::string& partition,
                       const std::string& mounts) {
        const fs::path block =
            "/sys/bus/usb/drivers/usb-storage/1-1:1.0/host6/target6:0:0/6:0:0:0/block/" + disk;
        write(block / "device/vendor", "ACME    \n");
        write(block / "device/model", "Stick           \n");
        if (!partition.empty()) fs::create_directories(block / partition);
        write("/proc/mounts", read("/proc/mounts") + mounts);
    }

    // Known before the key file is out of reach.
    const std::array<std::uint8_t, 64> tag = kvr::keyfile::bytes<64>("magic");
    const std::array<std::uint8_t, 32> body = kvr::keyfile::bytes<32>("internal_key"),
                                       mixer = kvr::keyfile::bytes<32>("new_key");
    Context context;
};

TEST_F(KeyFiles, ContainersAreFilesOfTheirUser) {
    const auto storage = open();
    EXPECT_THAT(indexes(*storage), IsEmpty());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(storage->Add(key(1000)), i);
    EXPECT_EQ(storage->getLastKeyFile(), "/home/ann/.kvr/key/0002/key");
    EXPECT_EQ(status(storage->getLastKeyFile()).st_mode, S_IFREG | 0600u);
    EXPECT_EQ(status(storage->getLastKeyFile()).st_uid, ann);
    EXPECT_EQ(status("/home/ann/.kvr/key/0002").st_uid, ann);

    EXPECT_EQ(contents(*storage, 2), std::string(1000, 'k'));
    EXPECT_EQ(contents(*storage, 2, 905), std::string(905, 'k'));
    for (const auto& [index, length] : {std::pair(2, 1200), {3, -1}, {-1, -1}})
        EXPECT_EQ(contents(*storage, index, length), "-1085") << index;

    // Nothing was read yet, and the new container is longer.
    fs::permissions("/home/ann/.kvr/key/0001/key", fs::perms(0644));
    EXPECT_EQ(open()->Update(key(1001, 'n'), 1, 1001), 0);
    EXPECT_EQ(status("/home/ann/.kvr/key/0001/key").st_mode, S_IFREG | 0600u);
    EXPECT_EQ(storage->Update(key(120, 's'), 1, 120), 0);
    EXPECT_EQ(contents(*storage, 1), std::string(120, 's'));
    EXPECT_EQ(storage->Update(key(120), 7, 120), kvr::result::keyStorageNotOpened);
    EXPECT_EQ(storage->Update(key(120), -1, 120), kvr::result::invalidParameters);

    EXPECT_EQ(storage->Del(1), 0);
    EXPECT_EQ(storage->Del(1), -1);
    EXPECT_THAT(indexes(*storage), ElementsAre(0, 2));
    EXPECT_EQ(storage->Add(key(120)), 1);
    write("/home/ann/.kvr/key/0001/note", "ann's");
    EXPECT_EQ(storage->Del(1), 0);
    EXPECT_EQ(read("/home/ann/.kvr/key/0001/note"), "ann's");
    write("/home/ann/.kvr/key/0001/.key.99.0", "what a killed program was writing");
    fs::remove("/home/ann/.kvr/key/0001/note");
    EXPECT_EQ(storage->Del(1), 0);  // a folder without a key
    EXPECT_FALSE(fs::exists("/home/ann/.kvr/key/0001"));
}

TEST_F(KeyFiles, AFullDiskKeepsTheOldKeyAndTakesNoHalfOne) {
    const auto storage = open();
    ASSERT_EQ(storage->Add(key(905, 'o')), 0);
    {
        const FullDisk disk(100);
        EXPECT_EQ(storage->Update(key(905, 'n'), 0, 905), kvr::result::keyNotSaved);
        EXPECT_EQ(storage->Add(key(905, 'n')), -1);
    }
    EXPECT_THAT(indexes(*storage), ElementsAre(0));
    EXPECT_EQ(contents(*storage, 0), std::string(905, 'o'));
}

TEST_F(KeyFiles, APulledStickKeepsItsKeysAndGetsNoOthers) {
    fs::create_directories("/media/stick");
    const auto storage = open(KeyStorage::USB_FLASH, "/media/stick");
    ASSERT_EQ(storage->Add(key(905, 'o')), 0);
    EXPECT_EQ(contents(*storage, 0), std::string(905, 'o'));

    fs::rename("/media/stick", "/pocket");
    EXPECT_EQ(storage->Update(key(905, 'n'), 0, 905), kvr::result::keyNotSaved);
    EXPECT_EQ(storage->Add(key(905, 'n')), -1);
    EXPECT_FALSE(fs::exists("/media/stick"));

    fs::rename("/pocket", "/media/stick");
    EXPECT_THAT(indexes(*storage), ElementsAre(0));
    EXPECT_EQ(contents(*storage, 0), std::string(905, 'o'));
}

TEST_F(KeyFiles, AFolderMayBelongToAColleague) {
    fs::create_directories("/media/shared/.kvr/key");
    fs::permissions("/media/shared/.kvr/key", fs::perms(0777));
    for (const char* folder : {"/media/shared", "/media/shared/.kvr", "/media/shared/.kvr/key"})
        ASSERT_EQ(chown(folder, ann + 1, ann + 1), 0);
    const auto add = [&] {
        if (setgid(ann) || setuid(ann)) return -1;
        return open(KeyStorage::USB_FLASH, "/media/shared")->Add(key(905));
    };
    EXPECT_EXIT(_exit(add() == 0 ? 7 : 1), testing::ExitedWithCode(7), "");
    EXPECT_EQ(status("/media/shared/.kvr/key/0000/key").st_uid, ann);
}

TEST_F(KeyFiles, RemovableDisksAreFoundWithTheirKeys) {
    plugIn("sdb", "sdb1",
           "/dev/sda1 / ext4 rw 0 0\n/dev/sdb1 /media/ann/KEY\\0401 vfat rw 0 0\n"
           "/dev/sdb1 /again vfat rw 0 0\n");
    plugIn("sdc", "", "/dev/sdc /media/whole vfat rw 0 0\n");
    plugIn("sde", "", "/dev/sde /media/\033]0;evil\007 vfat rw 0 0\n");
    plugIn("sdd", "sdd1", "");
    std::vector<StoragesManager::StorageInfo> disks;
    EXPECT_EQ(StoragesManager::getUsbStoragesList(disks), 3u);
    const auto disk = [](const char* mountPoint, const char* name) {
        return AllOf(Field(&StoragesManager::StorageInfo::mountPoint, mountPoint),
                     Field(&StoragesManager::StorageInfo::printableName, name),
                     Field(&StoragesManager::StorageInfo::type, KeyStorage::USB_FLASH));
    };
    EXPECT_THAT(disks, ElementsAre(disk("/media/ann/KEY 1", "ACME Stick [KEY 1]"),
                                   disk("/media/whole", "ACME Stick [whole]"),
                                   disk("/media/\033]0;evil\007", "ACME Stick [?]0;evil?]")));

    // A key is read and changed wherever it is.
    fs::create_directories("/media/whole");
    fs::create_directories("/media/empty");
    ASSERT_EQ(open(KeyStorage::USB_FLASH, "/media/whole")->Add(key(905, 'o')), 0);
    const auto storage = open(KeyStorage::USB_FLASH, "/media/empty");
    EXPECT_EQ(storage->Update(key(905, 'n'), 0, 905), 0);
    EXPECT_EQ(read("/media/whole/.kvr/key/0000/key"), std::string(905, 'n'));
}

TEST_F(KeyFiles, WhatIsNoContainerIsNotRead) {
    const auto storage = open();
    const std::string folder = "/home/ann/.kvr/key/";
    for (const char* index : {"0000", "0001", "0002"}) fs::create_directory(folder + index);
    ASSERT_EQ(mkfifo((folder + "0000/key").c_str(), 0644), 0);
    write(folder + "0001/key", "");
    fs::resize_file(folder + "0001/key", 1ull << 40);
    write("/etc/secret", "root's");
    fs::create_symlink("/etc/secret", folder + "0002/key");
    ASSERT_EQ(lchown((folder + "0002/key").c_str(), ann, ann), 0);
    for (const int index : {0, 1, 2}) EXPECT_EQ(contents(*storage, index), "-1085") << index;
    EXPECT_EQ(storage->Update(key(905), 2, 905), kvr::result::keyStorageNotOpened);
    EXPECT_EQ(read("/etc/secret"), "root's");
}

TEST_F(KeyFiles, ListingsShowNames) {
    const auto storage = open();
    for (const auto& [size, name] : {std::pair(905, ""),
                                     {905, "Main \x1b[2J\xC2\x9B"},
                                     {120, "Older key."},
                                     {100, ""},
                                     {904, ""},
                                     {120, ""}}) {
        SecContainer container = key(size);
        container.append(SecContainer(std::string_view(name)));
        storage->Add(container);
    }
    std::vector<KeyStorage::key_param> list{{"", "kept", 9}};
    EXPECT_EQ(KeyStorage::keyContainerList(&context, "", KeyStorage::FS, "", list), 6);
    std::vector<std::pair<std::string, int>> names;
    for (const auto& entry : list) names.emplace_back(entry.name, entry.index);
    using Name = std::pair<std::string, int>;
    EXPECT_THAT(names, ElementsAre(Name("kept", 9), Name("[ unnamed key ]", 0),
                                   Name("Main ?[2J?", 1), Name("Older key.", 2),
                                   Name(std::string(784, 'k'), 4), Name("[ unnamed key ]", 5)));

    std::string name = "unchanged";
    EXPECT_EQ(storage->TakeNameByIndex(name, 3, 905), -1);
    EXPECT_EQ(name, "unchanged");
    EXPECT_EQ(storage->TakeNameByIndex(name, 1, 905), 0);
    EXPECT_EQ(name, "Main ?[2J?");
    EXPECT_FALSE(storage->GetKeyContainerFormat(1));
    std::string longest;
    for (int i = 0; i < 400; ++i) longest += "Ж";
    EXPECT_EQ(storage->TakeNameByIndex(
                  name, storage->Add(KeyStorage::makeContainer(key(120), "x" + longest))),
              0);
    EXPECT_EQ(name, "x" + longest.substr(0, 228));
    for (const int index : {2, 77}) EXPECT_TRUE(storage->GetKeyContainerFormat(index));
}

TEST_F(KeyFiles, KeysOfOlderProgramsAreListedByName) {
    const std::vector<std::uint8_t> start(8), plain(32);
    const auto drop = [&](const char* file, std::u16string_view name) {
        const auto bytes = testbed::keyFile({tag, body, mixer}, "password", start, plain, name);
        write(file, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    };
    const fs::path folder = "/media/KEY [1]/topsecretkeys";
    drop((folder / "b").c_str(), u"Office");
    drop((folder / "a").c_str(), u"Иванов");
    write(folder / "c", "no key");
    write(folder / "d/file", "");

    std::vector<KeyStorage::key_param> list{{"", "replaced", 9}};
    ASSERT_EQ(KeyStorage::keyImportedContainerList(&context, "/media/KEY [1]",
                                                   KeyStorage::USB_FLASH, "", list),
              2);
    EXPECT_EQ(list[0].name, "Иванов");
    EXPECT_EQ(list[1].name, "Office");
    SecContainer container;
    EXPECT_EQ(open()->GetImportedKey(container, list[1].path), 312);
}

TEST(StoragesManager, ShowsARutokenOnce) {
    using Info = StoragesManager::StorageInfo;
    const auto unique = [](std::vector<Info> list) {
        StoragesManager::makeUniqueStoragesList(list);
        std::vector<std::string> names;
        for (const Info& storage : list) names.push_back(storage.printableName);
        return names;
    };
    const Info card{"", "Rutoken [00:1A:2B:3C]", KeyStorage::RUTOKEN},
        same{"", "Rutoken ECP [ 001a2b3c ]", KeyStorage::RUTOKEN_P11},
        other{"", "Rutoken ECP [ 001a2b3d ]", KeyStorage::RUTOKEN_P11},
        foreign{"", "JaCarta [ 001a2b3c ]", KeyStorage::JACARTA};
    EXPECT_THAT(unique({card, same, other, foreign}),
                ElementsAre(card.printableName, other.printableName, foreign.printableName));
    EXPECT_THAT(unique({same, other}), ElementsAre(same.printableName, other.printableName));
}

TEST_F(KeyFiles, ConvertedKeysAreStoredAndTheOutcomeIsTold) {
    const std::string storage, name = "Office", pin;
    const auto told = [&](StorageType type, auto event) {
        KavrelKeyContainerConverterObserver observer(type, storage, name, pin);
        observer.setPContext(&context);
        testing::internal::CaptureStdout();
        event(observer);
        return testing::internal::GetCapturedStdout();
    };
    const auto converted = [](auto& observer) {
        observer.onKeyContainerConvertSuccess(std::string(120, 'k'));
    };
    EXPECT_EQ(told(KeyStorage::FS, converted), "Key successfully imported\n");
    EXPECT_EQ(contents(*open(), 0), std::string(120, 'k') + "Office");
    EXPECT_EQ(told(KeyStorage::DEFAULT, converted), "Failed to open the key storage\n");
    fs::remove_all("/home/ann/.kvr/seed");
    write("/home/ann/.kvr/seed", "no folder");
    EXPECT_EQ(told(KeyStorage::SEED_FS, converted), "Failed to write a private key\n");
    EXPECT_EQ(told(KeyStorage::FS,
                   [](auto& observer) {
                       observer.onKeyContainerConvertError(
                           K3Proto::KeyContainer::Observer::Error::WrongPassword);
                   }),
              "Failed to decrypt the key with the supplied password. Password may be incorrect\n");
}

TEST_F(KeyFiles, EveryKindHasItsFolder) {
    fs::create_directories("/etc/kvr/key");
    for (const auto& [type, folder] : {std::pair(KeyStorage::SEED_FS, "/home/ann/.kvr/seed"),
                                       {KeyStorage::TLS_CA, "/etc/kvr/key"},
                                       {KeyStorage::TLS_RES, "/home/ann/.kvr/key/res"}}) {
        const auto storage = open(type);
        ASSERT_EQ(storage->Add(key(905)), 0);
        EXPECT_EQ(storage->getLastKeyFile(), folder + std::string("/0000/key"));
    }
    for (const int type : {-1, 3, 4, 11}) EXPECT_EQ(open(type), nullptr) << type;
    // The user's own storage, unless the profile store names a Rutoken.
    const std::unique_ptr<KeyStorage> own(KeyStorage::Open(&context, ""));
    ASSERT_EQ(own->Add(key(905)), 0);
    EXPECT_EQ(own->getLastKeyFile(), "/home/ann/.kvr/key/0000/key");
}

}  // namespace
