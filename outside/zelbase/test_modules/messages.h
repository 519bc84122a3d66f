// What the two modules and their test say to each other.
#pragma once

#include "outside/zelbase/zelbase.h"

constexpr Message kGetTitle{70, 1};
constexpr Message kSetTitle{70, 2};
constexpr Message kPutOn{70, 3};    // a = an object that the shelf keeps
constexpr Message kCount{70, 4};    // how many things, those inside things included
constexpr Message kWhoHolds{70, 5}; // answers the shelf
constexpr Message kHeldBy{70, 6};   // a = the shelf or null
