// Every public function has a name for use inside the library, so that a call from within stays
// inside even where another library exports the same public name.
#pragma once

/// Gives the public function defined in this file its second, hidden name.
#define TWC_TWIN(function, twin) \
    extern "C" __attribute__((alias(#function), visibility("hidden"))) decltype(function) twin;
