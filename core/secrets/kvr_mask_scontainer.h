// The containers for secrets under the names that the programs know.
#pragma once

#include "common/secret.h"

using KvrSecContainer = kvr::Secret;
template <std::size_t Size>
using KvrMaskedSecContainer = kvr::MaskedSecret<Size>;
