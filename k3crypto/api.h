// Marks what libk3crypto exports. Everything else stays inside the library.
#pragma once

#define K3CRYPTO_API __attribute__((visibility("default")))
