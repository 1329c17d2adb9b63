// A PKCS#11 token as a place for key containers.
//
// Each is a private data object with the label "KVR_LINUX_PRIVATE_KEY". Its value is the
// container's index in 32 bits, least significant byte first, and then the container.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/keys/p11module.h"
#include "k3crypto/auth/seccontainer.h"

/// One user of the tokens of a family (core/keys/p11loader.h). Any number of them may work at a
/// time, each in its own thread.
class PKCS11Token {
public:
    explicit PKCS11Token(int tokenType) : tokenType_(tokenType), module_(tokenType) {}
    PKCS11Token(const PKCS11Token&) = delete;
    PKCS11Token& operator=(const PKCS11Token&) = delete;
    ~PKCS11Token() { logout(); }

    /// Models by serial number.
    std::map<std::string, std::string> getTokensList() const;

    /// 0, or -1: no module, -3: no session, -4: the token refuses the PIN, -11: no such token. What
    /// follows needs a login.
    int login(const std::string& serial, std::string_view pin);
    void logout();

    /// In the order of the token.
    std::vector<std::uint32_t> readKvrIndexes();
    /// Nothing when there is no such container. All are read at once and remembered: a token is
    /// slow.
    std::optional<SecContainer> readKvrKey(std::uint32_t index);
    /// The new container's index, the smallest free one; -1 when the token does not take it or
    /// cannot tell which are free.
    int writeKvrKey(const SecContainer& container);
    /// False, and the old container stays, when the token refuses, or has several with that index.
    bool updateKvrKey(const SecContainer& container, std::uint32_t index);
    bool deleteKvrKey(std::uint32_t index);

private:
    struct Key {
        CK_OBJECT_HANDLE object;
        std::uint32_t index;
        SecContainer container;
    };

    std::vector<CK_SLOT_ID> slots() const;
    const Key* find(std::uint32_t index) const;
    std::optional<CK_OBJECT_HANDLE> findOnly(std::uint32_t index);
    std::uint32_t freeIndex() const;
    bool readAll();
    std::vector<CK_OBJECT_HANDLE> readOnce();
    std::optional<CK_OBJECT_HANDLE> create(const SecContainer& container, std::uint32_t index);
    bool destroy(CK_OBJECT_HANDLE object);

    const int tokenType_;
    P11Module module_;
    std::string serial_;  // of the token to which it is logged in
    CK_SESSION_HANDLE session_ = 0;
    std::vector<Key> keys_;  // what the last reading found, until something changes
};
