#include "core/certs/certstorage.h"

#include <cerrno>
#include <filesystem>
#include <optional>
#include <string_view>

#include "core/certs/crlviewer.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/misc.h"
#include "core/users/personals.h"
#include "core/users/safefile.h"
#include "k4proto/certificates/cert.h"
#include "k4proto/certificates/p7b.h"

using namespace kvr;
namespace fs = std::filesystem;

namespace {

constexpr int capacity = 1000;

bool exists(const std::string& path) {
    std::error_code error;
    return fs::exists(path, error);
}

std::string_view text(const SecContainer& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::optional<SecContainer> read(const std::string& path) {
    try {
        return SecContainer(
            std::string_view(safefile::readRegularFile(path, safefile::treeOwner(path))));
    } catch (const safefile::OpenError& error) {
        const bool missing = error.code() == std::errc::no_such_file_or_directory;
        log::debug(missing ? "cant determine size of file %s" : "cant open file %s") % path;
    } catch (const std::exception&) {
        log::debug("cant read data from file %s") % path;
    }
    return {};
}

bool write(const std::string& path, const SecContainer& bytes) {
    try {
        safefile::replaceFile(path, text(bytes), 0644, safefile::treeOwner(path));
        return true;
    } catch (const safefile::OpenError&) {
        log::debug("cant create file %s") % path;
    } catch (const std::exception&) {
        log::debug("cant write data to file %s") % path;
    }
    return false;
}

/// The index that a name stands for, such as 10 for "000a".
std::optional<int> indexOf(const std::string& name) {
    try {
        std::size_t end;
        const int index = std::stoi(name, &end, 16);
        if (end == name.size() && index >= 0 && index < capacity) return index;
    } catch (const std::logic_error&) {
    }
    return {};
}

/// The same for a certificate in DER and in PEM. Empty when it is neither certificate nor bundle.
std::vector<char> comparable(const SecContainer& object) {
    const std::vector<char> bytes(object.data(), object.data() + object.size());
    if (crypto::x509Cert certificate; certificate.load(bytes)) return certificate.getDer();
    if (crypto::p7b bundle; bundle.load(bytes)) return bundle.getBinary();
    return {};
}

/// Removes an entry's folder with its files, and with the copies of them that killed writers left.
/// False, and errno, when that fails.
bool removeFolder(const std::string& folder) {
    const auto owner = safefile::treeOwner(folder + "/");
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error))
        if (!safefile::removeEntry(entry->path(), owner)) return false;
    return safefile::removeEntry(folder, owner);
}

constexpr char unfinished[] = ".new.";  // begins the names of entries that nobody may see yet

/// A folder with one subfolder for each entry, "0000" to "03e7", which holds the files "cert" and
/// "meta".
class CertStorageFS final : public CertStorage {
public:
    CertStorageFS(std::string folder, std::size_t largest)
        : folder_(std::move(folder)), largest_(largest) {}

    int Add(const SecContainer& object) override;
    int Add(const Cert& certificate) override { return Add(SecContainer(certificate.der())); }
    int Replace(int index, const SecContainer& object) override;
    int Del(int index) override;
    int List(std::list<int>& out) override;
    int getContainer(SecContainer& out, int index) override;
    SecContainer getContainer(const std::string& path) override {
        return read(path).value_or(SecContainer());
    }
    int getCertFilePath(int index, std::string& out) override;
    int Get(Cert& out, int index, int kind) override;
    int SetMeta(const CertMetadata& metadata, int index) override;
    int GetMeta(CertMetadata& out, int index) override;
    int getCertIndex(const SecContainer& object) override;

private:
    std::string entry(int index) const { return folder_ + "/" + indexToString(index); }
    bool hasFolder() const;
    bool hasEntry(int index) const;
    void removeRemains() const;
    int place(const std::string& prepared);

    std::string folder_;
    std::size_t largest_;  // entry; longer ones are neither stored nor read
};

bool CertStorageFS::hasFolder() const {
    if (exists(folder_)) return true;
    log::debug("storage_dir %s not found") % folder_;
    return false;
}

bool CertStorageFS::hasEntry(int index) const {
    if (!hasFolder()) return false;
    if (index < 0)
        log::debug("error getting container with index = %d\n") % index;
    else if (exists(entry(index)))
        return true;
    else
        log::debug("cant find %s") % entry(index);
    return false;
}

int CertStorageFS::Add(const SecContainer& object) {
    if (!hasFolder() || object.size() > largest_) return kvr::result::unknownError;
    removeRemains();
    // Others see the entry once it is whole.
    const std::string prepared = folder_ + "/" + safefile::unfinishedName(unfinished);
    int index = -14;
    if (!safefile::createDir(prepared, 0755, safefile::treeOwner(prepared)))
        log::debug("cant create %s") % prepared;
    else if (write(prepared + "/cert", object))
        index = place(prepared);
    if (index < 0) removeFolder(prepared);
    return index;
}

/// Removes what killed writers left.
void CertStorageFS::removeRemains() const {
    std::error_code error;
    for (fs::directory_iterator entry(folder_, error), end; !error && entry != end;
         entry.increment(error))
        if (safefile::isAbandoned(entry->path().filename(), unfinished))
            removeFolder(entry->path());
}

/// Gives a finished entry the lowest free index.
int CertStorageFS::place(const std::string& prepared) {
    for (int index = 0; index < capacity; ++index) {
        // Renaming fails when somebody else has just taken the index.
        if (!exists(entry(index)) &&
            safefile::renameEntry(prepared, entry(index), safefile::treeOwner(prepared)))
            return index;
    }
    log::debug("no room in certstorage");
    return -1;
}

int CertStorageFS::Replace(int index, const SecContainer& object) {
    std::string path;
    if (getCertFilePath(index, path) != 0 || object.size() > largest_) return -2;
    return write(path, object) ? index : kvr::result::unknownError;
}

int CertStorageFS::Del(int index) {
    if (!hasEntry(index)) return kvr::result::entryNotFound;
    return removeFolder(entry(index)) ? 0 : -errno;
}

int CertStorageFS::List(std::list<int>& out) {
    out.clear();
    std::error_code error;
    for (fs::directory_iterator entry(folder_, error), end; !error && entry != end;
         entry.increment(error)) {
        if (const auto index = indexOf(entry->path().filename())) out.push_back(*index);
    }
    if (error) {
        log::debug("storage_dir %s not found") % folder_;
        return -1;
    }
    out.sort();
    out.unique();  // several names may stand for one
    return static_cast<int>(out.size());
}

int CertStorageFS::getContainer(SecContainer& out, int index) {
    if (!hasEntry(index)) return -1;
    auto object = read(entry(index) + "/cert");
    if (!object || object->size() > largest_) return -1;
    out = std::move(*object);
    return 0;
}

int CertStorageFS::getCertFilePath(int index, std::string& out) {
    if (!hasEntry(index)) return -1;
    out = entry(index) + "/cert";
    if (exists(out)) return 0;
    log::debug("cant determine size of file %s") % out;
    return -1;
}

int CertStorageFS::Get(Cert& out, int index, int kind) {
    constexpr const char* failures[] = {"cant parce cert", "cant parce AS cert", "cant parce CA"};
    SecContainer object;
    if (getContainer(object, index) != 0) {
        log::debug("cant get cert container");
        return -1;
    }
    if (kind < 0 || kind >= static_cast<int>(std::size(failures))) return -1;
    const Cert certificate(object);
    if (!certificate.IsValid()) {
        log::debug(failures[kind]);
        return -1;
    }
    out = certificate;
    return 0;
}

int CertStorageFS::SetMeta(const CertMetadata& metadata, int index) {
    if (!hasFolder()) return kvr::result::unknownError;
    if (!hasEntry(index)) return -1;
    return write(entry(index) + "/meta", metadata) ? 0 : kvr::result::unknownError;
}

int CertStorageFS::GetMeta(CertMetadata& out, int index) {
    if (!hasEntry(index)) return -1;
    const auto bytes = read(entry(index) + "/meta");
    if (!bytes) return -1;
    out = CertMetadata(*bytes);
    return 0;
}

int CertStorageFS::getCertIndex(const SecContainer& object) {
    const auto wanted = comparable(object);
    std::list<int> indexes;
    if (wanted.empty() || List(indexes) < 0) return -2;
    for (const int index : indexes) {
        SecContainer stored;
        if (getContainer(stored, index) == 0 && comparable(stored) == wanted) return index;
    }
    return -2;
}

// Users may store anything, and to understand a certificate takes ten times its room.
constexpr std::size_t largestOfUsers = 1 << 20;

/// Where a user's certificates are, relative to the home directory, and the machine's.
constexpr struct {
    const char* path;
    bool isUsers;
} folders[] = {
    {"/.kvr/cert/user", true}, {"/.kvr/cert/as", true},        {"/etc/kvr/cert/ca", false},
    {"/.kvr/cert/res", true},  {"/etc/kvr/cert/tlsca", false}, {"/etc/kvr/cert/crl", false},
};

}  // namespace

CertStorage* CertStorage::Open(const PContext& context, CertType type) {
    return Open(context->username, type);
}

CertStorage* CertStorage::Open(const std::string& user, CertType type) {
    if (type < 0 || type >= static_cast<int>(std::size(folders))) return nullptr;
    const auto [path, isUsers] = folders[type];
    const std::string home = isUsers ? Personals::HomeDir(user) : "";
    if (isUsers && home.empty()) return nullptr;
    return new CertStorageFS(home + path, isUsers ? largestOfUsers : safefile::longestFile);
}

void CertStorage::Close(CertStorage* store) {
    delete store;
}

int CertStorage::Find(const CrlViewer& crl) {
    std::list<int> indexes;
    List(indexes);
    for (const int index : indexes) {
        SecContainer stored;
        if (getContainer(stored, index) == 0 &&
            CrlViewer(stored.data(), static_cast<unsigned>(stored.size())).hasSameSource(crl))
            return index;
    }
    return -1;
}
