// kvrkeyimportg, the key manager.
#include "gui/shared/application.h"
#include "gui/shared/mydevice.h"
#include "gui/shared/qmltypes.h"

int main(int argc, char** argv) {
    const auto registerTypes = [] { registerSingleton<MyDevice>("MyDevice", "MyDevice"); };
    return run({.name = "kvrkeyimportg",
                .catalogue = "keyimportg",
                .icon = ":/images/veltkeyimport.ico",
                .registerTypes = registerTypes},
               argc, argv);
}
