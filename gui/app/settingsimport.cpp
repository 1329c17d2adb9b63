#include "gui/app/settingsimport.h"

#include "common/base64.h"
#include "common/text.h"
#include "common/wipe.h"
#include "core/certs/certprocessor.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/settings/generalsettings.h"
#include "core/settings/globalsettings.h"
#include "core/settings/guisettings.h"
#include "core/settings/proxysettings.h"
#include "gui/app/machinesettings.h"
#include "gui/app/profilesimport.h"
#include "gui/app/settingsexport.h"
#include "gui/app/systemtray.h"
#include "gui/models/certificatemodel.h"
#include "gui/shared/texts.h"

using UserInterface::ParameterBag;
namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

namespace {

/// Ends the import from wherever it is.
struct Stopped {};

/// The values of a section. What it lacks has its default.
template <typename Settings>
auto read(Settings settings, const nlohmann::json& values) {
    settings.fromJson(values);
    return settings.getData();
}

template <typename Settings>
auto inForce(Settings settings) {
    settings.loadConfig();
    return settings.getData();
}

bool succeeds(int result, const char* complaint) {
    if (result != 0) kvr::log::error(complaint) % kvr::messages::error_string(result);
    return result == 0;
}

/// Whose certificate it is, and which of theirs: a renewed one and that of another authority have
/// the same name. Empty for anything else.
QString nameOf(const std::string& certificate) {
    const KvrSecContainer bytes(std::string_view(kvr::decode64(certificate)));
    const auto properties = UserInterface::CertProcessor::parseRootCert4(bytes);
    const QString name = qt(kvr::shownName(properties.subject.commonName));
    if (name.isEmpty()) return {};
    return QString("%1 (%2 - %3, %4)")
        .arg(name, CertificateModel::formatDate(properties.validFrom),
             CertificateModel::formatDate(properties.validTo),
             CertificateModel::formatAuthority(properties.issuer));
}

}  // namespace

SettingsImport::SettingsImport(QmlExecutor& controller, Executor& hub, json document)
    : controller_(controller), hub_(hub), document_(std::move(document)) {}

bool SettingsImport::run() try {
    const auto type = exportTypeOf(document_);
    const bool needsKeys = type == QmlExecutor::All || type == QmlExecutor::OnlyCertificates;
    if (needsKeys && !agrees({tr("Attention!"),
                              tr("Prepare your devices with private keys for certificate import."),
                              tr("Continue?")}))
        return false;
    askForRights();

    const auto bind = [this](auto method, auto... more) {
        return [=, this](const json& value) { return (this->*method)(value, more...); };
    };
    takeCertificates("rootCertificates", bind(&SettingsImport::addCertificate, "ca"));
    takeCertificates("serverCertificates", bind(&SettingsImport::addCertificate, "as"));
    takeCertificates("userCertificates", bind(&SettingsImport::addUserCertificate));
    section("gui", tr("preferences"), bind(&SettingsImport::takePreferences));
    section("general", tr("general settings"), bind(&SettingsImport::takeGeneralSettings));
    section("proxy", tr("proxy settings"), bind(&SettingsImport::takeProxy));
    section("profiles", tr("profiles"), bind(&SettingsImport::takeProfiles));
    section("tls", tr("TLS client settings"), bind(&SettingsImport::takeTlsSettings));
    takeResources();
    return true;
} catch (const Stopped&) {
    return false;
}

QStringList SettingsImport::failures() const {
    QStringList sentences;
    if (!missingCertificates_.empty())
        sentences << tr("The following certificates have not been imported: %1.")
                             .arg(missingCertificates_.join(", ")) +
                         " " + tr("Please import certificate(s) manually");
    if (!missingProfiles_.empty())
        sentences << tr("The following profiles have not been imported or are incomplete: %1.")
                         .arg(missingProfiles_.join(", "));
    if (!missingSettings_.empty())
        sentences << tr("The following settings have not been imported: %1.")
                         .arg(missingSettings_.join(", "));
    return sentences;
}

// --- Questions

bool SettingsImport::agrees(const QString& question) {
    const int answer = hub_.askYesNo(question.toStdString(), false);
    if (answer < 0) throw Stopped();
    return answer == 1;
}

bool SettingsImport::agrees(const QStringList& sentences) {
    return agrees(sentences.join(' '));
}

void SettingsImport::askForRights() {
    if (!agrees({tr("Attention!"), tr("Some settings require an administrator password to import."),
                 tr("Continue import with administrator password?")}))
        return;
    do hasRights_ = controller_.askAndVerifyAdminCredentials();
    while (!hasRights_ &&
           !agrees({tr("Attention!"), tr("Continue import without administrator password?"),
                    tr("Some settings will not be imported.")}));
}

answer::KeyBinding SettingsImport::askUserToBindCertificate(const QString& name) {
    auto key = hub_.questions().ask<answer::KeyBinding>([=, this] {
        SystemTray::instance()->showMessage(
            tr("Settings import"), tr("Please choose private key for certificate %1.").arg(name),
            SystemTray::Information);
        emit controller_.foundUnboundUserCertificate(name);
    });
    if (!key) throw Stopped();
    return std::move(*key);
}

// --- Sections

void SettingsImport::section(const char* key, const QString& title, const Take& take) {
    const auto found = document_.find(key);
    if (found == document_.end()) return;
    try {
        if (take(*found)) return;
    } catch (const std::exception& error) {
        kvr::log::error("Cannot import the section \"%s\": %s") % key % error.what();
    }
    missingSettings_ << title;
}

void SettingsImport::takeCertificates(const char* key, const Take& take) {
    if (!document_.contains(key)) return;
    for (const json& certificate : document_[key]) {
        QString name;
        if (certificate.is_string()) name = nameOf(certificate);
        if (certificate.is_string() && take(certificate))
            certificates = true;
        else
            missingCertificates_ << (name.isEmpty() ? "unknown" : name);
    }
}

bool SettingsImport::addCertificate(const std::string& certificate, const char* kind) {
    ParameterBag bag;
    bag.setParam(Param::CertContent, certificate);
    bag.setParam(Param::CertKind, kind);
    return hub_.SendCommand(Command::AddCertificate, bag) >= 0;
}

bool SettingsImport::addUserCertificate(const std::string& certificate) {
    const QString name = nameOf(certificate);
    if (name.isEmpty()) return false;
    const answer::KeyBinding key = askUserToBindCertificate(name);
    if (key.keyIndex == -1) return false;

    ParameterBag bag;
    bag.setParam(Param::CertContent, certificate);
    bag.setParam(Param::CertKind, "user");
    bag.setParam(Param::KeyStoragePath, key.storagePath);
    bag.setParam(Param::Pin, plain(key.storagePin));
    bag.setParam(Param::KeyName, key.keyName);
    bag.setParam(Param::KeyStorageType, key.storageType);
    bag.setParam(Param::KeyIndex, key.keyIndex);
    bag.setParam(Param::RasVersion, key.rasVersion);
    int result = kvr::result::wrongKeyPassword;
    for (int attempts = 5; attempts > 0 && result == kvr::result::wrongKeyPassword; --attempts) {
        kvr::WipedText password;
        if (hub_.askPasswordToTry(password, qt(key.keyName), attempts) < 0) break;
        bag.setParam(Param::KeyPassword, password);
        result = hub_.SendCommand(Command::BindCertificate, bag);
    }
    for (auto& [id, value] : bag.strings) kvr::wipe(value);
    return result >= 0;
}

bool SettingsImport::takePreferences(const json& values) {
    GuiSettings settings(hub_.username);
    GuiSettingsData data = read(settings, values);
    if (!hasRights_) {
        const GuiSettingsData current = inForce(settings);
        data.use_magma = current.use_magma;
        data.use_grasshopper = current.use_grasshopper;
    }
    settings.setData(data);
    return preferences = settings.saveConfig();
}

bool SettingsImport::takeGeneralSettings(const json& values) {
    const GeneralSettingsData imported = read(GeneralSettings(), values),
                              data = hasRights_ ? imported : inForce(GeneralSettings());
    return succeeds(saveGeneralSettings(data), "Cannot save general client settings: %s");
}

bool SettingsImport::takeProxy(const json& values) {
    const ProxySettingsData data = read(ProxySettings(), values),
                            current = inForce(ProxySettings());
    if (data == current || (data.get_proxy_from_system && current.get_proxy_from_system))
        return true;
    if (!hasRights_ && !agrees(tr("Would you like to change your current proxy settings?")))
        return true;
    return succeeds(saveProxySettings(data), "Failed to save proxy settings to file: %s");
}

/// Without rights only the default certificate changes, and whether certificates are checked, both
/// after a question.
bool SettingsImport::takeTlsSettings(const json& values) {
    const GlobalSettingsData imported = read(GlobalSettings(), values),
                             current = inForce(GlobalSettings());
    GlobalSettingsData data = hasRights_ ? imported : current;
    const bool sameCertificate =
        imported.default_certificate_subject == current.default_certificate_subject &&
        imported.default_certificate_serial == current.default_certificate_serial;
    if (!hasRights_ && !sameCertificate &&
        agrees(tr("Would you like to change your current default certificate?"))) {
        data.default_certificate_subject = imported.default_certificate_subject;
        data.default_certificate_serial = imported.default_certificate_serial;
        data.validate_certificate = imported.validate_certificate;
    }
    return succeeds(saveTlsSettings(data), "Cannot save tls client settings: %s");
}

bool SettingsImport::takeProfiles(const json& values) {
    std::vector<std::string> lacking;
    profiles = importProfilesSection(hub_, values, lacking) > 0;
    for (const std::string& name : lacking) missingProfiles_ << qt(name);
    return true;
}

/// Gateways and resources go to the service for them as one description.
void SettingsImport::takeResources() {
    json resources = json::object();
    const auto merge = [&](const json& values) {
        resources.update(values);
        return true;
    };
    const QString title = tr("TLS servers and protected resources");
    if (document_.contains("publicSettings") &&
        (hasRights_ || agrees(tr("Would you like to import tls server list?"))))
        section("publicSettings", title, merge);
    section("userSettings", title, merge);
    section("resourceDownloadSettings", title, merge);
    if (!resources.empty()) hub_.askBackendToImportResourcesConfig(resources.dump());
}
