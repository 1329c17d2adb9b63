#include "core/console/questions.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <iostream>

#include "common/wipe.h"
#include "core/console/terminal.h"
#include "core/messages/messages.h"

using namespace kvr;

namespace {

constexpr int longestPin = 32;
constexpr int longestAnswer = 64;

}  // namespace

bool getPasswd(std::string& password) {
    const bool read = terminal::readHiddenLine(password);
    if (input_interruptor <= 0) std::cout << std::endl;  // in place of the one that was typed
    return read;
}

void getPin(std::string& pin) {
    while (pin.empty()) {
        std::cout << messages::enter_pin();
        if (!getPasswd(pin)) return;
        if (pin.size() <= longestPin) continue;
        std::cout << messages::error_pin_too_long(longestPin) << std::endl;
        wipe(pin);
    }
}

bool Input(std::string prompt, std::string& answer, bool mandatory, std::uint32_t maxLength) {
    for (;;) {
        std::cout << prompt << ": ";
        if (!terminal::readLine(answer)) return false;
        if (mandatory && answer.empty())
            std::cout << messages::request_mandatory_field() << std::endl;
        else if (answer.size() <= maxLength)
            return true;
        else
            std::cout << messages::error_name_too_long(static_cast<int>(maxLength)) << std::endl;
    }
}

int askYesNoCli(const std::string& question, bool mandatory, bool defaultYes) {
    std::string answer;
    const std::string prompt = question + ' ' + messages::yes_no_choice(defaultYes);
    if (!Input(prompt, answer, mandatory, longestAnswer)) return terminatedByUser;
    boost::to_lower(answer, std::locale::classic());
    return defaultYes ? answer != "n" && answer != "no" : answer == "y" || answer == "yes";
}
