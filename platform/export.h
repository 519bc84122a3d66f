// Marks what a shared library shows to others; everything else stays hidden.
#pragma once

#define EXPORTED __attribute__((visibility("default")))
#define EXPORTED_C extern "C" EXPORTED
