// Distinguished names inside certificates, CRLs and requests.
#pragma once

#include "gostcrypt/libasn/encode.h"
#include "gostcrypt/libasn/members.h"

/// TWC_STATUS_BAD_FORMAT for a parsed name with an attribute of unknown kind, which cannot be
/// written back.
twcStatus_t twcpX509NameEncode(const twcX509Name_t* name, twc::Encoding& out);

namespace twc {

/// Reads a decoded Name into an initialised one. A name without parts is an error.
twcStatus_t get_rdname(const Members& source, twcX509Name_t* name);

}  // namespace twc
