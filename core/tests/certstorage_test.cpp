#include "core/certs/certstorage.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "common/base64.h"
#include "common/tests/fulldisk.h"
#include "core/certs/crlviewer.h"
#include "core/messages/codes.h"
#include "core/tests/certstores.h"
#include "testbed/certificates/authority.h"

namespace fs = std::filesystem;
using testing::ElementsAre;

namespace {

class CertStorageTest : public CertStores {
protected:
    static int find(CertStorage& store, const std::string& crl) {
        return store.Find(CrlViewer(crl.data(), static_cast<unsigned>(crl.size())));
    }
};

TEST_F(CertStorageTest, EntriesTakeTheLowestFreeNumber) {
    const auto store = open(CertStorage::UserCerts);
    std::list<int> indexes;
    EXPECT_EQ(store->List(indexes), 0);
    for (int i = 0; i < 12; ++i) EXPECT_EQ(store->Add(bytes(std::string(900, 'a'))), i);
    for (const int index : {10, 3}) EXPECT_EQ(store->Del(index), 0);
    EXPECT_FALSE(fs::exists("/home/ann/.kvr/cert/user/000a"));
    EXPECT_EQ(store->Add(bytes("new")), 3);
    EXPECT_EQ(store->SetMeta(CertMetadata(bytes("0123456789")), 3), 0);
    EXPECT_EQ(store->Replace(3, bytes("ne")), 3);
    EXPECT_EQ(content(*store, 3), "ne");

    // What else lies there is no entry, or one of its own.
    write("/home/ann/.kvr/cert/user/notes.txt", "");
    fs::create_directories("/home/ann/.kvr/cert/user/FF");
    EXPECT_EQ(store->List(indexes), 12);
    EXPECT_THAT(indexes, ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 255));
    CertMetadata metadata;
    EXPECT_EQ(store->GetMeta(metadata, 3), 0);
    EXPECT_EQ(metadata.records.size(), 1u);
}

TEST_F(CertStorageTest, WhatIsMissingIsToldByACode) {
    CertMetadata metadata;
    SecContainer out;
    std::string path;
    std::list<int> indexes;
    const auto empty = open(CertStorage::UserCerts);
    for (const int index : {-1, 7}) {
        EXPECT_EQ(empty->Del(index), kvr::result::entryNotFound);
        EXPECT_EQ(empty->Replace(index, bytes("x")), -2);
        EXPECT_EQ(empty->getContainer(out, index), -1);
        EXPECT_EQ(empty->getCertFilePath(index, path), -1);
        EXPECT_EQ(empty->SetMeta(metadata, index), -1);
        EXPECT_EQ(empty->GetMeta(metadata, index), -1);
    }
    EXPECT_TRUE(fs::exists("/home/ann/.kvr/cert/user"));
    fs::remove_all("/home/ann/.kvr/cert/user");
    EXPECT_EQ(empty->List(indexes), -1);
    EXPECT_EQ(empty->Add(bytes("x")), kvr::result::unknownError);
    EXPECT_EQ(empty->SetMeta(metadata, 0), kvr::result::unknownError);
    EXPECT_EQ(empty->Del(0), kvr::result::entryNotFound);

    EXPECT_FALSE(CertStorage::Open("ann", static_cast<CertStorage::CertType>(6)));
    EXPECT_FALSE(CertStorage::Open("nobody", CertStorage::UserCerts));
    EXPECT_TRUE(std::unique_ptr<CertStorage>(CertStorage::Open("nobody", CertStorage::CaCerts)));
}

TEST_F(CertStorageTest, AFullDiskLeavesNothingBehind) {
    const auto store = open(CertStorage::Crls);
    ASSERT_EQ(store->Add(bytes("old")), 0);
    {
        const FullDisk disk(1000);
        const auto big = bytes(std::string(2000, 'x'));
        EXPECT_EQ(store->Add(big), kvr::result::unknownError);
        EXPECT_EQ(store->Replace(0, big), kvr::result::unknownError);
    }
    EXPECT_EQ(content(*store, 0), "old");
    EXPECT_EQ(std::distance(fs::directory_iterator("/etc/kvr/cert/crl"), {}), 1);
}

TEST_F(CertStorageTest, WhatKilledWritersLeftGoesWithTheNextEntry) {
    const pid_t writer = fork();
    if (writer == 0) _exit(0);
    waitpid(writer, nullptr, 0);
    const std::string dead = "." + std::to_string(writer) + ".0",
                      busy = "." + std::to_string(getppid()) + ".0";
    const fs::path folder = "/etc/kvr/cert/crl";
    for (const auto& name : {".new" + dead, ".new" + busy}) write(folder / name / "cert", "x");
    write(folder / (".new" + dead) / (".cert" + dead), "half");
    const auto store = open(CertStorage::Crls);
    ASSERT_EQ(store->Add(bytes("list")), 0);
    EXPECT_FALSE(fs::exists(folder / (".new" + dead)));
    EXPECT_TRUE(fs::exists(folder / (".new" + busy)));
    write(folder / "0000" / (".cert" + dead), "half");
    EXPECT_EQ(store->Del(0), 0);
}

TEST_F(CertStorageTest, TheUsersEntriesAreTheUsersAndTheMachinesAreRoots) {
    umask(077);  // of the shell that started the service
    for (const auto type : {CertStorage::UserCerts, CertStorage::Crls}) {
        const auto store = open(type);
        ASSERT_EQ(store->Add(bytes("certificate")), 0);
        ASSERT_EQ(store->SetMeta({}, 0), 0);
        ASSERT_EQ(store->Replace(0, bytes("another")), 0);
        std::string path;
        ASSERT_EQ(store->getCertFilePath(0, path), 0);
        const fs::path folder = fs::path(path).parent_path();
        for (const auto& made : {folder, folder / "cert", folder / "meta"}) {
            EXPECT_EQ(status(made).st_uid, type == CertStorage::Crls ? 0 : ann) << made;
            EXPECT_EQ(status(made).st_mode & 07777, made == folder ? 0755u : 0644u) << made;
        }
    }
}

TEST_F(CertStorageTest, RootFollowsNoLinksAndOpensNoPipesOfUsers) {
    write("/root/entry/cert", "secret");
    const fs::path users = "/home/ann/.kvr/cert/user";
    fs::create_directory_symlink("/root/entry", users / "0000");
    fs::create_directory(users / "0001");
    fs::create_symlink("/root/entry/cert", users / "0001/cert");
    fs::create_directory(users / "0002");
    ASSERT_EQ(mkfifo((users / "0002/cert").c_str(), 0666), 0);
    for (const char* link : {"0000", "0001/cert"})
        ASSERT_EQ(lchown((users / link).c_str(), ann, ann), 0);

    const auto store = open(CertStorage::UserCerts);
    for (const int index : {0, 1, 2}) {
        EXPECT_EQ(content(*store, index), "unreadable");
        store->Replace(index, bytes("overwritten"));
        store->SetMeta({}, index);
        store->Del(index);
    }
    EXPECT_EQ(read("/root/entry/cert"), "secret");
    EXPECT_FALSE(fs::exists("/root/entry/meta"));
    EXPECT_TRUE(store->getContainer("/home/ann/.kvr/cert").empty());
}

TEST_F(CertStorageTest, CertificatesAreFoundInAnyEncoding) {
    const testbed::Authority root("Root");
    const std::string der = root.certificate();
    const std::string pem =
        "-----BEGIN CERTIFICATE-----\n" +
        kvr::encode64({reinterpret_cast<const unsigned char*>(der.data()), der.size()}) +
        "\n-----END CERTIFICATE-----\n";
    const auto store = open(CertStorage::CaCerts);
    for (const auto& entry : {std::string("nothing"), pem, testbed::bundle({der})})
        store->Add(bytes(entry));
    EXPECT_EQ(store->Find(bytes(der)), 1);
    EXPECT_EQ(store->Find(bytes(testbed::bundle({der}))), 2);
    EXPECT_EQ(store->Find(bytes(testbed::Authority("Root").certificate())), -2);
    EXPECT_EQ(store->Find(bytes("something else")), -2);
}

TEST_F(CertStorageTest, RevocationListsAreFoundByIssuerAndKey) {
    const testbed::Authority one("Root"), twin("Root"), other("Other");
    const auto store = open(CertStorage::Crls);
    for (const auto* issuer : {&other, &one}) store->Add(bytes(issuer->revocationList({})));
    EXPECT_EQ(find(*store, one.revocationList({7})), 1);
    EXPECT_EQ(find(*store, twin.revocationList({7})), -1);
    EXPECT_EQ(find(*store, "nothing"), -1);
}

TEST(CertMetadataTest, DamagedRecordsEndTheList) {
    CertMetadata metadata;
    metadata.add(CertMetadata::KeyStorageType, 2);
    metadata.add(CertMetadata::KeyStoragePath, "");
    metadata.add(CertMetadata::KeyIndex, 0x102);
    metadata.add(CertMetadata::KeyName, "name");
    const SecContainer whole = metadata;
    const std::string text(whole.begin(), whole.end());
    EXPECT_EQ(text.size(), 4 * 8 + 4 + 4 + 4u);
    EXPECT_EQ(text.substr(20, 12), std::string("\0\0\0\0\4\0\0\0\2\1\0\0", 12));
    EXPECT_EQ(CertMetadata(whole).records, metadata.records);

    const struct {
        std::size_t size, records;
        const char* name;
    } cuts[] = {{0, 0, ""}, {8, 0, ""}, {12, 1, ""}, {40, 3, ""}, {42, 4, "na"}};
    for (const auto& [size, records, name] : cuts) {
        const CertMetadata cut(SecContainer(std::string_view(text).substr(0, size)));
        EXPECT_EQ(cut.records.size(), records) << size;
        EXPECT_EQ(cut.getRecordData(CertMetadata::KeyName), SecContainer(std::string_view(name)));
    }
}

TEST(CertMetadataTest, OneListCanComeFromManyPoints) {
    CertMetadata metadata;
    for (const char* url : {"http://a", "http://b", "http://a"})
        metadata.addRecordUniquely({CertMetadata::Url, SecContainer(std::string_view(url))});
    metadata.addRecordUniquely({CertMetadata::Origin, SecContainer(std::string_view("http://a"))});
    EXPECT_EQ(metadata.records.size(), 3u);
    EXPECT_EQ(metadata.getRecordData(CertMetadata::Url),
              SecContainer(std::string_view("http://a")));
}

}  // namespace
