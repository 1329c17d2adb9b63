// What a client reports to its service.
#pragma once

#include <gmock/gmock.h>

#include <condition_variable>
#include <functional>
#include <mutex>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "k3proto/client.h"

using namespace std::chrono_literals;
using namespace std::string_literals;

using Story = std::vector<std::string>;

/// What the client reports, and what the test does about it.
class Monitor : public K3Proto::IStatusMonitor, public K3Proto::IDataMonitor {
public:
    /// Runs inside the report.
    std::function<void(const std::string& event)> react = [](const std::string&) {};

    /// Since the last call, up to this event.
    Story story(const std::string& end = "disconnected") {
        waitFor(end);
        const std::lock_guard lock(mutex_);
        return std::exchange(events_, {});
    }
    void waitFor(const std::string& event) {
        std::unique_lock lock(mutex_);
        const bool came = changed_.wait_for(
            lock, 30s, [&] { return std::ranges::find(events_, event) != events_.end(); });
        if (!came) throw std::runtime_error("no " + event);
    }

private:
    void tell(const std::string& event) {
        react(event);
        const std::lock_guard lock(mutex_);
        events_.push_back(event);
        changed_.notify_all();
    }
    void onSocketCreated(int) override { tell("socket"); }
    void onDisconnected() override { tell("disconnected"); }
    void onConnecting(K3Proto::ConnectingStage stage) override { tell(enumToString(stage)); }
    void onConnected(const K3Proto::IpConfig& config) override {
        tell("connected as " + config.address);
    }
    void onReconnecting(K3Proto::Error error) override { tell("again: "s + enumToString(error)); }
    void onFailed(K3Proto::Error error) override { tell("failed: "s + enumToString(error)); }
    void onNotify(K3Proto::Error error) override {
        tell("notice " + std::to_string(static_cast<int>(error)));
    }
    void onData(const char* data, std::size_t length) override {
        tell("packet " + std::string(data, length).substr(29));
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    Story events_;
};
