// On whose behalf the program runs, which may have been started with the rights of another.
#pragma once

#include <string>

#include "core/users/context.h"

std::string getRealUserName();
Context realUser();
