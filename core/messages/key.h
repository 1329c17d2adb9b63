// Private keys: where they are kept, how they are made, and the hardware involved.
#pragma once

#include <string>

#include "common/api.h"
#include "core/messages/text.h"

namespace kvr::messages {

// Key storages
inline constexpr auto key_storage = Text("Key storage");
inline constexpr auto system_key_storage = Text("System");  // the user's own, on this machine
inline constexpr auto select_key_storage = Text("Select a key storage");
inline constexpr auto select_key_storage_to_import =
    Text("Please select a key storage media containing a key container to import");
inline constexpr auto refresh = Text("Refresh");
inline constexpr auto key_storage_not_found =
    Text("Failed to find the key storage. Removable media is probably not mounted");
inline constexpr auto enter_key = Text("Insert the key media...");
inline constexpr auto touch_reader = Text("Attach the identifier to the reader...");
inline constexpr auto no_free_entries = Text("No free entries");
inline constexpr auto no_free_space = Text("Not enough space");
inline constexpr auto pkey_save_sailed_no_free_entries =
    Text("Failed to save the private key. No free entries");
inline constexpr auto pkey_save_failed_no_free_space =
    Text("Failed to save the private key. Not enough space");

// Key containers
inline constexpr auto key = Text("Key");
inline constexpr auto unnamed_key = Text("[ unnamed key ]");
inline constexpr auto key_container = Text("Key container");
inline constexpr auto enter_key_container_name = Text("Enter a key container name");
inline constexpr auto select_key_container = Text("Select a key container");
inline constexpr auto import_key_container = Text("Select an importing key container");
inline constexpr auto import_key_success = Text("Key successfully imported");
inline constexpr auto import_cert_and_key_success =
    Text("Certificate and key successfully imported");
inline constexpr auto key_container_saved_to_ibutton =
    Text("Key container has been saved to the iButton touch memory");
inline constexpr auto key_container_saved_to_rutoken =
    Text("Key container has been saved to the Rutoken");
inline constexpr auto key_container_updated_on_ibutton =
    Text("Key container was updated on the iButton touch memory");
inline constexpr auto key_container_updated_on_rutoken =
    Text("Key container was updated on the Rutoken");
inline constexpr auto key_container_deleted_from_ibutton =
    Text("Key container was deleted from the iButton touch memory");
inline constexpr auto key_container_deleted_from_rutoken =
    Text("Key container was deleted from the Rutoken");

KVR_API std::string key_container_saved_to_file(const std::string& path);
KVR_API std::string key_container_saved_to_p11token(const std::string& token);
KVR_API std::string key_container_updated_in_file(const std::string& path);
KVR_API std::string key_container_updated_on_p11token(const std::string& token);
KVR_API std::string key_container_deleted_from_file(const std::string& path);
KVR_API std::string key_container_deleted_from_p11token(const std::string& token);
KVR_API std::string private_key_expired(const std::string& certificate);

// Randomness and self-test
inline constexpr auto enter_entropy =
    Text("Please enter the requested symbols to perform an entropy gain");
inline constexpr auto enter_symbol = Text("Enter the symbol");
inline constexpr auto random_readiness = Text("Random number generator readiness");
inline constexpr auto random_ready = Text("Random number generator is ready");
inline constexpr auto repeated_low_entropy_quality =
    Text("Low-quality entropy has been gained repeatedly");
inline constexpr auto self_test_succeeded = Text("Selftest succeeded");
inline constexpr auto self_test_failed = Text("Selftest failed");

// The "Varnak" trusted boot module
inline constexpr auto varnak_access_error =
    Text("Failed to access the \"Varnak\" Trusted Boot Firmware");
inline constexpr auto varnak_read_error =
    Text("Failed to read from the \"Varnak\" Trusted Boot Firmware");
inline constexpr auto varnak_read_def_password_error =
    Text("Failed to read the default password from the \"Varnak\" Trusted Boot Firmware");
inline constexpr auto varnak_write_error =
    Text("Failed to write to the \"Varnak\" Trusted Boot Firmware");
inline constexpr auto varnak_write_def_password_error =
    Text("Failed to write the default password to the \"Varnak\" Trusted Boot Firmware");

}  // namespace kvr::messages
