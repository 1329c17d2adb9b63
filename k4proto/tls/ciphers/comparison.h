// Whether our ciphers and MACs do what OpenSSL's GOST engine does.
#pragma once

#include "k4proto/tls/ciphers/methods.h"

namespace tls {

/// Protects a few records both ways. The engine has to be there.
bool agreesWithEngine(const Suite& suite, const Methods& ours);

}  // namespace tls
