#include "gui/models/registration.h"

#include "gui/models/requestmodel.h"
#include "gui/models/storagesmodel.h"
#include "gui/shared/entropymodel.h"
#include "gui/shared/qmltypes.h"

void registerModels() {
    registerModel<EntropyModel>("EntropyModel");
    registerModel<RequestModel>("RequestModel");
    registerModel<StoragesModel>("StoragesModel");
}
