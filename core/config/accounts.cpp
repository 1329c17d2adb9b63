// The section ACCOUNTS: connection profiles.
#include <algorithm>
#include <array>

#include "core/config/config.h"
#include "core/config/elements.h"
#include "core/messages/codes.h"

using namespace kvr::store;

namespace {

// The two passwords are one field.
constexpr std::uint32_t passwords = _Account::UserPassword | _Account::KeyPassword;
constexpr std::uint32_t secrets = passwords | _Account::KeyPin;
constexpr std::uint32_t alwaysStored = _Account::RasVersion | _Account::AuthType;
// Later versions reach their gateways through the list of connections.
constexpr std::uint32_t onlyVersion3 =
    _Account::ServerAddress | _Account::ServerPort | _Account::ConnectionType;

// What comes between a check and the profile: a key, a certificate, and their folders.
constexpr std::size_t roomForKey = 64 * 1024;

constexpr Range port{1, 65535}, onOff{0, 1}, notNegative{0};

struct AccountField {
    _Account::Field bit;
    Field field;
    const char* undefined = nullptr;  // stored for a profile that does not define the field
};

/// In the order in which they are stored, between NAME and CONNECTIONS.
auto accountFields(_Account& account) {
    auto& connection = account.connection;
    auto& params = connection.params;
    auto& proxy = connection.proxy;
    auto& user = account.userConfig;
    return std::to_array<AccountField>({
        {_Account::RasVersion, {"RAS_VERSION", &params.rasVersion}, "4"},
        {_Account::Cert, {"CERT", &user.cert}},
        {_Account::User, {"USER", &user.user}},
        {_Account::ServerAddress, {"SERVER_ADDRESS", &connection.address}},
        {_Account::ServerPort, {"SERVER_PORT", &params.serverPort, port}},
        {_Account::ConnectionType, {"CONNECTION_TYPE", &connection.isTcp}, "UDP"},
        {_Account::LocalAddress, {"LOCAL_ADDRESS", IpAddress{&params.localAddress}}},
        {_Account::LocalPort, {"LOCAL_PORT", &params.localPort, port}},
        {_Account::Mtu, {"MTU", &params.mtu}},
        {_Account::LogTraffic, {"LOG_TRAFFIC", &params.logTraffic, onOff}},
        {_Account::ConnectTryCount, {"CONNECT_TRY_COUNT", &params.connectTryCount, {0, 98}}},
        {_Account::ConnectTryInterval,
         {"CONNECT_TRY_INTERVAL", &params.connectTryInterval, notNegative}},
        {_Account::ReconnectOnLoss, {"RECONNECT_ON_LOSS", &params.reconnectOnLoss, onOff}},
        {_Account::DisconnectOnTimeout,
         {"DISCONNECT_ON_TIMEOUT", &params.disconnectOnTimeout, notNegative}},
        {_Account::DisableUnprotected,
         {"DISABLE_UNPROTECTED", &params.disableUnprotected, notNegative}},
        {_Account::ProxyIp, {"PROXY_IP", &proxy.address}},
        {_Account::ProxyPort, {"PROXY_PORT", &proxy.port, {0, 65535}}},
        {_Account::ProxyAuth, {"PROXY_AUTH", &proxy.auth}},
        {_Account::ProxyLogin, {"PROXY_LOGIN", &proxy.login}},
        {_Account::ProxyPassword, {"PROXY_PASSWORD", &proxy.password}},
        {_Account::UserLogin, {"USER_LOGIN", &user.login}},
        {_Account::UserPassword, {"USER_PASSWORD", &user.password}},
        {_Account::KeyPassword, {"KEY_PASSWORD", &user.password}},
        {_Account::KeyPin, {"KEY_PIN", &user.pin}},
        {_Account::AuthType, {"AUTH_TYPE", &user.authType, notNegative}, "0"},
        {_Account::KeyMeta, {"KEY_META", &user.keyMeta}},
    });
}

auto connectionFields(ConnectionConfigStruct& connection) {
    return std::to_array<Field>({
        {"NAME", &connection.name},
        {"SERVER_ADDRESS", &connection.address},
        {"TCP_PORT", &connection.tcpPort, port},
        {"UDP_PORT", &connection.udpPort, port},
        {"CONNECTION_TYPE", &connection.isTcp},
        {"NOTE", &connection.note},
    });
}

auto proxyFields(_proxy_params& proxy) {
    return std::to_array<Field>({
        {"PROXY_IP", &proxy.address},
        {"PROXY_PORT", &proxy.port, {0, 65535}},
        {"PROXY_AUTH", &proxy.auth},
        {"PROXY_LOGIN", &proxy.login},
        {"PROXY_PASSWORD", &proxy.password},
    });
}

XMLTag connectionElement(ConnectionConfigStruct connection) {
    XMLTag tag("CONNECTION");
    write(tag, connectionFields(connection));
    if (!connection.proxy.address.empty()) write(tag, proxyFields(connection.proxy));
    return tag;
}

XMLTag accountElement(_Account account) {
    const std::uint32_t defined = account.presentMask & ~account.omitMask;
    const bool version3 =
        defined & _Account::RasVersion && account.connection.params.rasVersion == 3;
    XMLTag tag("ACCOUNT");
    tag.Add(leaf("NAME", account.name, kvr::result::forbiddenInProfileName));
    for (const auto& [bit, field, undefined] : accountFields(account)) {
        if (bit & onlyVersion3 && !version3) continue;
        if (defined & bit) {
            const std::string text = print(field.value);
            if (!text.empty() || bit == _Account::ServerAddress) tag.Add(leaf(field.element, text));
        } else if (undefined) {
            tag.Add(leaf(field.element, undefined));
        }
    }
    XMLTag& connections = tag.Add(XMLTag("CONNECTIONS"));
    for (const ConnectionConfigStruct& connection : account.connections)
        connections.Add(connectionElement(connection));
    return tag;
}

/// What a record holds where the profile defines nothing.
void reset(_Account& account, const _session_params& defaults) {
    account.presentMask = 0;
    account.connection.params = defaults;
    account.connection.params.rasVersion = 3;  // the version of profiles older than the element
}

/// Returns the bits of secrets that are stored but cannot be decrypted. They count as present and
/// stay as they are.
std::uint32_t readAccount(XMLTag& tag, _Account& account) {
    std::uint32_t unreadable = 0;
    for (const auto& [bit, field, undefined] : accountFields(account)) {
        const std::string* text = tag.TextOf(field.element);
        if (!text) continue;
        const bool taken = parse(*text, field);
        if (taken || bit & secrets) account.presentMask |= bit;
        if (!taken) unreadable |= bit & secrets;
    }
    if (account.presentMask & _Account::ServerAddress)
        account.connection.params.serverAddress = account.connection.address;

    account.connections.clear();
    for (XMLTag* list : tag.FindTag("CONNECTIONS"))
        for (const XMLTag* entry : list->FindTag("CONNECTION")) {
            ConnectionConfigStruct& connection = account.connections.emplace_back();
            read(*entry, connectionFields(connection));
            read(*entry, proxyFields(connection.proxy));
            connection.params.serverAddress = connection.address;
            connection.params.rasVersion = account.connection.params.rasVersion;
        }
    return unreadable;
}

/// Takes over what the record leaves undefined. Version and authentication kind are always known.
void merge(_Account& account, _Account& stored) {
    const auto from = accountFields(stored), to = accountFields(account);
    const bool newPassword = account.presentMask & passwords;
    for (std::size_t i = 0; i < to.size(); ++i) {
        const std::uint32_t bit = to[i].bit;
        if (account.presentMask & bit || !((stored.presentMask | alwaysStored) & bit)) continue;
        if (account.omitMask & bit & passwords) continue;
        // A new password must not be overwritten through the other element that shares its field.
        if (!(bit & passwords && newPassword)) copy(from[i].field.value, to[i].field.value);
        account.presentMask |= bit;
    }
}

/// The same for the list of connections, which the profile's own connection joins.
void mergeConnections(_Account& account, const _Account& stored) {
    ConnectionConfigStruct& own = account.connection;
    if (own.name.empty()) own.name = "ras_" + own.address;
    if (account.connections.empty()) account.connections = stored.connections;
    const _proxy_params& old = stored.connection.proxy;
    for (ConnectionConfigStruct& connection : account.connections)
        if (!old.address.empty() && connection.proxy == old) connection.proxy = own.proxy;
    const bool listed =
        std::ranges::count(account.connections, own.address, &ConnectionConfigStruct::address);
    if (own.params.rasVersion == 4 && !own.address.empty() && !listed)
        account.connections.push_back(own);
}

bool isNamed(XMLTag& account, const std::string& name) {
    return std::ranges::count(account.FindTag("NAME"), name, &XMLTag::value) > 0;
}

/// An empty name means the only profile there is.
XMLTag* find(XMLTag& root, const std::string& name) {
    bool any = false;
    for (XMLTag* section : root.FindTag("ACCOUNTS")) {
        const auto accounts = section->FindTag("ACCOUNT");
        any = any || (name.empty() && accounts.size() == 1);
        for (XMLTag* account : accounts)
            if (any ? account->TextOf("NAME") != nullptr : isNamed(*account, name)) return account;
    }
    return nullptr;
}

int add(XMLTag& root, const _Account& account) try {
    XMLTag& first = section(root, "ACCOUNTS");
    for (XMLTag* section : root.FindTag("ACCOUNTS"))
        for (XMLTag* other : section->FindTag("ACCOUNT"))
            if (isNamed(*other, account.name)) return kvr::result::alreadyExists;
    first.Add(accountElement(account));
    return 0;
} catch (const Refusal& refusal) {
    return refusal.code;
}

int remove(XMLTag& root, _Account& account) {
    int result = kvr::result::noSuchProfile;
    section(root, "ACCOUNTS");
    for (XMLTag* section : root.FindTag("ACCOUNTS"))
        for (XMLTag* tag : section->FindTag("ACCOUNT")) {
            if (!isNamed(*tag, account.name)) continue;
            if (const std::string* certificate = tag->TextOf("CERT")) {
                account.userConfig.cert = *certificate;
                account.presentMask |= _Account::Cert;
            }
            section->Del(tag);
            result = 0;
            break;  // one in each section
        }
    return result;
}

int modify(XMLTag& root, _Account& account, const std::string& newName, bool keepConnections) {
    XMLTag* tag = find(root, account.name);
    if (!tag) return kvr::result::noSuchProfile;
    const XMLTag* const other = newName.empty() ? nullptr : find(root, newName);
    if (other && other != tag) return kvr::result::alreadyExists;

    _Account stored(*tag->TextOf("NAME"));
    reset(stored, {});
    const std::uint32_t unreadable = readAccount(*tag, stored);
    // They would be lost with the old element.
    if (unreadable & ~account.presentMask & ~account.omitMask) return kvr::result::notDecrypted;
    merge(account, stored);
    if (!keepConnections) mergeConnections(account, stored);

    remove(root, stored);
    account.name = newName.empty() ? stored.name : newName;
    return add(root, account);
}

}  // namespace

int Config::AddAccount(const _Account& account) {
    XML xml = change();
    const int result = add(xml.root, account);
    if (result == 0) store(xml);
    return result;
}

int Config::CheckAdd(const _Account& account) const {
    XML xml = change();
    const int result = add(xml.root, account);
    if (result == 0) xml.Check(roomForKey);
    return result;
}

int Config::DelAccount(_Account& account) {
    XML xml = change();
    const int result = remove(xml.root, account);
    store(xml);
    return result;
}

int Config::ModifyAccount(_Account& account, const std::string& newName, bool keepConnections) {
    XML xml = change();
    const int result = modify(xml.root, account, newName, keepConnections);
    if (result == 0) store(xml);
    return result;
}

int Config::CheckModify(_Account account, const std::string& newName) const {
    XML xml = change();
    const int result = modify(xml.root, account, newName, false);
    if (result == 0) xml.Check(roomForKey);
    return result;
}

int Config::GetAccount(_Account& account) const {
    KvrParamsStruct defaults;
    GetParams(defaults);
    XML xml = load();
    reset(account, defaults.params);
    if (xml.root.FindTag("ACCOUNTS").empty()) return -1;
    XMLTag* tag = find(xml.root, account.name);
    if (!tag) return kvr::result::noSuchProfile;
    readAccount(*tag, account);
    return 0;
}

int Config::ForgetSecrets(_Account& account) {
    account.presentMask = 0;
    account.omitMask = _Account::secrets;
    return ModifyAccount(account, "", false);
}

void Config::ForgetSecrets(int certificate, std::uint32_t which) {
    XML xml = change();
    bool any = false;
    for (XMLTag* section : xml.root.FindTag("ACCOUNTS"))
        for (XMLTag* tag : section->FindTag("ACCOUNT")) {
            _Account account;
            readAccount(*tag, account);
            if (account.userConfig.certificateIndex() != certificate) continue;
            for (const auto& [bit, field, undefined] : accountFields(account)) {
                if (!(bit & account.presentMask & which)) continue;
                for (const XMLTag* secret : tag->FindTag(field.element)) tag->Del(secret);
                any = true;
            }
        }
    if (any) store(xml);
}

void Config::ListAccounts(std::list<_Account>& accounts) const {
    KvrParamsStruct defaults;
    GetParams(defaults);
    XML xml = load();
    accounts.clear();
    for (XMLTag* section : xml.root.FindTag("ACCOUNTS"))
        for (XMLTag* tag : section->FindTag("ACCOUNT")) {
            const std::string* name = tag->TextOf("NAME");
            if (!name) continue;
            _Account& account = accounts.emplace_back(*name);
            reset(account, defaults.params);
            readAccount(*tag, account);
        }
}
