// GOST cryptography as plain functions: include this for all of it, or one of the headers below.
//
// Every function that can fail returns a status of twcrypt/base.h. Contexts are the caller's
// memory, filled by an init call; they hold no key between calls and belong to one thread at a
// time. Bytes are in the order of the standards' examples; numbers of GOST R 34.10 are
// little-endian.
#pragma once

#include "twcrypt/base.h"
#include "twcrypt/cipher.h"
#include "twcrypt/extra.h"
#include "twcrypt/hash.h"
#include "twcrypt/key.h"
#include "twcrypt/pkcs5.h"
#include "twcrypt/random.h"
#include "twcrypt/sign.h"
#include "twcrypt/x509.h"
