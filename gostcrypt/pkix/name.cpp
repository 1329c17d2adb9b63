/*
 * Keeps a distinguished name as one flat array of values, in which `next` links the values of the
 * same relative name. Adding is the central step: copying and reading a decoded name both go
 * through it, and it keeps the links right when the array moves. Encoding, copying and iterating
 * recover the groups from whether `next` is null.
 */
#include "gostcrypt/pkix/name.h"

#include <algorithm>
#include <span>

#include "gostcrypt/lib/vector.h"
#include "gostcrypt/libasn/types/certificate.h"

using namespace twc;

namespace {

// Values of one relative distinguished name are neighbours: `next` is the following one, or null.
std::span<twcX509NameValue_t> valuesOf(const twcX509Name_t* name) {
    return {static_cast<twcX509NameValue_t*>(name->values.data), name->values.count};
}

}  // namespace

twcStatus_t twcX509NameInit(twcX509Name_t* name) {
    return twcpVectorInit(&name->values, 16, sizeof(twcX509NameValue_t));
}

twcStatus_t twcX509NameAddValue(twcX509Name_t* name, const twcASNOid_t* oid,
                                const twcASNType_t* type, const binstr_t* value, int same_rdn) {
    const void* before = name->values.data;
    if (const auto status = twcpVectorExpand(&name->values)) return status;
    // Growing may move the array and leave the links pointing into the old one. A link leads to
    // the direct neighbour, so it can be rebuilt from the new position.
    if (name->values.data != before)
        for (auto& moved : valuesOf(name))
            if (moved.next) moved.next = &moved + 1;

    twcX509NameValue_t added{oid, twcpASNTypeBase(type), {}, nullptr};
    // Duplicate before touching the array: if this fails, the count is unchanged and the name is
    // as it was.
    if (const auto status = binstr_dup(&added.value, value)) return status;
    auto* place = static_cast<twcX509NameValue_t*>(name->values.data) + name->values.count;
    *place = added;
    // The first value has no predecessor to link from, so `same_rdn` is ignored for it.
    if (same_rdn && name->values.count) place[-1].next = place;
    ++name->values.count;
    return TWC_STATUS_OK;
}

twcStatus_t twcX509NameCopy(twcX509Name_t* target, const twcX509Name_t* source) {
    twcStatus_t status = twcX509NameInit(target);
    int same_rdn = 0;
    for (const auto& value : valuesOf(source)) {
        if (!status)
            status = twcX509NameAddValue(target, value.oid, value.type, &value.value, same_rdn);
        // A link on this value means that the following one joins its group. For A+B, C the flags
        // passed are 0, 1, 0.
        same_rdn = value.next != nullptr;
    }
    if (status) twcX509NameFree(target);
    return status;
}

int twcX509NameCompare(const twcX509Name_t* a, const twcX509Name_t* b) {
    const auto same = [](const twcX509NameValue_t& x, const twcX509NameValue_t& y) {
        return x.type == y.type && binstr_equals(&x.value, &y.value) && !x.next == !y.next;
    };
    const auto x = valuesOf(a), y = valuesOf(b);
    return std::equal(x.begin(), x.end(), y.begin(), y.end(), same) ? 0 : 1;
}

int twcX509NameForEach(const twcX509Name_t* name,
                       int (*callback)(const twcX509NameValue_t* rdn, void* user), void* user) {
    // The callback gets the first value of each group and can follow `next` to the others: for
    // A+B, C it is called with A and C. A nonzero result ends the walk and is returned.
    bool head = true;
    for (const auto& value : valuesOf(name)) {
        if (head)
            if (const int result = callback(&value, user)) return result;
        head = !value.next;
    }
    return 0;
}

void twcX509NameFree(twcX509Name_t* name) {
    for (auto& value : valuesOf(name)) binstr_free(&value.value);
    twcpVectorFree(&name->values);
}

twcStatus_t twcpX509NameEncode(const twcX509Name_t* name, Encoding& out) {
    Encoding sequence, rdn;
    for (const auto& value : valuesOf(name)) {
        if (!value.oid || value.type->tag->tag_class != 0) return TWC_STATUS_BAD_FORMAT;
        append(rdn, element(twcASNTypeX509AttributeTypeAndValue,
                            {part(*value.oid), element(*value.type, {part(value.value)})}));
        // The group is still open; it is wrapped and cleared only after its last value.
        if (value.next) continue;
        append(sequence, element(twcASNTypeX509RelativeDistinguishedName, {rdn}));
        rdn.clear();
    }
    out = element(twcASNTypeX509RDNSequence, {sequence});
    return TWC_STATUS_OK;
}

twcStatus_t twc::get_rdname(const Members& source, twcX509Name_t* name) {
    Members rdn = source.inside();
    if (!rdn) return TWC_STATUS_SHORT_INPUT;
    for (; rdn; rdn.next()) {
        int same_rdn = 0;
        for (Members attribute = rdn.inside(); attribute; attribute.next()) {
            Members field = attribute.inside();
            const twcASNOid_t* oid = field.take().oid();
            // Values are stored as plain content bytes, which cannot represent nested elements.
            if (field->constructed) return TWC_STATUS_BAD_FORMAT;
            if (const auto status =
                    twcX509NameAddValue(name, oid, field->type, &field->content, same_rdn))
                return status;
            same_rdn = 1;
        }
    }
    return TWC_STATUS_OK;
}
