// Every type that the library knows, one file for each standard.
#pragma once

#include "gostcrypt/libasn/types/certificate.h"
#include "gostcrypt/libasn/types/crl.h"
#include "gostcrypt/libasn/types/pkcs10.h"
#include "gostcrypt/libasn/types/pkcs5.h"
#include "gostcrypt/libasn/types/pkcs7.h"
#include "gostcrypt/libasn/types/universal.h"
