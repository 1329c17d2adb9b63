#include "common/ntlm/ntlm.h"

#include <mbedtls/des.h>
#include <utf8.h>

#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

#include "common/legacyhash.h"

namespace kvr::ntlm {

Key passwordKey(std::string_view password) {
    std::u16string text;
    text.reserve(password.size());  // growing would leave copies behind
    // Passwords from sources that know no UTF-8 count byte by byte.
    if (utf8::is_valid(password.begin(), password.end()))
        utf8::utf8to16(password.begin(), password.end(), std::back_inserter(text));
    else
        for (const unsigned char byte : password) text += byte;

    const std::span units(reinterpret_cast<std::uint8_t*>(text.data()), 2 * text.size());
    Key key;
    std::ranges::copy(md4(units), key.begin());
    wipe(units.data(), units.size());
    return key;
}

Response encrypt(const Key& key, const Block& block) {
    Response response;
    mbedtls_des_context des;
    mbedtls_des_init(&des);
    for (int part = 0; part < 3; ++part) {
        // DES keys have 7 bits in each byte, and parity.
        std::uint64_t bits = 0;
        for (int i = 0; i < 7; ++i) bits = bits << 8 | key[7 * part + i];
        Wiped<Block> spread;
        for (int i = 0; i < 8; ++i)
            spread[i] = static_cast<std::uint8_t>(bits >> (49 - 7 * i) << 1);
        mbedtls_des_key_set_parity(spread.data());
        mbedtls_des_setkey_enc(&des, spread.data());
        mbedtls_des_crypt_ecb(&des, block.data(), &response[8 * part]);
    }
    mbedtls_des_free(&des);
    return response;
}

Answer answer(std::string_view password, std::span<const std::uint8_t> serverChallenge,
              const Block& clientChallenge) {
    std::vector<std::uint8_t> nonce(serverChallenge.begin(), serverChallenge.end());
    nonce.insert(nonce.end(), clientChallenge.begin(), clientChallenge.end());
    Block session;
    std::copy_n(md5(nonce).begin(), session.size(), session.begin());

    Answer answer{{}, encrypt(passwordKey(password), session)};
    std::ranges::copy(clientChallenge, answer.lm.begin());
    return answer;
}

}  // namespace kvr::ntlm
