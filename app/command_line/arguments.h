// What the command line asks for.
#pragma once

#include "stitch/stitch.h"

#include <optional>
#include <string>
#include <vector>

struct Arguments {
    std::vector<std::string> pictures;
    std::optional<StitchLayoutMode> layout; // none: to be found
    int columns = 0, rows = 0;              // of the tiles, 0 when they are to be found
    bool unordered = false, planar = false, whole = false, drawOverlaps = false, drawSeams = false;
    std::string output; // empty: a new file in the current folder
};

// Prints what is wrong, or the help, and gives nothing.
std::optional<Arguments> ReadArguments(int count, char** values);
