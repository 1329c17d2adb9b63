#include "core/config/config.h"
#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

std::optional<_Account> HUI::findProfile(const std::string& name) const try {
    _Account profile(name);
    if (profileStore().GetAccount(profile) < 0) return {};
    return profile;
} catch (const std::runtime_error&) {  // there is no store
    return {};
}

std::string HUI::getProfileLogin(const std::string& name) {
    const auto profile = findProfile(name);
    return profile ? profile->userConfig.login : std::string();
}

constexpr char keys[] = "Finding the keys of profiles";
int HUI::getCertMetaForProfile(const _Account&, CertMetadata&) {
    pending(keys);
}
int HUI::getCertMetaForProfile(const std::string&, CertMetadata&) {
    pending(keys);
}
int HUI::getKeyStorTypeForProfile(const _Account&) {
    pending(keys);
}
int HUI::getKeyStorTypeForProfile(const std::string&) {
    pending(keys);
}
ProfileKeyParams HUI::getKeyParamsForProfile(const _Account&) {
    pending(keys);
}
ProfileKeyParams HUI::getKeyParamsForProfile(const std::string&) {
    pending(keys);
}
std::string HUI::getKeyStorNameForProfile(const _Account&) {
    pending(keys);
}
std::string HUI::getKeyStorNameForProfile(const std::string&) {
    pending(keys);
}
std::string HUI::getKeyContNameForProfile(const _Account&) {
    pending(keys);
}
std::string HUI::getKeyContNameForProfile(const std::string&) {
    pending(keys);
}
int HUI::getProfileStatus(const _Account&) {
    pending(keys);
}
std::string HUI::formatAsInfo(DistinguishedName) const {
    pending(keys);
}
bool HUI::isToken(std::int32_t) {
    pending(keys);
}

}  // namespace UserInterface
