/*
 * Works out which part of the picture is shown or converted and how often it is halved to fit a
 * requested size. Regions are first limited to the frame, which is the picture or, with extended
 * rotation, the square canvas around it. The halving count then follows from the region and the
 * request, and the record's region, view and flags are updated from both. The public functions
 * check their rectangles and leave the rest to the helpers above them.
 */
#include "raw/core/parameters/regions.h"

#include "raw/core/context/switches.h"
#include "raw/core/parameters/setting.h"
#include "raw/raw.h"

namespace raw {
namespace {

constexpr int32_t kMarginShift = 3; // margins are multiples of 8

// Rounds up to a multiple of two to the power of `shift`: with a shift of 3, 500 becomes 504 and
// 504 stays.
int64_t AlignUp(int64_t value, int32_t shift) {
    return (value + (int64_t{1} << shift) - 1) >> shift << shift;
}

int32_t ShiftFor(int64_t width, int64_t height, Size target) {
    // The side that needs more halvings decides for both, which keeps the proportions but can
    // leave the other side smaller than its target.
    return std::max(ShrinkLevelFor(width, target.width), ShrinkLevelFor(height, target.height));
}

Size Halved(Size size, int32_t shift) {
    return {size.width >> shift, size.height >> shift};
}

// A region that misses the frame becomes the nearest column or row of it.
Rect AtLeastOnePixelOf(Size frame, Rect region) {
    // The start is held at least one pixel before the frame's end, so that the end, set to at
    // least one more, still lies inside. In a frame 4000 wide, 4100 to 4200 becomes 3999 to 4000.
    const int32_t left = std::max(std::min(region.left, frame.width - 1), 0);
    const int32_t top = std::max(std::min(region.top, frame.height - 1), 0);
    return {left, std::max(std::min(region.right, frame.width), left + 1), top,
            std::max(std::min(region.bottom, frame.height), top + 1)};
}

// With extended rotation, the picture's rectangle inside its margins is also whole, provided it is
// requested at full size.
bool IsPartial(const RawImageInfo& info, Rect region, Size request) {
    if (region == ViewFrame(info).Whole())
        return false;
    const int32_t x = info.context->canvasMarginX, y = info.context->canvasMarginY;
    const Rect pictureOnCanvas = {x, x + info.width, y, y + info.height};
    return !switches.rotationExt || region != pictureOnCanvas || request != SizeOf(info);
}

// The region of an earlier view ends.
void ShowWhole(const RawImageInfo& info, RecordValues& record) {
    const Rect whole = ViewFrame(info).Whole();
    if (record.region == whole)
        return;
    record.region = record.thumbRegion = whole;
    record.regionPartial = record.regionWidened = record.showCrop = false;
    record.Raise(kViewDirty | kGroupsDirty);
}

void SetFullSizeView(const RawImageInfo& info, RecordValues& record) {
    ShowWhole(info, record);
    if (record.view == SizeOf(info))
        return;
    record.view = SizeOf(info);
    record.viewShift = 0;
    record.Raise(kSourceDirty | kViewDirty);
}

void SetView(const RawImageInfo& info, RecordValues& record, Size request) {
    ShowWhole(info, record);
    const Size frame = ViewFrame(info);
    // Kept even if the view stays the same, because ShowCrop fits later crops to this request.
    record.viewRequest = request;
    record.viewShift = ShiftFor(frame.width, frame.height, request);
    const Size view = Halved(frame, record.viewShift);
    // Compares the results and not the requests: two requests that lead to the same halved size
    // raise nothing.
    if (view != record.view)
        record.Raise(kViewDirty | kGroupsDirty);
    record.view = view;
}

// Gives the crop's size in the view.
Size ShowCrop(const RawImageInfo& info, RecordValues& record, Rect crop) {
    crop = AtLeastOnePixelOf(SizeOf(info), crop);
    const int32_t shift = ShiftFor(crop.Width(), crop.Height(), record.viewRequest);
    crop.left = static_cast<int32_t>(AlignUp(crop.left, shift));
    crop.top = static_cast<int32_t>(AlignUp(crop.top, shift));
    // Aligning can push the start up to or past the end. A crop from 3999 to 4000 with a shift of
    // 2 would start at 4000, so it is limited again.
    crop = AtLeastOnePixelOf(SizeOf(info), crop);

    // ApplyRegion is called without a size and overwrites the request and the shift with those of
    // the full-size view, so both are put back afterwards.
    const Size request = record.viewRequest;
    record.regionWidened = false;
    ApplyRegion(info, record, crop, nullptr);
    record.viewRequest = request;
    record.viewShift = shift;
    record.view = Halved(ViewFrame(info), shift);
    record.showCrop = true;
    record.Raise(kViewDirty | kGroupsDirty);
    return Halved({crop.Width(), crop.Height()}, shift);
}

void Tell(Size size, int32_t* width, int32_t* height) {
    if (width && height) {
        *width = size.width;
        *height = size.height;
    }
}

} // namespace

int32_t ShrinkLevelFor(int64_t size, int32_t target) {
    int32_t level = 0;
    // Halves as long as the next step still reaches the target: 4000 for 1000 gives 2, since a
    // third halving leaves 500. A target below 1 counts as 1, or the loop would never end.
    while ((size >> (level + 1)) >= std::max(target, 1))
        ++level;
    return level;
}

// The canvas is a square with at least the picture's diagonal as its side, so the picture fits at
// any angle. Without extended rotation it is the picture itself with no margins.
RotationCanvas GetRotationCanvasSize(Size picture) {
    if (!switches.rotationExt)
        return {picture};
    const double width = picture.width, height = picture.height;
    const auto diagonal = static_cast<int64_t>(std::sqrt(width * width + height * height) + 0.5);
    const auto margin = [&](int32_t side) {
        return static_cast<int32_t>(AlignUp((diagonal - side) >> 1, kMarginShift));
    };
    const int32_t marginX = margin(picture.width), marginY = margin(picture.height);
    // Rounding can make the two sums differ, as with 5008 and 5000 for a picture of 4000 by 3000,
    // and the larger one makes the square.
    const int32_t side = std::max(picture.width + 2 * marginX, picture.height + 2 * marginY);
    return {{side, side}, marginX, marginY};
}

Size ViewFrame(const RawImageInfo& info) {
    const RawContext& context = *info.context;
    // Until a canvas size has been set, the picture's own size is used even with the switch on.
    return switches.rotationExt && context.canvasWidth > 0 ? Size{context.canvasWidth, context.canvasHeight}
                                                           : SizeOf(info);
}

// `viewSize` brings in the wanted size and takes back the one reached. If it is null, the full
// size is meant. An empty region changes nothing.
void ApplyRegion(const RawImageInfo& info, RecordValues& record, Rect region, Size* viewSize) {
    if (region.IsEmpty())
        return;
    // Stored before the limits are applied, so it may reach outside the frame.
    record.thumbRegion = region;

    const Size frame = ViewFrame(info);
    region = AtLeastOnePixelOf(frame, region);
    const Size fullSize =
        switches.rotationExt ? frame : Size{info.context->orientedWidth, info.context->orientedHeight};
    record.viewShift = ShiftFor(region.Width(), region.Height(), viewSize ? *viewSize : fullSize);
    record.view = Halved(frame, record.viewShift);
    if (region == SizeOf(info).Whole())
        region = frame.Whole(); // the whole picture means all of its canvas
    if (viewSize)
        *viewSize = Halved({region.Width(), region.Height()}, record.viewShift);

    // The request kept is the size reached after halving, not the one asked for, so asking again
    // with that result counts as no change.
    const Size request = viewSize ? *viewSize : SizeOf(info);
    if (region == record.region && request == record.viewRequest)
        return;
    record.viewRequest = request;
    record.region = region;
    record.regionPartial = IsPartial(info, region, request);
    record.Raise(kViewDirty | kGroupsDirty);
}

void SetConvertRegion(const RawImageInfo& info, RecordValues& record, Rect region) {
    region = AtLeastOnePixelOf(ViewFrame(info), region);
    if (region != record.region) {
        record.region = region;
        record.regionPartial = region != SizeOf(info).Whole();
        record.Raise(kSourceDirty);
    }
    // A source change still pending from elsewhere must also reach the groups, even if the region
    // is the same.
    if (record.IsDirty(kSourceDirty))
        record.Raise(kGroupsDirty);
}

} // namespace raw

using namespace raw;

int32_t ispSetParamViewWindows(RawImageInfo* info, int32_t* width, int32_t* height) {
    return WithRecord(info, [&](ParamRecord& record) {
        // Without both pointers the view goes to full size. Otherwise they bring in the request
        // and take back the halved frame.
        if (!width || !height)
            return SetFullSizeView(*info, record);
        SetView(*info, record, {*width, *height});
        Tell(record.view, width, height);
    });
}

int32_t ispCalRectRegion(int32_t left, int32_t right, int32_t top, int32_t bottom, int32_t* width,
                         int32_t* height) {
    if (Rect{left, right, top, bottom}.IsEmpty())
        return kIspBadArgument;
    // Without a target there is nothing to compute, and the call only tells whether the rectangle
    // is valid.
    if (!width || !height)
        return kIspOk;
    // The sides are subtracted in 64 bits because the distance between two 32-bit places can
    // exceed 32 bits.
    const int32_t shift = ShiftFor(int64_t{right} - left, int64_t{bottom} - top, {*width, *height});
    const auto length = [shift](int32_t from, int32_t to) {
        return static_cast<int32_t>(std::clamp<int64_t>(to - AlignUp(from, shift), 1, INT32_MAX) >> shift);
    };
    Tell({length(left, right), length(top, bottom)}, width, height);
    return kIspOk;
}

int32_t ispSetRectRegionThumb(RawImageInfo* info, int32_t left, int32_t right, int32_t top, int32_t bottom) {
    const Rect region = {left, right, top, bottom};
    if (region.IsEmpty())
        return kIspBadArgument;
    // Only the thumbnail's region changes, so no flag is raised and the view stays valid.
    return WithRecord(info, [&](ParamRecord& record) { record.thumbRegion = region; });
}

int32_t ispSetParamShowCrop(RawImageInfo* info, int32_t left, int32_t right, int32_t top, int32_t bottom,
                            int32_t* width, int32_t* height) {
    const Rect crop = {left, right, top, bottom};
    if (crop.IsEmpty())
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        // A crop of the whole picture only ends the crop display. The region stays as it was, and
        // width and height are not written.
        if (crop == SizeOf(*info).Whole())
            record.showCrop = false;
        else
            Tell(ShowCrop(*info, record, crop), width, height);
    });
}
