#include "core/users/context.h"

#include "core/users/personals.h"

Context::Context() : username(Personals().Username()) {}
