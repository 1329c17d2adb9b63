// The section SAVED_PASSWORDS: passwords of key containers, by a name that the caller chooses.
#include <algorithm>

#include "core/config/config.h"
#include "core/config/elements.h"

using namespace kvr::store;

namespace {

bool isFor(XMLTag& entry, const std::string& key) {
    return std::ranges::count(entry.FindTag("KEY"), key, &XMLTag::value) > 0;
}

}  // namespace

bool Config::SaveKeyContainerPassword(const std::string& key, const KvrSecContainer& password) try {
    if (password.empty()) return false;  // it could not be told from none
    XML xml = change();
    XMLTag& saved = section(xml.root, "SAVED_PASSWORDS");
    for (XMLTag* entry : saved.FindTag("SAVED_PASSWORD"))
        if (isFor(*entry, key)) saved.Del(entry);
    XMLTag& entry = saved.Add(XMLTag("SAVED_PASSWORD"));
    entry.Add(leaf("KEY", key));
    entry.Add(leaf("KEY_PASSWORD", encrypted(password)));
    store(xml);
    return true;
} catch (const Refusal&) {
    return false;
}

KvrSecContainer Config::GetKeyContainerPassword(const std::string& key) const {
    XML xml = load();
    KvrSecContainer password;
    const auto sections = xml.root.FindTag("SAVED_PASSWORDS");
    if (sections.empty()) return password;
    for (XMLTag* entry : sections.front()->FindTag("SAVED_PASSWORD")) {
        const std::string *name = entry->TextOf("KEY"), *text = entry->TextOf("KEY_PASSWORD");
        if (!name || *name != key || !text) continue;
        decrypt(*text, password);
        break;
    }
    return password;
}

void Config::DeleteKeyContainerPassword(const std::string& key) {
    XML xml = change();
    const auto sections = xml.root.FindTag("SAVED_PASSWORDS");
    if (sections.empty()) return;
    for (XMLTag* entry : sections.front()->FindTag("SAVED_PASSWORD")) {
        if (!isFor(*entry, key)) continue;
        sections.front()->Del(entry);
        return store(xml);
    }
}

void Config::DeleteKeyContainerPasswords() {
    XML xml = change();
    const auto sections = xml.root.FindTag("SAVED_PASSWORDS");
    for (const XMLTag* section : sections) xml.root.Del(section);
    if (!sections.empty() || xml.IsDamaged())
        store(xml);  // some may stand where nothing can be read
}
