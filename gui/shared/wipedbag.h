// What a command is told when some of that is secret: its texts are wiped in the end.
#pragma once

#include "common/wipe.h"
#include "core/hub/parameters.h"

struct WipedBag : UserInterface::ParameterBag {
    WipedBag() = default;
    WipedBag(const WipedBag&) = delete;
    WipedBag& operator=(const WipedBag&) = delete;
    ~WipedBag() {
        for (auto& text : strings) kvr::wipe(text.value);
    }
};
