// Where packets may go.
#pragma once

#include <cstdint>
#include <list>
#include <string_view>
#include <vector>

#include "k3proto/client.h"

namespace PPP {

class Networks {
public:
    /// None.
    Networks() = default;
    /// An address stands for its whole network.
    explicit Networks(const std::list<K3Proto::Route>& routes);

    bool contains(std::uint32_t address) const;
    /// Whether an IPv4 packet goes to one of them.
    bool take(std::string_view packet) const;

private:
    struct Range {
        std::uint32_t first, last;
    };
    std::vector<Range> ranges_;
};

}  // namespace PPP
