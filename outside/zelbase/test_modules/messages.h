// What the two modules and their test say to each other.
#pragma once

#include "outside/zelbase/zelbase.h"

constexpr MessageOf<const char*()> kGetTitle{70, 1};
constexpr MessageOf<bool(const char* title)> kSetTitle{70, 2};
constexpr MessageOf<bool(ZelObject thing)> kPutOn{70, 3};  // the shelf keeps it
constexpr MessageOf<int32_t()> kCount{70, 4};              // how many things, those inside things included
constexpr MessageOf<ZelObject()> kWhoHolds{70, 5};         // -> the shelf
constexpr MessageOf<bool(ZelObject shelf)> kHeldBy{70, 6}; // or null
