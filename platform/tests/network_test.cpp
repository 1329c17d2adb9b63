#include "platform/network.h"

#include <gtest/gtest.h>
#include <net/if.h>
#include <net/route.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <cstring>

namespace {

/// Gives a machine whose only interface is "lo" a way to everywhere.
bool addDefaultRoute() {
    const int fd = socket(AF_INET, SOCK_DGRAM, 0);
    char name[] = "lo";
    ifreq interface = {};
    std::strcpy(interface.ifr_name, name);
    interface.ifr_flags = IFF_UP;
    rtentry route = {};
    route.rt_dst.sa_family = route.rt_genmask.sa_family = AF_INET;
    route.rt_flags = RTF_UP;
    route.rt_dev = name;
    return ioctl(fd, SIOCSIFFLAGS, &interface) == 0 && ioctl(fd, SIOCADDRT, &route) == 0;
}

TEST(Network, TheOutsideIsReachableWhereARouteLeads) {
    using platform::networkReachability, platform::Reachability;
    if (unshare(CLONE_NEWNET)) GTEST_SKIP() << "needs the right to have a network of its own";
    EXPECT_EQ(networkReachability(), Reachability::NotReachable);
    ASSERT_TRUE(addDefaultRoute());
    EXPECT_EQ(networkReachability(), Reachability::Reachable);
}

}  // namespace
