// Gateways whose certificates a user trusts, by the subject of the certificate.
#include "core/certs/certchain.h"
#include "core/certs/certprops.h"
#include "core/certs/encoding.h"
#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/users/personals.h"

namespace UserInterface {

namespace {

struct Attribute {
    ParameterType id;
    std::string DistinguishedName::*value;
    std::string KvrDn::*source;
};
constexpr Attribute subject[] = {
    {Param::SubjectName, &DistinguishedName::commonName, &KvrDn::commonName},
    {Param::SubjectOrganization, &DistinguishedName::organizationName, &KvrDn::organization},
    {Param::SubjectUnit, &DistinguishedName::organizationalUnitName, &KvrDn::orgUnit},
    {Param::SubjectCountry, &DistinguishedName::countryName, &KvrDn::country},
    {Param::SubjectState, &DistinguishedName::stateOrProvinceName, &KvrDn::stateOrProvince},
    {Param::SubjectLocality, &DistinguishedName::localityName, &KvrDn::locality},
    {Param::SubjectStreet, &DistinguishedName::streetAddress, &KvrDn::streetAddress},
};

}  // namespace

int HUI::AddServerHandler(ParameterBag& bag) {
    DistinguishedName server;
    bool hasSubject = false;
    const std::string& path = bag.lastStrValue(Param::CertPath);
    if (path.empty()) {
        server.name = bag.lastStrValue(Param::Name);
        for (const Attribute& attribute : subject) {
            server.*attribute.value = bag.lastStrValue(attribute.id);
            hasSubject = hasSubject || bag.isParamExists(attribute.id);
        }
    } else {
        kvr::Certificates certificates;
        kvr::CertChain chain(this, path, CertStorage::ServerCerts);
        if (const auto& elements = chain.GetChainContainerList(); !elements.empty())
            certificates = kvr::readCertificates(kvr::toVector(elements.front()));
        if (certificates.empty()) return kvr::result::certificateNotLoaded;
        const KvrDn name = CertProps(*certificates.front()).subject;
        for (const Attribute& attribute : subject) {
            server.*attribute.value = name.*attribute.source;
            hasSubject = hasSubject || !(name.*attribute.source).empty();
        }
        server.name = server.commonName;
    }
    if (server.name.empty() || !hasSubject)
        return path.empty() ? kvr::result::invalidParameters : kvr::result::certificateNotLoaded;

    // Root adds it for everybody. A user whose store is broken does not keep the others from it.
    if (Personals::IsRoot())
        for (const std::string& user : Personals::Users()) try {
                if (user != "root" && user != username)
                    Config(Personals(user, "").CfgPath()).AddServer(server);
            } catch (const std::exception& error) {
                kvr::log::error("<%s> %s") % user % error.what();
            }
    return profileStore().AddServer(server);
}

int HUI::DelServerHandler(ParameterBag& bag) {
    DistinguishedName server;
    server.name = bag.lastStrValue(Param::Name);
    return server.name.empty() ? kvr::result::invalidParameters : profileStore().DelServer(server);
}

}  // namespace UserInterface
