// p_table. Its header promises a plain array, which no function can return: this one has the same
// layout.
#include <array>

#include "common/api.h"
#include "quelcrypt/signature.h"

using Points = std::array<type_u512, 256>;
extern "C" KVR_API const Points p_table;

namespace {

Points powersOfTwo() {
    constexpr uint8_t curve = 1;
    Points points;
    for (std::size_t i = 0; i < points.size(); ++i) {
        type_u256 power{};
        power.bytes[i / 8] = static_cast<uint8_t>(1 << i % 8);
        GOST_34_10_2001_gen_open_key(&power, &points[i], curve);
    }
    return points;
}

}  // namespace

const Points p_table = powersOfTwo();
