#include <gmock/gmock.h>

#include "core/log/log.h"
#include "k3crypto/log.h"

namespace {

struct Memory final : kvr::log::Target {
    std::string id() const override { return "memory"; }
    void write(int code, const std::string& text, const std::string&) override {
        records.emplace_back(code, text);
    }
    std::vector<std::pair<int, std::string>> records;
};

TEST(ExternalLog, TheTunnelEngineLogsHereToo) {
    const auto memory = std::make_shared<Memory>();
    kvr::log::add_target(memory);
    for (int times = 0; times < 2; ++times) kvr::log::reset_external_logger();
    Log::err("100%% [ %s ] gone", "key");
    Log::inf("x");
    EXPECT_THAT(memory->records,
                testing::ElementsAre(std::pair(155, "100% [ key ] gone"), std::pair(158, "x")));
    kvr::log::drop_targets();
}

}  // namespace
