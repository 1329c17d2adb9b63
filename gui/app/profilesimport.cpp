#include "gui/app/profilesimport.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <tuple>

#include "core/certs/certprocessor.h"
#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"
#include "gui/models/certificatemodel.h"

using nlohmann::json;
using UserInterface::CertProcessor, UserInterface::ParameterBag;
namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

namespace {

/// Takes the members of a record into a bag. A missing one throws, as does one of another type.
class Reader {
public:
    explicit Reader(const json& record) : record_(record) {}

    Reader& text(const char* key, int parameter) {
        bag.setParam(parameter, record_.at(key).get<std::string>());
        return *this;
    }
    template <typename Number = std::uint32_t>
    Reader& number(const char* key, int parameter) {
        bag.setParam(parameter, static_cast<std::int32_t>(record_.at(key).get<Number>()));
        return *this;
    }
    void proxy() {
        if (!record_.contains("pp")) return;
        Reader proxy(record_["pp"]);
        proxy.text("proxy_auth", Param::ProxyAuthType)
            .text("proxy_ip", Param::ProxyAddress)
            .number<std::int32_t>("proxy_port", Param::ProxyPort)
            .text("proxy_login", Param::ProxyLogin)
            .text("proxy_pass", Param::ProxyPassword);
        bag.strings.splice(bag.strings.end(), proxy.bag.strings);
        bag.numbers.splice(bag.numbers.end(), proxy.bag.numbers);
    }

    ParameterBag bag;

private:
    const json& record_;
};

/// Sends what `read` makes of a record.
template <typename Read>
int send(UserInterface::HUI& hub, int command, const char* what, Read read) {
    try {
        ParameterBag bag = read();
        return hub.SendCommand(command, bag);
    } catch (const json::exception& error) {
        kvr::log::debug("%s import error: %s") % what % error.what();
        return kvr::result::invalidParameters;
    }
}

enum class KeyFit { No, Unknown, Yes };

/// Whether a certificate has a key for gateways of that generation.
KeyFit findKey(CertProcessor& certificates, int index, int generation) {
    CertMetadata metadata;
    certificates.getMetadataForCert(index, metadata);
    if (metadata.getRecordData(CertMetadata::KeyIndex).empty()) return KeyFit::No;
    const int found = UserInterface::keyGeneration(certificates, metadata);
    if (found == 0) return KeyFit::Unknown;
    return found == generation ? KeyFit::Yes : KeyFit::No;
}

/// The user's certificate for a profile, as profiles call it; empty when none has that common name.
/// Of several it is one of the same authority if possible, since others are for other customers,
/// then one that isn't over or revoked, and of those the one that was exported. Otherwise it is a
/// valid one, then one with the right key, and of those the one that is valid longest.
std::string findCertificate(UserInterface::HUI& hub, const json& profile, int generation) {
    // Older versions tell no more than the name.
    const json name = profile["certificate"], issuer = profile.value("certificate_issuer", json()),
               from = profile.value("certificate_from", json());
    CertProcessor certificates(&hub, CertStorage::UserCerts);
    CertProcessor::InfoList found;
    certificates.fillInfoList(found);
    std::erase_if(found,
                  [&](const auto& entry) { return name != entry.second.subject.commonName; });
    const auto best = std::ranges::max_element(found, {}, [&](const auto& entry) {
        const auto& [index, properties] = entry;
        long keyValidTo = 0;
        const int state = certificates.Verify(index),
                  keyState = certificates.checkCertPrivateKey(index, keyValidTo);
        const bool isOver = properties.validTo <= Time() ||
                            state == kvr::result::certificateRevoked ||
                            keyState == kvr::result::keyExpired;
        // Revocation lists may not have been loaded yet.
        const bool lacksList =
            state <= kvr::result::crlNotFound && state >= kvr::result::crlIssuerNotFound;
        const bool isValid = (state == 0 || lacksList) && keyState == 0;
        return std::tuple(issuer == CertificateModel::formatDn(properties.issuer).toStdString(),
                          !isOver, from == properties.validFrom, isValid,
                          findKey(certificates, index, generation), properties.validTo);
    });
    return best == found.end() ? "" : indexToString(best->first);
}

ParameterBag readProfile(UserInterface::HUI& hub, const json& record) {
    Reader profile(record);
    profile.text("name", Param::Name)
        .text("remote_address", Param::Server)
        .number<std::uint16_t>("remote_port", Param::ServerPort)
        .number<std::uint16_t>("local_port", Param::LocalPort)
        .number("ctc", Param::ConnectTryCount)
        .number("cti", Param::ConnectTryInterval)
        .number("ras_version", Param::RasVersion)
        .number("connection_type", Param::Protocol)
        .number("dot", Param::DisconnectOnTimeout)
        .number("auth_type", Param::AuthType)
        .proxy();
    profile.bag.setParam(Param::WasStored, 1);
    // The command would make a connection of this address, with ports of its own.
    constexpr int newer = 4;
    const bool hasConnections = !record.at("connections").empty();
    if (hasConnections && profile.bag.isParamEqual(Param::RasVersion, newer))
        profile.bag.setParam(Param::Server, "");
    if (record.contains("certificate"))
        if (const std::string index =
                findCertificate(hub, record, profile.bag.lastIntValue(Param::RasVersion));
            !index.empty())
            profile.bag.setParam(Param::CertIndex, index);
    return profile.bag;
}

ParameterBag readConnection(const std::string& profile, const json& record) {
    Reader connection(record);
    connection.bag.setParam(Param::Profile, profile);
    connection.text("remote_address", Param::Server)
        .text("conn_name", Param::Name)
        .number<std::int32_t>("tcp_port", Param::TcpPort)
        .number<std::int32_t>("udp_port", Param::UdpPort)
        .text("note", Param::Note)
        .number<std::int32_t>("connection_type", Param::Protocol)
        .proxy();
    return connection.bag;
}

std::string nameOf(const json& record) {
    const bool named = record.is_object() && record.contains("name") && record["name"].is_string();
    return named ? record["name"].get<std::string>() : "unknown";
}

}  // namespace

unsigned int importProfilesSection(UserInterface::HUI& hub, const json& section,
                                   std::vector<std::string>& lacking) {
    unsigned int count = 0;
    for (const json& record : section) {
        const std::string name = nameOf(record);
        const auto lacks = [&](int result) {
            lacking.push_back(name + " (" + kvr::messages::error_string(result) + ")");
        };
        const int result =
            send(hub, Command::AddProfile, "profile", [&] { return readProfile(hub, record); });
        if (result < 0) {
            kvr::log::error("Cannot add profile \"%s\": %s") % name %
                kvr::messages::error_string(result);
            lacks(result);
            continue;
        }
        ++count;
        int failure = 0;  // the last one
        for (const json& connection : record["connections"]) {
            const int added = send(hub, Command::AddConnection, "connection",
                                   [&] { return readConnection(name, connection); });
            if (added >= 0) continue;
            failure = added;
            kvr::log::error("Cannot add connection to profile \"%s\": %s") % name %
                kvr::messages::error_string(added);
        }
        if (failure) lacks(failure);
    }
    return count;
}
