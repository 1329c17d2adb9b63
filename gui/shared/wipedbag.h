// What a command is told when some of that is secret. All bags wipe their texts.
#pragma once

#include "core/hub/parameters.h"

using WipedBag = UserInterface::ParameterBag;
