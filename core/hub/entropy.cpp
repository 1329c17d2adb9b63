// The seed of the random generators, which users renew once a year.
#include <unistd.h>

#include <cstdlib>

#include "core/hub/cfgcommand.h"
#include "core/hub/hui.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"
#include "core/request/entropyseed.h"
#include "core/users/personals.h"
#include "k4proto/keys/twcrypt_random.h"

namespace UserInterface {

namespace {

constexpr std::int64_t secondsADay = 86400;
constexpr int validDays = 365, warningDays = 14;

}  // namespace

bool HUI::isEntropyEnabled() {
    return access("/etc/kvr/rng0", F_OK) != 0;
}

bool HUI::isEntropyEnabledVerbosely() {
    if (isEntropyEnabled()) return true;
    displayMessage(kvr::messages::error_string(kvr::result::entropyDisabled), 3);
    return false;
}

bool HUI::disableEntropy() try {
    return configure({MessageType::DisableEntropy, username, nullptr}) == 0;
} catch (const std::exception&) {
    return false;
}

bool HUI::disableEntropyVerbosely() {
    displayMessage(kvr::messages::error_string(kvr::result::poorEntropy), 3);
    return disableEntropy();
}

std::pair<int, std::string> HUI::tryGenerateEntropy(int rasVersion) {
    if (!isEntropyEnabled()) return {kvr::result::entropyDisabled, {}};
    std::string seed;
    const int result = generateEntropy(seed, rasVersion);
    if (std::abs(result) == -kvr::result::poorEntropy) disableEntropy();
    return {result, std::move(seed)};  // no copy stays behind
}

int HUI::checkEntropySeedValidity() {
    EntropySeedSettings stored(username);
    if (!stored.load()) {
        kvr::log::debug("Failed to load seed from file");
        return -2;
    }
    if (stored.seed.empty()) {
        kvr::log::debug("Seed is empty");
        return -1;
    }
    const std::int64_t age = (Time() - stored.timestamp) / secondsADay;
    if (age < 0) {
        kvr::log::debug("Seed timestamp is in future");
        return -1;
    }
    if (age >= validDays) {
        kvr::log::debug("Seed expired");
        return -1;
    }
    const int left = validDays - static_cast<int>(age);
    if (left > warningDays) return 0;
    kvr::log::debug("Seed will expire in %d days") % left;
    return left;
}

int HUI::updateEntropySeed() {
    auto [result, seed] = tryGenerateEntropy(4);
    if (result == 0) {
        EntropySeedSettings fresh(username);
        fresh.seed.swap(seed);
        fresh.timestamp = Time();
        if (!fresh.save()) result = kvr::result::noEntropy;
    }
    if (result != 0) kvr::log::debug("Failed to update seed");
    return result;
}

bool HUI::setSeedIntoConnectionRandom() {
    EntropySeedSettings stored(username);
    if (!stored.load()) {
        kvr::log::debug("Cannot set seed into connection random: Entropy seed is empty");
        return false;
    }
    K4SecContainer next;
    if (crypto::getConnectionRandom()->setCustomSeed(K4SecContainer(stored.seed), next))
        return true;
    kvr::log::debug("Failed to set seed into connection random");
    return false;
}

int HUI::clearVarnakDefPasswords() {
    return Personals::IsRoot() ? kvr::result::varnakNotReached : kvr::result::needsRoot;
}

}  // namespace UserInterface
