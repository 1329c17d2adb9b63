// kvrdiagnosticsg, which collects diagnostics data for the makers.
#include "diagnostics/diagnosticmodel.h"
#include "gui/shared/application.h"
#include "gui/shared/mydevice.h"
#include "gui/shared/qmltypes.h"

int main(int argc, char** argv) {
    // The two QML types go to run() as a callback instead of being registered here. The screen
    // test registers the same two before it shows the window, so keep both lists alike.
    const auto registerTypes = [] {
        registerModel<MyDevice>("MyDevice");
        registerModel<DiagnosticModel>("DiagnosticModel");
    };
    return run({.name = "kvrdiagnosticsg",
                .catalogue = "kvrdiagnostics",
                .icon = ":/images/veltdiagnostics.ico",
                .registerTypes = registerTypes},
               argc, argv);
}
