#include <new>

#include "gostcrypt/lib/vector.h"
#include "gostcrypt/libasn/engine.h"
#include "gostcrypt/libasn/header.h"
#include "gostcrypt/libasn/types/universal.h"

namespace {

constexpr unsigned maxDepth = 200;

/// The content that is being read; there is one for each level of nesting.
struct Level {
    std::span<const uint8_t> rest;
    int64_t parent = -1;  // the value whose content it is
    // What the nearest OBJECT IDENTIFIER says about an ANY after it: here, or else further out.
    const twcASNType_t* defined = nullptr;
    unsigned depth = 0;
};

/// What an element is read as. A member has a type, and maybe a tag of its own.
struct Expected {
    const twcASNType_t* type;
    const twcASNType_t* name;  // what the value will say that it is
    const twcASNTag_t* tag = nullptr;

    static Expected element(const twcASNType_t& type) { return {&type, &type}; }
    static Expected member(const twcASNType_t& member) {
        return {&member, member.base, member.tag};
    }
};

class Decoder {
public:
    explicit Decoder(twcASNObject_t& object) : object_(object) {}

    twcStatus_t element(Level& level, const Expected& expected);

private:
    twcStatus_t value(uint64_t index, const Expected& expected, const Level& level);
    twcStatus_t content(uint64_t index, const twcASNType_t* type, const Level& level);
    twcStatus_t member(Level& level, const twcASNType_t& member);
    twcStatus_t structure(Level level, const twcASNType_t* members);
    twcStatus_t list(Level level, const twcASNType_t* element);
    twcStatus_t choice(uint64_t index, const twcASNType_t* alternatives, const Level& level);
    twcStatus_t bits(uint64_t index, const Level& level);

    twcASNValue_t& at(uint64_t index) { return *twcpASNObjectValue(&object_, index); }
    Level inside(uint64_t index, const Level& level);

    twcASNObject_t& object_;
    twc::HeaderReader headers_;
};

/// What a structure, list or string holds: the first that is given from the type up to its root.
const twcASNType_t* held(const twcASNType_t* type) {
    for (; type->base; type = type->base)
        if (type->data) return type->data;
    return nullptr;
}

const twcASNTag_t* tagOf(const twcASNType_t& member) {
    return member.tag ? member.tag : twcpASNTypeBase(&member)->tag;
}

/// Reads the next element of the level. A failure leaves nothing behind and the level as it was.
twcStatus_t Decoder::element(Level& level, const Expected& expected) {
    if (level.depth > maxDepth) return TWC_STATUS_STACK_DEPTH;
    twcASNValue_t header{};
    header.parent = level.parent;
    if (const auto status = headers_.read(level.rest, header)) return status;
    // Thrown, because a member that fails with a status may pass for a missing one.
    if (twcpVectorExpand(&object_.values)) throw std::bad_alloc();
    const uint64_t index = object_.values.count++;
    at(index) = header;

    if (const auto status = value(index, expected, level)) {
        object_.values.count = index;
        return status;
    }
    level.rest = level.rest.subspan(header.length);
    if (twcpASNTypeBase(at(index).type) == &twcASNTypeOBJECT_IDENTIFIER) {
        const twcASNOid_t* oid = twcpASNOidTableLookup(&header.content);
        level.defined = oid ? oid->type : nullptr;
    }
    return TWC_STATUS_OK;
}

twcStatus_t Decoder::value(uint64_t index, const Expected& expected, const Level& level) {
    const twcASNType_t* root = twcpASNTypeBase(expected.type);
    const twcASNTag_t* tag = expected.tag ? expected.tag : root->tag;
    if (!twcpASNValueMatchTag(&at(index), tag)) return TWC_STATUS_FAILED;
    if (expected.tag && (tag->is_explicit || root == &twcASNTypeCHOICE)) {
        at(index).type = &twcASNTypeEXPLICIT;
        Level inner = inside(index, level);
        return element(inner, {expected.type, expected.name});
    }
    at(index).type = expected.name;
    return content(index, expected.type, level);
}

twcStatus_t Decoder::content(uint64_t index, const twcASNType_t* type, const Level& level) {
    const twcASNType_t *root = twcpASNTypeBase(type), *data = held(type);
    if (root == &twcASNTypeSEQUENCE || root == &twcASNTypeSET)
        return structure(inside(index, level), data);
    if (root == &twcASNTypeSEQUENCE_OF || root == &twcASNTypeSET_OF)
        return list(inside(index, level), data);
    if (root == &twcASNTypeCHOICE) return choice(index, data, level);
    if (root == &twcASNTypeBIT_STRING) return bits(index, level);
    if (root == &twcASNTypeANY && at(index).constructed)
        return list(inside(index, level), &twcASNTypeANY);
    if (root == &twcASNTypeANY_DEFBY_OID && level.defined) {
        at(index).type = level.defined;
        return content(index, level.defined, level);
    }
    if (root == &twcASNTypeOCTET_STRING && data == &twcASNTypeANY_DEFBY_OID && level.defined) {
        Level inner = inside(index, level);
        return element(inner, Expected::element(*data));
    }
    return TWC_STATUS_OK;
}

Level Decoder::inside(uint64_t index, const Level& level) {
    const binstr_t& content = at(index).content;
    return {{content.data, content.length},
            static_cast<int64_t>(index),
            level.defined,
            level.depth + 1};
}

twcStatus_t Decoder::structure(Level level, const twcASNType_t* members) {
    if (!members) return TWC_STATUS_FAILED;
    for (; members->tag || members->base; ++members)
        if (const auto status = member(level, *members)) return status;
    return TWC_STATUS_OK;
}

twcStatus_t Decoder::member(Level& level, const twcASNType_t& member) {
    const auto status = element(level, Expected::member(member));
    if (!status || !(member.flags & TWC_ASN_OPTIONAL)) return status;
    if (!(member.flags & TWC_ASN_INTACT)) return TWC_STATUS_OK;
    twcASNValue_t next{};
    headers_.read(level.rest, next);
    for (const twcASNType_t* later = &member + 1; later->base; ++later)
        if (twcpASNValueMatchTag(&next, tagOf(*later))) return TWC_STATUS_OK;
    return level.rest.empty() ? TWC_STATUS_OK : status;
}

twcStatus_t Decoder::list(Level level, const twcASNType_t* element) {
    if (!element) return TWC_STATUS_FAILED;
    while (!level.rest.empty())
        if (const auto status = this->element(level, Expected::element(*element))) return status;
    return TWC_STATUS_OK;
}

twcStatus_t Decoder::choice(uint64_t index, const twcASNType_t* alternatives, const Level& level) {
    twcStatus_t status = TWC_STATUS_FAILED;
    for (; status && alternatives && alternatives->base; ++alternatives) {
        object_.values.count = index + 1;  // without what a failed alternative left
        status = value(index, Expected::member(*alternatives), level);
    }
    return status;
}

/// The bits may themselves be an encoding, as those of a GOST public key are.
twcStatus_t Decoder::bits(uint64_t index, const Level& level) {
    twcASNValue_t& value = at(index);
    // With a tag of its own, the header didn't show that this is a BIT STRING.
    if (!twcpASNValueMatchTag(&value, &twcASNTagBIT_STRING) && value.content.length) {
        value.unused_bits = *value.content.data++ & 7;
        --value.content.length;
    }
    if (value.unused_bits == 0) {
        Level inner = inside(index, level);
        element(inner, Expected::element(twcASNTypeANY));
    }
    return TWC_STATUS_OK;
}

/// Decodes the object's copy of the input.
twcStatus_t decode(twcASNObject_t& object, const twcASNType_t& type) try {
    Level top{{object.input.data, object.input.length}};
    return Decoder(object).element(top, Expected::element(type));
} catch (const std::bad_alloc&) {
    return TWC_STATUS_NO_MEMORY;
}

}  // namespace

twcStatus_t twcASNObjectInit(twcASNObject_t* object) {
    *object = {};
    return twcpVectorInit(&object->values, 128, sizeof(twcASNValue_t));
}

void twcASNObjectFree(twcASNObject_t* object) {
    twcpVectorFree(&object->values);
    binstr_free(&object->input);
    *object = {};
}

twcStatus_t twcASNObjectDecodeBinary(twcASNObject_t* object, const twcASNType_t* type,
                                     const binstr_t* input) {
    twcStatus_t status = twcASNObjectInit(object);
    if (!status) status = binstr_dup(&object->input, input);
    if (!status) status = decode(*object, type ? *type : twcASNTypeANY);
    if (status) twcASNObjectFree(object);
    return status;
}

twcASNValue_t* twcpASNObjectValue(const twcASNObject_t* object, uint64_t index) {
    if (index >= object->values.count) return nullptr;
    return static_cast<twcASNValue_t*>(object->values.data) + index;
}

const twcASNType_t* twcpASNTypeBase(const twcASNType_t* type) {
    while (type->base) type = type->base;
    return type;
}

int twcpASNValueMatchTag(const twcASNValue_t* value, const twcASNTag_t* tag) {
    const bool any = tag->tag_class == twcASNTagANY.tag_class;
    return any || (value->tag_class == tag->tag_class && value->number == tag->number);
}
