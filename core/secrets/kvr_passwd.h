// A password or PIN as profiles, key storages and front ends hold it: masked in memory.
#pragma once

#include "common/api.h"
#include "core/secrets/kvr_mask_scontainer.h"

class KVR_API KvrPasswd {
public:
    static constexpr std::size_t capacity = 65;

    KvrPasswd() = default;  // empty
    KvrPasswd(const KvrPasswd& other);
    KvrPasswd& operator=(const KvrPasswd& other);

    /// False, and nothing changed, when there are more bytes than fit: a password is never cut.
    bool assign(const unsigned char* bytes, std::size_t size);
    bool assign(const KvrSecContainer& bytes) { return assign(bytes.data(), bytes.size()); }
    /// Exactly the password's bytes.
    void getPasswdContainer(KvrSecContainer& out) const;
    /// The password combined with the shared password mask.
    void getConstMaskedPasswdContainer(KvrSecContainer& out) const;
    void wipe();
    bool isEmpty() const { return size_ == 0; }

private:
    KvrMaskedSecContainer<capacity> bytes_;
    std::size_t size_ = 0;
};

/// XORs with the decoded Base64 mask, again and again from its start. The same call undoes it.
KVR_API std::string applyMask(const std::string& text, const std::string& mask);
KVR_API KvrSecContainer applyMask(const KvrSecContainer& bytes, const std::string& mask);
