#include "core/hub/commands/pending.h"
#include "core/hub/hui.h"

namespace UserInterface {

#define P(what) \
    { pending(what); }
void HUI::correctPasswdOnRequest(const Message&, PasswordType)
    P("Corrected passwords") void HUI::printMessage(unsigned int, const Message&)
        P("Texts of the service") int HUI::AppendLog(std::int32_t, const std::string&)
            P("Logging at the service") void HUI::remember(const Message&)
                P("Statistics") int HUI::configure(int, const nlohmann::json&)
                    P("Configuring the machine") int HUI::getKeyStorTypeForProfile(const _Account&)
                        P("Profile lookups") int HUI::getKeyStorTypeForProfile(const std::string&)
                            P("Profile lookups") ProfileKeyParams
    HUI::getKeyParamsForProfile(const _Account&)
        P("Profile lookups") ProfileKeyParams HUI::getKeyParamsForProfile(const std::string&)
            P("Profile lookups") std::string HUI::getKeyStorNameForProfile(const _Account&)
                P("Profile lookups") std::string HUI::getKeyStorNameForProfile(const std::string&)
                    P("Profile lookups") std::string HUI::getKeyContNameForProfile(const _Account&)
                        P("Profile lookups") std::string
    HUI::getKeyContNameForProfile(const std::string&)
        P("Profile lookups") std::string HUI::getProfileLogin(const std::string&)
            P("Profile lookups") int HUI::getCertMetaForProfile(const _Account&, CertMetadata&)
                P("Profile lookups") int HUI::getCertMetaForProfile(const std::string&,
                                                                    CertMetadata&)
                    P("Profile lookups") int HUI::getProfileStatus(const _Account&)
                        P("Profile lookups") std::string HUI::formatAsInfo(DistinguishedName) const
    P("Profile lookups") int HUI::setDefaultPasswd(const std::string&, const std::string&,
                                                   const KvrParamsStruct&) P("The default password")
        std::pair<std::string, std::string> HUI::getDefaultPasswd(std::string) const
    P("The default password") std::string HUI::constructPassString(const std::string&,
                                                                   const std::string&)
        P("The default password") std::string HUI::constructPassStringMasked(const std::string&,
                                                                             const std::string&)
            P("The default password") std::string
    HUI::constructPassStringEncoded(const std::string&, const std::string&)
        P("The default password") bool HUI::isEntropyEnabled()
            P("Randomness") bool HUI::isEntropyEnabledVerbosely()
                P("Randomness") bool HUI::disableEntropy()
                    P("Randomness") bool HUI::disableEntropyVerbosely()
                        P("Randomness") std::pair<int, std::string> HUI::tryGenerateEntropy(int)
                            P("Randomness") int HUI::checkEntropySeedValidity()
                                P("Randomness") int HUI::updateEntropySeed()
                                    P("Randomness") bool HUI::setSeedIntoConnectionRandom()
                                        P("Randomness") int HUI::clearVarnakDefPasswords()
                                            P("Randomness") std::vector<std::string> HUI::splitStr(
                                                const std::string&, const std::string&)
                                                P("Texts") bool HUI::stringContainsOneOf(
                                                    const std::string&, const std::string&)
                                                    P("Texts")

}  // namespace UserInterface
