// The default profile's password, in the user's file ".kvr/dp64".
#include <unistd.h>

#include <algorithm>
#include <optional>
#include <system_error>

#include "common/base64.h"
#include "common/keyfile.h"
#include "common/wipe.h"
#include "core/crypto/twcrypt_wrapper/twcryptwrapper.h"
#include "core/hub/hui.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/users/personals.h"
#include "core/users/safefile.h"
#include "platform/account.h"

namespace UserInterface {

/// Two bytes with the lengths, then the texts. Both empty: nothing.
std::string HUI::constructPassString(const std::string& first, const std::string& second) {
    if (first.empty() && second.empty()) return {};
    return std::string{static_cast<char>(first.size()), static_cast<char>(second.size())} + first +
           second;
}

std::string HUI::constructPassStringMasked(const std::string& first, const std::string& second) {
    return applyMask(constructPassString(first, second),
                     std::string(kvr::keyfile::text("password_mask", 172)));
}

std::string HUI::constructPassStringEncoded(const std::string& first, const std::string& second) {
    std::string pair = constructPassString(first, second);
    const KvrSecContainer plain(pair);
    kvr::wipe(pair);
    KvrSecContainer encrypted;
    if (plain.empty() || TWCryptWrapper::gost15_encrypt_cfb_simple(plain, encrypted) != 0)
        return {};
    return {encrypted.begin(), encrypted.end()};
}

int HUI::setDefaultPasswd(const std::string& first, const std::string& second,
                          const KvrParamsStruct& params) try {
    const std::string path = Personals(username, "").Dp64Path();
    if (params.defAccount.empty()) {
        unlink(path.c_str());
        return 0;
    }
    const std::string encrypted = constructPassStringEncoded(first, second);
    const bool nothing = first.empty() && second.empty();
    // A length has to fit into its byte.
    if ((encrypted.empty() && !nothing) || std::max(first.size(), second.size()) > 255)
        return kvr::result::defaultPasswordNotSaved;

    const platform::Account account(username);
    std::optional<safefile::Owner> owner;
    if (account) owner = {account->pw_uid, account->pw_gid};
    safefile::replaceFile(
        path,
        kvr::encode64({reinterpret_cast<const unsigned char*>(encrypted.data()), encrypted.size()}),
        0600, owner);
    return 0;
} catch (const std::system_error&) {
    kvr::log::debug("failed to open def_passwd_file");
    return kvr::result::defaultPasswordNotSaved;
}

std::pair<std::string, std::string> HUI::getDefaultPasswd(std::string user) const try {
    const std::string path = (user.empty() ? Personals() : Personals(user, "")).Dp64Path();
    const std::string text = safefile::readFile(path);
    const KvrSecContainer encrypted(kvr::decode64(text.substr(0, text.find('\n'))));
    KvrSecContainer plain;
    if (TWCryptWrapper::gost15_decrypt_cfb_simple(encrypted, plain) != 0 || plain.size() < 3)
        return {};
    // The lengths of a damaged file may exceed it.
    const std::size_t room = plain.size() - 2;
    const std::size_t first = std::min<std::size_t>(plain.data()[0], room);
    const std::size_t second = std::min<std::size_t>(plain.data()[1], room - first);
    const auto begin = plain.begin() + 2;
    return {{begin, begin + first}, {begin + first, begin + first + second}};
} catch (const std::system_error&) {
    return {};
}

}  // namespace UserInterface
