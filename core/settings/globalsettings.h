// Settings of the client for TLS gateways.
#pragma once

#include <cstdint>
#include <map>
#include <span>

#include "common/api.h"
#include "core/settings/isettings.h"

/// The TLS versions allowed, as bits.
enum class TlsProtocolCode : std::uint16_t {
    Tls1_0 = 0x00C0,
    Tls1_2 = 0x0C00,
    Tls1_0or1_2 = 0x0CC0,
};

struct GlobalSettingsData {
    std::string default_certificate_subject;
    std::string default_certificate_serial;
    bool use_nontransparent_proxy = false;
    std::uint16_t port = 15197;  // local port of the proxying
    bool self_test = true;       // of the driver for transparent proxying
    bool validate_certificate = true;
    bool tunneled_applications = false;      // started from links
    bool notify_launch = true;               // of such applications
    bool auto_update = true;                 // of the list of resources
    std::uint16_t check_update_period = 1;   // hours
    std::uint16_t timeout_connection = 120;  // seconds
    std::uint32_t max_attempt_count = 3;
    TlsProtocolCode protocol_version = TlsProtocolCode::Tls1_0or1_2;
    bool set_cipher_params = true;
    bool use_magma = false;  // these two: see getCipherList
    bool use_grasshopper = false;
    bool simple_mode = false;

    static std::span<const settings::Field<GlobalSettingsData>> fields();
};

class KVR_API GlobalSettings : public ISettings<GlobalSettingsData> {
public:
    static const std::map<TlsProtocolCode, std::string> tlsProtocolCodeStr;

    static const std::string CIPHER_SUITE_GOST2001;
    static const std::string CIPHER_SUITE_GOST12;
    static const std::string CIPHER_SUITE_GOST12_LEGACY;
    static const std::string CIPHER_SUITE_GOST15_KUZNYECHIK;
    static const std::string CIPHER_SUITE_GOST15_MAGMA;
    static const std::string CIPHER_SUITE_HIGH_LENGTH;
    static const std::string CIPHER_SUITE_NOT_USE_GOST15;
    static const std::string CIPHER_SUITE_USE_ALL_GOST;

    std::string getPath() const override;
    nlohmann::json toJson() const override;
    bool fromJson(const nlohmann::json& value) override;

    static std::string tlsProtocolCodeToStr(TlsProtocolCode code);
    /// Any text that is not a name stands for both versions.
    static TlsProtocolCode strToTlsProtocolCode(const std::string& name);

    /// The suites for OpenSSL. With set_cipher_params, use_magma and use_grasshopper each take
    /// their suite out of the list.
    static std::string getCipherList(const GlobalSettingsData& data);
};
