// Entropy from the keyboard of a terminal: the user types the symbols asked for, and the moments of
// the key presses go to the random generator until it has enough.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/api.h"
#include "core/request/rdtscreader.h"
#include "k4proto/keys/scontainer.h"

namespace ConsoleEntropy {

inline constexpr const char* DEFAULT_CONSOLE_ALPHABET = "abcdefghijklmnopqrstuvwxyz0123456789";

/// Made for one collection. The collecting functions return 0 and a seed of 40 bytes, or a code of
/// the message catalogue:
///   keyNotGenerated  the clock of this machine is of no use, or the generator refuses,
///   poorEntropy  the generator has locked itself after too many poor samples,
///   terminatedByUser  input has ended.
class KVR_API ConsoleEntropyGenerator {
public:
    /// The symbols that may be asked for, at least one.
    void setAlphabet(const std::string& alphabet) { alphabet_ = alphabet; }

    /// Starts a new GOST generator for keys, requests and imports.
    int fillEntropyV4(std::string& seed);
    /// Fills the generator of the older gateways' cryptography.
    int fillEntropyV3(std::string& seed);
    /// The module's generator cannot be reached: always varnakNotReached.
    int fillEntropyV4FromVarnak(K4MaskedSecContainer<40>& seed);

    /// One byte for each symbol typed. Empty after a wrong key, or when input has ended.
    std::vector<unsigned char> generateEntropy(int count);

private:
    enum class Answer { Right, Wrong, None };

    template <typename Generator>
    int fill(std::string& seed);
    Answer requestRandomAlphabetSymbol();

    std::string alphabet_ = DEFAULT_CONSOLE_ALPHABET;
    RdtscReader counter_;
    std::uint64_t lastValue_ = 0;  // at the last right key
    bool ended_ = false;
};

}  // namespace ConsoleEntropy
