// Asks for an iButton, a touch-memory identifier, where a key is about to be written to it.
#pragma once

#include "common/api.h"

class KVR_API iButtonUi {
public:
    /// Prompts on the terminal and waits for a second. 0: it is there, -1: it is not.
    virtual int askiButton() const;
    /// 0 when an identifier touches the reader. No reader is supported, so it never does.
    virtual int checkiButton() const;

protected:
    ~iButtonUi() = default;
};
