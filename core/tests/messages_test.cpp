#include "core/messages/messages.h"

#include <gmock/gmock.h>
#include <libintl.h>

#include <climits>
#include <clocale>
#include <ctime>
#include <locale>

using namespace kvr::messages;

namespace {

struct Case {
    std::string actual, expected;
};

void check(std::initializer_list<Case> cases) {
    for (const auto& [actual, expected] : cases) EXPECT_EQ(actual, expected);
}

TEST(Messages, ArgumentsStandWhereTheTextWantsThem) {
    check({
        {connecting(0xC0A80001, 443),
         "Establishing a connection to the access server [192.168.0.1:443]"},
        {connect_command("work", "gate", std::uint16_t(4433)),
         "Connect work to access server gate:4433"},
        {reconnecting(3, "gate", "100% loss"),
         "Reconnecting to the access server gate, try #3: 100% loss"},
        {transmitted(1572864, 10), "transmitted 10 packets, 1.50 MB"},
        {received(0, ULLONG_MAX), "received 18446744073709551615 packets, 0.00 MB"},
        {change_default_profile_prompt("a", "b"),
         "Do you want to change default profile from 'a' to 'b'?"},
        {error_pin_too_long(-1), "PIN is too long (> -1 symbols)"},
    });
}

TEST(Messages, ANameCannotHideTheQuestionAboutIt) {
    const auto question = [](const std::string& subject, const std::string& issuer) {
        return "Access server gate shows the certificate of \"" + subject + "\", issued by \"" +
               issuer + "\". It cannot be trusted to be the right one. Connect all the same?";
    };
    std::string cyrillic;
    for (int i = 0; i < 128; ++i) cyrillic += "Ж";
    check({
        {untrusted_server_question("gate", std::string(500, '\n'), "a\u2028b\u202Ec\u0085"),
         question(std::string(256, '?') + "…", "a?b?c?")},
        {untrusted_server_question("gate", cyrillic, "a" + cyrillic),
         question(cyrillic, "a" + cyrillic.substr(2) + "…")},
    });
}

TEST(Messages, OptionalPartsAppearOnlyWhenThereIsSomethingToSay) {
    check({
        {connected(""), "Connection established"},
        {connected("gate"), "Connection to gate established"},
        {request_common_name(""), "Common name"},
        {request_common_name("Ivanov"), "Common name (default: Ivanov)"},
        {enter_password(0), "Enter a password"},
        {enter_password(2), "Enter a password (remaining attempts: 2)"},
        {enter_profile_name(""), "Enter a profile name"},
        {enter_profile_name("work"), "Enter a profile name(default work)"},
        {update_key_password_now_question(""), "Update the key container password?"},
        {update_key_password_now_question("work"),
         "Update the key container password for profile work?"},
        {yes_no_choice(true), "y (default) / n"},
        {yes_no_choice(false), "y / n (default)"},
        {select_ds_agent_class(0),
         "Select a digital signature tool class. 1 - KC1, 2 - KC2, 3 - KC3"},
        {select_ds_agent_class(3),
         "Select a digital signature tool class. 1 - KC1, 2 - KC2, 3 - KC3 (default)"},
        {ras_version(3), "Access server version: 3.X"},
        {ras_version(5), "Access server version: 5"},
    });
}

TEST(Messages, AddressesProtocolsAndSeverities) {
    check({
        {ip_address(0), "*.*.*.*"},
        {ip_address(0x0A000001), "10.0.0.1"},
        {ip_address(0xFFFFFFFF), "255.255.255.255"},
        {proto_name(6), "TCP"},
        {proto_name(17), "UDP"},
        {proto_name(61), "---"},
        {proto_name(133), "FC"},
        {proto_name(134), "---"},
        {proto_name(254), "DIVERT"},
        {log_level(3), "Error"},
        {log_level(4), "Warning"},
        {log_level(-1), "Information"},
    });
}

TEST(Messages, TimesAreLocal) {
    setenv("TZ", "MSK-3", 1);
    tzset();
    const long now = std::time(nullptr);
    check({
        {cert_valid_time(0, 1684332189), "Valid: from 1970-01-01 03:00:00 to 2023-05-17 17:03:09"},
        {datetime(LONG_MAX), ""},
    });
    EXPECT_THAT(timestamp(), testing::MatchesRegex("[0-9]{2}\\.[0-9]{2}\\.20[0-9]{2} "
                                                   "[0-9]{2}:[0-9]{2}:[0-9]{2}"));
    // The clock may move on by a second.
    EXPECT_THAT(uptime(now - 90061), testing::StartsWith("uptime: 1 days 01:01:0"));
}

TEST(Messages, EveryCodeHasAText) {
    for (const int sign : {1, -1}) {
        check({
            {error_string(sign * 1022), "Timeout expired"},
            {error_string(sign * 63), "Name is too long (> 64 symbols)"},
            {error_string(sign * 1002), "Password is too long (> 64 symbols)"},
            {error_string(sign * 1099), "Address is too long (> 128 max)"},
            {error_string(sign * 1201),
             "The operation system is used by multiple users. Failed to establish a connection"},
            {error_string(sign * 1607),
             "Failed to write to the \"Varnak\" Trusted Boot Firmware: No free entries"},
            {error_string(sign * 3000), "Operation terminated by user"},
            {error_string(sign * 1018), "Error code: 1018"},
            {error_string(sign * 3001), "Error code: 3001"},
        });
    }
    check({
        {error_string(INT_MIN), "Error code: -2147483648"},
        {error_string(0), ""},
        {titled_error_string(0), "Error: "},
        {titled_error_string(-1151), "Error: Wrong password"},
    });
}

TEST(Messages, OneCodeReadsDifferentlyForProfilesCertificatesAndCrls) {
    check({
        {cert_status(0), "Valid"},
        {cert_status(-1015), "Revoked"},
        {cert_status(-1055), "Private key of the user certificate has been expired"},
        {cert_status(-1210), "CRL required"},
        {cert_status(1213), "Unknown status"},
        {crl_status(-1210), "Not found"},
        {clr_titled_status(1212), "CRL status: Needs update"},
        {profile_status(-1340), "Access server address is empty"},
        {profile_titled_status(-1023), "Profile status: Expired or not yet valid"},
    });
}

TEST(Messages, EnginesSayWhereTheyStandAndWhatWentWrong) {
    const auto k3 = [](auto value, int number) {
        return k3proto_enum_string(static_cast<decltype(value)>(number));
    };
    const auto k4 = [](auto value, int number) {
        return k4proto_enum_string(static_cast<decltype(value)>(number));
    };
    const K3Proto::Error error{};
    check({
        {k3(K3Proto::Status{}, 2), "Connection established"},
        {k3(K3Proto::Status{}, 3), "Connection status unknown"},
        {k3(K3Proto::ConnectingStage{}, 4), "Configuring the network"},
        {k3(K3Proto::ConnectingStage{}, 5), "Connection is in unknown stage"},
        {k3(error, 19), error_string(1023)},
        {k3(error, 20), error_string(1025)},
        {k3(error, 23), "Unknown error"},
        {k3(error, 32), "Proxy server timeout"},
        {k3(error, 33), "Unknown error"},
        {k3(error, 35),
         "Trusted Boot Firmware \"Varnak\" is required but the requirement can be ignored"},
        {k3(error, 36), "Unknown error"},
        {k3(K3Proto::Transport{}, 1), "Tcp"},
        {k3(K3Proto::ProxyAuth{}, 5), "unknown auth"},
        {k4(k4proto::Errors{}, 0), "Unknown error"},
        {k4(k4proto::Errors{}, 8), error_string(1023)},
        {k4(k4proto::Errors{}, 20), error_string(1222)},
        {k4(k4proto::Errors{}, 21), error_string(1015)},
        {k4(k4proto::Errors{}, 26), "Two-factor authentification error"},
        {k4(k4proto::Errors{}, 27), "Unknown error"},
        {k4(k4proto::ConnectingStage{}, 2), ""},
        {k4(k4proto::ConnectingStage{}, 8), "Reconnecting"},
        {k4(k4proto::ConnectingStage{}, 9), "Idle"},
        {k4(k4proto::ConnectingStage{}, 10), ""},
    });
}

TEST(Messages, PacketsWithPortsShowThem) {
    check({
        {packet(true, 84, 1, 0x0A000001, 5, 0x0A000002, 6),
         "Received packet: LEN=84, PROTO=ICMP, 10.0.0.1->10.0.0.2\n"},
        {packet(false, 60, 6, 0x0A000001, 51000, 0x0A000002, 443),
         "Transmitted packet: LEN=60, PROTO=TCP, 10.0.0.1:51000->10.0.0.2:443\n"},
        {packet(true, -1, 99, 0, 1, 0x0A000002, 2),
         "Received packet: LEN=-1, PROTO=---, *.*.*.*->10.0.0.2\n"},
    });
}

TEST(Messages, TheVersionStandsInTheAboutText) {
    EXPECT_THAT(about(), testing::MatchesRegex("[^\n]+\nVersion: 4\\.0\\.0-5969 \\(KC1\\)\n"
                                               "[^\n]+\n[^\n]+\n[^\n]+"));
}

/// Groups digits, as the locales of most languages do.
struct Grouping : std::numpunct<char> {
    std::string do_grouping() const override { return "\3"; }
};

TEST(Messages, PortsAreNotGrouped) {
    const std::locale before = std::locale::global({std::locale::classic(), new Grouping});
    EXPECT_THAT(connecting("gate", 51820), testing::HasSubstr("[gate:51820]"));
    std::locale::global(before);
}

TEST(Messages, SpeakTheLanguageOfTheProcess) {
    setenv("LANGUAGE", "ru", 1);
    ASSERT_TRUE(std::setlocale(LC_ALL, "C.UTF-8"));
    bindtextdomain("kvr", LOCALES);
    check({
        {enter_pin(), "Введите PIN-код"},
        {connected_by("ivan"), "Соединение установил пользователь ivan"},
        {titled_error_string(-1004), "Ошибка: Не удалось найти профиль"},
        {multi_login_disconnect(),
         "Другой пользователь подключён или вошёл в систему. Соединение будет разорвано"},
        {yes_no_choice(true), "y (по умолчанию) / n"},
    });
    EXPECT_THAT(key_password_tooltip(), testing::HasSubstr("\n - цифра [0-9]\n"));
    std::setlocale(LC_ALL, "C");
}

}  // namespace
