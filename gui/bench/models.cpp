// ./dev bench models: how long the window stands still, at most, while the lists behind its screens
// are read: 200 profiles, 50 certificates, and five revocation lists of 100,000 entries each.
#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <numeric>

#include "core/certs/certstorage.h"
#include "core/config/config.h"
#include "core/misc.h"
#include "core/users/personals.h"
#include "gui/app/executor.h"
#include "gui/models/cdpmodel.h"
#include "gui/models/certificatemodel.h"
#include "gui/models/profilesmodel.h"
#include "testbed/certificates/authority.h"
#include "testbed/machine/machine.h"

namespace {

using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::duration<double, std::milli>;

constexpr int authorities = 5, certificates = 50, profiles = 200;

void add(CertStorage::CertType type, const std::string& entry) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open("ivan", type));
    if (!store || store->Add(SecContainer(std::string_view(entry))) < 0)
        throw std::runtime_error("no store");
}

void fillStores() {
    for (const char* store : {"ca", "crl"})
        std::filesystem::create_directories(std::string("/etc/kvr/cert/") + store);
    Config store(Personals("ivan", "").CfgPath());
    std::vector<long> revoked(100'000);
    std::iota(revoked.begin(), revoked.end(), certificates);
    for (int i = 0; i < authorities; ++i) {
        const testbed::Authority authority("Authority " + std::to_string(i));
        add(CertStorage::CaCerts, testbed::bundle({authority.certificate()}));
        add(CertStorage::Crls, authority.revocationList(revoked));
        for (int serial = i; serial < certificates; serial += authorities)
            add(CertStorage::UserCerts,
                authority.issue(
                    "User " + std::to_string(serial), serial, {},
                    {{NID_crl_distribution_points, "URI:http://ca.ru/" + std::to_string(i)}}));
    }
    for (int i = 0; i < profiles; ++i) {
        _Account profile("Profile " + std::to_string(i));
        profile.userConfig.cert = indexToString(i % certificates);
        profile.connections.emplace_back().address = "gateway.ru";
        profile.presentMask = _Account::Cert | _Account::RasVersion;
        store.AddAccount(profile);
    }
}

/// Prints how long it took until the condition held, and the longest time without events.
void measure(const char* what, const std::function<bool()>& isDone) {
    const auto start = Clock::now();
    auto last = start;
    Clock::duration longest{};
    QEventLoop loop;
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        const auto now = Clock::now();
        longest = std::max(longest, now - std::exchange(last, now));
        if (isDone()) loop.quit();
    });
    timer.start(1);
    loop.exec();
    std::printf("%-24s done in %6.0f ms, longest pause %4.0f ms\n", what,
                Milliseconds(Clock::now() - start).count(), Milliseconds(longest).count());
}

}  // namespace

int main(int count, char** arguments) {
    testbed::enterOwnMachine();
    testbed::addUser("ivan", 1000);
    setenv("USER", "ivan", 1);
    fillStores();
    const QCoreApplication application(count, arguments);
    Executor::instance();
    {
        std::optional<ProfilesModel> list;
        std::optional<CertificateModel> users;
        std::optional<CdpModel> points;
        measure("the window opens", [&] {
            if (!list) {
                list.emplace();
                users.emplace();
                users->setCheckOnCrl(true);
                users->refresh();
                points.emplace();
            }
            return list->data(list->index(profiles - 1), ProfilesModel::StatusRole) != "" &&
                   users->getCertStatus(certificates - 1) != "" && points->rowCount() > 0;
        });
        int changes = 0;
        QObject::connect(&*points, &CdpModel::modelReset, [&] { ++changes; });
        measure("all lists come anew", [&] {
            if (changes == 0) {
                changes = 1;
                emit Executor::instance()->crlLoadingComplete();
                list->refresh();
                users->refresh();
            }
            return changes == 2;
        });
    }
    Executor::deleteInstance();
}
