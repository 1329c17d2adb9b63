// The list of distribution points, over real stores and with the service.
#include "gui/models/cdpmodel.h"

#include <gmock/gmock.h>

#include <QAbstractItemModelTester>

#include "core/certs/certstorage.h"
#include "core/certs/crlmanager.h"
#include "core/messages/codes.h"
#include "core/tests/webserver.h"
#include "gui/app/executor.h"
#include "gui/tests/client.h"
#include "testbed/certificates/authority.h"
#include "testbed/service/service.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::time_t day = 24 * 60 * 60;

class CdpModelTest : public ClientTest {
protected:
    void start() override {
        for (const char* store : {"ca", "crl"}) {
            std::filesystem::remove_all(std::string("/etc/kvr/cert/") + store);
            std::filesystem::create_directories(std::string("/etc/kvr/cert/") + store);
        }
        std::filesystem::remove_all("/root/.kvr");
        CrlManager::saveUserCdps({});
        service_.emplace();
        Executor::instance();
    }
    void TearDown() override {
        Executor::deleteInstance();
        service_.reset();
    }

    struct Watched : CdpModel {
        Watched() {
            connect(this, &CdpModel::showMessage, [this](const auto& title, const auto& text) {
                messages << title + ": " + text;
            });
            awaitRows();
        }
        void awaitRows() {
            bool isReset = false;
            const auto watch = connect(this, &CdpModel::modelReset, [&] { isReset = true; });
            EXPECT_TRUE(await([&] { return isReset; }));
            disconnect(watch);
        }
        QStringList rows() const {
            QStringList texts;
            for (int row = 0; row < rowCount(); ++row) {
                const auto cell = [&](int role) { return data(index(row, 0), role).toString(); };
                texts << cell(Producer) + " " + cell(Url) + " " + cell(Issuer) + " " +
                             cell(StatusCRL);
            }
            return texts;
        }
        QStringList messages;
        QAbstractItemModelTester tester{this};
    };

    static int put(CertStorage::CertType type, const std::string& entry,
                   const char* user = "ivan") {
        const std::unique_ptr<CertStorage> store(CertStorage::Open(user, type));
        const int index = store->Add(SecContainer(std::string_view(entry)));
        EXPECT_GE(index, 0);
        return index;
    }
    static std::string issue(const testbed::Authority& authority, const std::string& url) {
        return authority.issue("Ivan", 1, {}, {{NID_crl_distribution_points, "URI:" + url}});
    }

    const testbed::Authority root{"Root"}, other{"Other"};
    std::optional<service::Service> service_;
};

TEST_F(CdpModelTest, RowsTellWhereListsComeFromAndHowTheyAre) {
    put(CertStorage::CaCerts, testbed::bundle({root.certificate()}));
    put(CertStorage::UserCerts, issue(root, "http://a.ru/Root"));
    put(CertStorage::ServerCerts, issue(root, "http://A.ru/root"));
    put(CertStorage::UserCerts, issue(other, "http://b.ru/none"));
    put(CertStorage::UserCerts, issue(other, "http://c.ru/"), "root");
    put(CertStorage::Crls, root.revocationList({}, {-9 * day, -day}));
    put(CertStorage::Crls, root.revocationList({}));
    // What was downloaded from a point decides, whatever certificates say.
    const int own = put(CertStorage::Crls, testbed::Authority("Mirror").revocationList({}));
    CertMetadata origin;
    origin.add(CertMetadata::Url, "http://Own.ru/List");
    std::unique_ptr<CertStorage>(CertStorage::Open("", CertStorage::Crls))->SetMeta(origin, own);
    CrlManager::saveUserCdps({"http://Own.ru/List", "http://a.ru/ROOT"});

    CdpModel fresh;
    EXPECT_EQ(fresh.rowCount(), 0);
    Watched model;
    EXPECT_THAT(
        model.rows(),
        ElementsAre("0 http://a.ru/ROOT CN=Root Valid", "1 http://b.ru/none CN=Other Not found",
                    "1 http://c.ru/ Not specified Not found",
                    "0 http://Own.ru/List CN=Mirror Root certificate has not been found"));
    EXPECT_EQ(model.rowCount(model.index(0, 0)), 0);
    EXPECT_TRUE(model.isUserAddedCdp(0));
    EXPECT_FALSE(model.isUserAddedCdp(1) || model.isUserAddedCdp(4));
    EXPECT_TRUE(model.isCdpAlreadyAdded("HTTP://own.ru/list"));
    EXPECT_FALSE(model.isCdpAlreadyAdded("http://own.ru/"));
    EXPECT_EQ(model.get(3) + model.get(4), "http://Own.ru/List");
    EXPECT_EQ(model.getCrlStatusForCdp(3), kvr::result::crlIssuerNotFound);
    EXPECT_EQ(model.getCrlStatusForCdp(4), -1);
    EXPECT_EQ(model.getCrlForCdp(3)["issuer"], "CN=Mirror");
    EXPECT_EQ(model.getCrlForCdp(3).size(), 4);
    EXPECT_THAT(model.getCrlForCdp(1), IsEmpty());
}

TEST_F(CdpModelTest, PointsAreAddedChangedAndRemoved) {
    put(CertStorage::CaCerts, testbed::bundle({root.certificate()}));
    const std::string list = root.revocationList({});
    WebServer server("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(list.size()) +
                     "\r\n\r\n" + list);
    const QString url = "http://127.0.0.1:" + QString::number(server.port()) + "/Path/Root.crl";
    Watched model;
    int completed = 0;
    QObject::connect(&model, &CdpModel::crlLoadingComplete, [&] { ++completed; });
    model.addCdpUrl(url + "x");
    EXPECT_EQ(completed, 0) << "the news comes after the answer";
    EXPECT_TRUE(await([&] { return completed == 1 && model.rowCount() == 1; }));
    model.set(0, url);
    model.awaitRows();
    EXPECT_EQ(model.get(0), url) << "servers may heed the case of letters";
    EXPECT_TRUE(await([&] { return model.rows() == QStringList("0 " + url + " CN=Root Valid"); }));
    EXPECT_EQ(completed, 2);
    model.remove(0);
    model.awaitRows();
    EXPECT_EQ(model.rowCount(), 0);
    EXPECT_THAT(CrlManager::loadUserCdps(), IsEmpty());
    EXPECT_THAT(model.messages, IsEmpty());
}

TEST_F(CdpModelTest, WhatFailsIsTold) {
    CrlManager::saveUserCdps({"http://a.ru/"});
    Watched model;
    CrlManager::saveUserCdps({});
    model.remove(0);
    model.set(0, "http://b.ru/");
    model.remove(1);
    service_.reset();
    model.addCdpUrl("http://b.ru/");
    EXPECT_LT(model.updateCrls(), 0);
    EXPECT_THAT(model.rows(), ElementsAre("0 http://a.ru/ Not specified Not found"));
    EXPECT_EQ(model.messages.size(), 3);
    EXPECT_TRUE(model.messages[0].startsWith("Remove CDP: Error: "));
    EXPECT_TRUE(model.messages[1].startsWith("Editing CDP url: Error: "));
    EXPECT_TRUE(model.messages[2].startsWith("Adding CDP url: Error: "));
}

TEST_F(CdpModelTest, AllListsOfAFolderAreImported) {
    const std::filesystem::path folder = "/tmp/lists #1";
    std::filesystem::create_directories(folder / "folder.crl");
    std::ofstream(folder / "root.crl") << root.revocationList({});
    std::ofstream(folder / "OTHER.CRL") << other.revocationList({});
    for (const char* name : {"broken.crl", "other.txt"}) std::ofstream(folder / name) << "no list";
    const auto entries = [] {
        return std::distance(std::filesystem::directory_iterator("/tmp"), {});
    };
    const auto before = entries();
    Watched model;
    int looks = 0;  // of profiles and certificates at their states
    QObject::connect(Executor::instance(), &Executor::updateCertificatesList, [&] { ++looks; });
    model.importCrlFromFolder("/tmp/lists #1/root.crl");
    EXPECT_EQ(looks, 1);
    EXPECT_THAT(model.messages, ElementsAre("Failed to import CRL: broken.crl: It is damaged, or "
                                            "its root certificate is not installed"));
    EXPECT_LT(model.importCrlFromFile("/tmp/lists #1/other.txt"), 0);
    EXPECT_LT(model.importCrlFromFile("/nowhere"), 0);
    std::list<int> stored;
    std::unique_ptr<CertStorage>(CertStorage::Open("", CertStorage::Crls))->List(stored);
    EXPECT_EQ(stored.size(), 2);
    EXPECT_EQ(entries(), before) << "no copy stays behind";
}

}  // namespace
