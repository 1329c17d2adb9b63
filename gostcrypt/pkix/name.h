// Distinguished names inside certificates, CRLs and requests.
#pragma once

#include "gostcrypt/pkix/members.h"

/// Appends the name to what is being built.
twcStatus_t twcpX509NameEncode(const twcX509Name_t* name, twcASNEncodeIterator_t* it);

namespace twc {

/// Reads a decoded Name into an initialised one. A name without parts is an error.
twcStatus_t get_rdname(const Members& source, twcX509Name_t* name);

}  // namespace twc
