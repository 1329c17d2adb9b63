// The client's handshake against a gateway that shares no code with it.
#include <functional>

#include "common/hex.h"
#include "k3crypto/auth/keywrap.h"
#include "k3crypto/auth/prf.h"
#include "k3crypto/random/random.h"
#include "k3crypto/tests/started.h"
#include "k3crypto/tests/user.h"
#include "testbed/k3gateway/handshake.h"

using namespace kvr::literals;
using namespace std::string_literals;
using k3gateway::Record;
using K3Proto::Auth;
using K3Proto::ProtoVersion;
using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

/// Changes the messages on their way. They count from 1, the gateway's first request.
using Wire = std::function<std::string(int, const std::string&)>;

/// The user's key under an identifier of the system's own, which OpenSSL does not issue. The
/// signature does not fit any more, but only gateways look at it.
std::string withOwnIdentifier(std::string cert, const std::string& standard, char number) {
    const std::size_t at = cert.find(standard), length = cert.at(at - 1);
    std::string algorithm = "\x06\x08\x2A\x85\x03\x02\x01\x03\x01"s + number;
    algorithm += {4, static_cast<char>(length - algorithm.size() - 2)};
    algorithm.resize(length);
    return cert.replace(at, length, algorithm);
}

constexpr ProtoVersion versions[] = {ProtoVersion::OwnGost2001, ProtoVersion::Gost2012,
                                     ProtoVersion::Gost2001};

class HandshakeTest : public Started {
protected:
    HandshakeTest() {
        const auto& mixKey = K3Proto::System::sharedKeys().mix_key;
        settings.mixKey = {mixKey.begin(), mixKey.end()};
        speak(ProtoVersion::Gost2001);
    }

    /// Gives both sides keys for this version.
    void speak(ProtoVersion wanted) {
        version = wanted;
        const std::string set = version == ProtoVersion::Gost2012 ? "2012-256" : "2001";
        user = User(set);
        if (version == ProtoVersion::OwnGost2001)
            user.cert = withOwnIdentifier(user.cert, "\x06\x06\x2A\x85\x03\x02\x02\x13", 1);
        if (version == ProtoVersion::Gost2012)
            user.cert = withOwnIdentifier(user.cert, "\x06\x08\x2A\x85\x03\x07\x01\x01\x01\x01", 2);
        authorities = certificateFile("root.p7b", set);
        crl = certificateFile("intermediate.crl", set);
        settings.certificates = certificateFile("server.p7b", set);
        settings.key = testbed::certificates(set) / "server.key";
    }

    Auth::InitResult init(const std::string& client = "client") {
        return auth->init(client, user, user.cert, authorities, crl, version);
    }

    /// Both sides from the start to the end, as the tunnel engine leads the client. What refused
    /// the other side, or nothing.
    std::string shakeHands(const Wire& wire = [](int, const std::string& message) {
        return message;
    }) {
        EXPECT_EQ(init(), Auth::Ready);
        gateway.emplace(settings);
        try {
            exchange(wire);
        } catch (const std::runtime_error& refusal) {
            return refusal.what();
        }
        return "";
    }

    User user;
    std::string authorities, crl;
    ProtoVersion version;
    k3gateway::Settings settings;
    std::optional<k3gateway::Handshake> gateway;
    k3gateway::Message lastRequest;
    const std::unique_ptr<Auth> auth{K3Proto::CryptoFactory::instance()->createAuth()};

private:
    void exchange(const Wire& wire) {
        const auto must = [](bool success, const char* step) {
            if (!success) throw std::runtime_error(step);
        };
        const auto heard = [&](const std::string& message) {
            auth->calcHash(message.data(), message.size());
            return message;
        };

        k3gateway::unpack(heard(wire(1, gateway->firstRequest())));
        std::string random, number;
        must(auth->generateClientRandom(random), "generateClientRandom");
        must(auth->getClientVersion(number), "getClientVersion");
        const std::string first = k3gateway::pack({{Record::start, std::string(32, '\0')},
                                                   {Record::clientRandom, random},
                                                   {Record::clientVersion, number}});

        const auto request =
            k3gateway::unpack(heard(wire(3, gateway->secondRequest(wire(2, heard(first))))));
        auth->setServerRandom(find(request, Record::serverRandom));
        auth->setServerCertChain(find(request, Record::serverCertificates));
        must(auth->verifyServerCertChain(), "verifyServerCertChain");
        std::string key, signature, cert;
        must(auth->createDH(key, signature), "createDH");
        must(auth->getClientCert(cert), "getClientCert");
        const std::string second = k3gateway::pack({{Record::clientKey, key},
                                                    {Record::clientSignature, signature},
                                                    {Record::clientCertificate, cert}});

        const std::string last = wire(5, gateway->thirdRequest(wire(4, heard(second))));
        lastRequest = k3gateway::unpack(last);
        must(auth->checkValidationValue(find(lastRequest, Record::commonKey),
                                        find(lastRequest, Record::transitKey),
                                        find(lastRequest, Record::serverValue)),
             "checkValidationValue");
        heard(last);
        std::string value;
        must(auth->createValidationValue(value), "createValidationValue");
        gateway->finish(wire(6, k3gateway::pack({{Record::clientValue, value}})));
    }
};

TEST_F(HandshakeTest, BothSidesHaveTheSameKeys) {
    const std::string networks = "\x0a\x08\0\0\xff\xff\0\0\x0a\x09\0\0\xff\xff\0\0"s;
    settings.protectedNetworks = networks;
    for (const auto version : versions) {
        speak(version);
        ASSERT_EQ(shakeHands(), "") << static_cast<int>(version);

        std::string list = find(lastRequest, Record::protectedNetworks);
        EXPECT_TRUE(auth->decodeECB(list.data(), list.size()));
        EXPECT_EQ(list, networks);

        const std::unique_ptr<K3Proto::Session> session(
            K3Proto::CryptoFactory::instance()->createSession(*auth));
        ASSERT_TRUE(session->init());
        auto sending = gateway->sending(), receiving = gateway->receiving();
        for (const std::string packet : {"a packet", "another packet of 29 bytes ..", "x"}) {
            std::string frame = packet;
            EXPECT_TRUE(session->encryptFrame(frame));
            EXPECT_EQ(receiving.decrypt(frame), packet);
            EXPECT_EQ(receiving.decrypt(frame), std::nullopt);
            frame = sending.encrypt(packet);
            EXPECT_TRUE(session->decryptFrame(frame));
            EXPECT_EQ(frame, packet);
            frame = sending.encrypt(packet);
            frame.back() ^= 1;
            EXPECT_FALSE(session->decryptFrame(frame));
            EXPECT_EQ(frame, "");
        }
    }
}

TEST_F(HandshakeTest, ConnectionsDoNotDisturbEachOther) {
    const auto meanwhile = [&](int, const std::string& message) {
        const std::unique_ptr<Auth> other(K3Proto::CryptoFactory::instance()->createAuth());
        EXPECT_EQ(other->init("client", user, user.cert, authorities, crl, version), Auth::Ready);
        return message;
    };
    EXPECT_EQ(shakeHands(meanwhile), "");
}

TEST_F(HandshakeTest, NoChangedMessageIsAccepted) {
    std::vector<std::string> messages(7);
    const auto listen = [&](int number, const std::string& message) {
        return messages[number] = message;
    };
    ASSERT_EQ(shakeHands(listen), "");
    for (int changed = 1; changed < 7; ++changed)
        // Certificates have a test of their own.
        for (std::size_t i = 0; i<messages[changed].size(); i += i> 100 && changed < 5 ? 50 : 1)
            EXPECT_NE(shakeHands([&](int number, std::string message) {
                          if (number == changed) message[i] ^= 1;
                          return message;
                      }),
                      "")
                << changed << " " << i;
}

TEST_F(HandshakeTest, RecordsOfAnotherLengthAreRefused) {
    const struct {
        int request;
        Record::Type type;
        std::size_t length;
    } records[] = {
        {3, Record::serverRandom, 32}, {3, Record::serverCertificates, 40},
        {5, Record::serverValue, 12},  {5, Record::transitKey, 71},
        {5, Record::commonKey, 96},
    };
    for (const auto& [request, type, length] : records)
        for (std::size_t other = 0; other <= length + 1; ++other) {
            if (other == length) continue;
            const auto refused = shakeHands([&](int number, const std::string& bytes) {
                if (number != request) return bytes;
                auto message = k3gateway::unpack(bytes);
                for (auto& record : message)
                    if (record.type == type) record.data.resize(other);
                return pack(message);
            });
            EXPECT_THAT(refused, testing::AnyOf("verifyServerCertChain", "checkValidationValue"))
                << type << " " << other;
        }
}

TEST_F(HandshakeTest, EitherSideNoticesAFaultOfTheGateway) {
    const std::pair<Record::Type, const char*> cases[] = {
        {Record::start, "checkValidationValue"},
        {Record::serverRandom, "checkValidationValue"},
        {Record::serverCertificates, "verifyServerCertChain"},
        {Record::serverValue, "checkValidationValue"},
        {Record::commonKey, "checkValidationValue"},
        {Record::transitKey, "the client's validation value"},  // nobody reads its first byte
        {Record::filterMode, "the client's validation value"},
    };
    for (const auto version : versions) {
        speak(version);
        for (const auto& [record, refusal] : cases) {
            settings.flipped = record;
            EXPECT_EQ(shakeHands(), refusal) << record;
        }
    }
}

TEST_F(HandshakeTest, AGatewayNeedsAValidCertificate) {
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"2001", "revoked.p7b", "error: -1015"},
        {"2001", "expired.p7b", "error: -1017"},
        {"2012-256", "server.p7b", "error: -1017"},  // of another authority
    };
    for (const auto& [set, name, line] : cases) {
        settings.certificates = certificateFile(name, set);
        EXPECT_EQ(shakeHands(), "verifyServerCertChain");
        EXPECT_THAT(lines.back(), HasSubstr(line));
    }
}

TEST_F(HandshakeTest, WithoutProofThereIsNoSession) {
    const auto session = [&] {
        return std::unique_ptr<K3Proto::Session>(
            K3Proto::CryptoFactory::instance()->createSession(*auth));
    };
    const auto check = [&] {
        return auth->checkValidationValue(find(lastRequest, Record::commonKey),
                                          find(lastRequest, Record::transitKey),
                                          find(lastRequest, Record::serverValue));
    };
    std::string block(8, 'x');
    EXPECT_DEATH(auth->createValidationValue(block), "not initialised");

    settings.wrongValue = true;
    EXPECT_EQ(shakeHands(), "checkValidationValue");
    EXPECT_THAT(lines.back(), HasSubstr("EAP: incorrect validation value"));
    EXPECT_FALSE(auth->createValidationValue(block));
    EXPECT_FALSE(auth->decodeECB(block.data(), block.size()));
    EXPECT_FALSE(session()->init());
    std::string frame;
    EXPECT_DEATH(session()->encryptFrame(frame), "no keys");

    // A gateway that leaves out what comes before.
    EXPECT_EQ(init(), Auth::Ready);
    EXPECT_FALSE(auth->verifyServerCertChain());
    EXPECT_FALSE(check());
    auth->setServerCertChain(settings.certificates);
    EXPECT_FALSE(check());
    EXPECT_FALSE(session()->init());
}

TEST_F(HandshakeTest, NeedsTheUsersKeyAndAuthorities) {
    const auto started = [&](const std::function<void()>& change,
                             const std::string& client = "client") {
        const auto before = std::tuple(user.credentials, user.cert, authorities, crl);
        change();
        const auto result = init(client);
        std::tie(user.credentials, user.cert, authorities, crl) = before;
        return result;
    };
    EXPECT_EQ(started([] {}, "stranger"), Auth::Failed);
    EXPECT_EQ(started([&] { user.credentials.password = ""; }, "stranger"), Auth::NoCredentials);
    EXPECT_EQ(started([&] { user.credentials.password = "wrong"; }), Auth::Failed);
    EXPECT_THAT(lines.back(), HasSubstr("Could not decrypt private key with supplied password"));
    EXPECT_EQ(started([&] { user.credentials.keyContainer += 'x'; }), Auth::Failed);
    EXPECT_EQ(started([&] { user.cert = certificateFile("server.cer"); }), Auth::Failed);
    EXPECT_THAT(lines.back(), HasSubstr("Private key is not compliment to certificate"));
    EXPECT_EQ(started([&] { crl = "unreadable"; }), Auth::BadAuthorities);
    EXPECT_EQ(started([&] { authorities = "unreadable"; }), Auth::BadAuthorities);
    EXPECT_THAT(lines.back(), HasSubstr("root.p7b cannot be parsed"));
    EXPECT_EQ(started([&] { crl = ""; }), Auth::Ready);
}

TEST_F(HandshakeTest, ARandomGeneratorWithoutSeedGetsOne) {
    EXPECT_EQ(init(), Auth::Ready);
    EXPECT_THAT(user.stored, testing::IsEmpty());

    random_revoke_all_entropy(nullptr);
    user.stores = false;
    EXPECT_EQ(init(), Auth::SeedNotStored);
    EXPECT_FALSE(K3CRYPTO::Random::isReady());

    user.stores = true;
    user.stored.clear();
    EXPECT_EQ(init(), Auth::Ready);
    ASSERT_EQ(user.stored.size(), 1);
    EXPECT_NE(user.stored[0], user.credentials.keyContainer);
    user.credentials.keyContainer = user.stored[0];
    EXPECT_EQ(shakeHands(), "");
    EXPECT_EQ(user.stored.size(), 1);

    random_revoke_all_entropy(nullptr);
    std::string random = "kept";
    EXPECT_FALSE(auth->generateClientRandom(random));
    EXPECT_FALSE(auth->createDH(random, random));
    EXPECT_EQ(random, "kept");
}

TEST_F(HandshakeTest, TheGatewaysErrorIsLogged) {
    const std::string text =
        "\xD1\xE5\xF0\xF2\xE8\xF4\xE8\xEA\xE0\xF2 \xEE\xF2\xEE\xE7\xE2\xE0\xED";
    auth->handleServerError({14, {text.begin(), text.end()}});
    EXPECT_THAT(lines.back(), HasSubstr("Сертификат отозван"));
    auth->handleServerError({14, {'a', '\n', 'b'}});  // it writes no lines of its own
    EXPECT_THAT(lines.back(), HasSubstr("a b"));
    auth->handleServerError({14, {'\x98'}});
    EXPECT_THAT(lines.back(), HasSubstr("invalid input sequence"));
}

TEST_F(HandshakeTest, TheFormulasAreTheGateways) {
    const auto derive = [](ProtoVersion version) {
        const std::string_view label = "server finished";
        std::vector<std::uint8_t> seed(label.begin(), label.end());
        std::ranges::copy(counting<32>(0x20), std::back_inserter(seed));
        std::vector<std::uint8_t> out(48);
        K3CRYPTO::PRF_GOST(counting<32>(0), seed, version, out);
        return out;
    };
    for (const auto version : {ProtoVersion::OwnGost2001, ProtoVersion::Gost2001})
        EXPECT_THAT(derive(version),
                    ElementsAreArray("555bd5d242d8b78345e6b76befa40ed875e11047039abc35"
                                     "b39091ce180d58c8420a83064ff3a25f4888c37fe0617eef"_hex));
    EXPECT_THAT(derive(ProtoVersion::Gost2012),
                ElementsAreArray("0632f484b563fc2ad6c576b90e2d6467a51709c1ff8510f7"
                                 "477f27c0ea30b3006b52eac3947ee48861b5c20c59e9fcca"_hex));

    // Wrapped by OpenSSL's GOST engine.
    K3CRYPTO::WrappedKey wrapped{
        .header = {},
        .ukm = counting<8>(0x40),
        .key = "a8cf51adf4b7559fc58422935489ae0f9472ab13f49f5d0a90831cbda8233043"_hex,
        .mac = "903bbcce"_hex,
        .parameters = {},
    };
    const Crypto::Key agreed(
        "793a454a44befc7ed8ef64405ddd77fa3771d714d8924cdffbfd13ccf19645e9"_hex.data());
    const auto key = unwrap(wrapped, agreed);
    ASSERT_TRUE(key);
    std::array<unsigned char, 32> plain;
    key->dump_unmasked(plain.data());
    EXPECT_EQ(plain, counting<32>(0));
    wrapped.mac[0] ^= 1;
    EXPECT_FALSE(unwrap(wrapped, agreed));
}

}  // namespace
