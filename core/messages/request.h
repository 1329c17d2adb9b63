// The dialogue that creates a certificate request.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

inline constexpr auto request_prompt =
    Text("Please enter the user data to create a certificate request");
inline constexpr auto request_ras_version = Text("Access server version (3 / 4 (default))");
inline constexpr auto request_subject_type = Text(
    "Select the subject type:\n"
    "\t1 - Arbitrary type (default)\n"
    "\t2 - Individual\n"
    "\t3 - An individual with a power of attorney from a legal entity\n"
    "\t4 - Individual entrepreneur\n"
    "\t5 - Legal entity\n"
    "Enter number");

// Fields of the subject
inline constexpr auto request_user_name = Text("Employee name");
inline constexpr auto request_org_name = Text("Organization name");
inline constexpr auto request_org_unit_name = Text("Organizational unit name");
inline constexpr auto request_state_or_province_name = Text("State or province name");
inline constexpr auto request_locality = Text("Locality name");
inline constexpr auto request_email = Text("E-mail address");
inline constexpr auto request_surname = Text("Surname");
inline constexpr auto request_given_name = Text("Given name");
inline constexpr auto request_country =
    Text("Country (use the two-character country code, default is RU)");
inline constexpr auto request_title = Text("Title");
inline constexpr auto request_street_address = Text("Address");
inline constexpr auto request_snils = Text("SNILS");
inline constexpr auto request_ogrn = Text("OGRN");
inline constexpr auto request_inn = Text("INN");
inline constexpr auto request_ogrnip = Text("OGRNIP");

inline constexpr auto common_name = Text("Common name");
KVR_API std::string request_common_name(const std::string& default_name);

inline constexpr auto request_mandatory_field = Text("This field is required!");
inline constexpr auto bad_country = Text("Invalid country code");
inline constexpr auto email_address_invalid = Text("E-mail contains invalid characters");
inline constexpr auto inn_for_juridical_hint = Text(
    "Two starting digits of INN value for qualified certificate of JP subject type must be equal "
    "to 0");

KVR_API const char* field_invalid();
KVR_API std::string field_invalid(const std::string& field);

// Extensions
inline constexpr auto is_cert_request_extended =
    Text("Configure additional certificate request extensions?");
inline constexpr auto select_key_usage = Text("Select additional key usage values");
inline constexpr auto ku_key_cert_sign = Text("Certificate signing");
inline constexpr auto ku_crl_sign = Text("CRL sign");
inline constexpr auto ku_encipher_only = Text("Encipher only");
inline constexpr auto ku_decipher_only = Text("Decipher only");
inline constexpr auto select_extended_key_purpose = Text("Select an extended key purpose");
inline constexpr auto ekp_server_auth = Text("TLS Web Server Authentication");
inline constexpr auto ekp_code_signing = Text("Code Signing");
inline constexpr auto ekp_email_protection = Text("E-mail Protection");
inline constexpr auto ekp_time_stamping = Text("Time Stamping");
inline constexpr auto ekp_ocsp_signing = Text("OCSP Signing");
inline constexpr auto add_custom_extended_key_purpose =
    Text("Add custom extended key purpose OIDs?");
inline constexpr auto enter_ekp_oid = Text("Enter the custom extended key purpose OID");

/// The classes KC1 to KC3 of signature tools, one of them marked as the default.
KVR_API std::string select_ds_agent_class(int default_class);

// Files
inline constexpr auto request_file_format =
    Text("Certificate request file format (d - DER / p - PEM (default))");
inline constexpr auto request_save_to = Text("Enter a certificate request filename (.req)");
inline constexpr auto request_printable_form =
    Text("Save a printable form for the certificate request? y / n (default)");
inline constexpr auto generating_request = Text("Generating certificate request...");
inline constexpr auto path_to_requestfile = Text("Path to request file");
inline constexpr auto path_to_keyfile = Text("Path to key file");
inline constexpr auto request_success = Text("Certificate request has been successfully created");
inline constexpr auto request_print_form_success =
    Text("Printable form for the certificate request has been successfully created");

/// How the paper form calls the standards of its algorithms, before their numbers.
inline constexpr auto gost = Text("GOST R");

/// The answers that a yes/no question takes, the default one marked.
KVR_API std::string yes_no_choice(bool yes_is_default);

}  // namespace kvr::messages
