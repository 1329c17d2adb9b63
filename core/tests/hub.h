// For tests of the command hub: a front end without a screen, and a service that does what the test
// says. They meet on a machine of their own.
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/users/personals.h"
#include "testbed/machine/machine.h"
#include "testbed/service/channel.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;
using UserInterface::HUI;
using Bag = HUI::ParameterBag;

/// Refuses every question, unless `answer` says more.
class FrontEnd : public HUI {
public:
    explicit FrontEnd(const std::string& user = "ivan") { username = user; }
    ~FrontEnd() override { closeCmdIface(); }

    std::function<std::string(const std::string& question)> answer;  // empty: refused
    bool storeAnswers = false;
    std::vector<std::string> asked, shown;
    std::string entropy;  // what the user produces; empty: refused

    void CallbackNotify(Message& message) override {
        remember(message);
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
    int fillImportedProfileParams(ParameterBag&, unsigned int) override { return -3000; }
    int getRootCertForLogin(ParameterBag&) override { return -3000; }
    int askPin(std::string& pin, bool& store, const std::string& storage) override {
        return ask(pin, store, "PIN of " + storage);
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
        seed = entropy;
        return seed.empty() ? -3000 : 0;
    }
    bool isIButtonReady() override { return false; }
    void blockingConnect() override { shown.push_back("blocked"); }

private:
    static std::string left(unsigned int attempts) {
        return attempts ? ", " + std::to_string(attempts) + " left" : "";
    }
    int ask(std::string& text, bool& store, const std::string& question) {
        asked.push_back(question);
        text = answer ? answer(question) : "";
        store = storeAnswers;
        return text.empty() ? -3000 : 0;
    }
};

template <typename... Value>
Bag bagOf(std::pair<int, Value>... parameters) {
    Bag bag;
    (bag.setParam(parameters.first, parameters.second), ...);
    return bag;
}

class HubTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        if (ready_) return;
        try {
            testbed::enterOwnMachine();
            testbed::addUser("ivan", 1000);
            ready_ = true;
        } catch (const std::exception& error) {
            std::puts(error.what());
        }
    }
    void SetUp() override {
        if (!ready_) GTEST_SKIP() << "needs the right to have a machine of its own";
    }

private:
    static inline bool ready_ = false;
};
