/*
 * Reads and writes the older records without the SettingsFile base. The load template takes the
 * path from the record, reads the file and passes the text to fromText, which goes through parse
 * to fromJson. GUI alone also accepts INI text, and then calls save to turn the file into JSON.
 * Paths and tables of fields come mostly from the newer classes, so a change there reaches these
 * records too.
 */
#include "core/settings/older.h"

#include <boost/property_tree/ini_parser.hpp>
#include <boost/regex.hpp>
#include <cstdlib>
#include <sstream>

#include "common/json.h"
#include "core/settings/fields.h"
#include "core/users/safefile.h"

using nlohmann::json;

namespace settings {
namespace {

// Turns bad JSON and values of the wrong type alike into false. In the second case, members read
// before the bad one have already changed the record.
template <typename Record>
bool parse(Record& record, const std::string& text) try {
    return record.fromJson(kvr::parseJson(text));
} catch (const std::exception&) {
    return false;
}

}  // namespace

std::string General::getPath() const {
    // Asks the newer class, so that both use the same file.
    return GeneralSettings().getPath();
}

json General::toJson() const {
    // The explicit template argument selects the base record, whose table of fields is used;
    // Original leaves out the keys that came later.
    return writeFields<GeneralSettingsData>(*this, Original);
}

bool General::fromJson(const json& value) {
    readFields<GeneralSettingsData>(value, *this, Original);
    return true;
}

bool General::fromText(const std::string& text) {
    return parse(*this, text);
}

std::string Proxy::getPath() const {
    return ProxySettings().getPath();
}

json Proxy::toJson() const {
    return writeFields<ProxySettingsData>(*this, Original);
}

bool Proxy::fromJson(const json& value) {
    readFields<ProxySettingsData>(value, *this, Original);
    return true;
}

bool Proxy::fromText(const std::string& text) {
    return parse(*this, text);
}

Proxy Proxy::fromSystem(const std::string& scheme) {
    static const boost::regex form(
        R"(((?<scheme>http|https)://)?((?<domain>[^\\]+)\\)?)"
        R"(((?<user>[^:]+):(?<pass>[^@]+)@)?(?<host>[^:]+)(:(?<port>\d+))?)");
    const char* value = std::getenv((scheme + "_proxy").c_str());
    boost::cmatch parts;
    // The null test comes first, since regex_match needs a valid text. The matches point into the
    // environment's own text and are copied into the record below.
    if (!value || !boost::regex_match(value, parts, form))
        throw std::runtime_error("cannot parse system proxy");

    Proxy proxy;
    proxy.address = parts["host"];
    // Without a port the group is empty and stoul would throw, so the default of 0 stays.
    if (parts["port"].matched) proxy.port = static_cast<std::uint16_t>(std::stoul(parts["port"]));
    // A group that took no part in the match converts to an empty string.
    proxy.auth_domain = parts["domain"];
    proxy.auth_login = parts["user"];
    proxy.auth_password = parts["pass"];
    return proxy;
}

std::string GUI::getPath() const {
    return home + "/.kvr/settings.conf";
}

json GUI::toJson() const {
    return writeFields<GuiSettingsData>(*this, Original);
}

bool GUI::fromJson(const json& value) {
    readFields<GuiSettingsData>(value, *this, Original);
    return true;
}

bool GUI::fromText(const std::string& text) {
    // JSON is tried first, and INI is the fallback. The result of save is ignored: the settings
    // have been read, even if the file cannot be rewritten, and the next load then converts it
    // again.
    if (parse(*this, text)) return true;
    if (!fromIni(text)) return false;
    save(*this);
    return true;
}

bool GUI::fromIni(const std::string& text) {
    boost::property_tree::ptree tree;
    try {
        std::istringstream stream(text);
        // Found by argument-dependent lookup through the type of tree.
        read_ini(stream, tree);
    } catch (const std::exception&) {
        return false;
    }
    const auto section = tree.get_child_optional("settings");
    if (!section) return false;  // an empty file would become one with our defaults
    // The current value is passed as the default, so a key that is absent or does not convert
    // leaves the field as it was.
    const auto read = [&](const char* key, auto& field) { field = section->get(key, field); };
    // This key is spelled differently in the INI form; in JSON it is "color_theme".
    read("colorTheme", color_theme);
    read("auto_connect", auto_connect);
    read("auto_disconnect", auto_disconnect);
    read("minimize_on_start", minimize_on_start);
    read("auto_start", auto_start);
    read("confirm_connection_reset", confirm_connection_reset);
    return true;
}

template <typename Record>
bool load(Record& record) try {
    const std::string path = record.getPath();
    // Any exception, from a missing file to a denied permission, ends as false in the handler
    // below.
    return record.fromText(safefile::readFile(path, safefile::treeOwner(path)));
} catch (const std::exception&) {
    return false;
}

template <typename Record>
bool save(const Record& record) try {
    const std::string path = record.getPath();
    safefile::replaceFile(path, record.toJson().dump(), {}, safefile::treeOwner(path));
    return true;
} catch (const std::system_error&) {
    // Just system errors become false; other exceptions go on to the caller.
    return false;
}

// Records not listed here cannot be loaded or saved through these templates from other source
// files.
template bool load(General&);
template bool load(GUI&);
template bool save(const GUI&);

}  // namespace settings
