/*
 * Puts the building, sealing and authenticating of containers together into whole operations.
 * Those that produce a container or content work in a buffer of their own and copy it to the
 * caller at the end, so an exception on the way leaves the output untouched. Those that read one
 * determine its form first. Failures travel as exceptions, which run() turns into codes.
 */
#include "containers/shared/pkcs15_container.h"

#include <algorithm>

namespace pkcs15 {

std::size_t create(const Form& form, const Secrets& secrets, std::uint16_t usage, std::uint8_t* out,
                   const Random& random) {
    // Sizes are settled before any secret is used, so the length can be answered from the key's
    // size alone.
    Bytes container = authenticatedData(form, encapsulatedToken(form, secrets.key.size(), usage));
    if (!out) return container.size();
    const Token token = readToken(form, container);
    // The token refers to places inside the container, so this writes the salt there. It has to
    // come before the vault, which is made from the token and the password.
    random.fill(token.salt);
    const Vault vault(token, secrets.password);
    vault.seal(secrets.seed, seedOf(token), random);
    vault.seal(secrets.key, keyOf(token), random);
    // Comes last, when the sealed seed and key are in their places.
    vault.authenticate(readAuthenticatedData(form, container), random);
    std::ranges::copy(container, out);
    return container.size();
}

std::size_t sealContent(const Form& form, View data, const std::uint8_t* kek, std::uint8_t* out,
                        const Random& random) {
    Bytes tagged = envelopedData(form, data.size());
    // What is handed out is the content, without the outer tag and length. It points into the
    // buffer above, which must live until the copy is made.
    const auto content = der::Reader(tagged).next().content;
    if (!out) return content.size();
    Vault(form, {kek, 32}).seal(data, readEnvelope(der::Reader(content)), random);
    std::ranges::copy(content, out);
    return content.size();
}

std::size_t authenticate(const Form& form, View content, const std::uint8_t* kek, std::uint8_t* out,
                         const Random& random) {
    // Only the size matters for the length, so zeros stand in for the content.
    if (!out) return authenticatedData(form, Bytes(content.size())).size();
    Bytes container = authenticatedData(form, content);
    Vault(form, {kek, 32}).authenticate(readAuthenticatedData(form, container), random);
    std::ranges::copy(container, out);
    return container.size();
}

Bytes copyOf(const std::uint8_t* container) {
    const auto whole = der::elementAt(container);
    if (!formOf(whole)) throw Failure::Malformed;
    return {whole.begin(), whole.end()};
}

// The function passed as object picks the envelope, such as seedOf or keyOf for a token.
std::size_t open(const Form& form, const std::uint8_t* container, Envelope (*object)(const Token&),
                 View password, Password treatment, std::uint8_t* out) {
    const auto whole = der::elementAt(container);
    // The seed lies in the same place in both.
    const Form* found = formOf(whole);
    if (!found || found->key_tag != form.key_tag) throw Failure::Malformed;
    const Token token = readToken(form, whole);
    const Envelope envelope = object(token);
    const Vault vault(token, password);
    // Happens before the output is looked at, so a call without one still checks the password.
    if (treatment == Password::Checked && !vault.fits(envelope.key)) throw Failure::WrongPassword;
    // The plain bytes are two fewer than the stored ones; this is the room that the output needs.
    const std::size_t length = envelope.ciphertext.size() - 2;
    if (out) vault.open(envelope, {out, length});
    return length;
}

// Works in place, and the authentication has to follow the sealing. A failure between the two
// leaves a new seed under the old authentication, so callers that must not lose a container work
// on copyOf.
void renewSeed(const Vault& vault, const Envelope& seed, const AuthenticatedData& data,
               const Random& random) {
    kvr::Wiped<std::array<std::uint8_t, seed_length>> new_seed;
    random.fill(new_seed);
    vault.seal(new_seed, seed, random);
    vault.authenticate(data, random);
}

int versionOf(const std::uint8_t* container) {
    int version = 0;
    run([&] {
        const Form* form = formOf(der::elementAt(container));
        // Forms are told apart by address, as formOf points at the shared descriptions. If reading
        // fails, run() swallows the exception and the version stays 0.
        version = form == &gost2001 ? 1 : form == &gost2012 ? 2 : 0;
    });
    return version;
}

}  // namespace pkcs15
