// How the processor shows certificates on terminals.

#include "common/text.h"
#include "core/certs/certprocessor.h"
#include "core/certs/encoding.h"
#include "core/log/log.h"
#include "core/messages/certificate.h"
#include "core/messages/codes.h"
#include "core/messages/request.h"

using namespace kvr;

namespace UserInterface {
namespace {

std::string describe(const std::string& title, const CertProps& properties,
                     const std::string& validity) {
    using messages::Text;
    const auto line = [](const std::string& label, const std::string& value) {
        return "  " + label + ": " + printable(value) + "\n";
    };
    return title + "\n" + line(messages::request_common_name(""), properties.subject.commonName) +
           line(messages::request_org_name(), properties.subject.organization) + validity +
           line(Text("Issuer Common name")(), properties.issuer.commonName);
}

}  // namespace

std::string CertProcessor::printCert(const std::string& title, const SecContainer& certificate) {
    const Cert parsed(certificate);
    if (!parsed.IsValid()) {
        log::debug("Cert not parsed");
        return {};
    }
    const PkiProperties& properties = parsed.properties();
    return describe(
        title, CertProps(properties),
        "  " + messages::cert_valid_time(properties.validFrom, properties.validTo) + "\n");
}

std::string CertProcessor::printCert4(const std::string& title, const SecContainer& certificate) {
    crypto::x509Cert parsed;
    if (!parsed.load(toVector(certificate))) {
        log::debug("Cert not parsed");
        return {};
    }
    const CertProps properties(parsed);
    return describe(title, properties,
                    "  " + messages::cert_valid_from(properties.validFrom) + "\n  " +
                        messages::cert_valid_to(properties.validTo) + "\n");
}

std::string CertProcessor::termColorByStatus(int status) {
    constexpr char green = '2', red = '1', magenta = '5', yellow = '3';
    const auto sequence = [](char colour) { return std::string("\x1B[0;3") + colour + "m"; };
    switch (status) {
        case 0:
            return sequence(green);
        case kvr::result::certificateExpired:
        case kvr::result::authorityNotFound:
        case kvr::result::certificateRevoked:
        case kvr::result::invalidKeyUsage:
        case kvr::result::invalidCertificate:
            return sequence(red);
        case kvr::result::certificateStoreError:
            return sequence(magenta);
        default:
            return sequence(yellow);
    }
}

}  // namespace UserInterface
