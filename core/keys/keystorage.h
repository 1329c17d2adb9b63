// Where private keys are kept: folders of files, Rutoken cards and PKCS#11 tokens, all used the
// same way.
//
// A storage holds numbered containers. A container is its key part, whose size tells which gateways
// it is for, and directly behind it its name, which may be empty.
//
//     std::unique_ptr<KeyStorage> storage(KeyStorage::Open(context, path, pin, type));
//     if (!storage) return keyStorageNotOpened;
//
// A storage belongs to one thread. Results are 0 or more for success, otherwise negative codes of
// the message catalogue or of the hardware.
#pragma once

#include <cstdint>
#include <ctime>
#include <list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/api.h"
#include "core/users/context.h"
#include "k3crypto/auth/seccontainer.h"

/// A kind of storage: one of the numbers in KeyStorage. Profiles, certificates' records and
/// messages to the service hold it as 32 bits.
using StorageType = std::int32_t;

class KVR_API KeyStorage {
public:
    enum : StorageType {
        USB_FLASH = 0,  // .kvr/key on a removable disk; keys are also looked for on the others
        RUTOKEN = 1,    // the file system of a Rutoken card
        FS = 2,         // .kvr/key in the home directory or another folder
        IBUTTON = 3,    // touch memory, which no storage opens
        DEFAULT = 4,    // none chosen yet; cannot be opened
        JACARTA = 5,    // a PKCS#11 token, as the next two
        ESMART = 6,
        RUTOKEN_P11 = 7,
        SEED_FS = 8,   // seeds of profiles that log in without a certificate
        TLS_CA = 9,    // the machine's own keys
        TLS_RES = 10,  // keys of protected resources
    };

    enum keyPassExpStatus : std::int32_t {
        KEY_PASS_OK = 0,         // 15 days or more are left
        KEY_PASS_WARNING = 1,    // 8 to 14
        KEY_PASS_CRITICAL = 2,   // 1 to 7
        KEY_PASS_EXPIRED = 3,    // no whole day
        KEY_PASS_UNDEFINED = 4,  // unknown, as in every listing
    };

    /// A container in a listing.
    struct key_param {
        std::string path;  // of an imported container; empty for a numbered one
        std::string name;
        std::int32_t index = -1;
        std::int32_t status = KEY_PASS_UNDEFINED;
    };

    /// Bytes of a key part for the older gateways and of one for the newer ones (PKCS #15).
    static constexpr std::size_t olderKeySize = 120, newerKeySize = 905;
    /// Which of the two a container of that size begins with.
    static constexpr std::size_t keyPartSize(std::size_t container) {
        return container < newerKeySize ? olderKeySize : newerKeySize;
    }
    /// The generation of the gateways that its key is for: 3 or 4.
    static constexpr int generation(std::size_t container) {
        return container < newerKeySize ? 3 : 4;
    }

    /// `path` is what StoragesManager tells of a storage: a mount point or a serial number. Empty
    /// is the home directory of the context's user. Null, and a line in the log, when the storage
    /// cannot be opened; without a PIN, cards and tokens never are, as each try would bring them
    /// closer to being blocked.
    static KeyStorage* Open(PContext context, const std::string& path, std::string_view secret,
                            StorageType type);
    /// The storage that the user's parameters name.
    static KeyStorage* Open(PContext context, std::string_view secret);
    /// The same as delete.
    static void Close(KeyStorage* storage);

    /// Whether storages of that type are cards or tokens.
    static bool needsPin(StorageType type);

    virtual ~KeyStorage() = default;

    /// The new container's index.
    virtual int Add(const SecContainer& container) = 0;
    /// The number of bytes read: all for the length -1, otherwise the first ones.
    virtual int Get(SecContainer& container, int index, int length) = 0;
    /// Replaces a container, which keeps its index. After a failure the old one is still there.
    virtual int Update(const SecContainer& container, int index, int length) = 0;
    virtual int Del(int index) = 0;
    /// The number of indexes.
    virtual int List(std::list<int>& indexes) = 0;
    /// Containers of older formats that lie beside the storage.
    virtual int ImportedList(std::vector<key_param>& list) = 0;
    /// Reads one of them by its path.
    virtual int GetImportedKey(SecContainer& container, const std::string& path) = 0;

    /// What Add takes: a key part with its name. Of a longer name 230 bytes stay, as an older key
    /// part must never grow to the size of the newer ones.
    static SecContainer makeContainer(const SecContainer& keyPart, std::string_view name);

    /// Whether this very storage has the container. A removable disk that is gone still gives those
    /// of others.
    bool holds(int index);
    /// All containers that can be read, with their names.
    std::vector<key_param> containers();
    /// The name of a container, "[ unnamed key ]" in the user's language when it has none. -1:
    /// there is no such container.
    int TakeNameByIndex(std::string& name, int index);
    /// The same for a key part of `offset` bytes, and the text for unnamed ones is in English.
    int TakeNameByIndex(std::string& name, int index, unsigned offset);
    /// False for PKCS #15; true for the older format and for containers that cannot be read.
    bool GetKeyContainerFormat(int index);
    /// The file that the last Add wrote, if it wrote one.
    const std::string& getLastKeyFile() const { return lastKeyFile_; }

    static int string2index(const std::string& text);
    static std::string index2string(int index);  // 10 is "000A"

    /// Appends the containers of a storage. The size of the list, or keyStorageNotOpened.
    static int keyContainerList(PContext context, const std::string& path, StorageType type,
                                std::string_view secret, std::vector<key_param>& list);
    /// The same for containers of older formats, which replace what the list held.
    static int keyImportedContainerList(PContext context, const std::string& path, StorageType type,
                                        std::string_view secret, std::vector<key_param>& list);

    // A key's password expires six months after it was set. Times are those in key containers:
    // seconds of the local clock.

    static long passwdRemainingSeconds(std::time_t set);
    static int passwdRemainingDays(std::time_t set);
    /// Takes a newer key part without a name. -1: it has another size, -2: this is no container,
    /// -3: the password is wrong.
    static long getPasswordSetTime(std::span<const char> container, std::span<const char> password);
    /// `days` stays as it is when the status is undefined.
    static keyPassExpStatus getPasswdExpStatus(std::span<const char> container,
                                               std::span<const char> password, int& days);
    static void MsgKeyPasswdStatusToLog(keyPassExpStatus status, int days, int index);

protected:
    static constexpr int logFacility = 136;  // LOG_LOCAL1, for what concerns keys

    explicit KeyStorage(std::string path) : path_(std::move(path)) {}

    std::string path_;
    std::string lastKeyFile_;
};
