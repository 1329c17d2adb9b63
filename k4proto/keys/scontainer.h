// The containers for secrets under the names that this library's users know.
#pragma once

#include "common/secret.h"

using K4SecContainer = kvr::Secret;
template <std::size_t Size>
using K4FixedSecContainer = kvr::FixedSecret<Size>;
template <std::size_t Size>
using K4MaskedSecContainer = kvr::MaskedSecret<Size>;
