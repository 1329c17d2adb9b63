// Certificates and revocation lists in the stores of a user and of the machine. What belongs to the
// machine is the service's, but for root, who changes its authorities directly.
#include <filesystem>
#include <optional>

#include "common/base64.h"
#include "core/certs/certprocessor.h"
#include "core/certs/encoding.h"
#include "core/hub/cfgcommand.h"
#include "core/hub/hui.h"
#include "core/messages/codes.h"
#include "core/users/personals.h"
#include "core/users/safefile.h"

namespace UserInterface {

namespace {

using Kind = CertStorage::CertType;

std::optional<Kind> kindOf(const std::string& text) {
    for (const auto& [name, kind] :
         {std::pair("user", Kind::UserCerts), std::pair("as", Kind::ServerCerts),
          std::pair("ca", Kind::CaCerts), std::pair("crl", Kind::Crls)})
        if (text == name) return kind;
    return {};
}

/// Whose store a command changes. Only root may name another user; nothing: the caller may not.
std::optional<Context> ownerOf(const ParameterBag& bag, Kind kind, const Context& caller) {
    const std::string& user = bag.lastStrValue(Param::User);
    if (user.empty()) return caller;
    if (!Personals::IsRoot() || kind == Kind::CaCerts) return {};
    Context owner = caller;
    owner.username = user;
    return owner;
}

}  // namespace

int HUI::AddCertHandler(ParameterBag& bag) {
    const auto kind = bag.isParamExists(Param::CertKind) ? kindOf(bag.lastStrValue(Param::CertKind))
                                                         : Kind::CaCerts;
    const std::string &path = bag.lastStrValue(Param::CertPath),
                      &user = bag.lastStrValue(Param::User);
    std::string content = bag.lastStrValue(Param::CertContent);
    if (!kind || (path.empty() && (content.empty() || kind == Kind::Crls)))
        return kvr::result::invalidParameters;

    // The service reads the file, and has a working directory of its own.
    if (kind == Kind::Crls)
        return configure({MessageType::ImportCrl, user, std::filesystem::absolute(path).string()});
    if (kind == Kind::CaCerts && !path.empty()) {
        const std::string file = safefile::readRegularFile(path);
        const auto authorities = kvr::authoritiesIn({file.begin(), file.end()});
        if (authorities.empty()) return kvr::result::noAuthoritiesInFile;
        content = kvr::encode64(
            {reinterpret_cast<const unsigned char*>(authorities.data()), authorities.size()});
    }
    if (kind == Kind::CaCerts && !Personals::IsRoot())
        return configure({MessageType::AddCaCert, user, content});

    auto owner = ownerOf(bag, *kind, *this);
    if (!owner) return kvr::result::invalidParameters;
    CertProcessor store(&*owner, *kind);
    return content.empty() ? store.Add(path, "", -1, -1, "", "", "", "")
                           : store.Add(SecContainer(std::string_view(kvr::decode64(content))));
}

int HUI::DelCertHandler(ParameterBag& bag) {
    static constexpr std::pair<ParameterType, filtertype> kinds[] = {
        {Param::CertIndex, filtertype::StoreIndex},
        {Param::SubjectName, filtertype::SubjectName},
        {Param::SubjectOrganization, filtertype::SubjectOrganization},
        {Param::IssuerName, filtertype::IssuerName},
        {Param::IssuerOrganization, filtertype::IssuerOrganization},
        {Param::Valid, filtertype::ValidNow},
        {Param::Expired, filtertype::NotValidNow},
    };
    CertProcessor::Filters filters;
    for (const auto& [id, value] : bag.strings)
        for (const auto& [parameter, filter] : kinds)
            if (id == parameter) filters.emplace_back(filter, value);
    const auto kind = kindOf(bag.lastStrValue(Param::CertKind));
    if (!kind || filters.empty()) return kvr::result::invalidParameters;

    if (kind == Kind::Crls || (kind == Kind::CaCerts && !Personals::IsRoot())) {
        CertProcessor store(this, *kind);
        if (store.fillInfoList(filters) <= 0) return kvr::result::entryNotFound;
        int result = 0;
        for (const int index : store.getFilteredIndicies()) {
            const int answer =
                configure({kind == Kind::Crls ? MessageType::DeleteCrl : MessageType::DeleteCaCert,
                           bag.lastStrValue(Param::User), index});
            if (result == 0) result = answer;
        }
        return result;
    }
    auto owner = ownerOf(bag, *kind, *this);
    return owner ? CertProcessor(&*owner, *kind).Del(filters) : kvr::result::invalidParameters;
}

}  // namespace UserInterface
