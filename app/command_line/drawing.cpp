/*
 * Marks overlaps and seams by writing coloured pixels straight into the panorama's memory block.
 * Both functions make a Canvas, which keeps the block locked for as long as it lives, and pass it
 * rectangles that Fill clips to the picture. Rows are counted from the start of the block, and the
 * plan's coordinates are used as they come.
 */
#include "app/command_line/drawing.h"

#include "platform/drawing/bitmaps.h"
#include "platform/numbers.h"
#include "platform/system/memory.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr uint16_t kNoColumn = 0xFFFF;
constexpr int kThickness = 3;

// In the order of the bytes in a 24-bit bitmap, because Fill copies the three bytes as they are.
struct Colour {
    uint8_t blue, green, red;
};

class Canvas {
public:
    explicit Canvas(HANDLE panorama) : block_(panorama), bytes_(static_cast<uint8_t*>(GlobalLock(panorama))) {
        // Width and height stay 0, so Fill then draws nothing.
        if (!bytes_)
            return;
        BITMAPINFOHEADER header;
        std::memcpy(&header, bytes_, sizeof header);
        width_ = header.biWidth;
        height_ = header.biHeight;
    }
    ~Canvas() { GlobalUnlock(block_); }
    Canvas(const Canvas&) = delete;

    // Right and bottom lie outside the rectangle: 10 to 13 fills 10, 11 and 12.
    void Fill(const RECT& r, const Colour& colour) {
        const size_t stride = RowStride(width_);
        for (int y = std::max(r.top, 0); y < std::min(r.bottom, height_); ++y)
            for (int x = std::max(r.left, 0); x < std::min(r.right, width_); ++x)
                std::memcpy(bytes_ + sizeof(BITMAPINFOHEADER) + stride * y + size_t(x) * 3, &colour, 3);
    }

private:
    HANDLE block_;
    uint8_t* bytes_;
    int width_ = 0, height_ = 0;
};

} // namespace

void DrawOverlaps(HANDLE panorama, const StitchPlan& plan) {
    Canvas canvas(panorama);
    const Colour yellow{0, 220, 255};
    for (const RECT& r : plan.overlaps) {
        canvas.Fill({r.left, r.top, r.right, r.top + kThickness}, yellow);
        canvas.Fill({r.left, r.bottom - kThickness, r.right, r.bottom}, yellow);
        canvas.Fill({r.left, r.top, r.left + kThickness, r.bottom}, yellow);
        canvas.Fill({r.right - kThickness, r.top, r.right, r.bottom}, yellow);
    }
}

void DrawSeams(HANDLE panorama, const StitchPlan& plan) {
    Canvas canvas(panorama);
    const Colour red{40, 0, 255};
    // A grid has the seams within its rows first, then those between the rows. Its overlaps name the first
    // pictures of the rows in between.
    const size_t withinRows =
        plan.layout == kLayoutTiles ? size_t(plan.rows) * (plan.columns - 1) : plan.seams.size();
    // With 3 columns and 2 rows, seams 0 to 3 lie within the rows, and seam 4 takes overlap 4 + 2
    // - 1 = 5.
    for (size_t i = 0; i < plan.seams.size(); ++i) {
        const uint16_t* seam = plan.seams[i];
        const bool acrossRows = i >= withinRows;
        const size_t overlap = acrossRows ? i + plan.rows - 1 : i;
        if (!seam || seam[0] < 3 || overlap >= plan.overlaps.size())
            continue;
        const RECT& place = plan.overlaps[overlap];
        const bool lies = acrossRows || plan.layout == kLayoutColumn;
        // seam[0] counts the entries, the first two included. seam[1] is where the line starts,
        // and it runs backwards: from 100, seam[2] belongs to 100 and seam[3] to 99.
        for (int k = 2; k < seam[0]; ++k) {
            if (seam[k] == kNoColumn)
                continue;
            const int along = seam[1] - (k - 2), across = seam[k];
            const int x = place.left + (lies ? along : across), y = place.top + (lies ? across : along);
            canvas.Fill({x - 1, y - 1, x + 2, y + 2}, red);
        }
    }
}
