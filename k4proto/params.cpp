/*
 * Renders the settings of a session as text for reading, with the length of the proxy password in
 * place of the password itself.
 */
#include "k4proto/params.h"

#include <sstream>

namespace k4proto {
namespace {

const char* nameOf(AuthType type) {
    switch (type) {
        case NoAuth:
            return "NoAuth";
        case BasicAuth:
            return "BasicAuth";
        case NTLMAuth:
            return "NTLMAuth";
    }
    // Reached by a number outside the enumeration, which then shows as an empty name.
    return "";
}

}  // namespace

std::string ConnectionParams::toString() const {
    std::ostringstream out;
    // Under a global locale that groups digits, port 8443 could otherwise appear as 8,443.
    out.imbue(std::locale::classic());
    out << "serverIp " << serverIp << "\nserverPort " << serverPort << "\nreconnectCount "
        << reconnectCount << "\nreconnectDelaySec " << reconnectDelaySec << "\npersistentConnect "
        << persistentConnect << "\ninactiveTimeoutSec " << inactiveTimeoutSec << "\nneedCrl "
        << needCrl << "\nuseProxy " << useProxy << "\nproxyIp " << proxyIp << "\nproxyPort "
        << proxyPort << "\nproxyLogin " << proxyLogin << "\nproxyPassword len "
        << proxyPassword.size() << "\nauthType " << nameOf(authType) << '\n';
    return out.str();
}

}  // namespace k4proto
