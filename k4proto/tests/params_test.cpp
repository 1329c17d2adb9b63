/*
 * Pins the exact text that connection settings give to the log, one line for each setting, with
 * the proxy password shown only by its length, 12 for "secretsecret".
 */
#include "k4proto/params.h"

#include <gtest/gtest.h>

using namespace k4proto;

TEST(ConnectionParams, TheLogShowsEverythingButThePassword) {
    ConnectionParams params;
    params.serverIp = "gateway";
    params.serverPort = 44300;
    params.useProxy = true;
    params.authType = NTLMAuth;
    params.proxyIp = "proxy";
    params.proxyPort = 3128;
    params.proxyLogin = "user";
    params.proxyPassword = "secretsecret";
    params.reconnectCount = -1;
    const std::string text =
        "serverIp gateway\nserverPort 44300\nreconnectCount -1\nreconnectDelaySec 0\n"
        "persistentConnect 0\ninactiveTimeoutSec 0\nneedCrl 0\nuseProxy 1\nproxyIp proxy\n"
        "proxyPort 3128\nproxyLogin user\nproxyPassword len 12\nauthType ";
    EXPECT_EQ(params.toString(), text + "NTLMAuth\n");
    // A value without a name keeps its line, with nothing after the label.
    params.authType = AuthType(7);
    EXPECT_EQ(params.toString(), text + "\n");
}
