#include "k3proto/ppp/eap.h"

#include <arpa/inet.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <utility>

#include "k3crypto/log.h"
#include "k3proto/ppp/packet.h"

namespace PPP {
namespace {

using K3Proto::Error;

enum : std::uint8_t { request = 1, response = 2, success = 3, failure = 4 };

// The first byte of requests and responses, and the flags that follow it in the gateways' method.
constexpr char identityType = 1, handshakeType = '\x97';
constexpr char firstFragment = 1, moreFragments = 2;

constexpr std::size_t maxMessage = 2 << 20;  // from a gateway
constexpr std::size_t maxReply = 65'500;     // has to fit in one frame

/// Of records.
struct Type {
    enum : std::uint32_t {
        start = 1,  // no use beyond being there
        clientRandom = 2,
        serverRandom = 3,
        serverChain = 4,
        clientCert = 5,
        publicKey = 6,
        signature = 7,
        clientValue = 8,
        serverValue = 9,
        transitKey = 10,
        commonKey = 11,
        filterMode = 12,
        filterNetworks = 13,
        errorText = 14,
        protectedNetworks = 15,
        requirements = 16,
        clientVersion = 18,
    };
};

/// Russian letters and ASCII in CP1251.
std::string cp1251(std::string_view utf8) {
    std::string out;
    for (std::size_t i = 0; i < utf8.size(); ++i) {
        const auto byte = static_cast<unsigned char>(utf8[i]);
        if (byte < 0x80)
            out += utf8[i];
        else  // two bytes here; U+0410 is 0xC0 there
            out += static_cast<char>(((byte & 0x1f) << 6 | (utf8[++i] & 0x3f)) - 0x410 + 0xc0);
    }
    return out;
}

/// Why the gateway refuses. Its text may be cut short, or end with a zero.
Error errorOf(std::string_view text) {
    if (text.ends_with('\0')) text.remove_suffix(1);
    static const std::pair<std::string, Error> known[] = {
        {cp1251("вход пользователя в неразрешенное время"), Error::UserAccessDeniedByTime},
        {cp1251("вход пользователя заблокирован"), Error::UserBlocked},
        {cp1251("Некорректный сертификат сервера"), Error::InvalidServerCert},
        {cp1251("неизвестный клиент"), Error::UnknownClient},
        {cp1251("Сервер доступа заблокирован"), Error::ServerBlocked},
        {cp1251("В базе сервера доступа не установлены лицензии"), Error::NoFreeLicenses},
        {cp1251("многократный вход пользователя запрещен"), Error::MultipleConnectionsNotAllowed},
        {cp1251("Превышено максимальное количество соединений"), Error::TooManyConnections},
        {cp1251("Клиент не может подключаться по TCP"), Error::TcpConnectionsNotAllowed},
        {cp1251("Не найден корневой сертификат"), Error::RootCertNotFound},
        {cp1251("Время действия сертификата истекло, либо еще не наступило"),
         Error::ClientCertExpired},
        {cp1251("Сертификат отозван"), Error::ClientCertRevoked},
    };
    const auto found = std::ranges::find_if(known, [text](const auto& entry) {
        return !text.empty() && entry.first.starts_with(text);
    });
    return found == std::end(known) ? Error::UnknownError : found->second;
}

/// The data of the last record of this type; empty without one.
std::string find(const EAP::Message& message, std::uint32_t type) {
    std::string data;
    for (const auto& record : message)
        if (record.type == type) data.assign(record.data.begin(), record.data.end());
    return data;
}

EAP::Record record(std::uint32_t type, const std::string& data) {
    return {type, {data.begin(), data.end()}};
}

}  // namespace

EapNode::EapNode(EapObserver& observer, K3Proto::ClientId clientId,
                 K3Proto::ICredProvider& credentials, const std::string& clientCert,
                 const std::string& caChain, const std::string& crls, K3Proto::ProtoVersion version,
                 std::function<Clock::time_point()> now)
    : observer_(observer),
      clientId_(std::move(clientId)),
      credentials_(credentials),
      clientCert_(clientCert),
      caChain_(caChain),
      crls_(crls),
      version_(version),
      now_(std::move(now)),
      auth_(K3Proto::CryptoFactory::instance()->createAuth()) {}

int EapNode::init() {
    Log::inf("EapNode::init");
    return auth_->init(clientId_, credentials_, clientCert_, caChain_, crls_, version_);
}

void EapNode::receive(std::string_view packet) {
    const auto unpacked = unpackPacket(packet, failure);
    if (!std::holds_alternative<Packet>(unpacked)) return;
    const auto [code, id, data] = std::get<Packet>(unpacked);
    if (id == id_ && code != failure && answerAgain()) return;
    if (state_ == State::over) return;
    if (code == request && data.starts_with(identityType)) return identify(id);
    const bool concerns =
        code == success || code == failure || (code == request && data.starts_with(handshakeType));
    if (!concerns) return;
    if (id <= id_) return Log::inf("lastReceivedID = %d, id = %d, ignore!", id_, id);
    id_ = id;
    answer_.clear();
    if (code == request) return takeFragment(data.substr(1));
    Log::inf("EapNode::onFinishAuth (%d)", id_);
    if (code == success && state_ == State::waiting) return finish();
    if (code == success || state_ < State::greeted) return fail(Error::InternalFatalError);
    Log::inf("EAP: processAuthFailure (%d)", id_);
    fail(Error::UnknownError);
}

void EapNode::identify(std::uint8_t id) {
    Log::inf("EapNode::onBeginAuth (%d)", id);
    if (state_ == State::identified && id == id_) return repeat();  // a datagram may come twice
    id_ = id;
    if (state_ != State::idle) return fail(Error::InternalFatalError);
    Log::inf("EAP: writeResponseIdentity (%d)", id_);
    state_ = State::identified;
    send(response, {&identityType, 1});
}

void EapNode::takeFragment(std::string_view data) {
    if (data.empty()) return;  // acknowledges what was never cut
    if (state_ == State::idle || state_ == State::waiting) return fail(Error::InternalFatalError);
    const char flags = data[0];
    if (flags & firstFragment) parts_.clear();
    parts_ += data.substr(1);
    if (parts_.size() > maxMessage) return fail(Error::InternalFatalError);
    if (!(flags & moreFragments)) return takeMessage(std::exchange(parts_, {}));
    Log::inf("EAP: processResponseAuth (%d)", id_);
    send(response, {&handshakeType, 1});
}

void EapNode::takeMessage(const std::string& bytes) {
    Log::inf("EAP: processAuth%d (%d)", static_cast<int>(state_), id_);
    const auto message = EAP::unpack(bytes);
    if (!message) return fail(Error::InternalFatalError, "EAP: error message unpack");
    const auto refusal = std::ranges::find(*message, Type::errorText, &EAP::Record::type);
    if (refusal != message->end()) {
        auth_->handleServerError(*refusal);
        return fail(errorOf({refusal->data.data(), refusal->data.size()}));
    }
    if (state_ == State::proven) return confirm(*message, bytes);
    auth_->calcHash(bytes.data(), bytes.size());
    if (state_ == State::identified)
        greet();
    else
        prove(*message);
}

void EapNode::greet() {
    std::string random, version;
    if (!auth_->generateClientRandom(random))
        return fail(Error::InternalFatalError, "EAP: AUTH2 error - generate client random");
    if (!auth_->getClientVersion(version))
        return fail(Error::InternalFatalError, "EAP: AUTH2 error - get client version");
    if (reply({record(Type::start, std::string(32, '\0')), record(Type::clientRandom, random),
               record(Type::clientVersion, version)}))
        state_ = State::greeted;
}

void EapNode::prove(const EAP::Message& message) {
    const std::string random = find(message, Type::serverRandom),
                      chain = find(message, Type::serverChain);
    if (find(message, Type::start).empty() || random.empty() || chain.empty())
        return fail(Error::InternalFatalError,
                    "EAP: AUTH2 error - server didn't send all required parameters");
    if (!auth_->setServerRandom(random))
        return fail(Error::InternalFatalError, "EAP: AUTH2 error - set server random");
    if (!auth_->setServerCertChain(chain))
        return fail(Error::InternalFatalError, "EAP: AUTH2 error - set server certchain");

    const bool verified = auth_->verifyServerCertChain();
    if (!verified) Log::inf("EAP: verify cert error");
    std::string cert, digest;
    std::vector<std::string> others;
    auth_->getServerCerts(cert, digest, others);
    if (cert.empty())
        return fail(Error::VerifyServerCertChain, "EAP: the gateway has no certificate");
    if (!credentials_.acceptServerCert(cert, digest, others, verified))
        return fail(Error::VerifyServerCertChain, "EAP: user deny server cert");
    Log::inf("EAP: user accept server cert");
    if (observer_.givenUp())
        return fail(Error::UserAccessDeniedByTime, "EAP: toggle to dead state by timer");

    std::string key, proof, own;
    if (!auth_->createDH(key, proof)) return fail(Error::InternalFatalError);
    if (!auth_->getClientCert(own))
        return fail(Error::InternalFatalError, "EAP: get client cert error");
    if (reply({record(Type::publicKey, key), record(Type::signature, proof),
               record(Type::clientCert, own)}))
        state_ = State::proven;
}

void EapNode::confirm(const EAP::Message& message, const std::string& bytes) {
    static constexpr std::pair<std::uint32_t, const char*> names[] = {
        {Type::serverValue, "ServerValidationValue"},
        {Type::transitKey, "TransitKey"},
        {Type::commonKey, "CommonKey"},
        {Type::filterMode, "FilterMode"},
        {Type::filterNetworks, "FilterNetworks"},
        {Type::protectedNetworks, "ProtectedNetworks"},
    };
    for (const auto& [type, data] : message) {
        if (type == Type::requirements) continue;  // told with its content
        const auto known = std::ranges::find(names, type, [](auto& entry) { return entry.first; });
        if (known == std::end(names))
            Log::inf("EAP: unknown AUTH3 record type: %u", type);
        else
            Log::inf("EAP: received %s", known->second);
    }

    const std::string value = find(message, Type::serverValue),
                      transit = find(message, Type::transitKey),
                      common = find(message, Type::commonKey);
    if (value.empty() || transit.empty() || common.empty())
        return fail(Error::InternalFatalError,
                    "EAP: AUTH3 error - server did not send all parameters");
    if (!auth_->checkValidationValue(common, transit, value))
        return fail(Error::CheckValidationValue, "EAP: AUTH3 error - validation value incorrect");
    auth_->calcHash(bytes.data(), bytes.size());
    std::string own;
    if (!auth_->createValidationValue(own))
        return fail(Error::InternalFatalError,
                    "EAP: AUTH3 error - could not create validation value");

    readRequirements(find(message, Type::requirements));
    readMode(find(message, Type::filterMode));
    readNetworks(find(message, Type::protectedNetworks), protected_);
    readNetworks(find(message, Type::filterNetworks), filter_);
    if (reply({record(Type::clientValue, own)})) state_ = State::waiting;
}

void EapNode::finish() {
    Log::inf("EAP: processAuthSuccess (%d)", id_);
    send(success, {});
    // The session needs the handshake's keys as long as it lives.
    std::shared_ptr<K3Proto::Session> session(
        K3Proto::CryptoFactory::instance()->createSession(*auth_),
        [auth = auth_](K3Proto::Session* session) { delete session; });
    if (!session->init()) {
        Log::err("EAP: init session error");
        lacksKeys_ = true;
        return fail(Error::InternalFatalError);
    }
    Log::inf("EAP: session init successfully");
    state_ = State::over;
    observer_.onAuthSuccess(std::move(session));
}

void EapNode::readRequirements(const std::string& data) {
    if (data.empty()) return;
    if (data.size() < 2) return Log::inf("EAP: received RequiredSoftAndHard: Invalid data");
    const auto software = static_cast<signed char>(data[0]),
               hardware = static_cast<signed char>(data[1]);
    Log::inf("EAP: received RequiredSoftAndHard: [%d:%d]", software, hardware);
    if (software > 0 && hardware == 2) observer_.onNotify(Error{34});
    if (software > 0 && hardware == 1) observer_.onNotify(Error{35});
}

void EapNode::readMode(const std::string& data) {
    const int mode = data.empty() ? 0 : static_cast<signed char>(data[0]);
    constexpr const char* meanings[] = {"forbid unprotected networks",
                                        "permit unprotected networks", "user mode"};
    if (mode < 0 || mode > 2) return Log::err("EAP: FilterMode = %d (unsupported value)", mode);
    Log::inf("EAP: FilterMode = %d (%s)", mode, meanings[mode]);
    mode_ = static_cast<FilterMode>(mode);
}

/// Entries of 8 bytes: address and mask, encrypted.
void EapNode::readNetworks(std::string data, std::list<K3Proto::Route>& networks) {
    if (data.empty() || !auth_->decodeECB(data.data(), data.size())) return;
    networks.clear();
    for (std::size_t at = 0; at < data.size(); at += 8) {
        char net[INET_ADDRSTRLEN];
        inet_ntop(AF_INET, &data[at], net, sizeof net);
        std::uint32_t mask;
        std::memcpy(&mask, &data[at + 4], sizeof mask);
        const int prefix = std::popcount(mask);
        Log::inf("EapNode::decodeNetworks: net = %s, prefix = %d", net, prefix);
        networks.push_back({net, prefix});
    }
}

void EapNode::send(std::uint8_t code, std::string_view data) {
    answer_ = pack(Packet{code, id_, data});
    answered_ = now_();
    observer_.sendEap(answer_);
}

bool EapNode::answerAgain() {
    // So early a question is a copy that the network made, or has waited while the user decided.
    constexpr std::chrono::milliseconds tooEarly{500};
    if (answer_.empty() || now_() - answered_ < tooEarly) return false;
    Log::inf("EAP: the answer got lost (%d)", id_);
    repeat();
    return true;
}

void EapNode::repeat() {
    answered_ = now_();
    observer_.repeatEap(answer_);
}

bool EapNode::reply(const EAP::Message& message) {
    const std::string packed = EAP::pack(message);
    if (packed.empty() || packed.size() > maxReply) {
        fail(Error::InternalFatalError, "EAP: error message pack");
        return false;
    }
    if (state_ != State::proven) auth_->calcHash(packed.data(), packed.size());  // not the last one
    send(response, std::string{handshakeType, firstFragment} + packed);
    return true;
}

void EapNode::fail(Error error, const char* reason) {
    if (reason) Log::inf("%s", reason);
    state_ = State::over;
    observer_.onAuthFailed(error);
}

}  // namespace PPP
