// Where revocation lists come from: their distribution points, and files that users import.
//
// Front ends read the lists of points. Only the service, which may write under /etc/kvr, changes
// them and fetches revocation lists, one request at a time.
#pragma once

#include <chrono>
#include <list>
#include <map>
#include <mutex>
#include <stop_token>
#include <string>

#include "common/api.h"
#include "core/users/context.h"

class KVR_API CrlManager {
public:
    using Urls = std::list<std::string>;
    using Clock = std::chrono::steady_clock;

    CrlManager() = default;  // for the process's real user
    explicit CrlManager(const std::string& user) { context_.username = user; }

    Context& getContext() { return context_; }

    // The distribution points, sorted and without duplicates

    /// Those that stored certificates name: the machine's authorities, and the users' own. Homes
    /// may be on a server that is gone, so nobody waits for them for longer than that.
    static Urls loadCertCdps(const std::list<std::string>& users,
                             Clock::time_point patience = Clock::now() + std::chrono::seconds(5));
    /// Those that administrators added.
    static Urls loadUserCdps();
    static Urls loadAllCdps(const std::list<std::string>& users);
    static bool saveUserCdps(const Urls& urls);

    // Change the added ones. False: nothing is changed. Positions count from 1.

    bool appendUserCdps(const Urls& urls) const;
    bool removeUserCdps(const Urls& urls, const std::list<int>& positions) const;
    bool modifyUserCdps(const std::map<std::string, std::string>& newByOld) const;
    bool modifyUserCdps(const std::map<int, std::string>& newByPosition) const;

    // Revocation lists

    /// Also one that is out of date. The file is read with the user's rights.
    bool importUserCrl(const std::string& path, const std::string& user) const;
    /// Stores the list that a point has. Throws std::runtime_error with the reason when it is of no
    /// use.
    void saveCrl(const std::string& url, const std::string& crl);
    /// Downloads the lists of all points, one after another, and none for longer than the limit: a
    /// long one on a slow line takes its time. Only while one is stored `changes` is held: threads
    /// that change the machine's stores take turns. Answers one text for each that failed; what was
    /// stored before stays then. Ends soon after it is told to stop.
    std::list<std::string> updateCrls(const Urls& urls, std::mutex& changes,
                                      std::chrono::milliseconds limit = std::chrono::hours(1),
                                      const std::stop_token& stop = {});
    /// For a process that changes nothing else meanwhile.
    std::list<std::string> updateCrls(const Urls& urls) {
        std::mutex changes;
        return updateCrls(urls, changes);
    }

private:
    int store(const std::string& crl) const;

    Context context_;
};
