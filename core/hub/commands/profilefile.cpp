/*
 * Opens a profile file in stages, each of which needs the one before. First everything but the
 * private key is read, with the file's password if it is encrypted; then the certificate is tried
 * and the JSON parsed; only a document that has a key leads to the questions about key passwords.
 * The two read methods hide which generation's decryption is called and answer status codes, by
 * which openFile and openKey decide whether to ask again. refusals_ is shared by both stages.
 */
#include "core/hub/commands/profilefile.h"

#include "common/json.h"
#include "common/wipe.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "k4proto/certificates/cert.h"
#include "k4proto/import/profile_parts.h"

namespace UserInterface {

using kvr::messages::Text;
using namespace k4proto::profile;

namespace {

// Wrong passwords, counted separately for the file and for the key. The fifth one ends the import
// with its status; after the first, 4 are left. A cancelled question uses up none.
constexpr unsigned int tries = 5;

}  // namespace

// The loops depend on two of these codes: openFile asks again on tooManyAttempts, openKey on
// wrongKeyPassword. So a single wrong file password already gives tooManyAttempts, and openFile
// passes it on only when no attempts are left.
int HUI::profileDecryptionCodeToStatus(int error) {
    switch (error) {
        case success:
            return 0;
        case wrongFormat:
            return kvr::result::invalidProfileFile;
        case wrongKeyPassword:
            return kvr::result::wrongKeyPassword;
        case wrongProfilePassword:
            return kvr::result::tooManyAttempts;
        default:
            return kvr::result::profileNotImported;
    }
}

template <typename T>
int ProfileFile<T>::open(HUI& hub, ParameterBag& bag) {
    if (const int status = isEncrypted_ ? openFile(hub, bag) : read()) return status;
    // Tried before the key is touched, so that nobody is asked for key passwords when the
    // certificate can't be loaded. A profile without a certificate passes.
    const auto& certificate = params.userCert;
    if (!certificate.empty() && !crypto::x509Cert().load({certificate.begin(), certificate.end()}))
        return kvr::result::certificateNotLoaded;
    document = kvr::parseJson(params.profileJson);
    // Older documents have the key at auth.user_key, newer ones under keys at the top. Without it
    // the import needs no key password and ends here with 0.
    const nlohmann::json* const owner = isOlder ? find(document, "auth") : &document;
    const bool hasKey = owner && find(*owner, isOlder ? "user_key" : "keys");
    return hasKey ? openKey(hub, bag) : 0;
}

/// All but the private key.
template <typename T>
int ProfileFile<T>::read() {
    int error;
    if constexpr (isOlder)
        error = decryptRasProfileV3NoKey(content_, password_, params);
    else
        error = isEncrypted_ ? decryptRasProfileV4NoKey(content_, password_, params)
                             : decryptRasProfileV4NoKey(content_, params);
    return HUI::profileDecryptionCodeToStatus(error);
}

/// Also the private key. An empty new password leaves the old one.
template <typename T>
int ProfileFile<T>::read(const Secret& keyPassword, const Secret& newPassword) {
    int error;
    if constexpr (isOlder)
        error = decryptRasProfileV3(content_, password_, keyPassword, newPassword,
                                    K4MaskedSecContainer<40>(), params);  // a random seed
    else
        error = isEncrypted_
                    ? decryptRasProfileV4(content_, password_, keyPassword, newPassword, params)
                    : decryptRasProfileV4(content_, keyPassword, newPassword, params);
    return HUI::profileDecryptionCodeToStatus(error);
}

template <typename T>
int ProfileFile<T>::openFile(HUI& hub, const ParameterBag& bag) {
    password_ = Secret(std::string_view(bag.lastStrValue(Param::FilePassword)));
    for (unsigned int attempts = tries;;) {
        if (password_.empty()) {
            kvr::WipedText typed;
            const int result =
                hub.askPassword(typed, kvr::messages::enter_config_file_password(), false, true, 0);
            // A cancelled question that the user takes back starts the loop again with the
            // password still empty, so he is asked anew. If he gives up, the next line answers
            // terminatedByUser.
            if (result == kvr::result::terminatedByUser && !givesUp(hub)) continue;
            if (result != 0) return result;
            password_ = Secret(std::string_view(typed));
        }
        const int status = read();
        if (status != kvr::result::tooManyAttempts || --attempts == 0) return status;
        if (!triesAgain(hub, attempts)) return kvr::result::terminatedByUser;
        // Emptied, as otherwise the next round would try the same wrong password instead of
        // asking.
        password_ = Secret();
    }
}

template <typename T>
int ProfileFile<T>::openKey(HUI& hub, ParameterBag& bag) {
    Secret password(std::string_view(bag.lastStrValue(Param::KeyPassword)));
    for (unsigned int attempts = tries;;) {
        if (password.empty()) {
            const int result = hub.fillKeyPassParam(bag, params.keyName, attempts);
            if (result == kvr::result::terminatedByUser && !givesUp(hub)) continue;
            if (result != 0) return result;
            password = Secret(std::string_view(bag.getStrValue(Param::KeyPassword)));
        }
        // With an empty new password this only tests the old one. The new one is asked for after
        // it has passed.
        const int status = read(password, {});
        if (status == 0) break;
        if (status != kvr::result::wrongKeyPassword || --attempts == 0) return status;
        // For older profiles there is no question in between: the next round asks for the password
        // at once and hands over the attempts left.
        if (!isOlder && !triesAgain(hub, attempts)) return kvr::result::terminatedByUser;
        password = Secret();
    }

    // Not bounded by `tries`: it ends with an answer, another error or givesUp.
    for (;;) {
        const int result = hub.fillNewKeyPassParam(bag, params.keyName);
        if (result == 0) break;
        if (result != kvr::result::terminatedByUser || givesUp(hub)) return result;
    }
    const std::string& renewed = bag.getStrValue(Param::NewKeyPassword);
    if (renewed.size() > KvrPasswd::capacity)
        return kvr::result::passwordTooLong;  // no connection could use it
    if (isOlder) {
        kvr::WipedText entropy;
        if (const int result = hub.generateEntropy(entropy, 4)) return result;
    }
    // Reads the content a second time, now to have the key in params sealed under the new
    // password.
    if (const int status = read(password, Secret(std::string_view(renewed)))) return status;
    // ProfileImport::take looks for the key's password under this id, so the new one has to take
    // the place of the old.
    bag.delParam(Param::KeyPassword);
    bag.setParam(Param::KeyPassword, renewed);
    return 0;
}

/// After a refused question. Who refuses this one again and again is not there.
template <typename T>
bool ProfileFile<T>::givesUp(HUI& hub) {
    const char* const question = Text(
        "Attention! Canceling the password entry will cancel the configuration import. Do you want "
        "to continue?")();
    // Any answer but 0 agrees to cancel. An answer of 0 goes on with the import and is counted;
    // the tenth, over the file and the key together, counts as giving up.
    return hub.askYesNo(question, false) != 0 || ++refusals_ == 10;
}

// A refusal to repeat is confirmed through givesUp. If the user takes it back there, the next
// attempt follows as if he had agreed.
template <typename T>
bool ProfileFile<T>::triesAgain(HUI& hub, unsigned int attempts) {
    const std::string question =
        Text("Failed to import configuration. Invalid password. Repeat? Attempts left:")();
    return hub.askYesNo(question + " " + std::to_string(attempts), false) != 0 || !givesUp(hub);
}

// The header declares these two as extern, so their members are compiled here alone. Another T
// would need a line in both places.
template class ProfileFile<char>;
template class ProfileFile<unsigned char>;

}  // namespace UserInterface
