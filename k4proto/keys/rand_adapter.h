// OpenSSL's random method, served by a GOST generator. Until its first seed OpenSSL's own serves:
// others in the process need random numbers, too.
#pragma once

#include <boost/signals2/signal.hpp>

#include <functional>
#include <memory>

#include "k4proto/k4proto_errors.h"
#include "k4proto/keys/twcrypt_random.h"

/// Tells everybody who asked about new seeds and about failures, on the thread on which OpenSSL
/// wanted random bytes: during a connection, its transport thread.
class KVR_API RANDAdapter {
public:
    enum rand_usage { connection = 0, gost = 1 };
    using RandomFail = std::function<void(k4proto::Errors)>;
    using SeedUpdate = std::function<void(std::shared_ptr<K4SecContainer>)>;
    using Connection = boost::signals2::connection;

    /// The first call in the process puts the random method in place.
    static std::shared_ptr<RANDAdapter> getInstance();
    /// Which generator serves OpenSSL from now on. Not while TLS is at work.
    static void setRandomTarget(rand_usage usage);
    /// The generator that serves OpenSSL.
    static std::shared_ptr<crypto::randomInterface> tw_random();

    /// Disconnect what they return before the function's object goes, or keep it in a
    /// boost::signals2::scoped_connection.
    Connection subscribeOnRandomFail(RandomFail function);
    Connection subscribeOnRandomSeedUpdate(SeedUpdate function);
    void notifyRandomFail(k4proto::Errors error);
    void notifyRandomSeedUpdate(const std::shared_ptr<K4SecContainer>& seed);
    /// Disconnects everybody in the process.
    void unsubscribeAll();

private:
    boost::signals2::signal<void(k4proto::Errors)> randomFail_;
    boost::signals2::signal<void(std::shared_ptr<K4SecContainer>)> seedUpdate_;
};
