#include <sys/stat.h>

#include <cstdlib>
#include <optional>

#include "common/base64.h"
#include "core/certs/certprocessor.h"
#include "core/certs/encoding.h"
#include "core/hub/commands/keyaccess.h"
#include "core/hub/commands/profilefile.h"
#include "core/messages/codes.h"
#include "core/messages/text.h"
#include "core/misc.h"
#include "core/users/safefile.h"
#include "core/utf8.h"

namespace UserInterface {

using kvr::messages::Text;

int HUI::importProfileHandler(ParameterBag& bag) {
    const std::string& path = bag.lastStrValue(Param::ProfileFile);
    if (path.empty()) return kvr::result::invalidParameters;
    struct stat file;
    if (stat(path.c_str(), &file) != 0) return -2;
    std::string text;
    try {
        text = safefile::readRegularFile(path);
    } catch (const std::system_error&) {
        return kvr::result::profileNotImported;
    }
    std::vector<unsigned char> content(text.begin(), text.end());
    const bool isOlder = k4proto::profile::validatePUConfig(content),
               isPlain = !isOlder && k4proto::profile::validateMKConfig(content),
               isKnown = isOlder || isPlain || k4proto::profile::validateConfig40(content);
    if (bag.isParamExists(Param::RasVersion)) {
        const int version = bag.getIntValue(Param::RasVersion);
        if (version != 3 && version != 4) return kvr::result::unknownFileFormat;
        if (!isKnown || isOlder != (version == 3)) return kvr::result::invalidProfileFile;
    }
    if (!isKnown) return kvr::result::unknownFileFormat;

    const auto import = [&](auto profile) {
        if (const int result = profile.open(*this, bag)) return result;
        int result;
        if constexpr (profile.isOlder)
            result = importK3ProfileFromJson(profile.params, bag, profile.document);
        else
            result = importK4ProfileFromJson(profile.params, bag, profile.document);
        const auto& roots = profile.params.rootCerts;
        if (result < 0 || storeAuthorities({roots.begin(), roots.end()})) return result;
        return result == 0 ? kvr::result::importedWithoutAuthorities : result;
    };
    return isOlder ? import(ProfileFile<unsigned char>(std::move(content), true))
                   : import(ProfileFile<char>(std::move(content), !isPlain));
}

/// Has the service store them where this process may not. If that fails, too, the user gets a file
/// for somebody who may. So he does when there are too many: the machine's store has room for 1000,
/// which nobody but an administrator should fill.
bool HUI::storeAuthorities(const std::vector<char>& bundle) {
    constexpr std::size_t most = 50;
    const std::vector<char> authorities = kvr::authoritiesIn(bundle);
    if (authorities.empty()) return true;
    const auto store = [&] {
        const auto areStored = [&] {
            return CertProcessor(this, CertStorage::CaCerts).Add(kvr::toContainer(authorities)) >=
                   0;
        };
        if (areStored()) return true;
        ParameterBag request;
        request.setParam(Param::CertKind, "ca");
        request.setParam(Param::CertContent,
                         kvr::encode64({reinterpret_cast<const unsigned char*>(authorities.data()),
                                        authorities.size()}));
        AddCertHandler(request);
        return areStored();
    };
    if (kvr::readCertificates(authorities).size() <= most && store()) return true;

    std::string path = "/tmp/kvr-XXXXXX";
    if (!mkdtemp(path.data())) return false;
    path += "/root.p7b";
    safefile::replaceFile(path, {bundle.data(), bundle.size()});
    displayMessage(Text("Root certificate temporarily saved to")() + (" " + path + ". ") +
                       Text("Ask an administrator to import this certificate to the root "
                            "certificates storage")(),
                   5);
    return false;
}

int HUI::fillKeyPassParam(ParameterBag& bag, const std::wstring& container, unsigned int attempts) {
    bag.delParam(Param::KeyPassword);
    kvr::WipedText password;
    bool store = false;
    const int result = askKeyPassword(password, store, nameOfKey(fromWideChar(container.c_str())),
                                      false, false, attempts, false);
    if (result == 0) bag.setParam(Param::KeyPassword, password);
    return result;
}

int HUI::fillNewKeyPassParam(ParameterBag& bag, const std::wstring& container) {
    bag.delParam(Param::NewKeyPassword);
    kvr::WipedText password;
    bool store = false;
    const int result = askKeyPassword(password, store, nameOfKey(fromWideChar(container.c_str())),
                                      true, false, 0, true);
    if (result != 0) return result;
    bag.setParam(Param::NewKeyPassword, password);
    if (store) bag.setParam(Param::StorePassword, 1);
    return 0;
}

void HUI::debugPrintCert(const std::shared_ptr<crypto::x509Cert>& certificate) {
    crypto::Description subject, issuer;
    certificate->info(subject, issuer);
    displayMessage("subject: " + trim(subject.toString(), " \t"), 7);
    displayMessage("issuer: " + trim(issuer.toString(), " \t"), 7);
}

}  // namespace UserInterface
