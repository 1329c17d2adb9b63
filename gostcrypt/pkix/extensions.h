// Lists of extensions, in certificates, CRLs and their entries.
#pragma once

#include "gostcrypt/libasn/members.h"

namespace twc {

/// Reads decoded Extensions into an empty list. What was read before a failure stays in the list.
twcStatus_t ext_get_all(const Members& extensions, twcX509ExtList_t* list);
void ext_free_all(twcX509ExtList_t* list);

}  // namespace twc
