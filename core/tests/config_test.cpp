/*
 * Tests the store of profiles that Config keeps in a text file of nested elements. A test writes a
 * starting text, lets config change or read it, and then checks the returned code, the profile
 * read back and often the whole file byte by byte. In an _Account, presentMask tells which fields
 * count and omitMask which are to be dropped. The last tests also cover the layout of the session
 * parameters and processes that write at the same time.
 */
#include "core/config/config.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cstring>
#include <filesystem>
#include <functional>

#include "common/tests/fulldisk.h"
#include "core/messages/codes.h"
#include "core/users/safefile.h"

namespace fs = std::filesystem;

namespace {

KvrPasswd password(const std::string& text) {
    KvrPasswd out;
    out.assign(KvrSecContainer(text));
    return out;
}

// Copies the bytes into an ordinary string for comparison, with the length given, so zero bytes
// stay in it.
std::string plain(const KvrSecContainer& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::string plain(const KvrPasswd& password) {
    KvrSecContainer out;
    password.getPasswdContainer(out);
    return plain(out);
}

// Gives a test a directory and a store of its own. No file is made, so a test begins with write
// unless it wants the store to be missing.
class ConfigTest : public testing::Test {
protected:
    // Members are initialised before this body runs, so config is constructed while the directory
    // may not exist yet.
    ConfigTest() { fs::create_directories(folder); }
    ~ConfigTest() override { fs::remove_all(folder); }

    void write(const std::string& text) const { safefile::replaceFile(path, text); }
    std::string read() const { return safefile::readFile(path); }

    /// The profile of that name, which has to exist.
    _Account get(const std::string& name) const {
        _Account account(name);
        // A fatal assertion can't be used in a function that returns a value, so a missing profile
        // is noted and the test goes on.
        EXPECT_EQ(config.GetAccount(account), 0) << name;
        return account;
    }
    // The names come in the order of the file, so comparing them checks the order too.
    std::string names() const {
        std::list<_Account> accounts;
        config.ListAccounts(accounts);
        std::string out;
        for (const _Account& account : accounts) out += account.name + ";";
        return out;
    }

    // The process number keeps test programs that run side by side apart. path is built from
    // folder and config from path, so the three have to stay in this order.
    const fs::path folder = fs::path(testing::TempDir()) / ("config-" + std::to_string(getpid()));
    const std::string path = folder / "cfg";
    Config config{path};
};

// "old" has no version and carries an element that the program does not know; "new" has a version,
// stored secrets and a list of two gateways. PARAMETERS supplies what a profile leaves open, such
// as the port 5000 for "new". Tabs and line breaks count, because tests compare the whole file.
const std::string twoProfiles = R"(<CONFIG>
	<RNG>BIO</RNG>
	<ACCOUNTS>
		<ACCOUNT>
			<NAME>old</NAME>
			<SERVER_ADDRESS>gate.example</SERVER_ADDRESS>
			<SERVER_PORT>4434</SERVER_PORT>
			<CONNECTION_TYPE>3.7 TCP</CONNECTION_TYPE>
			<OF_ANOTHER_PROGRAM>kept</OF_ANOTHER_PROGRAM>
			<CONNECTIONS>
</CONNECTIONS>
		</ACCOUNT>
		<ACCOUNT>
			<NAME>new</NAME>
			<RAS_VERSION>4</RAS_VERSION>
			<CERT>00a1</CERT>
			<USER>ann</USER>
			<LOCAL_ADDRESS>10.0.0.7</LOCAL_ADDRESS>
			<MTU>1400</MTU>
			<CONNECT_TRY_COUNT>3</CONNECT_TRY_COUNT>
			<PROXY_IP>proxy.example</PROXY_IP>
			<PROXY_PORT>3128</PROXY_PORT>
			<PROXY_PASSWORD>a & "b"</PROXY_PASSWORD>
			<KEY_PASSWORD>c2VjcmV0</KEY_PASSWORD>
			<KEY_PIN>MTIzNDU2Nzg5MA==</KEY_PIN>
			<AUTH_TYPE>0</AUTH_TYPE>
			<KEY_META>bWV0YQ==</KEY_META>
			<CONNECTIONS>
				<CONNECTION>
					<NAME>first</NAME>
					<SERVER_ADDRESS>10.1.1.1</SERVER_ADDRESS>
					<TCP_PORT>443</TCP_PORT>
					<UDP_PORT>4433</UDP_PORT>
					<CONNECTION_TYPE>TCP</CONNECTION_TYPE>
					<NOTE>behind the proxy</NOTE>
					<PROXY_IP>10.2.2.2</PROXY_IP>
					<PROXY_PORT>8080</PROXY_PORT>
					<PROXY_AUTH>Basic</PROXY_AUTH>
					<PROXY_LOGIN>ann</PROXY_LOGIN>
					<PROXY_PASSWORD>pw</PROXY_PASSWORD>
				</CONNECTION>
				<CONNECTION>
					<NAME>second</NAME>
					<SERVER_ADDRESS>10.1.1.2</SERVER_ADDRESS>
					<TCP_PORT>8443</TCP_PORT>
					<UDP_PORT>4433</UDP_PORT>
					<CONNECTION_TYPE>UDP</CONNECTION_TYPE>
					<NOTE>direct</NOTE>
				</CONNECTION>
			</CONNECTIONS>
		</ACCOUNT>
	</ACCOUNTS>
	<PARAMETERS>
		<SERVER_PORT>5000</SERVER_PORT>
		<MTU>1300</MTU>
		<CONNECT_TRY_COUNT>7</CONNECT_TRY_COUNT>
	</PARAMETERS>
</CONFIG>
)";

std::string replaced(std::string text, const std::string& old, const std::string& fresh) {
    const std::size_t at = text.find(old);
    // If the old text is absent, the failure is noted here and the replace below throws
    // std::out_of_range.
    EXPECT_NE(at, text.npos) << old;
    return text.replace(at, old.size(), fresh);
}

TEST_F(ConfigTest, ChangingOneFieldLeavesTheRestOfTheFile) {
    write(twoProfiles);
    _Account change("new");
    change.connection.params.mtu = 1200;
    // Without this bit the new value would not count. The other fields of change hold mere
    // defaults and must not reach the file.
    change.presentMask = _Account::Mtu;
    EXPECT_EQ(config.ModifyAccount(change, "", false), 0);
    // "new" is the last profile already, so the order stays although a modified profile is stored
    // at the end of the list.
    EXPECT_EQ(read(), replaced(twoProfiles, "<MTU>1400", "<MTU>1200"));
    struct stat status;
    ASSERT_EQ(stat(path.c_str(), &status), 0);
    // The mask includes the special bits, so the mode has to be exactly read and write for the
    // owner: the file holds secrets.
    EXPECT_EQ(status.st_mode & 07777, 0600u);
}

TEST_F(ConfigTest, AProfileWithoutAVersionStaysWhatItIs) {
    write(twoProfiles);
    _Account change("old");
    ASSERT_EQ(config.ModifyAccount(change, "", false), 0);
    // No field was marked, yet the profile has moved behind the other one, since a modified
    // profile is stored anew at the end.
    EXPECT_EQ(names(), "new;old;");
    const _Account old = get("old");
    // A fresh _Account has version 4. It must not be written into a profile that has none, because
    // that one reads as version 3.
    EXPECT_EQ(old.connection.params.rasVersion, 3u);
    EXPECT_EQ(old.connection.params.serverPort, 4434);
    EXPECT_TRUE(old.connection.isTcp);
    EXPECT_TRUE(old.connections.empty());
}

TEST_F(ConfigTest, AProfileReadsWithItsOwnFieldsOverTheGlobalOnes) {
    write(twoProfiles);
    const _Account old = get("old");
    // Just the fields found in the profile are marked. The version and the MTU below have values
    // too, but they come from elsewhere and stay unmarked.
    EXPECT_EQ(old.presentMask,
              _Account::ServerAddress | _Account::ServerPort | _Account::ConnectionType);
    EXPECT_EQ(old.connection.params.rasVersion, 3u);
    EXPECT_EQ(old.connection.params.serverAddress.text(), "gate.example");
    EXPECT_EQ(old.connection.params.serverPort, 4434);
    // The profile has no MTU of its own, so the 1300 of the section PARAMETERS applies. "new" in
    // turn keeps its own 3 tries against the global 7.
    EXPECT_EQ(old.connection.params.mtu, 1300u);
    EXPECT_TRUE(old.connection.isTcp);

    const _Account recent = get("new");
    EXPECT_EQ(recent.connection.params.rasVersion, 4u);
    // The first part of the address is the highest byte: 10 shifted by 24 bits, plus 7.
    EXPECT_EQ(recent.connection.params.localAddress, 0x0A000007u);
    EXPECT_EQ(recent.connection.params.serverPort, 5000);
    EXPECT_EQ(recent.connection.params.connectTryCount, 3u);
    // The proxy of the profile and those in its list are separate: the first connection has
    // "Basic", but here the default shows.
    EXPECT_EQ(recent.connection.proxy.auth, "noauth");
    ASSERT_EQ(recent.connections.size(), 2u);
    EXPECT_EQ(recent.connections.front().proxy.port, 8080);
    EXPECT_EQ(recent.connections.back().params.serverAddress.text(), "10.1.1.2");
    EXPECT_EQ(recent.connections.back().tcpPort, 8443);

    EXPECT_EQ(names(), "old;new;");
    _Account missing("none");
    EXPECT_EQ(config.GetAccount(missing), kvr::result::noSuchProfile);
    missing.name = "";  // more than one profile to choose from
    EXPECT_EQ(config.GetAccount(missing), kvr::result::noSuchProfile);
    // With a single profile in the store, an empty name is enough to find it.
    write("<R><ACCOUNTS><ACCOUNT><NAME>x</NAME><CERT>7</CERT></ACCOUNT></ACCOUNTS></R>");
    EXPECT_EQ(config.GetAccount(missing), 0);
    EXPECT_EQ(missing.userConfig.cert, "7");
    // An empty file is answered with a code, a missing one with an exception.
    write("");
    EXPECT_EQ(config.GetAccount(missing), -1);
    fs::remove(path);
    EXPECT_THROW(config.GetAccount(missing), std::runtime_error);
}

TEST_F(ConfigTest, ValuesOutOfRangeArePassedOver) {
    // Each row has a text that is accepted and one that is not. A refused text leaves its bit
    // clear and gives way to the default, as if the element were missing: 65536 does not fit a
    // port, so 4433 applies. " 12abc" reads as 12, and "10.1" is filled up with zeros to
    // 0x0A010000.
    const struct {
        const char *element, *good, *bad;
        _Account::Field bit;
        std::uint32_t (*value)(const _session_params&);
        std::uint32_t read, global;
    } cases[] = {
        {"SERVER_PORT", "65535", "65536", _Account::ServerPort,
         [](auto& p) -> std::uint32_t { return p.serverPort; }, 65535, 4433},
        {"LOCAL_PORT", " 12abc", "0", _Account::LocalPort,
         [](auto& p) -> std::uint32_t { return p.localPort; }, 12, 7500},
        {"LOCAL_ADDRESS", "10.1", "*.*.*.*", _Account::LocalAddress,
         [](auto& p) { return p.localAddress; }, 0x0A010000, 0},
        {"LOG_TRAFFIC", "1", "2", _Account::LogTraffic, [](auto& p) { return p.logTraffic; }, 1, 0},
        {"CONNECT_TRY_COUNT", "98", "99", _Account::ConnectTryCount,
         [](auto& p) { return p.connectTryCount; }, 98, 5},
        {"CONNECT_TRY_INTERVAL", "0", "-1", _Account::ConnectTryInterval,
         [](auto& p) { return p.connectTryInterval; }, 0, 10},
    };
    for (const auto& [element, good, bad, bit, value, expected, global] : cases)
        for (const bool accepted : {true, false}) {
            const std::string tag(element);
            write("<R><ACCOUNTS><ACCOUNT><NAME>x</NAME><" + tag + ">" + (accepted ? good : bad) +
                  "</" + tag + "></ACCOUNT></ACCOUNTS></R>");
            const _Account account = get("x");
            // Compares the whole mask, so a bit set for some other field would show as well.
            EXPECT_EQ(account.presentMask, accepted ? bit : 0u) << element;
            EXPECT_EQ(value(account.connection.params), accepted ? expected : global) << element;
        }
}

TEST_F(ConfigTest, NewProfilesStoreWhatTheyDefine) {
    write("<R></R>");
    _Account account("plain");
    // The address is not marked as present, so the stored profile below has none.
    account.connection.address = "ignored.example";
    EXPECT_EQ(config.AddAccount(account), 0);
    EXPECT_EQ(config.AddAccount(account), kvr::result::alreadyExists);

    account.name = "third";
    account.presentMask = ~0u;
    // Omitting wins over presence: all bits are set above, yet the file has neither an MTU nor a
    // PIN for this profile, although a PIN is given.
    account.omitMask = _Account::Mtu | _Account::KeyPin;
    account.connection.params.rasVersion = 3;
    // An empty server address is still written, as an empty element.
    account.connection.address = "";
    account.userConfig.pin = password("1234");
    EXPECT_EQ(config.AddAccount(account), 0);
    EXPECT_EQ(read(), R"(<R>
	<ACCOUNTS>
		<ACCOUNT>
			<NAME>plain</NAME>
			<RAS_VERSION>4</RAS_VERSION>
			<AUTH_TYPE>0</AUTH_TYPE>
			<CONNECTIONS>
</CONNECTIONS>
		</ACCOUNT>
		<ACCOUNT>
			<NAME>third</NAME>
			<RAS_VERSION>3</RAS_VERSION>
			<SERVER_ADDRESS></SERVER_ADDRESS>
			<SERVER_PORT>4433</SERVER_PORT>
			<CONNECTION_TYPE>UDP</CONNECTION_TYPE>
			<LOCAL_ADDRESS>*.*.*.*</LOCAL_ADDRESS>
			<LOCAL_PORT>7500</LOCAL_PORT>
			<LOG_TRAFFIC>0</LOG_TRAFFIC>
			<CONNECT_TRY_COUNT>5</CONNECT_TRY_COUNT>
			<CONNECT_TRY_INTERVAL>10</CONNECT_TRY_INTERVAL>
			<RECONNECT_ON_LOSS>1</RECONNECT_ON_LOSS>
			<DISCONNECT_ON_TIMEOUT>0</DISCONNECT_ON_TIMEOUT>
			<DISABLE_UNPROTECTED>0</DISABLE_UNPROTECTED>
			<PROXY_PORT>0</PROXY_PORT>
			<PROXY_AUTH>noauth</PROXY_AUTH>
			<AUTH_TYPE>0</AUTH_TYPE>
			<CONNECTIONS>
</CONNECTIONS>
		</ACCOUNT>
	</ACCOUNTS>
</R>
)");
}

TEST_F(ConfigTest, SecretsAreStoredEncryptedAndKeptUntilTheyAreOmitted) {
    write("");
    _Account account("x");
    account.userConfig.password = password("a key password");
    account.userConfig.pin = password("123456");
    account.presentMask = _Account::KeyPassword | _Account::KeyPin;
    ASSERT_EQ(config.AddAccount(account), 0);
    // The tags have PASSWORD in capitals, so the search can only hit the secret in plain text.
    EXPECT_EQ(read().find("password"), std::string::npos);

    _Account rename("x");
    // Nothing is marked in this change, so it is only a new name, and both secrets have to survive
    // the rewriting of the profile. The caller's account takes the new name too.
    ASSERT_EQ(config.ModifyAccount(rename, "y", false), 0);
    EXPECT_EQ(rename.name, "y");
    EXPECT_EQ(plain(get("y").userConfig.password), "a key password");
    EXPECT_EQ(plain(get("y").userConfig.pin), "123456");

    _Account forget("y");
    forget.omitMask = _Account::UserPassword | _Account::KeyPassword | _Account::KeyPin;
    ASSERT_EQ(config.ModifyAccount(forget, "", true), 0);
    // The version and the type of authentication remain, so omitting the secrets removes nothing
    // else.
    EXPECT_EQ(get("y").presentMask, _Account::RasVersion | _Account::AuthType);
}

TEST_F(ConfigTest, ANewPasswordReplacesBothStoredForms) {
    write("");
    _Account account("x");
    account.userConfig.password = password("before");
    // One password is stored under two elements here. Reading gives a single value, so an old form
    // left behind could hide a new one.
    account.presentMask = _Account::UserPassword | _Account::KeyPassword;
    ASSERT_EQ(config.AddAccount(account), 0);
    // Each pass changes the password through one of the two bits and expects to read exactly that
    // text, whichever form was marked. The second pass starts from what the first one stored.
    for (const auto bit : {_Account::UserPassword, _Account::KeyPassword}) {
        _Account change("x");
        change.userConfig.password = password("after " + std::to_string(bit));
        change.presentMask = bit;
        ASSERT_EQ(config.ModifyAccount(change, "", false), 0);
        EXPECT_EQ(plain(get("x").userConfig.password), "after " + std::to_string(bit));
    }
}

TEST_F(ConfigTest, AModifiedProfileJoinsItsNewGatewayToTheList) {
    write(twoProfiles);
    // Reads the profile again on each call, so it shows what is in the file and not what change
    // holds.
    const auto gateways = [&] {
        std::string out;
        for (const auto& connection : get("new").connections)
            out += connection.name + "=" + connection.address + ";";
        return out;
    };
    _Account change("new");
    change.connection.address = "10.1.1.3";
    EXPECT_EQ(config.ModifyAccount(change, "", true), 0);  // an empty list, stored as it is
    EXPECT_EQ(gateways(), "");

    write(twoProfiles);
    EXPECT_EQ(config.ModifyAccount(change, "", false), 0);
    // With false as the last argument the stored list is kept, and the new address joins it at the
    // end under a name made of "ras_" and the address.
    EXPECT_EQ(gateways(), "first=10.1.1.1;second=10.1.1.2;ras_10.1.1.3=10.1.1.3;");
    EXPECT_EQ(config.ModifyAccount(change, "", false), 0);
    // The same change made twice adds the gateway only once.
    EXPECT_EQ(get("new").connections.size(), 3u);

    const std::string before = read();
    // A name that another profile has is refused, and the comparison below shows that neither this
    // nor the missing profile led to a write. A profile's own name is no conflict.
    EXPECT_EQ(config.ModifyAccount(change, "old", false), kvr::result::alreadyExists);
    _Account missing("none");
    EXPECT_EQ(config.ModifyAccount(missing, "", false), kvr::result::noSuchProfile);
    EXPECT_EQ(read(), before);
    EXPECT_EQ(config.ModifyAccount(change, "new", false), 0);  // its own name
}

TEST_F(ConfigTest, ProfilesForgetTheSecretsOfAKeyThatMoved) {
    write(twoProfiles);
    _Account same("same");
    // "A1" here and "00a1" in the other profile are the same hexadecimal number, so both profiles
    // belong to the key 0xa1.
    same.userConfig.cert = "A1";
    same.userConfig.pin = password("1234");
    same.presentMask = _Account::Cert | _Account::KeyPin;
    ASSERT_EQ(config.AddAccount(same), 0);

    const std::string before = read();
    config.ForgetSecrets(0xa2, _Account::secrets);
    // No profile has the certificate 0xa2, so the file stays the same to the byte.
    EXPECT_EQ(read(), before);
    config.ForgetSecrets(0xa1, _Account::KeyPin);
    // Only the kind of secret that was named goes, so the password of "new" is still there until
    // the second call.
    EXPECT_EQ(get("new").presentMask & _Account::secrets, _Account::KeyPassword);
    EXPECT_EQ(get("same").presentMask & _Account::secrets, 0u);
    config.ForgetSecrets(0xa1, _Account::secrets);
    EXPECT_EQ(get("new").presentMask & _Account::secrets, 0u);
    // Unlike ModifyAccount, forgetting leaves the profiles in their places.
    EXPECT_EQ(names(), "old;new;same;");
}

TEST_F(ConfigTest, ADamagedStoreIsToldFromAnEmptyOne) {
    // An empty file and one without profiles are both sound. Damage is shown by a text without its
    // first bracket and by one that breaks off after 900 characters.
    for (const auto& [text, isDamaged] : {std::pair<std::string, bool>("", false),
                                          {"<R></R>", false},
                                          {twoProfiles, false},
                                          {twoProfiles.substr(1), true},
                                          {twoProfiles.substr(0, 900), true}}) {
        write(text);
        EXPECT_EQ(config.IsDamaged(), isDamaged) << text;
    }
}

TEST_F(ConfigTest, DeletingAProfileNamesItsCertificate) {
    write(twoProfiles);
    _Account account("new");
    EXPECT_EQ(config.DelAccount(account), 0);
    // The deleted profile hands back its certificate, the only field marked, so the caller still
    // learns which one it used.
    EXPECT_EQ(account.userConfig.cert, "00a1");
    EXPECT_EQ(account.presentMask, _Account::Cert);
    EXPECT_EQ(config.DelAccount(account), kvr::result::noSuchProfile);
    EXPECT_EQ(names(), "old;");
    account.name = "old";
    EXPECT_EQ(config.DelAccount(account), 0);
    // The section stays as an empty pair of tags when its last profile is gone.
    EXPECT_NE(read().find("\t<ACCOUNTS>\n</ACCOUNTS>\n"), std::string::npos);
}

TEST_F(ConfigTest, TextsThatWouldForgeElementsAreRefused) {
    write(twoProfiles);
    // Written as it is, this text would close its element and begin a second server, which later
    // reads would take for a real entry.
    const std::string forged = "x</CN></SERVER><SERVER><NAME>evil";
    DistinguishedName server;
    server.name = "gate";
    server.commonName = forged;
    // The three calls refuse in different ways: with a code, with an exception and with false.
    EXPECT_EQ(config.AddServer(server), kvr::result::invalidParameters);
    KvrParamsStruct params;
    params.defAccount = forged;
    EXPECT_THROW(config.SetParams(params), std::runtime_error);
    EXPECT_FALSE(config.SaveKeyContainerPassword(forged, KvrSecContainer("secret")));

    // The functions return a reference to the field, so the loop can put the same text into one
    // field after another and expect the code for that field.
    const struct {
        int code;
        std::string& (*field)(_Account&);
    } cases[] = {
        {kvr::result::forbiddenInProfileName, [](_Account& a) -> std::string& { return a.name; }},
        {kvr::result::forbiddenInProxyAuth,
         [](_Account& a) -> std::string& { return a.connection.proxy.auth; }},
        {kvr::result::forbiddenInProxyLogin,
         [](_Account& a) -> std::string& { return a.connection.proxy.login; }},
        {kvr::result::forbiddenInProxyPassword,
         [](_Account& a) -> std::string& { return a.connection.proxy.password; }},
        {kvr::result::forbiddenInAddress,
         [](_Account& a) -> std::string& { return a.connection.address; }},
        {kvr::result::forbiddenInProxyAddress,
         [](_Account& a) -> std::string& { return a.connection.proxy.address; }},
        {-22, [](_Account& a) -> std::string& { return a.userConfig.user; }},
        {-22, [](_Account& a) -> std::string& { return a.connections.front().note; }},
    };
    for (const auto& [code, field] : cases) {
        // A fresh profile for each case, with all bits set and one connection in its list, so the
        // forged text is the one thing that differs from the other cases.
        _Account account("fresh");
        account.connection.params.rasVersion = 3;
        account.presentMask = ~0u;
        account.connections.emplace_back();
        field(account) = forged;
        EXPECT_EQ(config.AddAccount(account), code);
    }
    _Account account("new");
    // The new name passed as an argument is checked like the one in the profile.
    EXPECT_EQ(config.ModifyAccount(account, forged, false), kvr::result::forbiddenInProfileName);
    // One comparison for all the calls above: none of them may have changed a byte.
    EXPECT_EQ(read(), twoProfiles);
}

TEST_F(ConfigTest, AFailureLeavesTheStoreAsItWas) {
    write(twoProfiles);
    _Account account("new");
    // Makes the new file much longer than the 4096 given to FullDisk below.
    account.connection.proxy.login = std::string(10000, 'x');
    account.presentMask = _Account::ProxyLogin;
    std::string complaint;
    try {
        // Lives only within the try block, so it is gone again when the store is read for the
        // comparison.
        const FullDisk disk(4096);
        config.ModifyAccount(account, "", false);
    } catch (const std::runtime_error& error) {
        complaint = error.what();
    }
    EXPECT_EQ(complaint, "write failed");
    EXPECT_EQ(read(), twoProfiles);
}

TEST_F(ConfigTest, WithoutItsKeyTheStoreLosesNoSecret) {
    // The key file is read once for each process: this needs one that starts anew.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // In the threadsafe style the test program starts anew for the child and runs this test from
    // its beginning, so this line also gives the child a store, in a directory named after its own
    // process number.
    write(twoProfiles);
    // Failures inside the child reach the parent only through the exit code, so the child exits
    // with HasFailure(), and 0 means that all its checks passed. It removes its directory itself
    // because std::exit does not run the destructor of the fixture.
    EXPECT_EXIT(
        {
            setenv("KVR_KEYS_FILE", "/dev/null", 1);
            _Account fresh("fresh");
            fresh.userConfig.pin = password("1234");
            fresh.presentMask = _Account::KeyPin;
            EXPECT_EQ(config.AddAccount(fresh), kvr::result::notEncrypted);
            EXPECT_FALSE(config.SaveKeyContainerPassword("key", KvrSecContainer("secret")));
            _Account change("new");
            EXPECT_EQ(config.ModifyAccount(change, "", false), kvr::result::notDecrypted);
            EXPECT_EQ(read(), twoProfiles);
            EXPECT_EQ(get("new").userConfig.cert, "00a1");  // what needs no key still reads
            fs::remove_all(folder);
            std::exit(HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

TEST_F(ConfigTest, GlobalParametersReplaceTheirSection) {
    // Two sections on purpose: both are read, but only the first is replaced when the parameters
    // are stored.
    write(
        "<R><OTHER>1</OTHER><PARAMETERS><MTU>-1</MTU><LOG_TRAFFIC>2</LOG_TRAFFIC><X>2</X></"
        "PARAMETERS>"
        "<PARAMETERS><SERVER_PORT>0</SERVER_PORT></PARAMETERS></R>");
    KvrParamsStruct params;
    // Set beforehand to show that reading does not keep it: the 2 in the file is out of range, and
    // the default 0 takes its place.
    params.params.logTraffic = 1;
    EXPECT_EQ(config.GetParams(params), 0);
    // The MTU has no such limit, so -1 wraps around to the highest number of 32 bits.
    EXPECT_EQ(params.params.mtu, 4294967295u);
    EXPECT_EQ(params.params.logTraffic, 0u);
    EXPECT_EQ(params.params.serverPort, 0);
    EXPECT_EQ(params.key, "SYSTEM");

    params.params.serverAddress = std::string(200, 'a');
    params.defAccount = "home";
    config.SetParams(params);
    // The long address is cut to 128 characters. The first section is written in full, which drops
    // its unknown element X, while OTHER and the second section stay.
    EXPECT_EQ(read(), R"(<R>
	<OTHER>1</OTHER>
	<PARAMETERS>
		<SERVER_ADDRESS>)" +
                          std::string(128, 'a') + R"(</SERVER_ADDRESS>
		<SERVER_PORT>0</SERVER_PORT>
		<LOCAL_ADDRESS>*.*.*.*</LOCAL_ADDRESS>
		<LOCAL_PORT>7500</LOCAL_PORT>
		<MTU>4294967295</MTU>
		<LOG_TRAFFIC>0</LOG_TRAFFIC>
		<CONNECT_TRY_COUNT>5</CONNECT_TRY_COUNT>
		<CONNECT_TRY_INTERVAL>10</CONNECT_TRY_INTERVAL>
		<RECONNECT_ON_LOSS>1</RECONNECT_ON_LOSS>
		<DISCONNECT_ON_TIMEOUT>0</DISCONNECT_ON_TIMEOUT>
		<DISABLE_UNPROTECTED>0</DISABLE_UNPROTECTED>
		<DEF_ACCOUNT>home</DEF_ACCOUNT>
		<KEY>SYSTEM</KEY>
	</PARAMETERS>
	<PARAMETERS>
		<SERVER_PORT>0</SERVER_PORT>
	</PARAMETERS>
</R>
)");
}

TEST_F(ConfigTest, PasswordsOfKeyContainersAreSavedByName) {
    write(twoProfiles);
    // Without a saved password the answer is empty, and the two deletions below find nothing and
    // leave the file alone.
    EXPECT_EQ(config.GetKeyContainerPassword("key").size(), 0u);
    config.DeleteKeyContainerPassword("key");
    config.DeleteKeyContainerPasswords();
    EXPECT_EQ(read(), twoProfiles);

    // The second saving under the same name replaces the first.
    for (const char* secret : {"first", "second"})
        EXPECT_TRUE(config.SaveKeyContainerPassword("key", KvrSecContainer(secret)));
    EXPECT_TRUE(config.SaveKeyContainerPassword("other", KvrSecContainer("third")));
    EXPECT_EQ(plain(config.GetKeyContainerPassword("key")), "second");
    config.DeleteKeyContainerPassword("key");
    EXPECT_EQ(config.GetKeyContainerPassword("key").size(), 0u);
    EXPECT_EQ(plain(config.GetKeyContainerPassword("other")), "third");
    config.DeleteKeyContainerPasswords();
    // With the last password its surroundings go too, so the file is again what it was at the
    // start.
    EXPECT_EQ(read(), twoProfiles);
}

TEST_F(ConfigTest, TrustedServersAreKeptByName) {
    write("<R>\n</R>");
    DistinguishedName server;
    // A server without a name is refused, as the name is what it is later found by.
    EXPECT_EQ(config.AddServer(server), kvr::result::unknownError);
    server.name = "gate";
    server.commonName = "gate.example";
    server.streetAddress = "1 Main St";
    server.surname = "not kept";
    EXPECT_EQ(config.AddServer(server), 0);
    EXPECT_EQ(config.AddServer(server), kvr::result::alreadyExists);
    EXPECT_EQ(
        read(),
        "<R>\n\t<SERVERS>\n\t\t<SERVER>\n\t\t\t<NAME>gate</NAME>\n\t\t\t<CN>gate.example</CN>\n"
        "\t\t\t<STREET>1 Main St</STREET>\n\t\t</SERVER>\n\t</SERVERS>\n</R>\n");
    // Starts with one entry to show that the list is added to and not cleared, so the stored
    // server has index 1.
    std::vector<DistinguishedName> servers(1);
    config.ListServers(servers);
    ASSERT_EQ(servers.size(), 2u);
    EXPECT_EQ(servers[1].streetAddress, "1 Main St");
    EXPECT_EQ(config.DelServer(server), 0);
    EXPECT_EQ(config.DelServer(server), kvr::result::entryNotFound);
}

TEST_F(ConfigTest, TheSystemFileStartsAsACopyOfItsTemplate) {
    // The space before the last line break would be lost if the template were parsed and written
    // again, so it proves a copy byte by byte.
    const std::string text = "<R>\n\t<RNG>bio</RNG>\n</R> \n";
    safefile::replaceFile(folder / "defconfig", text);
    EXPECT_EQ(SystemConfig(folder).GetRngType(), 0);
    EXPECT_EQ(read(), text);
    // Once the system file exists, a changed template no longer matters.
    safefile::replaceFile(folder / "defconfig", "another");
    EXPECT_EQ(SystemConfig(folder).GetRngType(), 0);
    EXPECT_EQ(read(), text);
    EXPECT_THROW(SystemConfig(folder / "missing").GetRngType(), std::runtime_error);
}

TEST(SessionParams, AreTheBlockThatTheServiceExpects) {
    // 43 words of 32 bits; those not set below have to be zero.
    std::array<std::uint32_t, 43> expected{};
    // The server's port fills the lower half and the local one the upper: 7500 * 65536 + 4433 =
    // 491524433.
    expected[34] = 4433 | 7500 << 16;  // two ports of 16 bits each
    expected[35] = 1450;
    expected[37] = 5;
    expected[38] = 10;
    expected[39] = 1;
    expected[42] = 4;
    const _session_params params;
    // Compares raw memory, padding included, so a field that is moved, resized or left unset shows
    // up here.
    EXPECT_EQ(std::memcmp(&params, expected.data(), sizeof params), 0);
}

TEST_F(ConfigTest, ProcessesThatChangeAStoreAtOnceLoseNothing) {
    write("<CONFIG>\n</CONFIG>\n");
    // Four processes add 25 profiles each. The names do not collide, as writer 2 uses 50 to 74, so
    // 100 have to be there at the end.
    constexpr int writers = 4, each = 25;
    std::vector<pid_t> processes;
    for (int writer = 0; writer < writers; ++writer)
        if (processes.push_back(fork()); processes.back() == 0) {
            int result = 0;
            for (int i = 0; i < each; ++i)
                result |= config.AddAccount(_Account(std::to_string(writer * each + i)));
            // _exit skips the destructor of the fixture, which would delete the directory while
            // the other processes still use it.
            _exit(result != 0);
        }
    for (const pid_t process : processes) {
        // Begins as a failure, so a waitpid that fails does not pass for a good result.
        int status = 1;
        waitpid(process, &status, 0);
        EXPECT_EQ(status, 0);
    }
    std::list<_Account> accounts;
    config.ListAccounts(accounts);
    // If two processes had read the same state before writing, one profile would be missing from
    // the count.
    EXPECT_EQ(accounts.size(), static_cast<std::size_t>(writers * each));
}

TEST_F(ConfigTest, ASecretNoPasswordCanBeDoesNotBlockTheProfile) {
    write("<CONFIG>\n</CONFIG>\n");
    ASSERT_EQ(config.AddAccount(_Account("office")), 0);
    ASSERT_TRUE(config.SaveKeyContainerPassword("key", KvrSecContainer(std::string(66, 'x'))));
    std::string text = read();
    // The 15 is the length of the closing tag, so the cut takes the whole element with its
    // encrypted content.
    const auto begin = text.find("<KEY_PASSWORD>"), end = text.find("</KEY_PASSWORD>") + 15;
    // The 7 is the length of the closing tag of the name: the element lands directly behind the
    // first name in the file. This way the profile gets a secret that was properly encrypted but
    // came from another place.
    text.insert(text.find("</NAME>") + 7, text.substr(begin, end - begin));
    write(text);
    _Account changed("office");
    // Nothing but the name changes here, so the stored secret must not stand in the way.
    EXPECT_EQ(config.ModifyAccount(changed, "home", false), 0);
    EXPECT_EQ(names(), "home;");
}

}  // namespace
