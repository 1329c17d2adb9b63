#include "platform/opensc.h"

#include <dlfcn.h>

#include <type_traits>

namespace platform::opensc {
namespace {

const Library* load() {
    void* module = dlopen("libopensc.so.8", RTLD_NOW);
    if (!module) return nullptr;
    static Library all;
    const auto find = [module](const char* name, auto& function) {
        function =
            reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(module, name));
        return function != nullptr;
    };
    const bool complete =
        find("sc_context_create", all.context_create) &&
        find("sc_release_context", all.release_context) &&
        find("sc_ctx_get_reader_count", all.ctx_get_reader_count) &&
        find("sc_ctx_get_reader", all.ctx_get_reader) &&
        find("sc_connect_card", all.connect_card) &&
        find("sc_disconnect_card", all.disconnect_card) && find("sc_lock", all.lock) &&
        find("sc_unlock", all.unlock) && find("sc_card_ctl", all.card_ctl) &&
        find("sc_verify", all.verify) && find("sc_logout", all.logout) &&
        find("sc_select_file", all.select_file) && find("sc_list_files", all.list_files) &&
        find("sc_read_binary", all.read_binary) && find("sc_update_binary", all.update_binary) &&
        find("sc_create_file", all.create_file) && find("sc_delete_file", all.delete_file) &&
        find("sc_file_new", all.file_new) && find("sc_file_free", all.file_free) &&
        find("sc_file_add_acl_entry", all.file_add_acl_entry) &&
        find("sc_format_path", all.format_path) && find("sc_strerror", all.strerror);
    return complete ? &all : nullptr;
}

}  // namespace

const Library* library() {
    static const Library* const loaded = load();
    return loaded;
}

}  // namespace platform::opensc
