// For tests: overlapping photographs of a painted world, as JPEG files with 250 dots per inch, taken a few
// seconds one after the other.
#pragma once

#include "platform/types.h"

#include <string>
#include <vector>

// Numbered row by row from the upper left: "row-1.jpg", or "ring-01.jpg" where there are ten or more.
struct Series {
    const char* name;
    int columns, rows;
    SIZE size;
    double across, down; // degrees between neighbours
    int hour;            // when it was taken
};

constexpr Series kRow = {"row", 5, 1, {480, 360}, 30, 0, 9};
constexpr Series kRing = {"ring", 12, 1, {420, 560}, 30, 0, 11};
constexpr Series kColumn = {"column", 1, 4, {480, 360}, 0, 21, 13};
constexpr Series kTile = {"tile", 3, 2, {480, 360}, 29, 21, 15};

// Answers the paths.
std::vector<std::string> DrawSeries(const Series& series, const std::string& folder, int enlargement = 1);
// All directions in one picture of that size, so many times side by side.
void DrawSphere(const std::string& path, SIZE size = {1024, 512}, int copies = 1);

// A JPEG file as another program reads it.
struct DecodedPicture {
    int width = 0, height = 0; // 0 when there is no such file
    std::vector<uint8_t> rgb;  // rows from the top
};
DecodedPicture ReadJpeg(const std::string& path);
