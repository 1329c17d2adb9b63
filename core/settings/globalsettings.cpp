/*
 * Keeps the settings for TLS gateways in a system-wide JSON file and derives the cipher list from
 * them. The table of fields serves reading and writing; the protocol version goes through a pair
 * of functions there, since the file holds its name and the record its code. The constants are
 * built at start-up from top to bottom, and the later ones use the earlier ones.
 */
#include "core/settings/globalsettings.h"

#include "core/settings/fields.h"

using Data = GlobalSettingsData;

// The names are what the file holds, so changing one makes files that already use it fall back to
// both versions.
const std::map<TlsProtocolCode, std::string> GlobalSettings::tlsProtocolCodeStr = {
    {TlsProtocolCode::Tls1_0, "1_0"},
    {TlsProtocolCode::Tls1_2, "1_2"},
    {TlsProtocolCode::Tls1_0or1_2, "1_0_OR_1_2"},
};

const std::string GlobalSettings::CIPHER_SUITE_GOST2001 = "GOST2001-GOST89-GOST89";
const std::string GlobalSettings::CIPHER_SUITE_GOST12 = "GOST2012-GOST8912-GOST8912";
const std::string GlobalSettings::CIPHER_SUITE_GOST12_LEGACY = "LEGACY-GOST2012-GOST8912-GOST8912";
const std::string GlobalSettings::CIPHER_SUITE_GOST15_KUZNYECHIK = "GOST2012-KUZNYECHIK-OMAC";
const std::string GlobalSettings::CIPHER_SUITE_GOST15_MAGMA = "GOST2012-MAGMA-OMAC";
const std::string GlobalSettings::CIPHER_SUITE_HIGH_LENGTH = "HIGH";
// This has to stay below its three parts: initialisation follows the order of definition, and a
// part defined later would still be unconstructed here.
const std::string GlobalSettings::CIPHER_SUITE_NOT_USE_GOST15 =
    CIPHER_SUITE_GOST12 + ":" + CIPHER_SUITE_GOST12_LEGACY + ":" + CIPHER_SUITE_GOST2001;
const std::string GlobalSettings::CIPHER_SUITE_USE_ALL_GOST = CIPHER_SUITE_GOST15_KUZNYECHIK + ":" +
                                                              CIPHER_SUITE_GOST15_MAGMA + ":" +
                                                              CIPHER_SUITE_NOT_USE_GOST15;

std::span<const settings::Field<Data>> Data::fields() {
    // Unlike the others, this field does not stay as it was when the file has no value for it.
    static constexpr settings::Coded<Data> protocolVersion = {
        [](const Data& data) {
            // A code outside the map is written as the message from tlsProtocolCodeToStr, which
            // reads back as Tls1_0or1_2.
            return GlobalSettings::tlsProtocolCodeToStr(data.protocol_version);
        },
        [](Data& data, const std::string* name) {
            // The pointer is null when there is no text to read, hence the test before it is
            // dereferenced.
            data.protocol_version = GlobalSettings::strToTlsProtocolCode(name ? *name : "");
        }};
    static constexpr settings::Field<Data> fields[] = {
        {"default_certificate_subject", &Data::default_certificate_subject},
        {"default_certificate_serial", &Data::default_certificate_serial},
        {"use_nontransparent_proxy", &Data::use_nontransparent_proxy},
        {"port", &Data::port},
        {"self_test", &Data::self_test},
        {"tunneled_applications", &Data::tunneled_applications},
        {"notify_launch", &Data::notify_launch},
        {"validate_certificate", &Data::validate_certificate},
        {"auto_update", &Data::auto_update},
        {"check_update_period", &Data::check_update_period},
        {"timeout_connection", &Data::timeout_connection},
        {"max_attempt_count", &Data::max_attempt_count},
        {"protocol_version", protocolVersion},
        {"set_cipher_params", &Data::set_cipher_params},
        {"use_magma", &Data::use_magma},
        {"use_grasshopper", &Data::use_grasshopper},
        {"simple_mode", &Data::simple_mode},
    };
    return fields;
}

std::string GlobalSettings::getPath() const {
    return "/etc/kvr/settings-tlsGlobal.json";
}

nlohmann::json GlobalSettings::toJson() const {
    return settings::writeFields(data_);
}

bool GlobalSettings::fromJson(const nlohmann::json& value) {
    settings::readFields(value, data_);
    return true;
}

std::string GlobalSettings::tlsProtocolCodeToStr(TlsProtocolCode code) {
    // The lookup needs an exact code, not a set of bits: 0x0300 is not in the map and gives
    // "Unknown TLS protocol code: 768". The cast is needed because std::to_string does not take a
    // scoped enum.
    const auto found = tlsProtocolCodeStr.find(code);
    return found != tlsProtocolCodeStr.end()
               ? found->second
               : "Unknown TLS protocol code: " + std::to_string(static_cast<unsigned>(code));
}

TlsProtocolCode GlobalSettings::strToTlsProtocolCode(const std::string& name) {
    // The map is ordered by code, so a name has to be searched for. The comparison is exact: "1_2"
    // gives Tls1_2, while "1.2" matches nothing and ends in the fallback.
    for (const auto& [code, text] : tlsProtocolCodeStr)
        if (text == name) return code;
    return TlsProtocolCode::Tls1_0or1_2;
}

std::string GlobalSettings::getCipherList(const Data& data) {
    // Without set_cipher_params the two flags have no effect, whatever their values.
    if (!data.set_cipher_params) return CIPHER_SUITE_USE_ALL_GOST;
    std::string list;
    // With use_magma alone set, the list is the Kuznyechik suite, a colon and the older suites;
    // with both flags set, just the older suites. These are appended last in any case, so no colon
    // is left at the end.
    if (!data.use_grasshopper) list += CIPHER_SUITE_GOST15_KUZNYECHIK + ":";
    if (!data.use_magma) list += CIPHER_SUITE_GOST15_MAGMA + ":";
    return list + CIPHER_SUITE_NOT_USE_GOST15;
}
