// How a picture is spread over the sheets of a poster. The size of a print is given as its resolution: pixels
// of the picture to an inch of paper. The poster is the printable parts of its sheets, edge to edge.
#pragma once

#include "platform/types.h"

#include <vector>

constexpr int32_t kMostSheets = 18;

struct SheetMetrics {
    SIZE dotsPerInch = {};
    RECT printArea = {}; // in dots, from the corner of the paper
    SIZE paper = {};     // in dots
};

struct PosterLayout {
    int32_t columns = 1, rows = 1;
    bool operator==(const PosterLayout&) const = default;
};

// Both included. The least is the largest print.
struct ResolutionRange {
    int32_t least = 0, most = 0;
};

// From one sheet on, in the order of growing prints.
std::vector<PosterLayout> ListPosterLayouts(SIZE picture, const SheetMetrics& sheet);
// The prints that need this layout and fit it whole.
ResolutionRange ResolutionsOf(PosterLayout layout, SIZE picture, const SheetMetrics& sheet);

// The picture in the middle of its poster.
struct Poster {
    SIZE picture;
    SheetMetrics sheet;
    PosterLayout layout;
    int32_t resolution;

    // Sheets are numbered column by column.
    int32_t SheetCount() const { return layout.columns * layout.rows; }
    // In dots.
    SIZE Size() const;
    // The pixels that fall on a sheet, if only in part.
    RECT PartOnSheet(int32_t index) const;
    // Where pixels are printed, in dots from the corner of a sheet's paper. Every edge has one place on the
    // poster, so neighbours meet exactly.
    RECT PlaceOnSheet(const RECT& pixels, int32_t index) const;
};
