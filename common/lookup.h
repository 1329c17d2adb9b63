// Looking names up, without being held by name servers that do not answer.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace kvr {

/// The IPv4 addresses of a host, with the first octet in the highest byte; none when there is no
/// such host. Ends early, without any, soon after `givenUp` says so.
std::vector<std::uint32_t> lookUp(const std::string& host, const std::function<bool()>& givenUp);

}  // namespace kvr
