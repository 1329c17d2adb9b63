// kvrkeyimportg, the key manager.
#include "gui/shared/application.h"
#include "gui/shared/entropymodel.h"
#include "gui/shared/mydevice.h"
#include "gui/shared/qmltypes.h"
#include "keyimport/models/importkeymodel.h"
#include "keyimport/models/keysstoragesmodel.h"
#include "keyimport/models/storagesmodel.h"

// Leaves startup and the event loop to `run`, whose result becomes the exit code.
int main(int argc, char** argv) {
    // Captures nothing, so it may be called after `main` has handed it over. The strings are the
    // names by which QML knows the types; the compiler cannot check them against the QML files.
    const auto registerTypes = [] {
        registerSingleton<MyDevice>("MyDevice", "MyDevice");
        registerModel<EntropyModel>("EntropyModel");
        registerModel<ImportKeyModel>("ImportKeyModel");
        registerModel<KeysStoragesModel>("KeysStoragesModel");
        registerModel<StoragesModel>("StoragesModel");
    };
    return run({.name = "kvrkeyimportg",
                .catalogue = "keyimportg",
                .icon = ":/images/veltkeyimport.ico",
                .registerTypes = registerTypes},
               argc, argv);
}
