/*
 * Turns timed key presses into a seed. Both fill functions run one template, which starts the
 * counter, then asks for random symbols one at a time and feeds a generator until it is ready. The
 * two generator structs offer the same members, so the loop is the same for either cryptography.
 * lastValue_ and ended_ carry the last reading and the reason for an empty result from one step to
 * the next. The dialog is redrawn in place, so newlines and upward moves must stay in balance.
 */
#include "core/request/consoleentropy.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <optional>
#include <stdexcept>
#include <thread>

#include "common/wipe.h"
#include "core/console/questions.h"
#include "core/console/terminal.h"
#include "core/cryptoloader.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "k3proto/services.h"
#include "k4proto/keys/twcrypt_random.h"

using namespace kvr;
using namespace std::chrono_literals;

namespace ConsoleEntropy {
namespace {

// What the terminal does at these sequences
constexpr const char* lineUp = "\033[A";
constexpr const char* clearLine = "\033[2K";
constexpr const char* green = "\033[32m";
constexpr const char* plain = "\033[39m";
/// Removes the prompt, the readiness and the heading with the line above it.
constexpr const char* clearDialog = "\033[B\033[2K\033[A\033[2K\033[A\033[2K\033[A\033[2K\033[80D";

// The two generators, which are filled the same way.

struct K4Generator {
    static constexpr const char* headingEnd = "";

    std::shared_ptr<crypto::randomInterface> random = crypto::getGostRandom(true);
    K4MaskedSecContainer<40> next;
    // The generator estimates little entropy at first. Every right key shows all the same.
    int shown = 0;

    bool isReady() const { return random->isReady(); }
    int percent() const { return std::max(random->getReadyPercent(), shown); }
    int add(unsigned char sample) {
        const int status = random->addEntropy({{1, &sample, 8}}, next);
        if (status) return status == 1 ? kvr::result::poorEntropy : kvr::result::keyNotGenerated;
        // Two points for each accepted key up to 66, reached after 33 keys; from there only the
        // generator's own figure can raise the display.
        if (shown < 66) shown += 2;
        return 0;
    }
    void revoke() {
        random->revokeLastEntropy();
        if (shown > 1) shown -= 2;
    }
    void takeSeed(std::string& seed) const {
        const K4SecContainer plain = next.body();
        seed.assign(plain.begin(), plain.end());
    }
};

struct K3Generator {
    static constexpr const char* headingEnd = ":";

    // Declared first, so it is constructed before the constructor's body calls K3Proto and
    // destroyed after the other members.
    const CryptoLoader::Use library;
    std::string next;

    // No generator object is held here, so entropy left from an earlier collection has to be
    // dropped first.
    K3Generator() { K3Proto::Random::revokeAllEntropy(); }
    ~K3Generator() { wipe(next); }

    bool isReady() const { return K3Proto::Random::isReady(); }
    int percent() const { return K3Proto::Random::getReadyPercent(); }
    int add(unsigned char sample) {
        return K3Proto::Random::addEntropy({{1, &sample, 8}}, &next) ? kvr::result::keyNotGenerated
                                                                     : 0;
    }
    void revoke() { K3Proto::Random::revokeLastEntropy(); }
    void takeSeed(std::string& seed) const { seed = next; }
};

}  // namespace

ConsoleEntropyGenerator::Answer ConsoleEntropyGenerator::requestRandomAlphabetSymbol() {
    const auto size = static_cast<std::uint32_t>(alphabet_.size());
    const char symbol = alphabet_[arc4random_uniform(size)];
    std::cout << messages::enter_symbol() << " '" << symbol << "'\n" << clearLine;
    const std::optional<char> key = terminal::readKey();
    if (!key) return Answer::None;
    return *key == symbol ? Answer::Right : Answer::Wrong;
}

std::vector<unsigned char> ConsoleEntropyGenerator::generateEntropy(int count) {
    std::vector<unsigned char> samples;
    for (int i = 0; i < count; ++i) {
        const Answer answer = requestRandomAlphabetSymbol();
        // An empty result has two causes; this flag lets fill() tell the end of input from a wrong
        // key.
        ended_ = answer == Answer::None;
        if (answer != Answer::Right) return {};
        std::this_thread::sleep_for(5ms + arc4random_uniform(5000) * 1us);
        if (i + 1 < count) std::cout << lineUp;
        const std::uint64_t value = counter_.value();
        // The cast keeps the low eight bits of the difference: 1000 after 700 gives 300, stored as
        // 44.
        samples.push_back(static_cast<unsigned char>(value - lastValue_));
        lastValue_ = value;
    }
    return samples;
}

template <typename Generator>
int ConsoleEntropyGenerator::fill(std::string& seed) try {
    counter_.start();
    // Read after start(), which may change how many bits value() shifts away; readings with
    // different shifts can't be subtracted.
    lastValue_ = counter_.value();
    if (!counter_.can_be_used()) return kvr::result::keyNotGenerated;

    Generator generator;
    std::cout << messages::enter_entropy() << generator.headingEnd << '\n';
    while (!generator.isReady()) {
        std::cout << clearLine << messages::random_readiness() << " - " << green
                  << generator.percent() << '%' << plain << '\n';
        const auto samples = generateEntropy(1);
        // Must come before the test for an empty result, or the end of input would count as a
        // wrong key and the loop would go on asking.
        if (ended_) return kvr::result::terminatedByUser;
        if (samples.empty())
            generator.revoke();
        else if (const int error = generator.add(samples.front()))
            return error;
        // Back over the prompt and the readiness, so that the next round overwrites both.
        std::cout << lineUp << lineUp;
    }
    // The caller's string is first touched here, so the error returns above leave it as it was.
    generator.takeSeed(seed);
    std::cout << clearDialog << '\n' << messages::random_ready() << std::endl;
    return 0;
} catch (const std::runtime_error&) {
    return kvr::result::keyNotGenerated;
}

int ConsoleEntropyGenerator::fillEntropyV4(std::string& seed) {
    return fill<K4Generator>(seed);
}

int ConsoleEntropyGenerator::fillEntropyV3(std::string& seed) {
    return fill<K3Generator>(seed);
}

int ConsoleEntropyGenerator::fillEntropyV4FromVarnak(K4MaskedSecContainer<40>&) {
    return kvr::result::varnakNotReached;
}

}  // namespace ConsoleEntropy
