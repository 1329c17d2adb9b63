// The name of a certificate's subject or issuer, by the attributes that people look at. All texts
// are UTF-8.
#pragma once

#include <string>

struct DistinguishedName {
    std::string commonName;
    std::string surname;
    std::string countryName;
    std::string localityName;
    std::string stateOrProvinceName;
    std::string streetAddress;
    std::string organizationName;
    std::string organizationalUnitName;
    std::string description;
    std::string name;  // no attribute: the name of an entry in the list of trusted servers
    std::string emailAddress;
    std::string other;  // an attribute of any other type
};
