#include "testbed/service/session.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "core/certs/certprocessor.h"
#include "core/config/config.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/connection.h"
#include "core/messages/download.h"
#include "core/messages/engine.h"
#include "core/messages/result.h"
#include "core/users/personals.h"
#include "core/users/rights.h"
#include "k3proto/enums.h"
#include "k4proto/certificates/cert.h"
#include "testbed/service/failure.h"
#include "testbed/service/identity.h"
#include "testbed/service/trust.h"

namespace service {
namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

constexpr int passwordAttempts = 3;
constexpr std::size_t serverField = 128;  // of statistics, with a zero at its end

std::string questionAbout(const SecContainer& certificate, const std::string& server) {
    crypto::x509Cert parsed;
    crypto::Description subject, issuer;
    if (parsed.load({certificate.begin(), certificate.end()})) parsed.info(subject, issuer);
    return kvr::messages::untrusted_server_question(server, subject.commonName, issuer.commonName);
}

/// What is wrong with a certificate that nobody vouches for. An impostor's may have expired, too.
int faultOf(const SecContainer& certificate) {
    crypto::x509Cert parsed;
    const bool isOutOfDate = parsed.load({certificate.begin(), certificate.end()}) &&
                             !(parsed.checkValidNotBefore() && parsed.checkValidNotAfter());
    return isOutOfDate && !issuersOf(certificate).empty() ? kvr::result::gatewayCertificateExpired
                                                          : kvr::result::invalidGatewayChain;
}

End endOf(End::Chance chance, int result) {
    return {chance, result, kvr::messages::error_string(result)};
}

/// Of the ends of one round, what counts is that the user is revoked, or else the best chance.
bool countsMore(const End& one, const End& other) {
    const auto weight = [](const End& end) {
        return std::pair(end.result == kvr::result::certificateRevoked, end.chance);
    };
    return weight(one) > weight(other);
}

/// Nobody answers on this way.
End unreachable() {
    return {End::MayRecover, kvr::result::gatewayNotReached,
            kvr::messages::k3proto_enum_string(K3Proto::Error::ServerUnreach)};
}

}  // namespace

Session::Session(Request request, const Wish& wish, const _Account& profile, const Options& options)
    : options_(options),
      wish_(wish),
      profile_(profile),
      addresses_(addressesOf(profile, wish.address)),
      client_(request.client()),
      questions_(client_, profile.name),
      request_(std::move(request)) {
    if (!wish.password.isEmpty()) profile_.userConfig.password = wish.password;
    if (!wish.pin.isEmpty()) profile_.userConfig.pin = wish.pin;
    thread_ = std::thread([this] { run(); });
}

Session::~Session() {
    stop_.request_stop();
    thread_.join();
}

bool Session::leadsTo(const std::string& server) const {
    const std::lock_guard lock(mutex_);
    return server.empty() ||
           server.substr(0, serverField - 1) == server_.substr(0, serverField - 1);
}

bool Session::over() const {
    const std::lock_guard lock(mutex_);
    return state_ == Over;
}

void Session::run() {
    const std::optional<End> end = connect();
    if (!end) {
        storeSecrets();
        std::optional<Request> request;
        {
            const std::lock_guard lock(mutex_);
            request.swap(request_);
        }
        request->finish(0);
        keep();
    }
    device_.reset();
    // Those who learn that it is over may connect again at once.
    std::optional<Request> request;
    std::vector<Request> leaving;
    {
        const std::lock_guard lock(mutex_);
        state_ = Over;
        request.swap(request_);
        leaving.swap(leaving_);
    }
    if (request)
        request->finish(stop_.stop_requested() ? kvr::result::terminatedByUser : end->result);
    for (Request& other : leaving) other.finish(0);
}

std::optional<End> Session::connect() try {
    const _session_params& params = profile_.connection.params;
    renewKeyPassword();
    if (!options_.fake) device_.emplace(options_.device, params.mtu);
    for (auto rounds = std::max(1u, params.connectTryCount);; --rounds) {
        const auto end = tryGateways();
        if (!end) return {};
        if (end->chance != End::MayRecover || rounds == 1) {
            // Such a result does not say why, and the reason was told as progress only.
            if (end->chance != End::MayRecover && end->result == kvr::result::connectionFailed)
                client_->tell(Tell::Warning, end->reason);
            return end;
        }
        if (!pause(steady_clock::now() + std::chrono::seconds(params.connectTryInterval)))
            return end;
    }
} catch (const Failure& failure) {
    return endOf(End::ForGood, failure.result);
} catch (const std::exception& error) {
    kvr::log::error("Device %s: %s") % options_.device % error.what();
    return endOf(End::ForGood, kvr::result::systemError);
}

void Session::keep() {
    for (;;) {
        std::unique_lock lock(mutex_);
        watch(lock, [this] { return end_.has_value(); });
        const End loss = finish(lock);
        if (stop_.stop_requested()) return;
        const std::string lost = kvr::messages::connection_lost(loss.reason);
        kvr::log::warning("<%s> %s") % user() % lost;
        client_->tell(Tell::Warning, lost);
        if (loss.chance == End::ForGood || !profile_.connection.params.reconnectOnLoss) return;
        lock.lock();
        if (state_ != Disconnecting) state_ = Reconnecting;
        lock.unlock();
        if (const auto end = reconnect()) {
            // A wrong code has been told of.
            if (!stop_.stop_requested() && end->wrong != End::OneTimePassword)
                client_->tell(Tell::Warning, end->reason);
            return;
        }
    }
}

std::optional<End> Session::reconnect() {
    std::optional<End> end;
    const std::chrono::seconds interval(profile_.connection.params.connectTryInterval);
    do {
        // Gateways that said no would hear the same question all night.
        const bool isRefused = end && end->chance == End::NotHere;
        if (!pause(lastRound_ + (isRefused ? std::max(1s, interval) : 1s))) return End{};
        end = tryGateways();
    } while (end && end->chance != End::ForGood);
    return end;
}

std::optional<End> Session::tryGateways() {
    lastRound_ = steady_clock::now();
    std::optional<End> best;
    for (auto place = addresses_.begin(); place != addresses_.end(); ++place) {
        const ConnectionConfigStruct& address = *place;
        std::optional<End> end;
        do end = attempt(address);
        while (end && correctPassword(*end));
        // After a loss, each dead one before it would take half a minute.
        if (!end) std::rotate(addresses_.begin(), place, std::next(place));
        if (!end || stop_.stop_requested()) return end;
        kvr::log::warning("<%s> Connection to %s failed: %s") % user() % address.address %
            end->reason;
        if (end->wrong == End::OneTimePassword) client_->tell(Tell::WrongOneTimePassword);
        if (end->chance == End::ForGood) return end;
        client_->tell(Tell::Progress, end->reason);
        if (!best || countsMore(*end, *best)) best = end;
    }
    return best;
}

std::optional<End> Session::attempt(const ConnectionConfigStruct& address) try {
    client_->tell(Tell::Address, address.address);
    std::unique_lock lock(mutex_);
    server_ = address.address;
    up_ = false;
    end_.reset();
    lock.unlock();

    const bool older = options_.fake || profile_.connection.params.rasVersion == 3;
    Plan plan{user(), profile_, address, options_, address.address, nullptr};
    if (device_) {
        const _proxy_params& proxy = address.proxy;
        const bool direct = proxy.address.empty();
        const auto own = older && !address.isTcp ? address.udpPort : address.tcpPort;
        const auto port = static_cast<std::uint16_t>(direct ? own : proxy.port);
        const std::string& host = direct ? address.address : proxy.address;
        const auto& gateways = way_.lookUp(host, port, stop_.get_token());
        if (gateways.empty() || !way_.exists()) {
            kvr::log::warning(gateways.empty() ? "No name server tells the address of %s"
                                               : "No network leads to %s") %
                host;
            End end = unreachable();
            if (!direct) end.reason = kvr::messages::proxy_connecting_failed();
            return end;
        }
        device_->leaveOut(gateways, port);
        plan.host = way_.host();
        plan.device = &*device_;
    }
    attempt_ = std::stop_source();
    auto connection = (older ? connectK3 : connectK4)(plan, *this);
    lock.lock();
    connection_ = std::move(connection);
    if (!watch(lock, [this] { return up_ || end_; }) || end_ || stop_.stop_requested())
        return finish(lock);
    state_ = Connected;
    kvr::log::info("<%s> %s") % user() % kvr::messages::connected(server_);
    return {};
} catch (const Failure& failure) {
    return endOf(End::ForGood, failure.result);
} catch (const std::exception& error) {
    return End{End::NotHere, kvr::result::systemError, error.what()};
}

bool Session::watch(std::unique_lock<std::mutex>& lock, const auto& news) {
    while (!changed_.wait_for(lock, stop_.get_token(), 1s, news))
        if (stop_.stop_requested() || way_.hasChanged()) return false;
    return true;
}

End Session::finish(std::unique_lock<std::mutex>& lock) {
    if (!end_) {
        attempt_.request_stop();
        const auto ended = [this] { return end_.has_value(); };
        for (bool cutOff = way_.hasChanged(); !end_; cutOff = true) {
            lock.unlock();  // only this thread replaces the connection
            connection_->close(cutOff);
            lock.lock();
            // A good-bye that gets lost is said again after 3 s.
            changed_.wait_for(lock, up_ ? 4s : 1s, ended);
        }
        end_ = unreachable();
    }
    traffic_ += connection_->traffic();
    const auto connection = std::move(connection_);
    const End end = *end_;
    lock.unlock();  // before the connection goes
    return end;
}

bool Session::pause(steady_clock::time_point end) {
    std::unique_lock lock(mutex_);
    while (steady_clock::now() < end && !way_.hasChanged()) {
        const auto next = std::min(end, steady_clock::now() + 1s);
        changed_.wait_until(lock, stop_.get_token(), next, [] { return false; });
        if (stop_.stop_requested()) return false;
    }
    return !stop_.stop_requested();
}

void Session::renewKeyPassword() try {
    if (options_.fake || profile_.userConfig.authType != 0) return;
    const SecContainer key = Identity({user(), profile_, {}, options_}).key();
    KvrSecContainer password;
    profile_.userConfig.password.getPasswdContainer(password);
    int days;
    if (KeyStorage::getPasswdExpStatus(key.text(), password.text(), days) !=
        KeyStorage::KEY_PASS_EXPIRED)
        return;
    if (const auto renewed = questions_.newKeyPassword(stop_.get_token())) {
        profile_.userConfig.password = renewed->text;
        wish_.storePassword = renewed->store;
    }
} catch (const Failure& failure) {
    // A wrong PIN, most likely, and tokens count those.
    if (failure.result == kvr::result::keyStorageNotOpened) throw;
} catch (const std::exception&) {
    // The attempts to connect tell what is missing.
}

bool Session::correctPassword(const End& end) {
    if (end.wrong != End::KeyPassword && end.wrong != End::UserPassword) return false;
    if (!asks()) return takeStoredPassword();
    if (++wrongPasswords_ == passwordAttempts) return false;
    const int left = passwordAttempts - wrongPasswords_;
    const auto answer = end.wrong == End::KeyPassword
                            ? questions_.keyPassword(left, stop_.get_token())
                            : questions_.userPassword(left, stop_.get_token());
    if (!answer) return false;
    profile_.userConfig.password = answer->text;
    wish_.storePassword = answer->store;
    return true;
}

bool Session::takeStoredPassword() try {
    _Account stored(profile_.name);
    kvr::asUser(user(), [&] { Config(Personals(user(), "").CfgPath()).GetAccount(stored); });
    KvrSecContainer now, known;
    stored.userConfig.password.getPasswdContainer(now);
    profile_.userConfig.password.getPasswdContainer(known);
    if (now.empty() || now == known) return false;
    profile_.userConfig.password = stored.userConfig.password;
    return true;
} catch (const std::exception& error) {
    kvr::log::error("<%s> %s") % user() % error.what();
    return false;
}

/// Before the request is finished: until then no front end changes the profile.
void Session::storeSecrets() try {
    _Account change(profile_.name);
    if (wish_.storePassword) {
        change.userConfig.password = profile_.userConfig.password;
        change.presentMask |=
            profile_.userConfig.authType == 1 ? _Account::UserPassword : _Account::KeyPassword;
    }
    if (wish_.storePin) {
        change.userConfig.pin = profile_.userConfig.pin;
        change.presentMask |= _Account::KeyPin;
    }
    if (!change.presentMask) return;
    const int result = kvr::asUser(user(), [&] {
        return Config(Personals(user(), "").CfgPath()).ModifyAccount(change, "", false);
    });
    if (result != 0) throw std::runtime_error(kvr::messages::error_string(result));
} catch (const std::exception& error) {
    kvr::log::error("<%s> The password was not stored: %s") % user() % error.what();
    client_->tell(Tell::Warning, error.what());
}

void Session::answer(const Client& from, Ask type, Reader content) {
    if (&from == client_.get()) questions_.answer(type, content);
}

void Session::callOff(const Client& from) {
    const std::lock_guard lock(mutex_);
    if (&from != client_.get() || !request_) return;
    state_ = Disconnecting;
    stop_.request_stop();
}

void Session::disconnect(Request request) {
    const std::lock_guard lock(mutex_);
    if (state_ == Over) return request.finish(kvr::result::connectionNotFound);
    leaving_.push_back(std::move(request));
    state_ = Disconnecting;
    stop_.request_stop();
}

std::string Session::record() const {
    const std::lock_guard lock(mutex_);
    Traffic traffic = traffic_;
    if (connection_) traffic += connection_->traffic();

    std::string record(372, '\0');
    const auto put = [&](std::size_t offset, const void* bytes, std::size_t size) {
        std::memcpy(record.data() + offset, bytes, size);
    };
    const auto text = [&](std::size_t offset, const std::string& text, std::size_t room) {
        put(offset, text.data(), std::min(text.size(), room - 1));
    };
    text(0, server_, serverField);
    text(128, wish_.profile, 69);
    const std::uint64_t counters[] = {traffic.receivedPackets, traffic.sentPackets,
                                      traffic.receivedBytes, traffic.sentBytes};
    put(197, counters, sizeof counters);
    put(229, &state_, sizeof state_);
    text(242, wish_.user, 65);
    return record;
}

void Session::onProgress(const std::string& text) {
    client_->tell(Tell::Progress, text);
}

void Session::onUp() {
    const std::lock_guard lock(mutex_);
    up_ = true;
    changed_.notify_all();
}

void Session::onEnd(End end) {
    const std::lock_guard lock(mutex_);
    end_ = std::move(end);
    changed_.notify_all();
}

bool Session::asks() const {
    const std::lock_guard lock(mutex_);
    return request_.has_value();
}

std::optional<End> Session::objectionTo(const SecContainer& certificate, bool verified) {
    if (isRevoked(certificate)) return endOf(End::NotHere, kvr::result::gatewayCertificateRevoked);
    if (verified || UserInterface::CertProcessor::checkIfCertPresent(certificate, user()))
        return {};
    std::string server;
    {
        const std::lock_guard lock(mutex_);
        if (std::ranges::count(accepted_, certificate)) return {};
        server = server_;
    }
    const int fault = faultOf(certificate);
    // A hotel that poses as the gateway must not end the tunnel.
    if (!asks()) return endOf(End::NotHere, fault);
    std::string question = questionAbout(certificate, server);
    if (fault == kvr::result::gatewayCertificateExpired)
        question = kvr::messages::error_string(fault) + ". " + question;
    if (!questions_.trustsServer(question, attempt_.get_token())) return endOf(End::ForGood, fault);
    const std::lock_guard lock(mutex_);
    accepted_.push_back(certificate);
    return {};
}

std::optional<KvrSecContainer> Session::oneTimePassword() {
    const auto answer = questions_.oneTimePassword(attempt_.get_token());
    if (!answer || answer->text.isEmpty()) return {};
    KvrSecContainer password;
    answer->text.getPasswdContainer(password);
    return password;
}

}  // namespace service
