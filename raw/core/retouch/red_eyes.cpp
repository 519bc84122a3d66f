/*
 * Refines, finds and repairs red eyes in a finished 8-bit picture, and widens a wanted region so
 * that the repair has enough pixels around them. Eyes are stored in coordinates from before the
 * lens correction and rotation; EyePicture turns them into pixels of the picture at hand, calls
 * the red-eye library there and maps what it finds back. The repair pass changes the stored eyes
 * as well as the pixels, for a refined eye keeps its new place and a mark. SetRectRegion depends
 * on that mark, since an eye without it claims more room.
 */
#include "raw/core/retouch/red_eyes.h"

#include "raw/core/context/restoring.h"
#include "raw/core/context/switches.h"
#include "raw/core/geometry/point_maps.h"
#include "raw/core/output/picture8.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/parameters/setting.h"
#include "raw/core/scaling/resample.h"
#include "raw/raw.h"
#include "tools/redeye/redeye.h"

namespace raw {
namespace {

constexpr int32_t kRefineRadii = 5; // how far around an eye it is looked for again
constexpr int32_t kRefined = 1;     // an eye's mark

// A single pixel grown to each side: reach 0 gives the pixel itself, reach 2 a square of 5 by 5.
Rect Around(Point point, int32_t reach) {
    return Rect{point.x, point.x + 1, point.y, point.y + 1}.Grown(reach);
}

// The square in which an eye is measured and repaired; empty for an eye outside. Rows count from the bottom.
Rect WindowAt(Size frame, Point eye) {
    // They start at zero, so that an eye for which the library fills in nothing gets an empty
    // rectangle.
    int left = 0, top = 0, width = 0, height = 0;
    redeye::RedEyeWindowAtPoint(frame.width, frame.height, eye.x, eye.y, &left, &top, &width, &height);
    return {left, left + width, top, top + height};
}

// An eye that the library refuses, or does not find, is passed over.
void RequireMemory(int result) {
    if (result == redeye::kNoMemory)
        throw std::bad_alloc();
}

// A finished picture as the red-eye library sees it: in its own pixels, with rows that count from the bottom.
// Windows are sized by the whole frame, so that a part is repaired as the whole is.
class EyePicture {
public:
    EyePicture(const RawContext& context, const RecordValues& record, const FinishedPicture& picture)
        : picture_(picture), geometry_(GeometryOf(context, record)),
          stride_(static_cast<int32_t>(PaddedRowBytes(picture.size.width))) {
        const Size source = {geometry_.width, geometry_.height};
        const Size frame = picture.turned ? GetRotationCanvasSize(source).size : source;
        frame_ = {frame.width >> picture.shift, frame.height >> picture.shift};
        // Rows count from the bottom, so the corner's row is what the frame has left below the
        // part: in a frame 1000 high, a part of 300 rows that starts 200 from the top has it at
        // 1000 - 200 - 300 = 500.
        corner_ = {picture.left >> picture.shift,
                   frame_.height - (picture.top >> picture.shift) - picture.size.height};
    }

    // The corrections come first, at full size, then the part's offset, the halving, and last the
    // flip of the rows. Move undoes these steps in reverse order, so the two must change together.
    Point PlaceOf(const RedEyePoint& eye) const {
        const Point after = (picture_.turned ? PointAfter : PointAfterLens)(geometry_, {eye.x, eye.y});
        return {(after.x - picture_.left) >> picture_.shift,
                Flipped((after.y - picture_.top) >> picture_.shift)};
    }

    // PlaceOf also gives places outside the picture, so both callers ask this before they hand an
    // eye to the library.
    bool Holds(Point place) const { return !Around(place, 0).Within(picture_.size.Whole()).IsEmpty(); }

    // Nothing that refining the eye reads was cut away.
    bool CanRefine(const RedEyePoint& eye) const {
        // The frame in the picture's own coordinates. The window is cut to it first, so that an
        // eye at the true border can still be refined: what lies beyond the frame was not cut
        // away.
        const Rect frame = frame_.Whole().Moved(-corner_.x, -corner_.y);
        const Rect window = Around(PlaceOf(eye), kRefineRadii * eye.radius).Within(frame);
        return picture_.shift == 0 && window == window.Within(picture_.size.Whole());
    }

    void Refine(RedEyePoint& eye) const {
        const Point place = PlaceOf(eye);
        // The library takes 16-bit numbers. A plain cast would wrap a radius of 65537 to 1, hence
        // the clamp; the place must have passed Holds.
        const uint16_t known[] = {static_cast<uint16_t>(place.x), static_cast<uint16_t>(place.y),
                                  static_cast<uint16_t>(std::clamp<int32_t>(eye.radius, 0, UINT16_MAX))};
        uint16_t found[] = {known[0], known[1], known[2]};
        const int result = redeye::RedEyeRefineEye(picture_.pixels, redeye::kBlueFirst, picture_.size.width,
                                                   picture_.size.height, stride_, known, found);
        // An eye that comes back the same is not moved, for the way through the geometry and back
        // need not end on the same whole numbers.
        if (!std::ranges::equal(known, found))
            Move(eye, {found[0], found[1]}, found[2]);
        RequireMemory(result);
    }

    void Find(RedEyePoint& eye) const {
        const Point place = PlaceOf(eye);
        const Rect window = Window(place);
        int x = 0, y = 0, radius = 0, score = 0;
        const int result =
            redeye::RedEyeDetectInRect(picture_.pixels, redeye::kBlueFirst, picture_.size.width,
                                       picture_.size.height, stride_, window.left, window.top, window.Width(),
                                       window.Height(), place.x, place.y, 0, &x, &y, &radius, &score);
        // The score is kept in refine, which Repair hands to the library again. With any other
        // result the eye keeps its old values.
        if (result == 1) {
            Move(eye, {x, y}, radius);
            eye.refine = score;
        }
        RequireMemory(result);
    }

    void Repair(const RedEyePoint& eye) const {
        // Worked out afresh, so that a move by Refine just before counts. The eye's radius is at
        // full size and is halved below like the picture: 13 at shift 2 becomes 3.
        const Point place = PlaceOf(eye);
        const Rect window = Window(place);
        const int result = redeye::RedEyeRepairAt(picture_.pixels, redeye::kBlueFirst, picture_.size.width,
                                                  picture_.size.height, stride_, window.left, window.top,
                                                  window.Width(), window.Height(), place.x, place.y,
                                                  eye.radius >> picture_.shift, eye.refine);
        RequireMemory(result);
    }

private:
    int32_t Flipped(int32_t row) const { return picture_.size.height - 1 - row; }

    // The library wants frame coordinates: with the corner at (300, 500), place (10, 20) is asked
    // for as (310, 520). The window then goes back by the same corner and is cut to the pixels
    // that are in memory.
    Rect Window(Point place) const {
        const Rect inFrame = WindowAt(frame_, {place.x + corner_.x, place.y + corner_.y});
        return inFrame.Moved(-corner_.x, -corner_.y).Within(picture_.size.Whole());
    }

    void Move(RedEyePoint& eye, Point place, int32_t radius) const {
        // A halved pixel stands for a block, and this takes its middle, rounded down: at shift 2,
        // pixel 5 becomes 20 + 1 = 21, which PlaceOf's shift brings back to 5. At shift 0 nothing
        // is added.
        const auto full = [shift = picture_.shift](int32_t length) {
            return (length << shift) + (((1 << shift) - 1) >> 1);
        };
        const Point after = {full(place.x) + picture_.left, full(Flipped(place.y)) + picture_.top};
        const Point before = (picture_.turned ? PointBefore : PointBeforeLens)(geometry_, after);
        eye = {before.x, before.y, full(radius), eye.refine};
    }

    FinishedPicture picture_;
    GeometryParam geometry_;
    int32_t stride_;
    Size frame_;
    Point corner_; // of the first pixel in memory, in the frame
};

} // namespace

// The eyes are repaired in list order and in place, so a later one may read what an earlier repair
// has changed. WidenedForRedEyes counts on this order.
void RedEyeRepairPass(const RawContext& context, const RecordValues& record, RecordEdits& edits,
                      const FinishedPicture& picture) {
    const EyePicture eyes(context, record, picture);
    for (auto& [eye, mark] : edits.redEyePoints) {
        if (record.recordAbort.WantsStop())
            throw CodedError(kIspAborted);
        if (!eyes.Holds(eyes.PlaceOf(eye)))
            continue;
        // Refining happens once, and only where the surroundings are complete. Until then the eye
        // is repaired where it stands and stays open for a later pass. The mark follows Refine, so
        // that an exception for lack of memory does not set it.
        if (mark != kRefined && eyes.CanRefine(eye)) {
            eyes.Refine(eye);
            mark = kRefined;
        }
        eyes.Repair(eye);
    }
}

void FillRedEyePoint(const RawContext& context, ParamRecord& record, RedEyePoint& point) {
    const int32_t shift = record.outputShift;
    // An output as wide as the halved canvas counts as lying on it, even if geometryApplied is not
    // set.
    const bool onCanvas = record.geometryApplied || record.output.width == context.canvasWidth >> shift;
    const EyePicture eyes(context, record,
                          {record.outputImage.data(), record.output, record.outputX, record.outputY, shift,
                           !switches.rotationExt || onCanvas});
    // Asked before the flip, so that this return leaves the output untouched.
    if (!record.outputImage || !eyes.Holds(eyes.PlaceOf(point)))
        return;
    const Picture8 picture = {record.outputImage.data(), record.output};
    FlipImage8(picture, context.flipMode);
    // The output is flipped in place only for the search. This turns it back even when Find
    // throws.
    const OnLeaving flipBack([&] { FlipImage8(picture, context.flipMode); });
    eyes.Find(point);
}

// Backwards, for an eye's window may hold the eyes before it.
Rect WidenedForRedEyes(const RawImageInfo& info, const ParamRecord& record, Rect region) {
    const Size frame = ViewFrame(info);
    const GeometryParam geometry = GeometryOf(*info.context, record);
    const Rect window = WindowAt(frame, {});
    const auto& eyes = record.edits->redEyePoints;
    for (auto entry = eyes.rbegin(); entry != eyes.rend(); ++entry) {
        const auto& [eye, mark] = *entry;
        // An unrefined eye also needs the surroundings that CanRefine asks for. With a window of
        // 100 by 80 and a radius of 10, the reach is 100 + 50 to each side; once refined, it is
        // 100.
        const int32_t drift = mark == kRefined ? 0 : kRefineRadii * std::max(eye.radius, 0);
        const Rect reach =
            Around(PointAfter(geometry, {eye.x, eye.y}), std::max(window.Width(), window.Height()) + drift)
                .Within(frame.Whole());
        // The grown region is what the eyes earlier in the list are tested against, so one
        // backward walk follows a chain of eyes that touch each other.
        if (!reach.Within(region).IsEmpty())
            region = region.With(reach);
    }
    return region;
}

void SetRectRegion(const RawImageInfo& info, ParamRecord& record, Rect region, Size* viewSize) {
    if (region.IsEmpty())
        throw CodedError(kIspBadArgument);
    const Rect shown = region.Within(ViewFrame(info).Whole());
    // Measured on the region as asked for, before it is cut: from -10 to 90 with a view width of
    // 100 is full size, though column 0 is the first one shown. The 64 bits keep the difference of
    // two far edges from overflowing.
    const bool atFullSize = viewSize && viewSize->width == int64_t{region.right} - region.left &&
                            viewSize->height == int64_t{region.bottom} - region.top;
    const Rect widened = atFullSize && !shown.IsEmpty() ? WidenedForRedEyes(info, record, shown) : shown;
    // Different regions, widened or not, can come to the same one; they must not pass for unchanged.
    if (record.regionWidened != (widened != shown))
        record.region = {};
    else if (record.regionWidened && record.redEyeSavedRegion != shown)
        record.Raise(kFinishDirty);
    record.regionWidened = widened != shown;
    if (!record.regionWidened)
        return ApplyRegion(info, record, region, viewSize);

    // Here viewSize is not null, as widening requires atFullSize. ApplyRegion gets a size of its
    // own, because the caller must be told the shown size, not the widened one.
    Size size = {widened.Width(), widened.Height()};
    ApplyRegion(info, record, widened, &size);
    record.regionPartial = true; // even if it has grown to the whole frame, which is turned in another way
    record.thumbRegion = region;
    // The next call compares its shown region with this one to decide whether the finish must be
    // redone.
    record.redEyeSavedRegion = shown;
    *viewSize = {shown.Width(), shown.Height()};
}

} // namespace raw

using namespace raw;

int32_t ispSetRectRegion(RawImageInfo* info, int32_t left, int32_t right, int32_t top, int32_t bottom,
                         int32_t* width, int32_t* height) {
    return WithRecord(info, [&](ParamRecord& record) {
        // Without both sizes the region cannot count as full size, so it is not widened for red
        // eyes.
        if (!width || !height)
            return SetRectRegion(*info, record, {left, right, top, bottom}, nullptr);
        Size size = {*width, *height};
        SetRectRegion(*info, record, {left, right, top, bottom}, &size);
        *width = size.width;
        *height = size.height;
    });
}
