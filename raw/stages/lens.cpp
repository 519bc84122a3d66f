/*
 * Works out backwards how much of the picture the corrections read for a wanted rectangle, then
 * runs them forwards over the pixels. ExpandRegionForFilters, MapRegionBeforeRotation,
 * MapRegionBeforePerspective and MapRegionBeforeDistortion go in that order, since each starts
 * from a rectangle that the one before wrote. For a partial region ApplyLensGeometry needs those
 * rectangles and the planeSizes that belong to them. It corrects vignetting, aberration and
 * blooming in place, then a Remapping carries the image through distortion, perspective and
 * rotation. Both directions test the same settings, so a condition changed in one must change in
 * the other.
 */
#include "raw/stages/lens.h"

#include "denoise/denoise.h"
#include "raw/core/local/local_stage.h"
#include "raw/core/retouch/spots.h"
#include "raw/stages/lens_faults.h"
#include "raw/stages/rotation.h"
#include "raw/stages/unsharp_mask.h"

#include <vector>

namespace raw {
namespace {

enum PlaneIndex : int32_t {
    kRegion,
    kBeforeSharpening,
    kBeforeDenoising,
    kBeforeRotation,
    kBeforePerspective,
    kBeforeDistortion
};

constexpr double kRadiansPerDegree = 3.1415926 / 180; // as the point maps have it
// In pixels of the full picture, so on reduced views the resampling margin can be the larger: 3 <<
// 3 is 24.
constexpr int32_t kSharpenMargin = 12;
constexpr int32_t kResampleMargin = 3; // view pixels: a bilinear tap, and the rounding to the view's scale

Size PictureSize(const RawContext& context, int32_t shift = 0) {
    return {context.orientedWidth >> shift, context.orientedHeight >> shift};
}

bool HasPerspective(const RecordValues& record) {
    return IsSet(record.persVert) || IsSet(record.persHori);
}

// Off on reduced views, both here and where the rectangle is widened, so no margin is read for
// nothing.
bool HasAberration(const RecordValues& record) {
    return record.viewShift == 0 && (IsSet(record.chromRed) || IsSet(record.chromBlue));
}

bool HasDeblooming(const RecordValues& record) {
    return record.viewShift == 0 && record.deblooming != 0;
}

// At least a pixel of the frame is kept.
Rect Widened(Rect rect, int32_t margin, Size frame) {
    // A rectangle wholly outside still gives one pixel at the nearest edge: in a width of 300,
    // left 400 becomes 299 and the right edge 300.
    const int32_t left = std::max(std::min(rect.left - margin, frame.width - 1), 0);
    const int32_t top = std::max(std::min(rect.top - margin, frame.height - 1), 0);
    return {left, std::max(std::min(rect.right + margin, frame.width), left + 1), top,
            std::max(std::min(rect.bottom + margin, frame.height), top + 1)};
}

// Rounds only the start down, to a multiple of 1 << viewShift: with a shift of 2, a left of 13
// becomes 12.
Rect OnViewGrid(Rect rect, int32_t viewShift) {
    return {rect.left >> viewShift << viewShift, rect.right, rect.top >> viewShift << viewShift, rect.bottom};
}

// The denoiser's tiles under the rectangle, and what they read. It begins with a whole tile.
Rect WidenedForDenoiser(Rect rect, int32_t viewShift, Size frame) {
    // Starts one tile before the one that holds the place and ends with a whole tile plus the
    // reach. With a side of 64, 138 lies in tile 2 and gives 64, while an end of 72 gives 128 plus
    // the reach. Starts stay multiples of the side, which keeps the tiles where the whole view has
    // them.
    const int32_t side = kDenoiseTileSide << viewShift, reach = kDenoiseReach << viewShift;
    const auto first = [&](int32_t place) { return (place / side - 1) * side; };
    const auto end = [&](int32_t place) { return (place + side - 1) / side * side + reach; };
    return Widened({first(rect.left), end(rect.right), first(rect.top), end(rect.bottom)}, 0, frame);
}

// The box around the mapped outline of the rectangle. Walking the outline is enough as long as the
// map keeps the inside of the rectangle inside the mapped outline. A map may bend the edges, so
// the corners alone would not do.
template <typename Map>
Rect SourceOf(Rect rect, const Map& map, int32_t viewShift, Size picture) {
    Place low = map(rect.left, rect.top), high = low;
    const auto include = [&](int32_t x, int32_t y) {
        const Place place = map(x, y);
        low = {std::min(low.x, place.x), std::min(low.y, place.y)};
        high = {std::max(high.x, place.x), std::max(high.y, place.y)};
    };
    for (int32_t x = rect.left; x <= rect.right; ++x)
        for (int32_t y : {rect.top, rect.bottom})
            include(x, y);
    for (int32_t y = rect.top; y <= rect.bottom; ++y)
        for (int32_t x : {rect.left, rect.right})
            include(x, y);
    // Clamped as a double, before the cast, because a map can give places far beyond the range of
    // int32_t.
    const auto cut = [](double place, int32_t count) {
        return static_cast<int32_t>(std::clamp<double>(place, 0, count));
    };
    const Rect source = {cut(low.x, picture.width), cut(std::ceil(high.x), picture.width),
                         cut(low.y, picture.height), cut(std::ceil(high.y), picture.height)};
    // The margin is in view pixels and the rectangle in full ones, hence the shift: 3 becomes 12
    // at a viewShift of 2.
    return OnViewGrid(Widened(source, kResampleMargin << viewShift, picture), viewShift);
}

// The map is asked only at the nodes of a grid. That lies fixed on the picture, not on the window, so that
// every window gives what the whole picture gives.
template <typename Map>
void RemapThroughGrid(Machine machine, const Window& source, const Window& destination, const Map& map) {
    constexpr int32_t kSpacing = NodeGrid::kSpacing;
    constexpr double kFarOutside = 1 << 20;
    // A place beyond 2^20 on either side, or one that is not a number, becomes 2^20, which bounds
    // the cast. The origin is taken off after the cast, as whole pixels, so the rounding of a
    // place does not depend on the window.
    const auto fixed = [](double place, int32_t origin) {
        return static_cast<int32_t>((std::abs(place) < kFarOutside ? place : kFarOutside) * Tap::kOne) -
               origin * Tap::kOne;
    };
    // The distance from the last node at or before the window's edge; the mask needs a spacing
    // that is a power of two. With a spacing of 8, a window from 75 of width 26 has firstX 3 and 5
    // columns, at 72 to 104, so its last pixel, 100, has a node on either side.
    const int32_t firstX = destination.left & (kSpacing - 1), firstY = destination.top & (kSpacing - 1);
    const int32_t columns = device::CeilDiv(firstX + destination.pixels.width, kSpacing) + 1;
    const int32_t rows = device::CeilDiv(firstY + destination.pixels.height, kSpacing) + 1;
    std::vector<GridNode> nodes;
    nodes.reserve(size_t(columns) * rows);
    for (int32_t j = 0; j < rows; ++j)
        for (int32_t i = 0; i < columns; ++i) {
            const Place from =
                map(destination.left - firstX + i * kSpacing, destination.top - firstY + j * kSpacing);
            nodes.push_back({fixed(from.x, source.left), fixed(from.y, source.top)});
        }
    const Buffer<GridNode> grid = machine.TableFrom(nodes);
    machine.Run<RemapPixel>(destination.pixels.Extent(), source.pixels, destination.pixels,
                            NodeGrid{grid.data(), columns, firstX, firstY}, BackgroundColor14());
}

// An image on its way through several maps. Each result replaces the one before.
class Remapping {
public:
    // Until the first step the current window is the image itself, so a correction that is
    // switched off costs no copy.
    Remapping(Machine machine, const Window& image)
        : machine_(machine), image_(image.pixels), current_(image) {}

    const Window& Current() const { return current_; }

    // Calls fill(source, destination). The layout's data is not looked at.
    template <typename Fill>
    void Step(Window layout, Fill fill) {
        // A new buffer for each step, because fill still reads the previous one through current_.
        // The old buffer may go only after fill has returned, so the move comes last.
        Buffer<uint16_t> result = machine_.Allocate<uint16_t>(layout.pixels.Count() * layout.pixels.step);
        layout.pixels.data = result.data();
        fill(current_, layout);
        result_ = std::move(result);
        current_ = layout;
    }

    template <typename Map>
    void Apply(const Window& layout, const Map& map) {
        Step(layout,
             [&](const Window& from, const Window& to) { RemapThroughGrid(machine_, from, to, map); });
    }

    // The result lies packed at its own width from the start of the image's data. The image needs
    // room for all of it, and the caller must then read it with the last layout's size.
    void StoreInImage() const { machine_.Copy(image_.data, result_.data(), result_.size()); }

private:
    Machine machine_;
    Pixels image_;
    Window current_;
    Buffer<uint16_t> result_;
};

// In a partial region the maps still work on the whole picture's size, at the view's scale, and
// the windows say where their pixels lie in it. A preview counts as whole even if regionPartial is
// set.
void CorrectLens(const RawContext& context, RecordValues& record, Pixels image, Machine machine) {
    const bool partial = record.regionPartial && !record.previewMode;
    const int32_t shift = record.viewShift;
    const Size picture = partial ? PictureSize(context, shift) : image.Extent();
    // The window that a plane's rectangle makes at the view's scale. The data pointer is the
    // image's own, right for the source alone; Step puts its own buffer in the place of it for the
    // others.
    const auto layout = [&](PlaneIndex plane) -> Window {
        if (!partial)
            return {image};
        const Size size = plane == kBeforeDistortion ? image.Extent() : record.planeSizes[plane];
        return {{image.data, size.width, size.height, image.step},
                record.planeRects[plane].left >> shift,
                record.planeRects[plane].top >> shift};
    };

    // These come before the maps because they go by a pixel's place in the undistorted picture,
    // and MapRegionBeforeDistortion added their margins to this plane.
    const Window source = layout(kBeforeDistortion);
    if (IsSet(record.vignettingAmount))
        CorrectVignetting(source, picture, record.vignettingAmount, record.vignettingMidpoint, machine);
    if (!record.previewMode && HasAberration(record))
        CorrectAberration(source, picture, record.chromRed, record.chromBlue, machine);
    if (!record.previewMode && HasDeblooming(record))
        RemoveBlooming(image, machine);

    // A skipped map leaves the current window as it was, larger than the next plane perhaps. The
    // next step copes, since it subtracts the window's own origin.
    Remapping remapping(machine, source);
    if (IsSet(record.distortionRate))
        remapping.Apply(layout(kBeforePerspective),
                        DistortionMap(picture, record.distortionRate, record.distortionCenter));
    if (HasPerspective(record))
        remapping.Apply(layout(kBeforeRotation), PerspectiveMap(picture, record.persVert, record.persHori));
    // An extended rotation counts even at an angle of 0, because the region then lies on the
    // canvas and not on the picture. A whole view is not turned here: its wanted and made windows
    // are the same, so the step below is skipped.
    const bool turned = partial && (IsSet(record.rotation) || switches.rotationExt);
    const Window wanted = layout(kBeforeDenoising), made = remapping.Current();
    // Without an angle the rotation only cuts out the rectangle.
    if (turned || made.left != wanted.left || made.top != wanted.top ||
        made.pixels.Extent() != wanted.pixels.Extent())
        remapping.Step(wanted, [&](const Window& from, const Window& to) {
            RotateRegion(from, to, picture, context.canvasMarginX >> shift, context.canvasMarginY >> shift,
                         record.rotation * kRadiansPerDegree, machine);
        });
    remapping.StoreInImage();
    // Tells later stages whether the rotation is already done. A preview leaves the flag as it
    // was.
    if (!record.previewMode)
        record.geometryApplied = turned;
}

} // namespace

NoiseLevels DenoiseLevels(const RawContext& context, const RecordValues& record) {
    if (!switches.isDefaultDenoiseSharp)
        return {record.noiseLuminance, record.noiseChroma};
    return {record.noiseLuminance + context.modeNoiseLuminance, record.noiseChroma + context.modeNoiseChroma};
}

// Each level is tested after its offset, so a mode's -10 cancels a setting of 10.
bool NeedsDenoise(const RawContext& context, const RecordValues& record) {
    const NoiseLevels levels = DenoiseLevels(context, record);
    const int32_t third = record.noiseThird + (switches.isDefaultDenoiseSharp ? context.modeNoiseThird : 0);
    return levels.luminance > 0 || levels.chroma > 0 || third > 0;
}

// Sharpening reads denoised pixels, so its margin is added first and the denoiser's tiles are laid
// around the widened rectangle. The frame is the canvas when the region is given on it.
void ExpandRegionForFilters(const RawContext& context, RecordValues& record) {
    const Size frame =
        switches.rotationExt ? Size{context.canvasWidth, context.canvasHeight} : PictureSize(context);
    Rect rect = record.planeRects[kRegion];
    const int32_t shift = record.viewShift;
    if (NeedsSharpen(context, record))
        rect = OnViewGrid(Widened(rect, std::max(kSharpenMargin, kResampleMargin << shift), frame), shift);
    record.planeRects[kBeforeSharpening] = rect;
    record.planeRects[kBeforeDenoising] =
        NeedsDenoise(context, record) ? WidenedForDenoiser(rect, shift, frame) : rect;
}

// With rotationExt the map is needed without an angle too, to take the canvas margins off.
void MapRegionBeforeRotation(const RawContext& context, RecordValues& record) {
    const Size picture = PictureSize(context);
    const int32_t x = context.canvasMarginX, y = context.canvasMarginY;
    Rect rect = record.planeRects[kBeforeDenoising];
    if (IsSet(record.rotation) || switches.rotationExt)
        rect = SourceOf(rect, RotationMap(picture, x, y, record.rotation * std::numbers::pi / 180),
                        record.viewShift, picture);
    record.planeRects[kBeforeRotation] = rect;
}

void MapRegionBeforePerspective(const RawContext& context, RecordValues& record) {
    const Size picture = PictureSize(context);
    Rect rect = record.planeRects[kBeforeRotation];
    if (HasPerspective(record))
        rect = SourceOf(rect, PerspectiveMap(picture, record.persVert, record.persHori), record.viewShift,
                        picture);
    record.planeRects[kBeforePerspective] = rect;
}

// The margins add up because the corrections run one after another: blooming reads pixels that the
// aberration correction wrote, and that in turn reads adjusted ones. LocalAdjustReach is in view
// pixels and is shifted to full ones. The spots may reach past the picture, so the cut comes after
// them, and the view's grid last.
void MapRegionBeforeDistortion(const RawContext& context, RecordValues& record, const RecordEdits& edits) {
    const Size picture = PictureSize(context);
    Rect rect = record.planeRects[kBeforePerspective];
    if (IsSet(record.distortionRate))
        rect = SourceOf(rect, DistortionMap(picture, record.distortionRate, record.distortionCenter),
                        record.viewShift, picture);
    if (HasDeblooming(record))
        rect = Widened(rect, kBloomReach, picture);
    if (HasAberration(record))
        rect = Widened(rect, kAberrationReach + 1, picture);
    rect = Widened(rect, LocalAdjustReach(edits, record.viewShift) << record.viewShift, picture);
    rect = WidenedForSpots(edits, record.viewShift, rect).Within(picture.Whole());
    record.planeRects[kBeforeDistortion] = OnViewGrid(rect, record.viewShift);
}

void ApplyLensGeometry(const RawContext& context, RecordValues& record, Pixels image, Machine machine) {
    CorrectLens(context, record, image, machine);
}

} // namespace raw
