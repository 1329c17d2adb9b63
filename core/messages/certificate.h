// Certificates and certificate revocation lists.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

// Lists
inline constexpr auto user_data = Text("User data");
inline constexpr auto shared_data = Text("Shared data");
inline constexpr auto user_certs_list = Text("User certificates");
inline constexpr auto user_ras_certs_list = Text("Access server certificates (current user)");
inline constexpr auto ras_certs_list = Text("Access server certificates (all users)");
inline constexpr auto root_certs_list = Text("CA certificates");
inline constexpr auto crl = Text("Certificate revocation list");
inline constexpr auto crls = Text("Certificate revocation lists");

// One certificate
inline constexpr auto cert = Text("Certificate");
inline constexpr auto user_certificate = Text("User certificate");
inline constexpr auto root_certificate = Text("Root certificate");
inline constexpr auto server_certificate = Text("Server certificate");
inline constexpr auto cert_owner = Text("Subject");
inline constexpr auto cert_issuer = Text("Issuer");

KVR_API std::string cert_common_name(const std::string& value);
KVR_API std::string cert_issuer_common_name(const std::string& value);
KVR_API std::string cert_organization(const std::string& value);
KVR_API std::string cert_issuer_organization(const std::string& value);

KVR_API std::string cert_valid_time(const std::string& from, const std::string& to);
KVR_API std::string cert_valid_time(long from, long to);
KVR_API std::string cert_valid_from(long time);
KVR_API std::string cert_valid_to(long time);

// The store
inline constexpr auto select_cert = Text("Select a certificate");
inline constexpr auto select_user_cert = Text("Select a user certificate");
inline constexpr auto select_root_cert_lp =
    Text("Select a root certificate to check a server while connecting using login and password");
inline constexpr auto certificate_saved = Text("Certificate has been saved to the store");
inline constexpr auto certificate_deleted = Text("Certificate has been removed from the store");
inline constexpr auto certificate_not_found = Text("Failed to find a certificate");
inline constexpr auto certificate_not_bound = Text("Certificate is not bound");
inline constexpr auto cert_storage_export_error =
    Text("Failed to write the certificate to the store");
inline constexpr auto crl_updated = Text("Certificate revocation lists has been updated");

}  // namespace kvr::messages
