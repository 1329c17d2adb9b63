// OpenSC, the library that speaks to smart cards. Debian has it without headers: these are the
// functions and records of libopensc.so.8 that we use, under their names less "sc_".
//
// Functions answer 0 or a count, or a negative code that strerror() explains.
#pragma once

#include <cstddef>

namespace platform::opensc {

struct Context;
struct Card;

struct Parameters {
    unsigned version = 0;
    const char* application = nullptr;  // whose part of opensc.conf applies
    unsigned long flags = 0;
    void* threads = nullptr;
};

struct SerialNumber {
    unsigned char value[32];
    std::size_t length;
    unsigned char issuer[32];
};

struct Path {
    unsigned char value[16];
    std::size_t length;
    int index, count;
    int type;  // 0: one identifier, in the current directory
    unsigned char application[16];
    std::size_t applicationLength;
};

// Records that only the library makes. They go on behind what is declared here.

struct Reader {
    void* internal[4];
    const char* name;
};

struct File {
    static constexpr unsigned directory = 4, working = 1;  // types
    static constexpr unsigned transparent = 1;             // a structure

    Path path;
    unsigned char name[16];
    std::size_t nameLength;
    unsigned type, structure, status, shareable;
    std::size_t size;
    int id;
};

constexpr unsigned nobodysSecret = 0, pin = 1;  // what an operation on a file asks for
constexpr unsigned operations = 31;
constexpr unsigned long getSerialNumber = 5;  // for card_ctl

struct Library {
    int (*context_create)(Context**, const Parameters*);
    int (*release_context)(Context*);
    unsigned (*ctx_get_reader_count)(Context*);
    Reader* (*ctx_get_reader)(Context*, unsigned);

    int (*connect_card)(Reader*, Card**);
    int (*disconnect_card)(Card*);
    int (*lock)(Card*);  // keeps all other programs off the card
    int (*unlock)(Card*);
    int (*card_ctl)(Card*, unsigned long command, void*);
    int (*verify)(Card*, unsigned type, int reference, const unsigned char*, std::size_t,
                  int* triesLeft);
    int (*logout)(Card*);

    int (*select_file)(Card*, const Path*, File**);
    int (*list_files)(Card*, unsigned char* identifiers, std::size_t);
    int (*read_binary)(Card*, unsigned offset, unsigned char*, std::size_t, unsigned long flags);
    int (*update_binary)(Card*, unsigned offset, const unsigned char*, std::size_t,
                         unsigned long flags);
    int (*create_file)(Card*, File*);
    int (*delete_file)(Card*, const Path*);

    File* (*file_new)();
    void (*file_free)(File*);
    int (*file_add_acl_entry)(File*, unsigned operation, unsigned method, unsigned long reference);
    void (*format_path)(const char* digits, Path*);
    const char* (*strerror)(int);
};

/// Null when it is not installed.
const Library* library();

}  // namespace platform::opensc
