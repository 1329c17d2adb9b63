// The containers for secrets under the names that this library's users know.
#pragma once

#include "common/secret.h"

using SecContainer = kvr::Secret;
template <std::size_t Size>
using FixedSecContainer = kvr::FixedSecret<Size>;
template <std::size_t Size>
using MaskedSecContainer = kvr::MaskedSecret<Size>;
