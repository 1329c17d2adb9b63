#include "core/console/questions.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <cstdlib>
#include <iostream>
#include <vector>

#include "common/wipe.h"
#include "core/console/terminal.h"
#include "core/keys/storagesmanager.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"

using namespace kvr;

static constexpr int longestPin = 32;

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
    if (!Input(prompt, answer, mandatory, longestAnswer)) return kvr::result::terminatedByUser;
    boost::to_lower(answer, std::locale::classic());
    return defaultYes ? answer != "n" && answer != "no" : answer == "y" || answer == "yes";
}

int GetKeyStorage(std::string& path, std::string& pin, bool forImport) {
    std::vector<StoragesManager::StorageInfo> storages;
    std::string answer;
    std::size_t number;
    do {
        StoragesManager::getStoragesList(storages, forImport);
        std::cout << messages::refresh() << " - 0\n";
        for (std::size_t i = 0; i < storages.size(); ++i)
            std::cout << storages[i].printableName << " - " << i + 1 << '\n';
        const messages::Text question =
            forImport ? messages::select_key_storage_to_import : messages::select_key_storage;
        if (!Input(question(), answer, false, longestAnswer)) return kvr::result::terminatedByUser;
        number = std::strtoul(answer.c_str(), nullptr, 10);
    } while (number < 1 || number > storages.size());

    const auto& chosen = storages[number - 1];
    path = chosen.mountPoint;
    if (KeyStorage::needsPin(chosen.type)) {
        getPin(pin);
        if (pin.empty()) return kvr::result::terminatedByUser;
    }
    return chosen.type;
}
