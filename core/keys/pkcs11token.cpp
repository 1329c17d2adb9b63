/*
 * Finds tokens by serial number and keeps key containers on them as data objects, each with a
 * four-byte index before the container. login opens the session that reading and writing use, and
 * serial_ is empty while there is none. keys_ holds what the last full reading found: readAll
 * fills it, find and freeIndex look in it, and changes clear or renew it. No object is rewritten
 * in place: an update creates a new one and then destroys the old. The methods that callers use
 * lock the module's mutex, and the helpers count on that.
 */
#include "core/keys/pkcs11token.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <thread>

#include "core/keys/p11utils.h"
#include "core/keys/storagekind.h"
#include "core/log/log.h"

using P11Utils::succeeded;

namespace {

constexpr int jaCarta = tokenFamily(KeyStorage::JACARTA),
              rutoken = tokenFamily(KeyStorage::RUTOKEN_P11);
constexpr std::size_t largest = 64 * 1024;  // of what can be a container
constexpr std::size_t indexSize = 4;

using Clock = std::chrono::steady_clock;
// What looks the same for so long is no update at work, even on a slow token or a busy machine.
constexpr std::chrono::seconds longestPause{3};

// What marks an object as a key container. PKCS#11 wants its templates writable.
CK_OBJECT_CLASS objectClass = CKO_DATA;
CK_BBOOL yes = CK_TRUE;
char label[] = "KVR_LINUX_PRIVATE_KEY";

std::array<CK_ATTRIBUTE, 3> mark() {
    // The attributes point at the variables above, which outlive each call. The label goes without
    // its closing zero, since its length is given.
    return {{{CKA_CLASS, &objectClass, sizeof objectClass},
             {CKA_TOKEN, &yes, sizeof yes},
             {CKA_LABEL, label, sizeof label - 1}}};
}

std::string serialNumber(const CK_TOKEN_INFO& info) {
    return P11Utils::CK2string(info.serialNumber, sizeof info.serialNumber);
}

/// A vendor's function that fills a record about a token. The record's first number is its size.
using DescribeToken = CK_RV (*)(CK_SLOT_ID, void*);
struct VendorRecord {
    CK_ULONG size = 240;
    unsigned char bytes[240] = {};
};

}  // namespace

std::vector<CK_SLOT_ID> PKCS11Token::slots() const {
    CK_ULONG count = 0;
    if (!succeeded("C_GetSlotList", module_->C_GetSlotList(CK_TRUE, nullptr, &count))) return {};
    std::vector<CK_SLOT_ID> slots(count);
    // Tokens may come and go between the two calls. Fewer shorten the list below; more make the
    // buffer too small, which gives an empty list.
    if (!succeeded("C_GetSlotList", module_->C_GetSlotList(CK_TRUE, slots.data(), &count)))
        return {};
    slots.resize(std::min<std::size_t>(count, slots.size()));
    return slots;
}

std::map<std::string, std::string> PKCS11Token::getTokensList() const {
    std::map<std::string, std::string> tokens;
    const std::scoped_lock guard(module_.mutex());
    if (!module_.started()) return tokens;
    const auto extended = reinterpret_cast<DescribeToken>(
        tokenType_ == rutoken ? module_.vendorFunction("C_EX_GetTokenInfoExtended") : nullptr);
    const auto record = reinterpret_cast<DescribeToken>(
        tokenType_ == jaCarta ? module_.vendorFunction("JC_GetISD") : nullptr);
    for (const CK_SLOT_ID slot : slots()) {
        CK_TOKEN_INFO info;
        if (!succeeded("C_GetTokenInfo", module_->C_GetTokenInfo(slot, &info)) ||
            !(info.flags & CKF_TOKEN_INITIALIZED))
            continue;
        std::string model = P11Utils::CK2string(info.model, sizeof info.model);
        VendorRecord more;
        // A token that fails this query is left out, while one that fails JC_GetISD keeps its
        // general model.
        if (extended && !succeeded("C_EX_GetTokenInfoExtended", extended(slot, &more))) continue;
        if (record && succeeded("JC_GetISD", record(slot, more.bytes)))
            model = P11Utils::DecryptModel(more.bytes, 32);
        tokens[serialNumber(info)] = model;
    }
    return tokens;
}

// Returns 0, or a number for the step that failed: -1 the module did not start, -3 no session, -4
// login refused, -11 no token with that serial number.
int PKCS11Token::login(const std::string& serial, std::string_view pin) {
    const std::scoped_lock guard(module_.mutex());
    if (!module_.started()) return -1;
    for (const CK_SLOT_ID slot : slots()) {
        CK_TOKEN_INFO info;
        if (!succeeded("C_GetTokenInfo", module_->C_GetTokenInfo(slot, &info)) ||
            serialNumber(info) != serial)
            continue;
        if (!succeeded("C_OpenSession",
                       module_->C_OpenSession(slot, CKF_SERIAL_SESSION | CKF_RW_SESSION, nullptr,
                                              nullptr, &session_)))
            return -3;
        if (!succeeded("C_Login", module_.login(serial, session_, pin))) {
            module_->C_CloseSession(session_);
            return -4;
        }
        // Set only after success, because a filled serial_ tells logout and readOnce that there is
        // a session.
        serial_ = serial;
        return 0;
    }
    return -11;
}

void PKCS11Token::logout() {
    const std::scoped_lock guard(module_.mutex());
    if (serial_.empty()) return;
    // Logging out needs a session, so closing it comes second.
    module_.logout(serial_, session_);
    module_->C_CloseSession(session_);
    serial_.clear();
    keys_.clear();
}

// The result points into keys_ and holds only until that is next read or cleared. Of several keys
// with one index it is the first.
const PKCS11Token::Key* PKCS11Token::find(std::uint32_t index) const {
    const auto key = std::ranges::find(keys_, index, &Key::index);
    return key == keys_.end() ? nullptr : &*key;
}

/// False when there may be more than could be read. What another program takes away meanwhile may
/// have left its place to something that was not in the list yet, so all is read anew. What is
/// still there then, and cannot be read, stays so.
bool PKCS11Token::readAll() {
    std::vector<CK_OBJECT_HANDLE> before;
    for (int tries = 0; tries < 5; ++tries) {
        auto unreadable = readOnce();
        if (unreadable.empty()) return true;
        // Failing twice on object 7 alone gives false after two readings; failing on it once and
        // then on nothing gives true. Either way keys_ holds what the last reading got.
        if (unreadable == before) break;
        before = std::move(unreadable);
    }
    return false;
}

/// Answers what could not be read. CK_INVALID_HANDLE stands for the rest of the list.
std::vector<CK_OBJECT_HANDLE> PKCS11Token::readOnce() {
    keys_.clear();
    if (serial_.empty()) return {CK_INVALID_HANDLE};
    auto wanted = mark();
    if (!succeeded("C_FindObjectsInit",
                   module_->C_FindObjectsInit(session_, wanted.data(), wanted.size())))
        return {CK_INVALID_HANDLE};
    std::vector<CK_OBJECT_HANDLE> objects, unreadable;
    std::array<CK_OBJECT_HANDLE, 64> some;
    CK_ULONG count = 0;
    bool complete;
    while ((complete = succeeded("C_FindObjects", module_->C_FindObjects(session_, some.data(),
                                                                         some.size(), &count))) &&
           count > 0)
        objects.insert(objects.end(), some.begin(), some.begin() + count);
    // A session has one search at a time, so an open one would make the next C_FindObjectsInit
    // fail.
    module_->C_FindObjectsFinal(session_);
    if (!complete) unreadable.push_back(CK_INVALID_HANDLE);

    for (const CK_OBJECT_HANDLE object : objects) {
        const auto get = [&](CK_ATTRIBUTE& value) {
            return succeeded("C_GetAttributeValue",
                             module_->C_GetAttributeValue(session_, object, &value, 1));
        };
        // Without a buffer the first call only tells the length, and the second fills a buffer of
        // that size.
        CK_ATTRIBUTE value{CKA_VALUE, nullptr, 0};
        if (!get(value)) {
            unreadable.push_back(object);
            continue;
        }
        // Such an object is no container, so it is passed over and does not make the reading
        // incomplete. Exactly four bytes are an index with an empty container.
        if (value.ulValueLen < indexSize || value.ulValueLen > largest) continue;
        SecContainer bytes(value.ulValueLen);
        value.pValue = bytes.data();
        if (!get(value)) {
            unreadable.push_back(object);
            continue;
        }
        std::uint32_t index = 0;
        // Low byte first, as create writes it: 0A 01 00 00 is index 266.
        for (std::size_t i = 0; i < indexSize; ++i) index |= bytes.data()[i] << 8 * i;
        keys_.push_back({object, index, {bytes.data() + indexSize, bytes.size() - indexSize}});
    }
    return unreadable;
}

std::vector<std::uint32_t> PKCS11Token::readKvrIndexes() {
    const std::scoped_lock guard(module_.mutex());
    // What could be read is listed even when this gives false, and an index that two objects have
    // comes twice.
    readAll();
    std::vector<std::uint32_t> indexes;
    for (const Key& key : keys_) indexes.push_back(key.index);
    return indexes;
}

std::optional<SecContainer> PKCS11Token::readKvrKey(std::uint32_t index) {
    const std::scoped_lock guard(module_.mutex());
    const Key* key = find(index);
    if (!key) {
        readAll();
        key = find(index);
    }
    return key ? std::optional(key->container) : std::nullopt;
}

// Takes the lowest gap: 0, 1 and 3 give 2. keys_ must come from a complete reading, or an unread
// container might have that index.
std::uint32_t PKCS11Token::freeIndex() const {
    std::uint32_t index = 0;
    while (find(index)) ++index;
    return index;
}

/// The object with this index on the token itself: somebody else may have changed it.
///
/// Several have it while another program updates it, or after an update that was cut short. To
/// change one of these remains would be a guess, so another gets an index of its own, and the
/// caller has to look again.
std::optional<CK_OBJECT_HANDLE> PKCS11Token::findOnly(std::uint32_t index) {
    bool complete;
    Clock::time_point end;
    std::vector<CK_OBJECT_HANDLE> found, before;
    for (;; before = found) {
        complete = readAll();
        found.clear();
        for (const Key& key : keys_)
            if (key.index == index) found.push_back(key.object);
        if (found.empty()) return {};
        if (found.size() == 1) return found[0];
        std::ranges::sort(found);
        // The first pass sets the end too, since before is still empty then. Each later change
        // starts the three seconds again.
        if (found != before) end = Clock::now() + longestPause;
        if (Clock::now() > end) break;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    kvr::log::warning("Several key containers on the token %s had the index %d") % serial_ % index;
    const Key& other = *std::ranges::find(keys_, found[1], &Key::object);
    // The copy is made before the original goes, so the container stays on the token throughout.
    // With 0 to 5 in use and 5 twice, the second object's container moves to 6. After an
    // incomplete reading 6 might be taken, so nothing is moved.
    if (complete && create(other.container, freeIndex())) destroy(other.object);
    return {};
}

int PKCS11Token::writeKvrKey(const SecContainer& container) {
    const std::scoped_lock guard(module_.mutex());
    for (int tries = 0; tries < 20 && readAll(); ++tries) {
        const std::uint32_t index = freeIndex();
        const auto object = create(container, index);
        if (!object) break;
        // Another process may have found the same index free. Whoever sees that gives way.
        if (readAll() && std::ranges::count(keys_, index, &Key::index) == 1)
            return static_cast<int>(index);
        // If this one cannot be removed, another try could leave one more behind.
        if (!destroy(*object)) break;
        // Two processes that both took 2 may both give way. Different waits, from 0 to 199
        // milliseconds, let one of them take 2 again before the other looks, which then gets 3.
        std::this_thread::sleep_for(std::chrono::milliseconds(arc4random_uniform(200)));
    }
    keys_.clear();
    return -1;
}

bool PKCS11Token::updateKvrKey(const SecContainer& container, std::uint32_t index) {
    const std::scoped_lock guard(module_.mutex());
    const auto before = findOnly(index);
    // The handles and containers read so far are about to be out of date, so the next reader has
    // to ask the token.
    keys_.clear();
    // New before old: if the token is pulled out in between, both are there with one index, which
    // findOnly deals with later. If the old one cannot be destroyed, the new one is taken away
    // again.
    const auto after = before ? create(container, index) : std::nullopt;
    if (!after) return false;
    if (destroy(*before)) return true;
    destroy(*after);
    return false;
}

bool PKCS11Token::deleteKvrKey(std::uint32_t index) {
    const std::scoped_lock guard(module_.mutex());
    const auto object = findOnly(index);
    keys_.clear();
    return object && destroy(*object);
}

std::optional<CK_OBJECT_HANDLE> PKCS11Token::create(const SecContainer& container,
                                                    std::uint32_t index) {
    SecContainer value(indexSize);
    for (std::size_t i = 0; i < indexSize; ++i)
        value.data()[i] = static_cast<unsigned char>(index >> 8 * i);
    value.append(container);
    const auto [objects, token, name] = mark();
    // CKA_PRIVATE hides the object from sessions without a login.
    std::array<CK_ATTRIBUTE, 5> attributes{{objects,
                                            token,
                                            name,
                                            {CKA_PRIVATE, &yes, sizeof yes},
                                            {CKA_VALUE, value.data(), value.size()}}};
    CK_OBJECT_HANDLE object;
    if (!succeeded("C_CreateObject", module_->C_CreateObject(session_, attributes.data(),
                                                             attributes.size(), &object)))
        return {};
    return object;
}

bool PKCS11Token::destroy(CK_OBJECT_HANDLE object) {
    return succeeded("C_DestroyObject", module_->C_DestroyObject(session_, object));
}
