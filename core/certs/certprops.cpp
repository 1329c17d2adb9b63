#include "core/certs/certprops.h"

#include "core/misc.h"

namespace UserInterface {

KvrDn::KvrDn(const DistinguishedName& name)
    : commonName(name.commonName),
      surname(name.surname),
      country(name.countryName),
      locality(name.localityName),
      stateOrProvince(name.stateOrProvinceName),
      streetAddress(name.streetAddress),
      organization(name.organizationName),
      orgUnit(name.organizationalUnitName),
      description(name.description),
      email(name.emailAddress) {}

KvrDn& KvrDn::operator=(const crypto::Description& name) {
    commonName = name.commonName;
    surname = name.surname;
    country = name.country;
    locality = name.locality;
    stateOrProvince = name.stateOrProvince;
    streetAddress = name.streetAddress;
    organization = name.organization;
    orgUnit = name.orgUnit;
    description = name.description;
    email = name.email;
    givenName = name.givenName;
    title = name.title;
    SNILS = name.SNILS;
    OGRN = name.OGRN;
    INN = name.INN;
    OGRNIP = name.OGRNIP;
    return *this;
}

bool KvrDn::operator==(const KvrDn& other) const {
    const auto compared = [](const KvrDn& name) {
        return std::tie(name.commonName, name.surname, name.country, name.locality,
                        name.stateOrProvince, name.streetAddress, name.organization, name.orgUnit,
                        name.email);
    };
    return compared(*this) == compared(other);
}

CertProps::CertProps(const crypto::x509Cert& certificate)
    : validTo(certificate.validNotAfter()),
      validFrom(certificate.validNotBefore()),
      serial(certificate.getSerial()) {
    crypto::Description subjectName, issuerName;
    certificate.info(subjectName, issuerName);
    subject = subjectName;
    issuer = issuerName;
}

CertProps::CertProps(const PkiProperties& properties)
    : subject(properties.subject),
      issuer(properties.issuer),
      validTo(utc_time_to_seconds(&properties.validToTime)),
      validFrom(utc_time_to_seconds(&properties.validFromTime)) {}

}  // namespace UserInterface
