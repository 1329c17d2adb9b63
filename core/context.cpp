#include "core/context.h"

#include "core/personals.h"

Context::Context() : username(Personals().Username()) {}
