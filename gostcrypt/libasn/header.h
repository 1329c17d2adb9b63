// What stands before the content of every encoded value: its tag and length (X.690, section 8.1).
#pragma once

#include <span>
#include <unordered_map>

#include "gostcrypt/include/twcrypt/x509.h"

namespace twc {

class HeaderReader {
public:
    /// Reads the header of the first element of `input` into the value, all of whose fields it sets
    /// but `type` and `parent`. The whole element lies in `input` when the status is TWC_STATUS_OK.
    twcStatus_t read(std::span<const uint8_t> input, twcASNValue_t& value);

private:
    twcStatus_t findEnd(std::span<const uint8_t> content, uint64_t& length);

    // Where contents of indefinite length end, by their start. A search finds the ends of all that
    // is nested in it as well, which would otherwise be searched again on each level.
    std::unordered_map<const uint8_t*, const uint8_t*> ends_;
};

}  // namespace twc
