// Settings of the machine, which the service writes for everybody.
#include <gmock/gmock.h>

#include <QSignalSpy>

#include "core/messages/codes.h"
#include "gui/app/executor.h"
#include "gui/models/generalsettingsmodel.h"
#include "gui/models/proxysettingsmodel.h"
#include "gui/models/tlssettingsmodel.h"
#include "gui/tests/client.h"
#include "testbed/service/service.h"

namespace {

using testing::HasSubstr;

constexpr const char* proxyFile = "/etc/kvr/settings-proxy-velt.json";

class SettingsTest : public ClientTest {
protected:
    void start() override {
        for (const char* file : {proxyFile, general, tls}) std::filesystem::remove(file);
        service_.emplace();
        Executor::instance();
    }
    void TearDown() override {
        Executor::deleteInstance();
        service_.reset();
    }

    static constexpr const char* general = "/etc/kvr/settings-general.json";
    static constexpr const char* tls = "/etc/kvr/settings-tlsGlobal.json";
    std::optional<service::Service> service_;
};

TEST_F(SettingsTest, AreShownAndSaved) {
    GeneralSettingsModel certificates;
    EXPECT_EQ(certificates.keysWarningExpirationDays(), 14);
    EXPECT_TRUE(certificates.certAskForAdding());
    QSignalSpy check(&certificates, &GeneralSettingsModel::certCheckAgainstCrlChanged);
    QSignalSpy period(&certificates, &GeneralSettingsModel::setCrlUpdatePeriodChanged);
    certificates.setCrlUpdatePeriod(24);
    certificates.setCertCheckAgainstCrl(false);
    EXPECT_EQ(certificates.onSave(), 0);
    EXPECT_THAT(read(general), AllOf(HasSubstr("\"crl_update_period\": 24"),
                                     HasSubstr("\"cert_check_against_crl\": false")));
    EXPECT_EQ(check.takeFirst(), QVariantList{false});
    EXPECT_EQ(period.count(), 0);

    TlsSettingsModel gateways;
    EXPECT_EQ(gateways.getPort(), 15197u);
    gateways.setDefaultCertificateSubject("Анна");
    gateways.setProtocolVersion(TlsSettingsModel::TLS1_2);
    EXPECT_EQ(gateways.save(), 0);
    QSignalSpy subject(&gateways, &TlsSettingsModel::defaultCertificateSubjectChanged);
    QSignalSpy serial(&gateways, &TlsSettingsModel::defaultCertificateSerialChanged);
    gateways.setDefaultCertificateSubject("");
    gateways.refresh();
    EXPECT_EQ(gateways.getDefaultCertificateSubject(), "Анна");
    EXPECT_EQ(gateways.getProtocolVersion(), TlsSettingsModel::TLS1_2);
    EXPECT_EQ(subject.count(), 1);
    EXPECT_EQ(serial.count(), 0);
}

TEST_F(SettingsTest, ThatAreRefusedAreNotShownAsSaved) {
    GeneralSettingsModel certificates;
    std::ofstream(general) << "damaged";
    QSignalSpy told(Executor::instance(), &Executor::checkAgainstCrlModeChanged);
    certificates.setCertCheckAgainstCrl(false);
    EXPECT_EQ(certificates.onSave(), kvr::result::configurationNotRead);
    EXPECT_TRUE(certificates.certCheckAgainstCrl());
    EXPECT_EQ(told.count(), 1);
    std::ofstream(tls) << "damaged";
    EXPECT_EQ(TlsSettingsModel().save(), kvr::result::configurationNotRead);
}

TEST_F(SettingsTest, OfTheProxyFollowWhatOthersDo) {
    ProxySettingsModel ours, theirs;
    EXPECT_TRUE(ours.getUseSystemProxy());
    theirs.setProxyPassword("secret");
    for (const char* address : {"a.ru", "b.ru", "c.ru"}) {
        theirs.setProxyAddress(address);
        EXPECT_EQ(theirs.save(), 0);
        EXPECT_TRUE(await([&] { return ours.getProxyAddress() == address; })) << address;
    }
    // Whoever edits nothing undoes nothing.
    theirs.setProxyAddress("d.ru");
    EXPECT_EQ(theirs.save(), 0);
    EXPECT_EQ(ours.save(), 0);
    EXPECT_THAT(read(proxyFile), HasSubstr("d.ru"));

    EXPECT_TRUE(await([&] { return ours.getProxyAddress() == "d.ru"; }));
    EXPECT_EQ(ours.getProxyPassword(), "secret");
    EXPECT_TRUE(ours.resetProxyPassword());
    EXPECT_EQ(ours.getProxyPassword(), "");
    EXPECT_TRUE(await([&] { return theirs.getProxyPassword() == ""; }));

    const struct {
        int type;
        const char* stored;
    } types[] = {{ProxySettingsModel::NEGOTIATE, "Negotiate"},
                 {ProxySettingsModel::NTLM, "Ntlm"},
                 {9, "No authentication"}};
    for (const auto& [type, stored] : types) {
        ours.setProxyAuthType(type);
        EXPECT_EQ(ours.save(), 0);
        EXPECT_THAT(read(proxyFile), HasSubstr(std::string("\"auth_type\": \"") + stored));
    }
    EXPECT_EQ(ours.getProxyAuthType(), ProxySettingsModel::NO_AUTHENTICATION);

    std::ofstream(proxyFile) << "damaged";
    ours.refresh();
    ours.setProxyAddress("e.ru");
    EXPECT_EQ(ours.save(), kvr::result::configurationNotRead);
    EXPECT_EQ(read(proxyFile), "damaged");
}

}  // namespace
