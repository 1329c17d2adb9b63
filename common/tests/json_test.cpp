#include "common/json.h"

#include <gtest/gtest.h>

namespace {

std::string nested(std::size_t levels, const std::string& inside = "") {
    return std::string(levels, '[') + inside + std::string(levels, ']');
}

TEST(Json, HasLimits) {
    const std::string padding(kvr::jsonSize - 2, ' ');
    const struct {
        const char* name;
        std::string text;
        bool accepted;
    } cases[] = {
        {"as deep as allowed", nested(64, R"("[[{{\"[[", "\\")"), true},
        {"one after the other", "[" + nested(63) + "," + nested(63) + "]", true},
        {"one too deep", nested(65), false},
        {"objects, behind a text with brackets", R"(["]]]]", )" + nested(63, R"({"a":{}})") + "]",
         false},
        {"enough to exhaust the stack", nested(70'000), false},
        {"never closed", std::string(1 << 20, '['), false},
        {"as long as allowed", "{" + padding + "}", true},
        {"one byte too long", "{ " + padding + "}", false},
        {"no JSON", "{]", false},
        {"nothing", "", false},
    };
    for (const auto& [name, text, accepted] : cases) {
        SCOPED_TRACE(name);
        if (accepted)
            EXPECT_EQ(kvr::parseJson(text), nlohmann::json::parse(text));
        else
            EXPECT_THROW(kvr::parseJson(text), nlohmann::json::exception);
    }
    EXPECT_EQ(kvr::parseFirstJson(std::string("{} and more")), nlohmann::json::object());
    EXPECT_THROW(kvr::parseFirstJson(nested(65)), nlohmann::json::exception);
}

}  // namespace
