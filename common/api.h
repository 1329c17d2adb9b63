// Marks what a shared library offers to others. Everything else stays inside it.
#pragma once

#define KVR_API __attribute__((visibility("default")))
