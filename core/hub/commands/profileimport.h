// What imports of profiles have in common, whichever generation of gateways they are for.
#pragma once

#include <cstdint>
#include <list>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <utility>

#include "core/hub/hui.h"
#include "k3crypto/auth/seccontainer.h"

namespace UserInterface {

/// Throws for what is no port: the profile is refused.
std::uint16_t portIn(const nlohmann::json& value);

/// The steps in the order in which they are taken, after everything has been read. Each answers 0
/// or the code that ends the import.
class HUI::ProfileImport {
public:
    ProfileImport(HUI& hub, ParameterBag& bag) : hub_(hub), bag_(bag) {}

    /// Has the user complete the profile. `wanted` as in fillImportedProfileParams; the proposed
    /// name counts unless the bag brings one.
    int complete(const std::string& name, unsigned int wanted);
    /// Stores the user's certificate, and its private key if there is one, where the user wants it.
    int storeIdentity(const SecContainer& certificate, const SecContainer& key,
                      const std::string& keyName);
    /// A password or PIN of the bag, which is marked to be stored if the bag says so.
    int take(ParameterType id, KvrPasswd& secret, _Account::Field field);
    /// Stores the profile, and then does what it wishes for, whatever becomes of that.
    int save();

    _Account profile;
    // Its wishes.
    bool isDefault = false;
    /// No more than 50 gateways: each takes longer than the one before, and the user is asked about
    /// one that he doesn't know.
    void trustServer(SecContainer certificate) {
        if (servers_.size() < 50) servers_.push_back(std::move(certificate));
    }

private:
    /// Asks again while the name is taken. That has to be settled before anything is stored: the
    /// new key takes the place of the one that profiles with the same certificate have.
    int chooseName();
    void makeDefault();

    HUI& hub_;
    ParameterBag& bag_;
    std::list<SecContainer> servers_;
};

}  // namespace UserInterface
