/*
 * Turns the parameters of a command into fields of a profile, and checks the texts of a profile
 * against what a new one may have. readFields goes through the bag's texts and then its numbers,
 * writes each value it knows into the record and sets the matching bit in presentMask; setNumber
 * takes the session numbers for it. checkTexts stands apart: it changes nothing and only compares
 * the given texts with the stored ones.
 */
#include "core/hub/commands/profilefields.h"

#include "common/ipaddress.h"
#include "core/hub/commands/sessionparams.h"
#include "core/messages/codes.h"

namespace UserInterface {

// Ends at the first bad value. What was set before that stays in the record, so after any answer
// but 0 the profile is half filled.
int readFields(const ParameterBag& bag, _Account& profile) {
    ConnectionConfigStruct& connection = profile.connection;
    UserConfigStruct& user = profile.userConfig;
    // The values are references into the profile, so a match writes straight into the record. A
    // text whose id is in no table is passed over without an error.
    const struct {
        ParameterType id;
        _Account::Field field;
        std::string& value;
    } texts[] = {
        {Param::Server, _Account::ServerAddress, connection.address},
        {Param::ProxyAddress, _Account::ProxyIp, connection.proxy.address},
        {Param::ProxyAuthType, _Account::ProxyAuth, connection.proxy.auth},
        {Param::ProxyLogin, _Account::ProxyLogin, connection.proxy.login},
        {Param::ProxyPassword, _Account::ProxyPassword, connection.proxy.password},
        {Param::Login, _Account::UserLogin, user.login},
    };
    // Both kinds of password share one field of the record; the bit is what tells them apart.
    const struct {
        ParameterType id;
        _Account::Field field;
        KvrPasswd& value;
    } secrets[] = {
        {Param::KeyPassword, _Account::KeyPassword, user.password},
        {Param::LoginPassword, _Account::UserPassword, user.password},
        {Param::Pin, _Account::KeyPin, user.pin},
    };
    const bool storesSecrets = bag.isParamExists(Param::StorePassword);

    for (const StringParameter& given : bag.strings) {
        for (const auto& [id, field, value] : texts) {
            if (id != given.id) continue;
            value = given.value;
            profile.presentMask |= field;
        }
        for (const auto& [id, field, value] : secrets) {
            if (id != given.id) continue;
            if (!value.assign(KvrSecContainer(given.value))) return kvr::result::passwordTooLong;
            // Without StorePassword the secret is in the record all the same, and only its bit
            // stays clear.
            if (storesSecrets) profile.presentMask |= field;
        }
        if (given.id == Param::LocalAddress) {
            if (!kvr::parseIpAddress(given.value, connection.params.localAddress))
                return kvr::result::invalidParameters;
            profile.presentMask |= _Account::LocalAddress;
        }
    }
    for (const DigitalParameter& given : bag.numbers) {
        // For an id that setNumber doesn't know it answers 0, which leaves the mask as it is. The
        // switch then takes the numbers that setNumber has no row for.
        profile.presentMask |= setNumber(connection.params, given);
        switch (given.id) {
            case Param::ProxyPort:
                connection.proxy.port = static_cast<std::uint16_t>(given.value);
                profile.presentMask |= _Account::ProxyPort;
                break;
            case Param::Protocol:
                connection.isTcp = static_cast<std::uint8_t>(given.value) == 1;
                profile.presentMask |= _Account::ConnectionType;
                break;
            case Param::RasVersion:
                connection.params.rasVersion = static_cast<std::uint32_t>(given.value);
                profile.presentMask |= _Account::RasVersion;
                break;
            case Param::AuthType:
                user.authType = static_cast<std::uint32_t>(given.value);
                profile.presentMask |= _Account::AuthType;
                break;
        }
    }
    // Only after the loops, as Server may have changed the address. It is done without Server in
    // the bag too, so that both copies agree.
    connection.params.serverAddress = connection.address;
    return 0;
}

int checkTexts(const std::string& name, const ConnectionConfigStruct& connection,
               const _Account& stored) {
    constexpr std::size_t longestAddress = sizeof ServerAddress::bytes;
    constexpr const char* markup = "\"<>'";
    const _proxy_params &proxy = connection.proxy, &oldProxy = stored.connection.proxy;
    // The order of the rows decides which code is answered when several texts are bad: the name
    // comes first.
    const struct {
        const std::string &text, &old;
        const char* forbidden;
        int code;
        bool isAddress = false;
    } rows[] = {
        {name, stored.name, markup, kvr::result::forbiddenInProfileName},
        {proxy.auth, oldProxy.auth, "\"<>'\\", kvr::result::forbiddenInProxyAuth},
        {proxy.login, oldProxy.login, markup, kvr::result::forbiddenInProxyLogin},
        {proxy.password, oldProxy.password, markup, kvr::result::forbiddenInProxyPassword},
        {connection.address, stored.connection.address, "\"<>' ", kvr::result::forbiddenInAddress,
         true},
        {proxy.address, oldProxy.address, "\"<>' ", kvr::result::forbiddenInProxyAddress, true},
    };
    for (const auto& [text, old, forbidden, code, isAddress] : rows) {
        // Suppose the stored name is "a<b": sent back as it is, it passes, while "a<c" gets
        // forbiddenInProfileName. With the default for `stored`, whose texts are empty, every text
        // that isn't empty is checked.
        if (text == old) continue;
        if (isAddress && text.size() > longestAddress) return kvr::result::addressTooLong;
        if (text.find_first_of(forbidden) != text.npos) return code;
    }
    return 0;
}

}  // namespace UserInterface
