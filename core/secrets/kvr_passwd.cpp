#include "core/secrets/kvr_passwd.h"

#include <algorithm>
#include <span>
#include <stdexcept>

#include "common/base64.h"
#include "common/keyfile.h"

namespace {

void combine(std::span<unsigned char> bytes, const std::string& mask) {
    const std::string decoded = kvr::decode64(mask);
    if (decoded.empty()) throw std::invalid_argument("applyMask: the mask holds no bytes");
    for (std::size_t i = 0; i < bytes.size(); ++i)
        bytes[i] ^= static_cast<unsigned char>(decoded[i % decoded.size()]);
}

}  // namespace

KvrPasswd::KvrPasswd(const KvrPasswd& other) {
    *this = other;
}

KvrPasswd& KvrPasswd::operator=(const KvrPasswd& other) {
    KvrSecContainer plain;
    other.getPasswdContainer(plain);
    assign(plain);
    return *this;
}

bool KvrPasswd::assign(const unsigned char* bytes, std::size_t size) {
    if (size > capacity) return false;
    KvrSecContainer padded(capacity);
    std::copy_n(bytes, size, padded.data());
    bytes_.assign(padded);
    size_ = size;
    return true;
}

void KvrPasswd::getPasswdContainer(KvrSecContainer& out) const {
    KvrSecContainer padded;
    bytes_.body(padded);
    out.assign(padded.data(), size_);
}

void KvrPasswd::getConstMaskedPasswdContainer(KvrSecContainer& out) const {
    KvrSecContainer plain;
    getPasswdContainer(plain);
    out = applyMask(plain, std::string(kvr::keyfile::text("password_mask", 172)));
}

void KvrPasswd::wipe() {
    assign(nullptr, 0);
}

std::string applyMask(const std::string& text, const std::string& mask) {
    std::string out = text;
    combine({reinterpret_cast<unsigned char*>(out.data()), out.size()}, mask);
    return out;
}

KvrSecContainer applyMask(const KvrSecContainer& bytes, const std::string& mask) {
    KvrSecContainer out = bytes;
    combine({out.data(), out.size()}, mask);
    return out;
}
