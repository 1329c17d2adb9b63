// For tests of the command hub: a front end without a screen, and a service that does what the test
// says. They meet on a machine of their own.
#pragma once

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/messages/codes.h"
#include "core/tests/ownmachine.h"
#include "core/users/personals.h"
#include "testbed/certificates/openssl.h"
#include "testbed/service/channel.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;
using UserInterface::HUI;
using Bag = HUI::ParameterBag;

/// Refuses every question, unless `answer` says more.
class FrontEnd : public HUI {
public:
    explicit FrontEnd(const std::string& user = "ivan") { username = user; }
    // Closed here and not left to the base: after this destructor the members below are gone, and
    // a late message would no longer reach the overrides.
    ~FrontEnd() override { closeCmdIface(); }

    std::function<std::string(const std::string& question)> answer;   // empty: refused
    std::function<int(ParameterBag&, unsigned int wanted)> complete;  // an imported profile
    std::function<void(const Message&)> notified;
    bool storeAnswers = false;
    std::vector<std::string> asked, shown;
    std::string entropy;  // what the user produces; empty: refused
    int entropyResult = 0;

    void CallbackNotify(Message& message) override {
        // Comes before the test's own hook and before any question. Types that the switch does not
        // name get no answer.
        remember(message);
        if (notified) notified(message);
        switch (message.type()) {
            case MessageType::AskServerTrust:
            case MessageType::AskServerCert:
                askYesNo(std::string(message.text()), false) > 0 ? AllowSrv() : DenySrv();
                break;
            case MessageType::WrongKeyPassword:
                return correctPasswdOnRequest(message, PasswordType::Key);
            case MessageType::WrongUserPassword:
                return correctPasswdOnRequest(message, PasswordType::User);
        }
    }
    int fillImportedProfileParams(ParameterBag& bag, unsigned int wanted) override {
        return complete ? complete(bag, wanted) : kvr::result::terminatedByUser;
    }
    int getRootCertForLogin(ParameterBag&) override { return kvr::result::terminatedByUser; }
    int askPin(std::string& pin, bool& store, const std::string& storage) override {
        // A PIN handed in becomes part of the question, as in "PIN of token, not 1234". The
        // question is built before ask() overwrites the PIN.
        return ask(pin, store, "PIN of " + storage + (pin.empty() ? "" : ", not " + pin));
    }
    int askPassword(std::string& password, const std::string& prompt, bool, bool,
                    unsigned int) override {
        bool store;
        return ask(password, store, prompt);
    }
    int askKeyPassword(std::string& password, bool& store, const std::string& container, bool isNew,
                       bool, unsigned int attempts, bool) override {
        return ask(password, store,
                   (isNew ? "new password of " : "password of ") + container + left(attempts));
    }
    int askUserPassword(std::string& password, bool& store, const std::string& login, bool, bool,
                        unsigned int attempts) override {
        return ask(password, store, "password of " + login + left(attempts));
    }
    int askYesNo(const std::string& question, bool) override {
        std::string text;
        bool store;
        const int result = ask(text, store, question);
        // A refusal passes through as it is. An answer becomes 1 if it is "yes" and 0 if it is
        // another text.
        return result == 0 ? text == "yes" : result;
    }
    int askOneTimePassword(std::string& password) override {
        bool store;
        return ask(password, store, "one-time password");
    }
    void displayMessage(const std::string& text, int priority) override {
        shown.push_back(std::to_string(priority) + " " + text);
    }
    int generateEntropy(std::string& seed, int) override {
        // Done on refusal too, which leaves the caller's seed empty. With a seed the result is the
        // test's choice, so an error can come along with data.
        seed = entropy;
        return seed.empty() ? kvr::result::terminatedByUser : entropyResult;
    }
    bool isIButtonReady() override { return false; }
    void blockingConnect() override { shown.push_back("blocked"); }

private:
    static std::string left(unsigned int attempts) {
        // With 2 attempts this gives ", 2 left", with 0 nothing at all.
        return attempts ? ", " + std::to_string(attempts) + " left" : "";
    }
    int ask(std::string& text, bool& store, const std::string& question) {
        // Noted before the answer is sought, so refused questions are listed too, and an answer
        // function finds its own question last.
        asked.push_back(question);
        text = answer ? answer(question) : "";
        store = storeAnswers;
        // An empty answer counts as a refusal, so no test can type an empty password. The store
        // flag is set either way.
        return text.empty() ? kvr::result::terminatedByUser : 0;
    }
};

inline Bag bagOf(std::initializer_list<UserInterface::StringParameter> strings,
                 std::initializer_list<UserInterface::DigitalParameter> numbers = {}) {
    return {strings, numbers, {}};
}

/// One of the service's sockets, which answers as the test says.
class ServiceSocket {
public:
    using Heard = std::pair<std::int32_t, std::string>;  // type and payload
    using Reply = std::function<void(service::Client& client, const Heard& message)>;

    /// Without a reply of the test's own, every request succeeds.
    explicit ServiceSocket(const std::string& path, Reply reply = succeed)
        : reply_(std::move(reply)),
          channel_(path, [this](const auto& client, std::uint32_t type, service::Reader payload) {
              Heard message(type, payload.text(payload.left()));
              {
                  const std::lock_guard lock(mutex_);
                  heard_.push_back(message);
              }
              // Outside the lock, so that a slow reply does not hold up heard(). The message is
              // recorded first, so a test finds it there once its command has returned.
              reply_(*client, message);
          }) {}

    /// What came since the last call.
    std::vector<Heard> heard() {
        const std::lock_guard lock(mutex_);
        // Taken and emptied under one lock, so that no message is lost or seen twice.
        return std::exchange(heard_, {});
    }

    static void finish(service::Client& client, std::int32_t result) {
        client.tell(service::Tell::Final, bytes(result));
    }
    static void succeed(service::Client& client, const Heard&) { finish(client, 0); }

    template <typename Value>
    static std::string bytes(const Value& value) {
        // The object's memory as it is, so the type decides the length: a std::int32_t gives four
        // bytes in the machine's order. This suits plain values; for a std::string it would give
        // the object's inside and not its text.
        return {reinterpret_cast<const char*>(&value), sizeof value};
    }

private:
    const Reply reply_;
    std::mutex mutex_;
    std::vector<Heard> heard_;
    // Has to stay the last member. Its handler uses the ones above, so they must exist before it
    // starts and outlive it.
    service::Channel channel_;
};

class HubTest : public OwnMachine {
protected:
    void SetUp() override {
        OwnMachine::SetUp();
        if (IsSkipped()) return;
        std::filesystem::remove_all("/home/ivan/.kvr");
        Personals("ivan", "");  // makes it anew
    }

    /// The process is ivan's while this exists.
    struct AsUser {
        // The saved user id stays 0, which is what lets the destructor become root again. It is
        // EXPECT because a constructor cannot return as ASSERT does. With glibc the change holds
        // for all threads of the process, those of the service sockets included.
        AsUser() { EXPECT_EQ(setresuid(ivan, ivan, 0), 0); }
        ~AsUser() { EXPECT_EQ(setresuid(0, 0, 0), 0); }
    };

    static Config store() { return Config(Personals("ivan", "").CfgPath()); }

    /// What users import, beside the certificates; see the testbed's `profiles --help`.
    static std::string importFiles() {
        const std::filesystem::path folder = testbed::certificates("2012-256");
        // The key tells whether an earlier call has already made the files, which are then used
        // again.
        if (!exists(folder / "private.key")) {
            testbed::run("'" TESTBED_PROGRAMS "/profiles' " + folder.string() + " " +
                         folder.string());
            permissions(folder.parent_path(), std::filesystem::perms(0755));
        }
        return folder;
    }

    /// A profile with login and password.
    static _Account addProfile(const std::string& name, const std::string& password = {}) {
        _Account profile(name);
        profile.userConfig.authType = 1;
        profile.userConfig.login = "ivan@office";
        profile.userConfig.password.assign(KvrSecContainer(password));
        // The mask says which fields are present. It has the password's bit even when the password
        // is empty, and Connect then still asks for one.
        profile.presentMask = _Account::AuthType | _Account::UserLogin | _Account::UserPassword;
        EXPECT_EQ(store().AddAccount(profile), 0);
        return profile;
    }

    static _Account profile(const std::string& name) {
        _Account profile(name);
        EXPECT_EQ(store().GetAccount(profile), 0) << name;
        return profile;
    }
    static KvrParamsStruct parameters() {
        KvrParamsStruct parameters;
        store().GetParams(parameters);
        return parameters;
    }
    static std::string password(const KvrPasswd& password) {
        KvrSecContainer plain;
        password.getPasswdContainer(plain);
        return {plain.begin(), plain.end()};
    }
    static std::string read(const std::string& path) {
        // A file that cannot be opened gives an empty text, just like an empty file.
        return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
    }
    /// Names and addresses, as "name address tcp udp".
    static std::vector<std::string> connections(const std::string& name) {
        std::vector<std::string> texts;
        // The profile is a temporary. It lives as long as the loop because connections is a data
        // member of it and not the result of a function.
        for (const auto& one : profile(name).connections)
            texts.push_back(one.name + " " + one.address + " " + std::to_string(one.tcpPort) + " " +
                            std::to_string(one.udpPort) + (one.isTcp ? " TCP" : " UDP"));
        return texts;
    }
};
