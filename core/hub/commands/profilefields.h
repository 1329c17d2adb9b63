// A profile as commands bring it.
#pragma once

#include <string>

#include "core/config/records.h"
#include "core/hub/parameters.h"

namespace UserInterface {

/// Sets what the bag brings, and marks it as present; secrets only when they are to be stored. The
/// name, the certificate and its key are the caller's. 0; -22 for a malformed address of this
/// machine; passwordTooLong for a password longer than any can be.
int readFields(const ParameterBag& bag, _Account& profile);

/// 0, or the code of the first text that no new profile may have. The name may be a new one. What
/// the stored profile has already is taken as it is: imports bring such texts, and front ends send
/// them back.
int checkTexts(const std::string& name, const ConnectionConfigStruct& connection,
               const _Account& stored = {});

}  // namespace UserInterface
