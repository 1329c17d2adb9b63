#include "testbed/service/session.h"

#include <algorithm>
#include <utility>

#include "core/certs/certprocessor.h"
#include "core/config/config.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/connection.h"
#include "core/messages/result.h"
#include "core/users/personals.h"
#include "k4proto/certificates/cert.h"
#include "testbed/service/failure.h"
#include "testbed/service/identity.h"
#include "testbed/service/trust.h"

namespace service {
namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

constexpr int passwordAttempts = 3;

std::string questionAbout(const SecContainer& certificate, const std::string& server) {
    crypto::x509Cert parsed;
    crypto::Description subject, issuer;
    if (parsed.load({certificate.begin(), certificate.end()})) parsed.info(subject, issuer);
    return kvr::messages::untrusted_server_question(server, subject.commonName, issuer.commonName);
}

}  // namespace

Session::Session(Request request, const Wish& wish, const _Account& profile, const Options& options)
    : options_(options),
      wish_(wish),
      profile_(profile),
      client_(request.client()),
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
    return server.empty() || server == server_;
}

bool Session::over() const {
    const std::lock_guard lock(mutex_);
    return state_ == Over;
}

void Session::run() {
    renewKeyPassword();
    const int result = connect();
    if (result == 0) {
        storeSecrets();
        std::optional<Request> request;
        {
            const std::lock_guard lock(mutex_);
            request.swap(request_);
        }
        request->finish(0);
        keep();
    }
    // Those who learn that it is over may connect again at once.
    std::optional<Request> request;
    std::vector<Request> leaving;
    {
        const std::lock_guard lock(mutex_);
        state_ = Over;
        request.swap(request_);
        leaving.swap(leaving_);
    }
    if (request) request->finish(result);
    for (Request& other : leaving) other.finish(0);
}

void Session::renewKeyPassword() try {
    static constexpr Question question{Tell::NewKeyPasswordQuestion, Ask::KeyPasswordChanged,
                                       Ask::KeyPasswordStays, 0s};
    if (options_.fake || profile_.userConfig.authType != 0) return;
    const SecContainer key = Identity({user(), profile_, {}, options_}).key();
    KvrSecContainer password;
    profile_.userConfig.password.getPasswdContainer(password);
    int days;
    if (KeyStorage::getPasswdExpStatus(key.text(), password.text(), days) !=
        KeyStorage::KEY_PASS_EXPIRED)
        return;
    // The front end changes the key itself.
    if (const auto answer = ask(question, profile_.name + '\0')) {
        profile_.userConfig.password = answer->secret;
        wish_.storePassword = answer->store;
    }
} catch (const std::exception&) {
    // The attempts to connect tell what is missing.
}

int Session::connect() {
    const _session_params& params = profile_.connection.params;
    const auto addresses = addressesOf(profile_, wish_.address);
    std::optional<End> end;
    for (auto rounds = std::max(1u, params.connectTryCount); rounds > 0; --rounds) {
        for (const ConnectionConfigStruct& address : addresses) {
            do end = attempt(address);
            while (end && correctPassword(*end));
            if (!end) return 0;
            if (stop_.stop_requested()) return kvr::result::terminatedByUser;
            kvr::log::warning("<%s> Connection to %s failed: %s") % user() % address.address %
                end->reason;
            if (end->cause == End::WrongOneTimePassword) client_->tell(Tell::WrongOneTimePassword);
            if (end->cause != End::MayRecover) {
                // Such results do not say why.
                if (end->result == kvr::result::connectionFailed)
                    client_->tell(Tell::Warning, end->reason);
                return end->result;
            }
            client_->tell(Tell::Progress, end->reason);
        }
        if (rounds > 1 && !pause(std::chrono::seconds(params.connectTryInterval)))
            return kvr::result::terminatedByUser;
    }
    return end->result;
}

std::optional<End> Session::attempt(const ConnectionConfigStruct& address) try {
    client_->tell(Tell::Address, address.address);
    {
        const std::lock_guard lock(mutex_);
        server_ = address.address;
        up_ = false;
        end_.reset();
    }
    const bool older = options_.fake || profile_.connection.params.rasVersion == 3;
    const Plan plan{user(), profile_, address, options_};
    auto connection = (older ? connectK3 : connectK4)(plan, *this);
    std::unique_lock lock(mutex_);
    connection_ = std::move(connection);
    changed_.wait(lock, stop_.get_token(), [this] { return up_ || end_; });
    if (up_ && !end_ && !stop_.stop_requested()) {
        state_ = Connected;
        kvr::log::info("<%s> %s") % user() % kvr::messages::connected(server_);
        return {};
    }
    lock.unlock();
    return awaitEnd();
} catch (const Failure& failure) {
    return End{End::ForGood, failure.result, failure.what()};
} catch (const std::exception& error) {
    return End{End::ForGood, kvr::result::systemError, error.what()};
}

bool Session::correctPassword(const End& end) {
    static constexpr Question ofKey{Tell::KeyPasswordQuestion, Ask::KeyPassword, Ask::NoPassword,
                                    0s},
        ofUser{Tell::UserPasswordQuestion, Ask::UserPassword, Ask::NoPassword, 0s};
    if (end.cause != End::WrongKeyPassword && end.cause != End::WrongUserPassword) return false;
    if (++wrongPasswords_ == passwordAttempts) return false;
    const auto answer = askSecret(end.cause == End::WrongKeyPassword ? ofKey : ofUser,
                                  passwordAttempts - wrongPasswords_);
    if (!answer) return false;
    profile_.userConfig.password = answer->secret;
    wish_.storePassword = answer->store;
    return true;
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
    const int result = Config(Personals(user(), "").CfgPath()).ModifyAccount(change, "", false);
    if (result != 0) throw std::runtime_error(kvr::messages::error_string(result));
} catch (const std::exception& error) {
    kvr::log::error("<%s> The password was not stored: %s") % user() % error.what();
    client_->tell(Tell::Warning, error.what());
}

void Session::keep() {
    for (;;) {
        const End end = awaitEnd();
        if (stop_.stop_requested()) return;
        const std::string lost = kvr::messages::connection_lost(end.reason);
        kvr::log::warning("<%s> %s") % user() % lost;
        client_->tell(Tell::Warning, lost);
        if (end.cause != End::MayRecover || !profile_.connection.params.reconnectOnLoss) return;
        {
            const std::lock_guard lock(mutex_);
            if (state_ != Disconnecting) state_ = Reconnecting;
        }
        if (connect() != 0) return;
    }
}

End Session::awaitEnd() {
    std::unique_lock lock(mutex_);
    const auto ended = [this] { return end_.has_value(); };
    if (!changed_.wait(lock, stop_.get_token(), ended)) {
        lock.unlock();  // only this thread replaces the connection
        connection_->close();
        lock.lock();
        changed_.wait(lock, ended);
    }
    traffic_ += connection_->traffic();
    const auto connection = std::move(connection_);
    const End end = *end_;
    lock.unlock();  // before the connection goes
    return end;
}

bool Session::pause(std::chrono::seconds time) {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, stop_.get_token(), time, [] { return false; });
    return !stop_.stop_requested();
}

std::optional<Session::Answer> Session::ask(const Question& question, const std::string& text) {
    const auto start = steady_clock::now();
    std::unique_lock lock(mutex_);
    // Front ends hand on no other answers once the tunnel stands.
    if (!request_ && question.type != Tell::OneTimePasswordQuestion) return {};
    answer_.reset();
    client_->tell(question.type, text);
    const auto answered = [&] {
        return answer_ && (answer_->type == question.yes || answer_->type == question.no);
    };
    while (!changed_.wait_for(lock, stop_.get_token(), 1s, answered)) {
        const bool late = question.limit > 0s && steady_clock::now() - start > question.limit;
        if (late || stop_.stop_requested() || client_->gone()) return {};
    }
    const auto answer = std::move(*answer_);
    if (answer.type == question.yes) return answer;
    return {};
}

std::optional<Session::Answer> Session::askSecret(const Question& question,
                                                  std::uint32_t attemptsLeft) {
    const std::uint32_t head[] = {attemptsLeft, static_cast<std::uint32_t>(profile_.name.size())};
    return ask(question,
               std::string(reinterpret_cast<const char*>(head), sizeof head) + profile_.name);
}

void Session::answer(const Client& from, Ask type, Reader content) {
    if (&from != client_.get()) return;
    Answer answer{type, {}, false};
    using enum Ask;
    if (type == KeyPasswordChanged || type == KeyPassword || type == UserPassword ||
        type == OneTimePassword) {
        const auto secret = content.take(std::max<std::size_t>(content.left(), 1) - 1);
        if (!answer.secret.assign(secret.data(), secret.size()))
            throw std::length_error("a secret is too long");
        answer.store = content.number<std::uint8_t>() != 0;
    }
    const std::lock_guard lock(mutex_);
    answer_ = std::move(answer);
    changed_.notify_all();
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
    text(0, server_, 128);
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

int Session::objectionTo(const SecContainer& certificate, bool verified) {
    static constexpr Question question{Tell::TrustQuestion, Ask::TrustServer, Ask::RefuseServer,
                                       60s};
    if (isRevoked(certificate)) return kvr::result::gatewayCertificateRevoked;
    if (verified || UserInterface::CertProcessor::checkIfCertPresent(certificate, user())) return 0;
    std::string server;
    {
        const std::lock_guard lock(mutex_);
        if (std::ranges::count(accepted_, certificate)) return 0;
        server = server_;
    }
    if (!ask(question, questionAbout(certificate, server))) return kvr::result::invalidGatewayChain;
    const std::lock_guard lock(mutex_);
    accepted_.push_back(certificate);
    return 0;
}

std::optional<KvrSecContainer> Session::oneTimePassword() {
    static constexpr Question question{Tell::OneTimePasswordQuestion, Ask::OneTimePassword,
                                       Ask::NoPassword, 120s};
    const auto answer = askSecret(question, 1);
    if (!answer || answer->secret.isEmpty()) return {};
    KvrSecContainer password;
    answer->secret.getPasswdContainer(password);
    return password;
}

}  // namespace service
