// What the command line asks of the client.
#pragma once

#include <string>

#include "k3proto/client.h"

namespace k3client {

struct Options {
    K3Proto::ConnectionParams params;
    std::string certificate, authorities;  // DER and PKCS #7
    std::string keyFile, password;
    int reconnects = 0;
    std::string tun = "kvr0";
    bool log = false;
};

/// Reads the command line; `--help` ends the program. Throws when something is wrong with it.
Options readOptions(int argc, char** argv);

}  // namespace k3client
