/*
 * Copies the extensions of a decoded certificate structure into a doubly linked list and frees
 * that list again. Each record joins the list before its fields are read, so after a failure
 * ext_free_all still reaches it.
 */
#include "gostcrypt/pkix/extensions.h"

#include <new>

#include "gostcrypt/libasn/types/universal.h"

namespace twc {
namespace {

// All records have room for key usage bits, so that one kind of memory serves for all.
twcX509ExtKeyUsage_t* append(twcX509ExtList_t* list) {
    auto* record = new (std::nothrow) twcX509ExtKeyUsage_t{};
    if (!record) return nullptr;
    // Link backwards first, then hook the record onto the old tail, or onto `first` when the list
    // is empty; `last` must change after both.
    record->ext.prev = list->last;
    (list->last ? list->last->next : list->first) = &record->ext;
    list->last = &record->ext;
    return record;
}

// Drops the padding bits at the end: content A0 with 5 unused bits gives 101 in binary, which is
// 5.
uint32_t keyUsageBits(const twcASNValue_t& value) {
    uint32_t bits = 0;
    for (uint64_t i = 0; i < value.content.length; ++i) bits = bits << 8 | value.content.data[i];
    return bits >> value.unused_bits;
}

twcStatus_t readExtension(Members field, twcX509ExtList_t* list) {
    auto* record = append(list);
    if (!record) return TWC_STATUS_NO_MEMORY;
    record->ext.oid = field.take().oid();
    if (field.is(twcASNTagBOOLEAN)) {
        const binstr_t& critical = field.take()->content;
        record->ext.critical = critical.length == 1 && critical.data[0] == 0xFF;
    }
    record->ext.value = field.encoding();
    if (record->ext.oid != &twcASNOidid_ce_keyUsage) return TWC_STATUS_OK;

    record->bits = keyUsageBits(*field.inside());
    list->keyUsage = record;
    return record->bits ? TWC_STATUS_OK : TWC_STATUS_SHORT_INPUT;
}

}  // namespace

twcStatus_t ext_get_all(const Members& extensions, twcX509ExtList_t* list) {
    for (Members extension = extensions.inside(); extension; extension.next())
        if (const auto status = readExtension(extension.inside(), list)) return status;
    return TWC_STATUS_OK;
}

void ext_free_all(twcX509ExtList_t* list) {
    for (twcX509Ext_t* record = list->first; record;) {
        twcX509Ext_t* next = record->next;
        // Delete through the type that append allocated, whatever the extension is; the cast
        // relies on `ext` being its first member.
        delete reinterpret_cast<twcX509ExtKeyUsage_t*>(record);
        record = next;
    }
    *list = {};
}

}  // namespace twc
