#include "core/keys/storagesmanager.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <exception>
#include <future>
#include <iterator>
#include <mutex>
#include <set>
#include <thread>

#include "common/text.h"
#include "core/keys/pkcs11token.h"
#include "core/keys/rutoken.h"
#include "core/keys/storagekind.h"
#include "core/log/log.h"
#include "core/messages/key.h"

namespace {

using List = std::vector<StoragesManager::StorageInfo>;

/// Cards and, unless `cardsOnly`, tokens. Their service may be there and never say a word, which
/// nothing ends. So a thread of its own asks, and until it is done with a late answer nobody else
/// waits for one.
List askCards(bool cardsOnly) {
    using namespace std::chrono_literals;
    static std::mutex mutex;
    static std::future<List> late;
    {
        const std::scoped_lock guard(mutex);
        if (late.valid() && late.wait_for(0s) != std::future_status::ready) return {};
    }
    std::packaged_task<List()> task([cardsOnly] {
        List found;
        StoragesManager::getRutokenStoragesList(found);
        if (!cardsOnly) StoragesManager::getTokenStoragesList(found);
        return found;
    });
    auto answer = task.get_future();
    std::thread asking(std::move(task));
    if (answer.wait_for(10s) == std::future_status::ready) {
        asking.join();
        return answer.get();
    }
    asking.detach();
    kvr::log::error("The service for cards and tokens does not answer");
    const std::scoped_lock guard(mutex);
    late = std::move(answer);
    return {};
}

/// The serial number in a name's brackets, without what the drivers write differently.
std::string serialKey(const std::string& name) {
    const std::size_t open = name.rfind('['), close = name.rfind(']');
    if (open == name.npos || close == name.npos || close < open) return name;
    std::string key = name.substr(open + 1, close - open - 1);
    std::erase(key, ':');
    key.erase(key.find_last_not_of(' ') + 1);
    key.erase(0, key.find_first_not_of(" 0"));
    for (char& c : key) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    return key;
}

}  // namespace

unsigned StoragesManager::getStoragesList(std::vector<StorageInfo>& list, bool removableOnly) {
    list.clear();
    if (!removableOnly)
        list.push_back(fillStorageInfo(KeyStorage::FS, "", kvr::messages::system_key_storage()));
    getUsbStoragesList(list);
    std::ranges::move(askCards(removableOnly), std::back_inserter(list));
    makeUniqueStoragesList(list);
    return static_cast<unsigned>(list.size());
}

unsigned StoragesManager::getRutokenStoragesList(std::vector<StorageInfo>& list) {
    const auto serials = RuToken::readerList();
    for (const std::string& serial : serials)
        list.push_back(
            fillStorageInfo(KeyStorage::RUTOKEN, serial, RuToken::printableName(serial)));
    return static_cast<unsigned>(serials.size());
}

unsigned StoragesManager::getTokenStoragesList(std::vector<StorageInfo>& list) {
    const std::size_t before = list.size();
    for (const StorageKind& kind : storageKinds) {
        if (!kind.isToken()) continue;
        try {
            for (const auto& [serial, model] : PKCS11Token(tokenFamily(kind.type)).getTokensList())
                list.push_back(fillStorageInfo(kind.type, serial,
                                               kvr::printable(model + " [ " + serial + " ]")));
        } catch (const std::exception& error) {
            kvr::log::error("StoragesManager::getTokenStoragesList: Exception: %s") % error.what();
        }
    }
    return static_cast<unsigned>(list.size() - before);
}

bool StoragesManager::isPluggedIn(StorageType type, const std::string& serial) {
    return std::ranges::any_of(askCards(false), [&](const StorageInfo& storage) {
        return storage.type == type && storage.mountPoint == serial;
    });
}

void StoragesManager::makeUniqueStoragesList(std::vector<StorageInfo>& list) {
    std::set<std::string> cards;
    for (const StorageInfo& storage : list)
        if (storage.type == KeyStorage::RUTOKEN) cards.insert(serialKey(storage.printableName));
    std::erase_if(list, [&](const StorageInfo& storage) {
        return storage.type == KeyStorage::RUTOKEN_P11 &&
               cards.contains(serialKey(storage.printableName));
    });
}
