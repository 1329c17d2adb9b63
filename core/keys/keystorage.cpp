#include "core/keys/keystorage.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <stdexcept>

#include "common/text.h"
#include "core/config/config.h"
#include "core/keys/keystoragefs.h"
#include "core/keys/keystoragepkcs11.h"
#include "core/keys/keystoragerutoken.h"
#include "core/keys/storagekind.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/key.h"
#include "core/users/personals.h"
#include "k3crypto/console.h"

namespace log = kvr::log;

namespace {

constexpr int failed = -1;

std::unique_ptr<KeyStorage> makeStorage(const std::string& user, const std::string& path,
                                        std::string_view secret, StorageType type) {
    // Each try with a wrong PIN brings a token closer to being blocked.
    if (KeyStorage::needsPin(type) && secret.empty()) throw std::runtime_error("no PIN");
    switch (type) {
        case KeyStorage::USB_FLASH:
        case KeyStorage::FS:
            return std::make_unique<KeyStorageFS>(Personals(user, path).KeyPath(), type);
        case KeyStorage::SEED_FS:
            return std::make_unique<KeyStorageFS>(Personals(user, "").SeedPath(), type);
        case KeyStorage::TLS_CA:
            return std::make_unique<KeyStorageFS>(KvrParamsStruct().keyStorePath, type);
        case KeyStorage::TLS_RES:
            return std::make_unique<KeyStorageFS>(Personals(user, path).KeyResPath(), type);
        case KeyStorage::RUTOKEN:
            return std::make_unique<KeyStorageRuToken>(path, secret);
        default:
            if (!storageKind(type).isToken()) return nullptr;
            return std::make_unique<KeyStoragePKCS11>(path, secret, tokenFamily(type));
    }
}

}  // namespace

KeyStorage* KeyStorage::Open(PContext context, const std::string& path, std::string_view secret,
                             StorageType type) {
    try {
        if (auto storage = makeStorage(context->username, path, secret, type))
            return storage.release();
        log::error("Cannot open key storage (ks type: %d, path: Unsupported ks type)") % type;
    } catch (const std::exception& error) {
        log::error("Cannot open key storage (ks type: %d, path: %s): %s") % type % path %
            error.what();
    }
    return nullptr;
}

KeyStorage* KeyStorage::Open(PContext context, std::string_view secret) try {
    const Personals user(context->username, "");
    KvrParamsStruct params;
    Config(user.CfgPath()).GetParams(params);
    return IsFS(params.key) ? makeStorage(user.Username(), "", secret, FS).release()
                            : makeStorage(user.Username(), params.key, secret, RUTOKEN).release();
} catch (const std::exception&) {
    return nullptr;
}

bool KeyStorage::needsPin(StorageType type) {
    return storageKind(type).needsPin;
}

void KeyStorage::Close(KeyStorage* storage) {
    delete storage;
}

SecContainer KeyStorage::makeContainer(const SecContainer& keyPart, std::string_view name) {
    SecContainer container = keyPart;
    container.append(SecContainer(kvr::cut(name, 230)));
    return container;
}

bool KeyStorage::holds(int index) {
    std::list<int> indexes;
    List(indexes);
    return std::ranges::count(indexes, index) > 0;
}

std::vector<KeyStorage::key_param> KeyStorage::containers() {
    std::list<int> indexes;
    List(indexes);
    std::vector<key_param> found;
    for (const int index : indexes) {
        std::string name;
        if (TakeNameByIndex(name, index) == 0) found.push_back({"", name, index});
    }
    return found;
}

int KeyStorage::TakeNameByIndex(std::string& name, int index) {
    SecContainer container;
    if (Get(container, index, -1) < 0 || container.size() < olderKeySize) return failed;
    const std::string_view text = container.text().substr(keyPartSize(container.size()));
    name = text.empty() ? kvr::messages::unnamed_key() : kvr::printable(std::string(text));
    return 0;
}

int KeyStorage::TakeNameByIndex(std::string& name, int index, unsigned offset) {
    SecContainer container;
    if (Get(container, index, -1) < 0 || container.size() < offset) return failed;
    const std::string_view text = container.text().substr(offset);
    name = text.empty() ? "[ unnamed key ]" : kvr::printable(std::string(text));
    return 0;
}

bool KeyStorage::GetKeyContainerFormat(int index) {
    SecContainer container;
    return Get(container, index, -1) < static_cast<int>(newerKeySize);
}

int KeyStorage::string2index(const std::string& text) {
    return static_cast<int>(std::strtoul(text.c_str(), nullptr, 16));
}

std::string KeyStorage::index2string(int index) {
    char text[9];
    return {text, static_cast<std::size_t>(std::snprintf(text, sizeof text, "%04X", index))};
}

int KeyStorage::keyContainerList(PContext context, const std::string& path, StorageType type,
                                 std::string_view secret, std::vector<key_param>& list) {
    const std::unique_ptr<KeyStorage> storage(Open(context, path, secret, type));
    if (!storage) return kvr::result::keyStorageNotOpened;
    std::ranges::move(storage->containers(), std::back_inserter(list));
    return static_cast<int>(list.size());
}

int KeyStorage::keyImportedContainerList(PContext context, const std::string& path,
                                         StorageType type, std::string_view secret,
                                         std::vector<key_param>& list) {
    const std::unique_ptr<KeyStorage> storage(Open(context, path, secret, type));
    return storage ? storage->ImportedList(list) : kvr::result::keyStorageNotOpened;
}
