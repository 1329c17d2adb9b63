#include "core/messages/certificate.h"

#include "core/messages/general.h"

namespace kvr::messages {

std::string cert_common_name(const std::string& value) {
    return fill("Subject Common name: %s", {value});
}

std::string cert_issuer_common_name(const std::string& value) {
    return fill("Issuer Common name: %s", {value});
}

std::string cert_organization(const std::string& value) {
    return fill("Subject Organization name: %s", {value});
}

std::string cert_issuer_organization(const std::string& value) {
    return fill("Issuer Organization name: %s", {value});
}

std::string cert_valid_time(const std::string& from, const std::string& to) {
    return fill("Valid: from %s to %s", {from, to});
}

std::string cert_valid_time(long from, long to) {
    return cert_valid_time(datetime(from), datetime(to));
}

std::string cert_valid_from(long time) {
    return fill("Valid from: %s", {datetime(time)});
}

std::string cert_valid_to(long time) {
    return fill("Valid to: %s", {datetime(time)});
}

}  // namespace kvr::messages
