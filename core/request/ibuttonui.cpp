/*
 * Looks for an identifier, prompts only if none is there yet, then polls until one appears or the
 * attempts run out.
 */
#include "core/request/ibuttonui.h"

#include <chrono>
#include <iostream>
#include <thread>

#include "core/messages/messages.h"

int iButtonUi::askiButton() const {
    if (checkiButton() == 0) return 0;
    std::cout << kvr::messages::touch_reader() << std::endl;
    // 10,000 pauses of 100 microseconds add up to at least a second.
    for (int attempt = 0; attempt < 10'000; ++attempt) {
        if (checkiButton() == 0) return 0;
        std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
    return -1;
}

int iButtonUi::checkiButton() const {
    return -1;
}
