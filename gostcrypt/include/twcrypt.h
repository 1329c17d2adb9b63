// GOST cryptography as plain functions: include this for all of it, or one of the headers below.
//
// Every function that can fail returns a status of twcrypt/base.h. Contexts are the caller's
// memory, filled by an init call, and belong to one thread at a time. Those of ciphers hold no key
// between calls.
//
// Keys and blocks of Kuznyechik and Magma are in the byte order of their standard's examples.
// Blocks of GOST 28147-89, digests and the numbers of GOST R 34.10 begin with the least significant
// byte.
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
