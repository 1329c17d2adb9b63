// The stores of certificates in a root directory of the test's own, with the user "ann".
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "common/tests/ownroot.h"
#include "core/certs/certstorage.h"
#include "k4proto/keys/openssl.h"

// A fixture whose tests find three system stores under /etc/kvr/cert and three of the user's own
// under the home directory before their bodies run.
class CertStores : public OwnRoot {
protected:
    static constexpr uid_t ann = 1001;

    void SetUp() override {
        osslwrap::ensureOpenssl();  // its files are outside
        OwnRoot::SetUp();
        // A skip in the base class only marks the test and returns from that call, so without this
        // line the writes below would still go to /etc.
        if (IsSkipped()) return;
        write("/etc/passwd", "root:x:0:0::/root:/bin/sh\nann:x:1001:1001::/home/ann:/bin/sh\n");
        write("/etc/kvr/defconfig", "<A>\n</A>\n");
        for (const char* store : {"ca", "tlsca", "crl"})
            std::filesystem::create_directories(std::string("/etc/kvr/cert/") + store);
        for (const char* store : {"user", "as", "res"})
            std::filesystem::create_directories(std::string("/home/ann/.kvr/cert/") + store);
        // The iterator does not visit the directory that it starts from, so /home/ann itself
        // changes hands in a step of its own.
        for (const auto& entry : std::filesystem::recursive_directory_iterator("/home/ann"))
            ASSERT_EQ(lchown(entry.path().c_str(), ann, ann), 0);
        ASSERT_EQ(lchown("/home/ann", ann, ann), 0);
        context.emplace().username = "ann";
    }

    static std::unique_ptr<CertStorage> open(CertStorage::CertType type) {
        return std::unique_ptr<CertStorage>(CertStorage::Open("ann", type));
    }
    static SecContainer bytes(std::string_view text) { return SecContainer(text); }
    // Gives one string for both outcomes: the bytes of the entry, or "unreadable" when
    // getContainer returns anything but 0.
    static std::string content(CertStorage& store, int index) {
        SecContainer entry;
        return store.getContainer(entry, index) == 0 ? std::string(entry.begin(), entry.end())
                                                     : "unreadable";
    }

    std::optional<Context> context;  // ann's
};
