// What the command line asks of the client.
#pragma once

#include <string>
#include <vector>

#include "k4proto/params.h"

namespace k4client {

using Bytes = std::vector<char>;

struct Options {
    k4proto::ConnectionParams params;
    Bytes authorities;                             // a PKCS #7 bundle
    std::string login, password, oneTimePassword;  // without a certificate
    Bytes certificate, keyContainer;               // DER and PKCS #15
    std::string keyPassword;
    std::string tun = "kvr0";
    bool log = false;
};

/// Reads the command line; `--help` ends the program. Throws when something is wrong with it.
Options readOptions(int argc, char** argv);

}  // namespace k4client
