#include "platform/proxy.h"

#include "common/tests/ownroot.h"

namespace platform {
namespace {

std::string print(const std::optional<Proxy>& proxy) {
    return proxy ? proxy->host + "|" + std::to_string(proxy->port) : "none";
}

class ProxyTest : public OwnRoot {
protected:
    ProxyTest() {
        for (const char* name : names) unsetenv(name);
    }
    ~ProxyTest() override {
        for (const char* name : names) unsetenv(name);
    }

    static constexpr const char* names[] = {"http_proxy", "HTTP_PROXY", "https_proxy",
                                            "HTTPS_PROXY"};
};

TEST_F(ProxyTest, TakesHostAndPortOutOfAnAddress) {
    const struct {
        const char *address, *proxy;
    } cases[] = {
        {"http://proxy.example:3128", "proxy.example|3128"},
        {"http://proxy.example:3128/", "proxy.example|3128"},
        {"https://ann:p%40ss:word@proxy.example:3128/a:1", "proxy.example|3128"},
        {"10.0.0.1:8080", "10.0.0.1|8080"},
        {"proxy.example", "proxy.example|0"},
        {"http://[fd00::1]:3128", "fd00::1|3128"},
        {"[fd00::1]", "fd00::1|0"},
        {"", "none"},
        {"http://:3128", "none"},
        {"http://proxy.example:65536", "none"},
        {"http://proxy.example:31a", "none"},
        {"socks5://proxy.example:1080", "none"},
    };
    for (const auto& [address, proxy] : cases) {
        setenv("http_proxy", address, 1);
        EXPECT_EQ(print(systemProxy().http), proxy) << address;
    }
}

TEST_F(ProxyTest, TheEnvironmentComesBeforeTheSystemsFile) {
    EXPECT_EQ(print(systemProxy().http), "none");
    write("/etc/environment",
          "# HTTP_PROXY=http://comment:1\n"
          "PATH=\"/bin\"\n"
          "  export http_proxy=\"http://file:1/\"  # the office\n"
          "HTTPS_PROXY='file:2'\n");
    EXPECT_EQ(print(systemProxy().http), "file|1");
    EXPECT_EQ(print(systemProxy().https), "file|2");

    setenv("HTTPS_PROXY", "upper:3", 1);
    EXPECT_EQ(print(systemProxy().http), "none");
    EXPECT_EQ(print(systemProxy().https), "upper|3");
    setenv("https_proxy", "", 1);
    EXPECT_EQ(print(systemProxy().https), "none");
}

}  // namespace
}  // namespace platform
