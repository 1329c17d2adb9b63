// The lists of certificates over real stores, and imports with the questions they lead to.
#include "gui/models/certificatemodel.h"

#include <gmock/gmock.h>

#include <QAbstractItemModelTester>
#include <QDateTime>
#include <QRegularExpression>
#include <QUrl>

#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "gui/app/executor.h"
#include "gui/tests/client.h"
#include "testbed/certificates/authority.h"

namespace {

using testbed::Authority;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::time_t day = 24 * 60 * 60;
const testbed::Extensions client = {{NID_ext_key_usage, "clientAuth"}};
const testbed::Extensions withPoint = {{NID_ext_key_usage, "clientAuth"},
                                       {NID_crl_distribution_points, "URI:http://ca.ru/1.crl"}};

class CertificateModelTest : public ClientTest {
protected:
    void start() override {
        Executor::instance();
        for (const char* store : {"ca", "crl"}) {
            std::filesystem::remove_all(std::string("/etc/kvr/cert/") + store);
            std::filesystem::create_directories(std::string("/etc/kvr/cert/") + store);
        }
        std::filesystem::remove_all("/tmp/files");
        std::filesystem::create_directory("/tmp/files");
    }
    void TearDown() override { Executor::deleteInstance(); }

    /// A model under the eyes of Qt's tester. Its questions are answered like this: a file or, when
    /// nothing is left, a refusal.
    struct Watched : CertificateModel {
        explicit Watched(int type = USER) {
            setType(type);
            const auto answer = [this](const QString& question) {
                heard << question;
                answers.isEmpty() ? skipRootCertImporting()
                                  : provideRootCertForImport(answers.takeFirst());
            };
            connect(this, &CertificateModel::signalRequestLoadFoundRoot,
                    [answer](const auto& file) { answer("import " + file + "?"); });
            connect(this, &CertificateModel::signalRequestRootPath,
                    [answer](const auto& authority) { answer(authority + "?"); });
            connect(this, &CertificateModel::signalWrongRootPath,
                    [answer](const auto& authority) { answer("no, " + authority + "!"); });
            connect(this, &CertificateModel::showMessage,
                    [this](const auto&, const auto& text) { heard << text; });
            refresh();
        }
        QStringList takeHeard() { return std::exchange(heard, {}); }
        /// Once they are known.
        QStringList states() {
            EXPECT_TRUE(await([this] { return getCertStatus(count() - 1) != ""; }));
            QStringList all;
            for (int row = 0; row < count(); ++row)
                all << getCertStatus(row) + ", " + data(index(row, 0), StatusCRL).toString();
            return all;
        }
        QStringList answers, heard;
        QAbstractItemModelTester tester{this};
    };

    static SecContainer bytes(const std::string& text) {
        return SecContainer(std::string_view(text));
    }
    static int put(CertStorage::CertType type, const std::string& entry) {
        const int index =
            std::unique_ptr<CertStorage>(CertStorage::Open("ivan", type))->Add(bytes(entry));
        EXPECT_GE(index, 0);
        return index;
    }
    static void trust(const Authority& authority) {
        put(CertStorage::CaCerts, testbed::bundle({authority.certificate()}));
    }
    static QString file(const std::string& name, const std::string& content) {
        const std::string path = "/tmp/files/" + name;
        std::ofstream(path) << content;
        return QString::fromStdString(path);
    }
    static std::size_t authorities() {
        std::list<int> indexes;
        std::unique_ptr<CertStorage>(CertStorage::Open("", CertStorage::CaCerts))->List(indexes);
        return indexes.size();
    }

    const Authority root{"Root"}, middle{"Middle", &root}, other{"Other"};
};

TEST_F(CertificateModelTest, RowsTellWhetherCertificatesAreGood) {
    trust(root);
    const testbed::Period years{-day, 700 * day};
    put(CertStorage::UserCerts, root.issue("Ivan", 0x1a, years, client));
    put(CertStorage::UserCerts, root.issue("Soon", 2, {-day, 3 * day}, client));
    put(CertStorage::UserCerts, root.issue("Old", 3, {-9 * day, -day}, client));
    put(CertStorage::UserCerts, root.issue("Key", 4, {-453 * day, 300 * day}, client));
    put(CertStorage::UserCerts, root.issue("Listed", 5, years, withPoint));
    put(CertStorage::UserCerts, other.issue("Lost", 6, years, client));

    Watched model;
    ASSERT_EQ(model.count(), 6);
    EXPECT_EQ(model.columnCount(), 3);
    EXPECT_EQ(model.columnCount(model.index(0, 0)) + model.rowCount(model.index(0, 0)), 0);
    // The end of a key's year and three months depends on the calendar.
    static const QRegularExpression days("key expires in \\d day");
    EXPECT_THAT(
        model.states().replaceInStrings(days, "key expires in some day"),
        ElementsAre("Valid;Valid, Valid", "Valid;Certificate expires in 3 day(s), Valid",
                    "NotValid;Expired or not yet valid, Valid",
                    "Valid;Private key expires in some day(s), Valid", "Valid;Valid, Not found",
                    "NotValid;Certificate chaining error, Root certificate has not been "
                    "found"));
    const QVariantMap first = model.get(0);
    EXPECT_EQ(first["subject"], "CN=Ivan");
    EXPECT_EQ(first["issuer"], "CN=Root");
    EXPECT_EQ(first["serialNumber"], "1A");
    EXPECT_EQ(first["index"], "0000");
    EXPECT_EQ(first["from"], QDateTime::currentDateTime().addDays(-1).toString("dd.MM.yyyy"));
    EXPECT_THAT(model.get(6), IsEmpty());
    EXPECT_EQ(model.getCertSubjectCN(1) + model.getCertSubjectCN(-1), "Soon");
    EXPECT_EQ(model.getCertIndexBySubjectCN("Old"), 2);
    EXPECT_EQ(model.getIndexInList("0003"), 3);
    EXPECT_EQ(model.getIndexInList("") + model.getIndexInList("xyz"), -2);

    // With revocation lists
    model.setCheckOnCrl(true);
    EXPECT_TRUE(await([&] { return model.getCertStatus(4) == "NotValid;CRL required"; }));
    EXPECT_EQ(model.getCertStatus(0), "Valid;Valid") << "it names no list";
    put(CertStorage::Crls, root.revocationList({5}));
    emit Executor::instance()->crlLoadingComplete();
    EXPECT_TRUE(await([&] { return model.getCertStatus(4) == "NotValid;Revoked"; }));
    EXPECT_EQ(model.getCertCrlStatus(4), 0);
    EXPECT_FALSE(model.certIsNotRevoked(4));
    EXPECT_TRUE(model.certIsNotRevoked(0));

    Watched authorities(CertificateModel::CA);
    EXPECT_EQ(authorities.columnCount(), 2);
    EXPECT_THAT(authorities.states(), ElementsAre("Valid;Certificate expires in 1 day(s), Valid"));

    trust(Authority(""));
    const Watched withNameless(CertificateModel::CA);
    EXPECT_EQ(withNameless.data(withNameless.index(1, 0), CertificateModel::CommonNameData), "CN=")
        << "the whole name for want of a common one";
}

TEST_F(CertificateModelTest, NamesAreShownWhole) {
    UserInterface::KvrDn name;
    EXPECT_EQ(CertificateModel::formatDn(name), "CN=");
    name.commonName = "ООО «Ромашка»";
    name.country = "RU";
    name.givenName = "Иван";
    name.INN = "7700";
    EXPECT_EQ(CertificateModel::formatDn(name), "CN=ООО «Ромашка», G=Иван, C=RU, INN=7700");
    name.organization = "Root\n\n\nAll is well.";  // as somebody else may have named it
    EXPECT_EQ(CertificateModel::formatAuthority(name), "ООО «Ромашка», Root???All is well.");
}

TEST_F(CertificateModelTest, OnlyTheChosenOneOfTwinsIsDeleted) {
    for (long serial = 1; serial <= 13; ++serial)
        put(CertStorage::UserCerts, root.issue("Ivan (new)", serial, {}, client));
    Watched model;
    model.remove(model.getIndexInList("000b"));
    EXPECT_EQ(model.count(), 12);
    EXPECT_EQ(model.getIndexInList("000b"), -1);
    EXPECT_THAT(model.takeHeard(), IsEmpty());
    model.remove(12);
    EXPECT_THAT(model.takeHeard(), ElementsAre("Cannot remove certificate(s)"));
}

TEST_F(CertificateModelTest, AMissingAuthorityIsAskedFor) {
    Watched model, others(CertificateModel::CA);
    const QString own = file("cert #1 100%20.cer", middle.issue("Ivan", 1, {}, client)),
                  wrong = file("other.txt", other.certificate());
    model.append(own);
    EXPECT_THAT(model.takeHeard(), ElementsAre("Middle?"));
    EXPECT_EQ(model.count(), 1);

    // The authorities come one by one, from wherever they are.
    const QString sub = file("sub.CER", middle.certificate());
    const QString top = file("top.txt", root.certificate());
    model.answers << sub << wrong << QUrl::fromLocalFile(top).toString();
    model.append(QUrl::fromLocalFile(own).toString());
    EXPECT_THAT(model.takeHeard(),
                ElementsAre("import " + sub + "?", "Root certificate successfuly imported", "Root?",
                            "no, Root!", "Root certificate successfuly imported"));
    EXPECT_EQ(others.count(), 2);
    model.append(own);
    EXPECT_THAT(model.takeHeard(), ElementsAre("Certificate successfuly imported"));
    EXPECT_EQ(model.count(), 1);

    // With the one in between known, what is wanted is the root.
    std::filesystem::remove_all("/etc/kvr/cert/ca/0001");
    ASSERT_EQ(authorities(), 1);
    std::filesystem::remove(sub.toStdString());
    model.answers << top;
    model.append(own);
    EXPECT_THAT(model.takeHeard(), ElementsAre("Root?", "Root certificate successfuly imported"));

    model.append("/nowhere");
    EXPECT_EQ(model.takeHeard().size(), 1);
}

TEST_F(CertificateModelTest, NoFileMakesItsOwnAuthorityTrusted) {
    Watched model;
    const QString bundle =
        file("mail.P7B", testbed::bundle({root.certificate(), middle.certificate(),
                                          middle.issue("Ivan", 1, {}, client)}));
    model.append(bundle);
    EXPECT_THAT(model.takeHeard(), ElementsAre("import " + bundle + "?"));
    EXPECT_EQ(authorities(), 0);
    model.answers << bundle;
    model.append(bundle);
    EXPECT_EQ(model.takeHeard().last(), "Root certificate successfuly imported");
    EXPECT_EQ(authorities(), 2);
}

TEST_F(CertificateModelTest, QuittingEndsTheWaitForAnAuthority) {
    CertificateModel model;
    QObject::connect(&model, &CertificateModel::signalRequestRootPath,
                     [] { QTimer::singleShot(0, [] { QCoreApplication::quit(); }); });
    const QString own = file("own.cer", root.issue("Ivan", 1, {}, client));
    QTimer::singleShot(0, [&] { model.append(own); });
    QCoreApplication::exec();
    EXPECT_EQ(authorities(), 0);
}

TEST_F(CertificateModelTest, UsersAddAuthoritiesThroughTheService) {
    trust(middle);  // without its root
    trust(other);
    const QString path = file("other.cer", other.certificate());
    Executor::deleteInstance();
    const AsUser asUser;
    const ServiceSocket service("/tmp/kvrcfgs.soc");  // answers 0, which is no index
    Watched model(CertificateModel::CA);
    model.append(path);
    EXPECT_THAT(model.takeHeard(), ElementsAre("Certificate successfuly imported"));
}

TEST_F(CertificateModelTest, CertificatesComeWithTheirKeys) {
    const QString files = QString::fromStdString(importFiles());
    const QString certificate = files + "/user.cer", key = files + "/private.key";
    QStringList passwords, attempts;
    QObject::connect(
        Executor::instance(), &Executor::requireKeyPassword, [&](auto, auto, auto, auto, int left) {
            attempts << QString::number(left);
            EXPECT_FALSE(Executor::instance()->getShowSaveLabel()) << "nothing would be stored";
            passwords.isEmpty()
                ? Executor::instance()->rejectPassword()
                : Executor::instance()->setProfilePassword(passwords.takeFirst().toStdString());
        });
    QObject::connect(Executor::instance(), &Executor::getEntropy,
                     [] { Executor::instance()->setEntropyReady(QByteArray(40, 'x')); });
    QObject::connect(Executor::instance(), &Executor::askYesNoShow, [&](const QString& question) {
        attempts << question;
        Executor::instance()->setYesNoDlgResult("no");
    });
    Watched model;
    const auto addPair = [&](const QString& keyFile) {
        return model.appendKeyPair("", keyFile, "", certificate, KeyStorage::FS, 4);
    };
    const auto bind = [&](int index, int storage = KeyStorage::FS) {
        return model.appendCertWithKeyMatching(certificate, "", index, "Office", "", storage, 4);
    };
    EXPECT_EQ(addPair(""), kvr::result::invalidParameters);
    passwords << "key";
    EXPECT_EQ(addPair(key), 0);
    EXPECT_EQ(model.getKeyNameForCert(0), "System/Office");
    EXPECT_TRUE(model.certHasKey(0));
    EXPECT_FALSE(model.certHasKey(1));
    EXPECT_EQ(model.takeHeard().first(), "Invalid parameters");

    // The file that a request names is a key already.
    std::filesystem::create_symlink("/home/ivan", "/tmp/files/home");
    passwords << "key";
    EXPECT_EQ(addPair("/tmp/files/home/.kvr/key/0000/key"), 0);
    EXPECT_EQ(model.getKeyNameForCert(0), "System/Office");
    EXPECT_FALSE(std::filesystem::exists("/home/ivan/.kvr/key/0001"));

    attempts.clear();
    passwords = QStringList{"a", "b", "c", "key"};
    EXPECT_EQ(bind(0), 0);
    EXPECT_THAT(attempts, ElementsAre("5", "4", "3", "2"));
    passwords = QStringList{"a", "b", "c", "d", "e", "key"};
    EXPECT_EQ(bind(0), kvr::result::wrongKeyPassword);
    passwords.clear();
    EXPECT_EQ(bind(0), kvr::result::terminatedByUser);
    EXPECT_EQ(bind(-1), kvr::result::invalidParameters);
    attempts.clear();
    EXPECT_EQ(bind(0, KeyStorage::USB_FLASH), kvr::result::terminatedByUser);
    EXPECT_THAT(attempts, ElementsAre("The key will be copied to the system storage. Continue?"));

    EXPECT_THAT(model.searchForTopSecretKeys(files), ElementsAre("private.key"));
    EXPECT_THAT(model.searchForUserCertsInDir(QUrl::fromLocalFile(files).toString()),
                testing::UnorderedElementsAre("user.cer", "user.p7b"));
    model.setType(CertificateModel::AS);
    EXPECT_EQ(addPair(key) + bind(0), -44);
    EXPECT_EQ(model.count(), 1) << "rows follow at the next refresh";
}

}  // namespace
