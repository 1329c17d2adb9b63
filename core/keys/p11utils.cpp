/*
 * Turns what PKCS#11 modules return into text for logs and users: error codes, fixed-width fields
 * and token models. Callers pass a function's result through succeeded, which answers whether it
 * was zero and hands anything else to PrintError, which looks up its name in a sorted table.
 * CK2string and DecryptModel work on raw bytes of a given length, which need no closing zero.
 */
#include "core/keys/p11utils.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "core/keys/storagekind.h"
#include "core/log/log.h"

namespace {

using Code = std::pair<unsigned long, const char*>;
// Has to stay in ascending order, since PrintError searches it by halves. A new code goes to its
// place by value, not to the end.
constexpr Code codes[] = {
    {0x1, "CKR_CANCEL"},
    {0x2, "CKR_HOST_MEMORY"},
    {0x3, "CKR_SLOT_ID_INVALID"},
    {0x5, "CKR_GENERAL_ERROR"},
    {0x6, "CKR_FUNCTION_FAILED"},
    {0x7, "CKR_ARGUMENTS_BAD"},
    {0x8, "CKR_NO_EVENT"},
    {0x9, "CKR_NEED_TO_CREATE_THREADS"},
    {0xA, "CKR_CANT_LOCK"},
    {0x10, "CKR_ATTRIBUTE_READ_ONLY"},
    {0x11, "CKR_ATTRIBUTE_SENSITIVE"},
    {0x12, "CKR_ATTRIBUTE_TYPE_INVALID"},
    {0x13, "CKR_ATTRIBUTE_VALUE_INVALID"},
    {0x20, "CKR_DATA_INVALID"},
    {0x21, "CKR_DATA_LEN_RANGE"},
    {0x30, "CKR_DEVICE_ERROR"},
    {0x31, "CKR_DEVICE_MEMORY"},
    {0x32, "CKR_DEVICE_REMOVED"},
    {0x40, "CKR_ENCRYPTED_DATA_INVALID"},
    {0x41, "CKR_ENCRYPTED_DATA_LEN_RANGE"},
    {0x50, "CKR_FUNCTION_CANCELED"},
    {0x51, "CKR_FUNCTION_NOT_PARALLEL"},
    {0x54, "CKR_FUNCTION_NOT_SUPPORTED"},
    {0x60, "CKR_KEY_HANDLE_INVALID"},
    {0x62, "CKR_KEY_SIZE_RANGE"},
    {0x63, "CKR_KEY_TYPE_INCONSISTENT"},
    {0x64, "CKR_KEY_NOT_NEEDED"},
    {0x65, "CKR_KEY_CHANGED"},
    {0x66, "CKR_KEY_NEEDED"},
    {0x67, "CKR_KEY_INDIGESTIBLE"},
    {0x68, "CKR_KEY_FUNCTION_NOT_PERMITTED"},
    {0x69, "CKR_KEY_NOT_WRAPPABLE"},
    {0x6A, "CKR_KEY_UNEXTRACTABLE"},
    {0x70, "CKR_MECHANISM_INVALID"},
    {0x71, "CKR_MECHANISM_PARAM_INVALID"},
    {0x82, "CKR_OBJECT_HANDLE_INVALID"},
    {0x90, "CKR_OPERATION_ACTIVE"},
    {0x91, "CKR_OPERATION_NOT_INITIALIZED"},
    {0xA0, "CKR_PIN_INCORRECT"},
    {0xA1, "CKR_PIN_INVALID"},
    {0xA2, "CKR_PIN_LEN_RANGE"},
    {0xA3, "CKR_PIN_EXPIRED"},
    {0xA4, "CKR_PIN_LOCKED"},
    {0xB0, "CKR_SESSION_CLOSED"},
    {0xB1, "CKR_SESSION_COUNT"},
    {0xB3, "CKR_SESSION_HANDLE_INVALID"},
    {0xB4, "CKR_SESSION_PARALLEL_NOT_SUPPORTED"},
    {0xB5, "CKR_SESSION_READ_ONLY"},
    {0xB6, "CKR_SESSION_EXISTS"},
    {0xB7, "CKR_SESSION_READ_ONLY_EXISTS"},
    {0xB8, "CKR_SESSION_READ_WRITE_SO_EXISTS"},
    {0xC0, "CKR_SIGNATURE_INVALID"},
    {0xC1, "CKR_SIGNATURE_LEN_RANGE"},
    {0xD0, "CKR_TEMPLATE_INCOMPLETE"},
    {0xD1, "CKR_TEMPLATE_INCONSISTENT"},
    {0xE0, "CKR_TOKEN_NOT_PRESENT"},
    {0xE1, "CKR_TOKEN_NOT_RECOGNIZED"},
    {0xE2, "CKR_TOKEN_WRITE_PROTECTED"},
    {0xF0, "CKR_UNWRAPPING_KEY_HANDLE_INVALID"},
    {0xF1, "CKR_UNWRAPPING_KEY_SIZE_RANGE"},
    {0xF2, "CKR_UNWRAPPING_KEY_TYPE_INCONSISTENT"},
    {0x100, "CKR_USER_ALREADY_LOGGED_IN"},
    {0x101, "CKR_USER_NOT_LOGGED_IN"},
    {0x102, "CKR_USER_PIN_NOT_INITIALIZED"},
    {0x103, "CKR_USER_TYPE_INVALID"},
    {0x104, "CKR_USER_ANOTHER_ALREADY_LOGGED_IN"},
    {0x105, "CKR_USER_TOO_MANY_TYPES"},
    {0x110, "CKR_WRAPPED_KEY_INVALID"},
    {0x112, "CKR_WRAPPED_KEY_LEN_RANGE"},
    {0x113, "CKR_WRAPPING_KEY_HANDLE_INVALID"},
    {0x114, "CKR_WRAPPING_KEY_SIZE_RANGE"},
    {0x115, "CKR_WRAPPING_KEY_TYPE_INCONSISTENT"},
    {0x120, "CKR_RANDOM_SEED_NOT_SUPPORTED"},
    {0x121, "CKR_RANDOM_NO_RNG"},
    {0x150, "CKR_BUFFER_TOO_SMALL"},
    {0x160, "CKR_SAVED_STATE_INVALID"},
    {0x170, "CKR_INFORMATION_SENSITIVE"},
    {0x180, "CKR_STATE_UNSAVEABLE"},
    {0x190, "CKR_CRYPTOKI_NOT_INITIALIZED"},
    {0x191, "CKR_CRYPTOKI_ALREADY_INITIALIZED"},
    {0x1A0, "CKR_MUTEX_BAD"},
    {0x1A1, "CKR_MUTEX_NOT_LOCKED"},
};
static_assert(std::ranges::is_sorted(codes, {}, &Code::first));

/// By the number in the record. Several share a name.
constexpr std::array jacartas{
    "JaCarta PKI",
    "JaCarta GOST",
    "JaCarta PKI (with backward compatibility)",
    "JaCarta PKI/BIO",
    "JaCarta PKI/GOST (with backward compatibility)",
    "JaCarta PKI/GOST",
    "JaCarta 2 GOST",
    "JaCarta 2 PKI/GOST",
    "JaCarta PKI/BIO/GOST",
    "JaCarta 2 PRO",
    "JaCarta PKI/Flash",
    "JaCarta PKI/Flash",
    "JaCarta PKI/Flash",
    "JaCarta ГОСТ/Flash",
    "JaCarta ГОСТ/Flash",
    "JaCarta ГОСТ/Flash",
    "JaCarta PKI/GOST/Flash",
    "JaCarta PKI/GOST/Flash",
    "JaCarta PKI/GOST/Flash",
};

}  // namespace

void P11Utils::PrintError(const std::string& function, unsigned long code) {
    // This stops at the first entry that is not smaller, which need not be the one sought: 0xA0
    // finds itself, but 0xA5 stops at 0xB0. Comparing the number again tells them apart, and the
    // end of the table is ruled out before the entry is read.
    const auto found = std::ranges::lower_bound(codes, code, {}, &Code::first);
    const bool known = found != std::end(codes) && found->first == code;
    // Why a PIN is refused, such as that of a locked token, is what somebody will ask for.
    const bool isLogin = function == "C_Login";
    (isLogin ? kvr::log::error : kvr::log::debug)("Error in function %s, code = 0x%x(%s)") %
        function % code % (known ? found->second : "Unknown function");
}

bool P11Utils::succeeded(const char* function, unsigned long code) {
    if (code != 0) PrintError(function, code);
    // Only 0, which is CKR_OK, counts as success. A caller that gets false need not log the
    // failure again.
    return code == 0;
}

std::string P11Utils::CK2string(const unsigned char* bytes, std::size_t length) {
    std::string text(reinterpret_cast<const char*>(bytes), length);
    // Without a zero byte, find gives npos and min keeps the whole length. With one, what follows
    // it goes before the blanks do: "AB", two blanks, a zero and "xy" give "AB".
    text.resize(std::min(text.find('\0'), length));
    // In a field of nothing but blanks nothing is found, and npos + 1 is 0, so the whole text is
    // erased.
    text.erase(text.find_last_not_of(" \t\n\r") + 1);
    return text;
}

std::string P11Utils::DecryptModel(const unsigned char* bytes, std::size_t length) {
    constexpr const char* unknown = "Unknown model";
    // The number is in the fourth and fifth bytes, so at least five are needed.
    if (length <= 4) return unknown;
    // "07" gives 7, which is JaCarta 2 PKI/GOST. The string adds the closing zero that atoi needs
    // and the bytes may lack.
    const int model = std::atoi(std::string(bytes + 3, bytes + 5).c_str());
    if (model == 90) return "JaCarta LT";
    // The table covers 0 to 18. Text such as "-1" gives a negative number, hence the lower limit.
    return model >= 0 && model < static_cast<int>(jacartas.size()) ? jacartas[model] : unknown;
}

std::string P11Utils::p11TokenTypeStr(int tokenType) {
    // A family may have no name, and a null pointer must not become a std::string.
    const char* const name = familyOf(tokenType).name;
    return name ? name : "unknown token";
}
