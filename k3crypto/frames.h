// Several frames at once, for the tunnels of our own libraries.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "k3crypto/interfaces.h"

namespace K3Proto {

/// Does with each what Session::encryptFrame() does, in their order. They have 16 bytes of room at
/// their ends. The session comes from our factory.
KVR_API void encryptFrames(Session& session, std::span<const std::span<std::uint8_t>> frames);

/// Does with each what Session::decryptFrame() does, in their order. Leaves the payloads of those
/// that pass; the bytes of the others may be decrypted, too.
KVR_API void decryptFrames(Session& session, std::vector<std::span<std::uint8_t>>& frames);

}  // namespace K3Proto
