// Writes what users import, for demonstrations.
#include <cstdio>
#include <ctime>
#include <exception>
#include <filesystem>
#include <fstream>
#include <string_view>

#include "common/keyfile.h"
#include "testbed/keys/profiles.h"

namespace {

constexpr const char* help = R"(profiles CERTIFICATES FOLDER

Writes the files that a user can import into FOLDER. The user's certificate, key and issuers come from
CERTIFICATES, a set of 256-bit keys that certificates/create made.
  v4.ts4, v3.apcfg         connection profiles; password: profile
  v4.json                  the former without encryption
  private.key              the private key alone
The private key has the password "key" in all of them. The values that all copies of the system share
come from the key file (KVR_KEYS_FILE).
)";

void write(const std::filesystem::path& path, testbed::View bytes) {
    std::ofstream out(path, std::ios::binary);
    out.write(reinterpret_cast<const char*>(bytes.data()),
              static_cast<std::streamsize>(bytes.size()));
    // A stream that failed to open or write stays failed, so this one check after the flush covers
    // all steps. The path is printed only for a complete file.
    if (!out.flush()) throw std::runtime_error("cannot write " + path.string());
    std::puts(path.c_str());
}

}  // namespace

int main(int count, char** arguments) try {
    if (count != 3) {
        std::fputs(help, stdout);
        // With no arguments or just --help the status is 0, otherwise 1. The count is tested first
        // because arguments[1] is null when there are none.
        return count != 1 && arguments[1] != std::string_view("--help");
    }
    const std::filesystem::path folder = arguments[2];
    const auto user = testbed::userOf(arguments[1]);

    // All shared values are read before the first write, so a failure here leaves the folder as it
    // was.
    const std::string salt(kvr::keyfile::text("profile_salt", 23));
    const auto mac = kvr::keyfile::bytes<32>("profile_mac_key");
    const auto mixer = kvr::keyfile::bytes<32>("new_key");
    const auto body = kvr::keyfile::bytes<32>("internal_key");
    const auto tag = kvr::keyfile::bytes<64>("magic");

    // Windows file time: 100 ns steps since 1601, which is 11,644,473,600 seconds before 1970. The
    // seconds are added before scaling, so one second after 1970 began gives
    // 116,444,736,010,000,000.
    const std::uint64_t now = (std::time(nullptr) + 11'644'473'600) * 10'000'000;
    const auto start = testbed::View(user.seed).first(8);
    // Both profile versions carry this one record. The separate key file below gets the same
    // start, key, name and time, so they all describe the same key.
    const auto record = testbed::profileKey(mixer, "key", start, user.key, u"Office", now);
    const std::string v4 = testbed::documentV4(user, record, "Office");
    // The plain file and the encrypted one hold the same text.
    write(folder / "v4.json", testbed::Bytes(v4.begin(), v4.end()));
    write(folder / "v4.ts4", testbed::profileV4({salt, mac}, "profile", v4));
    write(folder / "v3.apcfg", testbed::profileV3("profile", testbed::documentV3(user, record)));
    write(folder / "private.key",
          testbed::keyFile({tag, body, mixer}, "key", start, user.key, u"Office", now));
} catch (const std::exception& error) {
    // Files that were finished before the failure stay in the folder.
    std::fprintf(stderr, "profiles: %s\n", error.what());
    return 1;
}
