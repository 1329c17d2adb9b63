#include "gui/models/registration.h"

void registerModels() {}
