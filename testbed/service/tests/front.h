// A front end of the service, played byte by byte, and the machine on which they meet.
#pragma once

#include <cstdint>
#include <cstring>
#include <nlohmann/json.hpp>
#include <optional>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "core/log/log.h"
#include "core/tests/ownmachine.h"
#include "testbed/service/service.h"

namespace service {

using Told = std::pair<Tell, std::string>;

template <typename Number>
std::string bytes(Number value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

inline Told final(std::int32_t result) {
    return {Tell::Final, bytes(result)};
}

/// A front end's socket.
class Front {
public:
    explicit Front(std::string service = "/tmp/kvrcmdm.soc", const std::string& path = {})
        : socket_(path), service_(std::move(service)) {
        socket_.setTimeout(10000);
    }

    template <typename Type>
    void send(Type type, const std::string& content = {}) const {
        put(bytes(type) + bytes(static_cast<std::uint32_t>(content.size())));
        put(content);
    }
    void put(const std::string& part) const {
        Container data;
        data.Init(reinterpret_cast<const unsigned char*>(part.data()),
                  static_cast<unsigned int>(part.size()));
        socket_.sendTo(data, service_);
    }
    const std::string& path() const { return socket_.path(); }
    Told hear() const {
        const std::string header = get(8);
        std::uint32_t numbers[2];
        std::memcpy(numbers, header.data(), sizeof numbers);
        return {Tell(numbers[0]), numbers[1] ? get(numbers[1]) : ""};
    }
    /// All that is told until a request is finished.
    std::vector<Told> answers() const {
        std::vector<Told> all;
        do all.push_back(hear());
        while (all.back().first != Tell::Final);
        return all;
    }

private:
    std::string get(unsigned int size) const {
        Container data;
        data.Init(size);
        if (socket_.receive(data) <= 0) throw std::runtime_error("the service is silent");
        return {data.buffer.begin(), data.buffer.end()};
    }

    UnixSocket socket_;
    const std::string service_;
};

/// Has the machine changed, and answers what the service says to that.
inline std::vector<Told> change(Change type, const nlohmann::json& data) {
    const Front front("/tmp/kvrcfgs.soc");
    const nlohmann::json request = {{"data", data}, {"type", type}, {"user", "ivan"}};
    front.send(type, request.dump());
    return front.answers();
}

class ServiceTest : public OwnMachine {
protected:
    void SetUp() override {
        OwnMachine::SetUp();
        if (IsSkipped()) return;
        kvr::log::reset_external_logger();
        service_.emplace();
    }

    std::optional<Service> service_;
};

}  // namespace service
