// The section SERVERS: trusted servers, with the subjects of their certificates.
#include <array>

#include "core/config/config.h"
#include "core/config/elements.h"
#include "core/messages/codes.h"

using namespace kvr::store;

namespace {

auto fields(DistinguishedName& server) {
    return std::to_array<Field>({
        {"NAME", &server.name},
        {"CN", &server.commonName},
        {"C", &server.countryName},
        {"O", &server.organizationName},
        {"OU", &server.organizationalUnitName},
        {"L", &server.localityName},
        {"ST", &server.stateOrProvinceName},
        {"STREET", &server.streetAddress},
    });
}

bool isNamed(const XMLTag& server, const std::string& name) {
    const std::string* text = server.TextOf("NAME");
    return text && *text == name;
}

}  // namespace

int Config::AddServer(const DistinguishedName& server) try {
    XML xml = change();
    XMLTag& first = section(xml.root, "SERVERS");
    for (XMLTag* section : xml.root.FindTag("SERVERS"))
        for (const XMLTag* other : section->FindTag("SERVER"))
            if (isNamed(*other, server.name)) return kvr::result::alreadyExists;
    if (server.name.empty()) return kvr::result::unknownError;

    DistinguishedName stored = server;
    XMLTag& entry = first.Add(XMLTag("SERVER"));
    for (const Field& field : fields(stored))
        if (const std::string text = print(field.value); !text.empty())
            entry.Add(leaf(field.element, text));
    store(xml);
    return 0;
} catch (const Refusal& refusal) {
    return refusal.code;
}

int Config::DelServer(const DistinguishedName& server) {
    XML xml = change();
    bool deleted = false;
    for (XMLTag* section : xml.root.FindTag("SERVERS"))
        for (const XMLTag* entry : section->FindTag("SERVER")) {
            if (!isNamed(*entry, server.name)) continue;
            section->Del(entry);
            deleted = true;
            break;  // one in each section
        }
    if (!deleted) return kvr::result::entryNotFound;
    store(xml);
    return 0;
}

void Config::ListServers(std::vector<DistinguishedName>& servers) const {
    XML xml = load();
    for (XMLTag* section : xml.root.FindTag("SERVERS"))
        for (const XMLTag* entry : section->FindTag("SERVER"))
            read(*entry, fields(servers.emplace_back()));
}
