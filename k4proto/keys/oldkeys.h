// Public keys of the older gateways, which OpenSSL does not know.
#pragma once

namespace osslwrap {

/// Has OpenSSL take public keys with the older gateways' identifier as GOST R 34.10-2012 keys of
/// 256 bits on the curve CryptoPro-A, which they are. Once in the process.
void acceptOldKeys(int oldKeyNid, int oldSignatureNid);

}  // namespace osslwrap
