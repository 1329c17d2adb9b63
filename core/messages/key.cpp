#include "core/messages/key.h"

namespace kvr::messages {

std::string key_container_saved_to_file(const std::string& path) {
    return fill("Key container has been saved to the file %s", {path});
}

std::string key_container_saved_to_p11token(const std::string& token) {
    return fill("Key container has been saved to the %s", {token});
}

std::string key_container_updated_in_file(const std::string& path) {
    return fill("Key container was updated in the file %s", {path});
}

std::string key_container_updated_on_p11token(const std::string& token) {
    return fill("Key container was updated on the %s", {token});
}

std::string key_container_deleted_from_file(const std::string& path) {
    return fill("Key container was deleted from the file %s", {path});
}

std::string key_container_deleted_from_p11token(const std::string& token) {
    return fill("Key container was deleted from the %s", {token});
}

std::string private_key_expired(const std::string& certificate) {
    return fill(
        "Private key for certificate \"%s\" has been expired. Connection to RAS is unavailable. "
        "Contact your system administrator.",
        {certificate});
}

}  // namespace kvr::messages
