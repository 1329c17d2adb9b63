// The profiles of a settings exchange file.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

#include "core/hub/hui.h"

/// Adds them with their connections, and binds the user's certificates of the same names. Answers
/// how many profiles were added; `lacking` gets those that were not, or not with all of their
/// connections, each as its name and the reason.
unsigned int importProfilesSection(UserInterface::HUI& hub, const nlohmann::json& section,
                                   std::vector<std::string>& lacking);
