// How old the password of a key is.

#include <ctime>

#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "k4proto/keys/pkey_container.h"

namespace log = kvr::log;
namespace messages = kvr::messages;

long KeyStorage::passwdRemainingSeconds(std::time_t set) {
    // The time is that of the clock on the wall: its fields are already local ones.
    std::tm fields;
    if (!gmtime_r(&set, &fields)) return set;
    fields.tm_mon += 6;
    fields.tm_isdst = -1;
    return static_cast<long>(std::difftime(std::mktime(&fields), std::time(nullptr)));
}

int KeyStorage::passwdRemainingDays(std::time_t set) {
    return static_cast<int>(passwdRemainingSeconds(set) / 86400);
}

long KeyStorage::getPasswordSetTime(std::span<const char> container,
                                    std::span<const char> password) {
    if (container.size() != newerKeySize) return -1;
    const auto key = crypto::createPcks15Container();
    if (!key->load({container.begin(), container.end()})) return -2;
    long time;
    const K4SecContainer secret(std::string_view(password.data(), password.size()));
    return key->passwordSetTime(secret, time) == crypto::cryptoError::NoError ? time : -3;
}

KeyStorage::keyPassExpStatus KeyStorage::getPasswdExpStatus(std::span<const char> container,
                                                            std::span<const char> password,
                                                            int& days) {
    const long set = getPasswordSetTime(container, password);
    if (set < 0) return KEY_PASS_UNDEFINED;
    days = passwdRemainingDays(set);
    return days <= 0    ? KEY_PASS_EXPIRED
           : days <= 7  ? KEY_PASS_CRITICAL
           : days <= 14 ? KEY_PASS_WARNING
                        : KEY_PASS_OK;
}

void KeyStorage::MsgKeyPasswdStatusToLog(keyPassExpStatus status, int days, int index) {
    const std::string key = messages::key() + ("#" + std::to_string(index)) + ": ";
    switch (status) {
        case KEY_PASS_OK:
            log::info("%s") % (key + messages::key_password_remaining_days(days));
            break;
        case KEY_PASS_WARNING:
            log::warning("%s").facility(logFacility) % (key + messages::key_password_warning(days));
            break;
        case KEY_PASS_CRITICAL:
            log::warning("%s").facility(logFacility) %
                (key + messages::key_password_critical(days));
            break;
        case KEY_PASS_EXPIRED:
            log::error("%s").facility(logFacility) %
                (key + messages::titled_error_string(kvr::result::keyPasswordExpired));
            break;
        default:
            log::error("%s").facility(logFacility) %
                (key + messages::key_password_status_undefined());
    }
}
