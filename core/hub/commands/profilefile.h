// Connection profiles as administrators hand them out: files that the user opens with passwords.
#pragma once

#include <nlohmann/json.hpp>
#include <type_traits>
#include <vector>

#include "core/hub/hui.h"
#include "k4proto/import/profile.h"

namespace UserInterface {

/// T tells the generation of the gateways: unsigned char the older ones, char the newer ones.
template <typename T>
class ProfileFile {
public:
    static constexpr bool isOlder = std::is_same_v<T, unsigned char>;

    ProfileFile(std::vector<unsigned char> content, bool isEncrypted)
        : content_(std::move(content)), isEncrypted_(isEncrypted) {}

    /// Reads the profile, with its private key sealed under a new password, which becomes the bag's
    /// KeyPassword. Asks for passwords that the bag lacks or that are wrong, a few times each.
    int open(HUI& hub, ParameterBag& bag);

    k4proto::profile::ProfileAdaptParams<T> params;
    nlohmann::json document;

private:
    using Secret = K4SecContainer;

    int read();
    int read(const Secret& keyPassword, const Secret& newPassword);
    int openFile(HUI& hub, const ParameterBag& bag);
    int openKey(HUI& hub, ParameterBag& bag);

    bool givesUp(HUI& hub);
    bool triesAgain(HUI& hub, unsigned int attempts);

    std::vector<unsigned char> content_;
    bool isEncrypted_;
    Secret password_;  // of the file
    int refusals_ = 0;
};

extern template class ProfileFile<char>;
extern template class ProfileFile<unsigned char>;

}  // namespace UserInterface
