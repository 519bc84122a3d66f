/*
 * Works out how many sheets a print needs at each resolution, and which pixels fall where on a
 * given sheet. Across and down are handled alike: the picture and sheet become two Axis values,
 * which hold the arithmetic. Listing layouts and finding their resolutions work on those directly,
 * while the Poster methods wrap them in AxisOnSheet for one sheet. Sizes below 1 are raised to 1
 * first, so the divisions have no zero divisor.
 */
#include "app/result/printing/poster_layout.h"

#include "platform/rects.h"

#include <cmath>

namespace {

constexpr int32_t kCoarsestResolution = 50;
constexpr int32_t kFinestResolution = 600; // or what prints on half a sheet, if that is more

// One direction of picture and sheet.
struct Axis {
    int64_t pixels, dotsPerInch, sheetDots;

    // The resolution that fills so many sheets, not rounded.
    double Filling(int32_t sheets) const { return 1.0 * pixels * dotsPerInch / (sheetDots * sheets); }
    // Sheets and resolution can trade places in Filling, so one formula answers both questions.
    // 6000 pixels at 600 dots per inch on 4800 dots fill one sheet at 750, and at 50 they need 15
    // sheets.
    int32_t SheetsAt(int32_t resolution) const {
        return static_cast<int32_t>(std::ceil(Filling(resolution)));
    }
    // Rounded up, or the print would be larger than its sheets.
    int32_t Least(int32_t sheets) const {
        return std::max(static_cast<int32_t>(std::ceil(Filling(sheets))), kCoarsestResolution);
    }
    // Rounded down, because anything finer than this would fit on one sheet fewer.
    int32_t Most(int32_t sheets, int32_t finest) const {
        return sheets == 1 ? finest : static_cast<int32_t>(Filling(sheets - 1));
    }
};

Axis Across(SIZE picture, const SheetMetrics& sheet) {
    return {std::max(picture.cx, 1), std::max(sheet.dotsPerInch.cx, 1),
            std::max(WidthOf(sheet.printArea), 1)};
}

Axis Down(SIZE picture, const SheetMetrics& sheet) {
    return {std::max(picture.cy, 1), std::max(sheet.dotsPerInch.cy, 1),
            std::max(HeightOf(sheet.printArea), 1)};
}

int32_t FinestResolution(const Axis& across, const Axis& down) {
    return std::max(static_cast<int32_t>(2 * std::max(across.Filling(1), down.Filling(1))),
                    kFinestResolution);
}

// One direction of the picture on one sheet. Dots count from the start of the sheet's printable part.
class AxisOnSheet {
public:
    AxisOnSheet(const Axis& axis, int32_t resolution, int32_t sheets, int32_t index)
        : axis_(axis), resolution_(resolution),
          start_((axis.sheetDots * sheets - Dots(axis.pixels)) / 2 - axis.sheetDots * index) {}

    // The rounding is done on the distance from the picture's edge, before the sheet's offset is
    // added. An edge therefore shifts by exactly sheetDots from one sheet to the next.
    int32_t DotOf(int32_t pixel) const { return static_cast<int32_t>(start_ + Dots(pixel)); }
    // Outward rounding gives a pixel on a seam to both sheets. 6000 pixels at 750 on two sheets of
    // 4800 dots at 600 per inch start at dot 2400, so the first sheet gets pixels 0 to 3000.
    int32_t FirstPixel() const { return Clamped(std::floor(PixelAt(0))); }
    int32_t EndPixel() const { return Clamped(std::ceil(PixelAt(axis_.sheetDots))); }

private:
    int64_t Dots(int64_t pixels) const {
        return (2 * pixels * axis_.dotsPerInch + resolution_) / (2 * resolution_);
    }
    double PixelAt(int64_t dot) const { return 1.0 * (dot - start_) * resolution_ / axis_.dotsPerInch; }
    int32_t Clamped(double pixel) const {
        return static_cast<int32_t>(std::clamp<double>(pixel, 0, axis_.pixels));
    }

    // The constructor computes start_ through Dots(), which reads the two members above it, so
    // this order has to stay.
    Axis axis_;
    int64_t resolution_;
    int64_t start_;
};

std::pair<AxisOnSheet, AxisOnSheet> AxesOf(const Poster& poster, int32_t index) {
    const auto [columns, rows] = poster.layout;
    return {{Across(poster.picture, poster.sheet), poster.resolution, columns, index / rows},
            {Down(poster.picture, poster.sheet), poster.resolution, rows, index % rows}};
}

} // namespace

std::vector<PosterLayout> ListPosterLayouts(SIZE picture, const SheetMetrics& sheet) {
    const Axis across = Across(picture, sheet), down = Down(picture, sheet);
    const int32_t finest = FinestResolution(across, down);
    // The direction that needs more sheets leads.
    const bool rowsLead = down.Filling(1) > across.Filling(1);
    const Axis& leading = rowsLead ? down : across;
    const Axis& other = rowsLead ? across : down;
    std::vector<PosterLayout> layouts;
    for (int32_t sheets = 1; sheets <= leading.SheetsAt(kCoarsestResolution); sheets++) {
        const int32_t last = other.SheetsAt(leading.Least(sheets));
        // For 6000 x 2000 pixels on 4800 x 6360 dots at 600 per inch, four columns allow
        // resolutions 188 to 250. The height needs one row at 250 and two at 188, so both layouts
        // are listed.
        for (int32_t others = other.SheetsAt(leading.Most(sheets, finest)); others <= last; others++) {
            // Neither count shrinks as the loops go on, so no later layout could be small enough.
            if (sheets * others > kMostSheets)
                return layouts;
            layouts.push_back(rowsLead ? PosterLayout{others, sheets} : PosterLayout{sheets, others});
        }
    }
    return layouts;
}

ResolutionRange ResolutionsOf(PosterLayout layout, SIZE picture, const SheetMetrics& sheet) {
    const Axis across = Across(picture, sheet), down = Down(picture, sheet);
    const int32_t finest = FinestResolution(across, down);
    const int32_t least = std::max(across.Least(layout.columns), down.Least(layout.rows));
    // Rounding can push the upper limit below the lower one. The lower one wins, since it is sure
    // to fit.
    return {least,
            std::max(least, std::min(across.Most(layout.columns, finest), down.Most(layout.rows, finest)))};
}

SIZE Poster::Size() const {
    return {WidthOf(sheet.printArea) * layout.columns, HeightOf(sheet.printArea) * layout.rows};
}

RECT Poster::PartOnSheet(int32_t index) const {
    const auto [x, y] = AxesOf(*this, index);
    return {x.FirstPixel(), y.FirstPixel(), x.EndPixel(), y.EndPixel()};
}

RECT Poster::PlaceOnSheet(const RECT& pixels, int32_t index) const {
    const auto [x, y] = AxesOf(*this, index);
    return Moved({x.DotOf(pixels.left), y.DotOf(pixels.top), x.DotOf(pixels.right), y.DotOf(pixels.bottom)},
                 sheet.printArea.left, sheet.printArea.top);
}
