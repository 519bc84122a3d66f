// Turning by any angle about any point, with bilinear samples at 1/1024 of a pixel and a soft edge in the
// mask.
#include "ops/geometry/geometry.h"
#include "ops/geometry/rearranging.h"
#include "platform/numbers.h"

#include <cmath>

using namespace ops;

namespace {

constexpr double kRadiansPerDegree = 0.017453292519944444; // of a pi with 12 digits
constexpr int32_t kFractionBits = 10, kOne = 1 << kFractionBits;

struct Turn {
    double cos, sin; // of the clockwise angle
    double x, y;     // the centre, in coordinates that are whole in the middle of a pixel

    // A picture 4 wide has its centre at 2.0, on the edge between pixels 1 and 2; counted from
    // pixel middles that is 1.5.
    Turn(double clockwise, double centreX, double centreY)
        : cos(std::cos(clockwise * kRadiansPerDegree)), sin(std::sin(clockwise * kRadiansPerDegree)),
          x(centreX - 0.5), y(centreY - 0.5) {
        // At quarter turns cos and sin may come out a tiny bit off 0 or 1, and Bounds would then
        // round outwards by one pixel more. At 360 degrees this also gives the exact 1 that Bounds
        // tests for.
        if (std::fmod(clockwise, 90) == 0) {
            cos = std::round(cos);
            sin = std::round(sin);
        }
    }

    Turn Backwards() const {
        Turn backwards = *this;
        backwards.sin = -sin;
        return backwards;
    }

    // Turns the middles of the four corner pixels and takes the whole pixels around them. For {0,
    // 0, 4, 2} by 90 degrees about 2, 1 the middles land at 1 to 2 across and -1 to 2 down, which
    // makes {1, -1, 3, 3}.
    RECT Bounds(const RECT& rect) const {
        if (cos == 1)
            return rect; // the centre's fraction would round it outwards
        RECT bounds{INT32_MAX, INT32_MAX, -INT32_MAX, -INT32_MAX};
        for (double dx : {rect.left - x, rect.right - 1.0 - x})
            for (double dy : {rect.top - y, rect.bottom - 1.0 - y}) {
                const double turnedX = x + cos * dx - sin * dy, turnedY = y + sin * dx + cos * dy;
                bounds = {std::min(bounds.left, FloorToInt(turnedX)),
                          std::min(bounds.top, FloorToInt(turnedY)),
                          std::max(bounds.right, ToInt(std::ceil(turnedX) + 1)),
                          std::max(bounds.bottom, ToInt(std::ceil(turnedY) + 1))};
            }
        return bounds;
    }
};

// Leaves the clockwise angle in the record.
Turn TurnOf(RotateSpec& record) {
    // An angle that is not finite counts as 0. 30 becomes 330, -30 becomes 30 and 0 becomes 360. A
    // second call on the same record would give the opposite turn, so the functions below call it
    // once.
    const double rest = std::isfinite(record.angle) ? std::fmod(record.angle, 360) : 0;
    record.angle = 360 - (rest < 0 ? rest + 360 : rest);
    return {record.angle, record.centreX, record.centreY};
}

struct Position {
    int64_t x, y; // in the source layer, in 1/1024 of a pixel
};

// Steps from the target's corner. They are cut to the fixed point, so a large layer comes out a little
// larger.
class Positions {
public:
    Positions(const Turn& turn, const RECT& source, const RECT& target)
        : cos_(ToInt(turn.cos * kOne)), sin_(ToInt(turn.sin * kOne)) {
        // The way back from target to source is the opposite turn plus a shift that keeps the
        // centre in place, cut to whole pixels. For 90 degrees about 2, 1 the shift is 1, 2, so
        // target pixel 1, -1 comes from source pixel 0, 1.
        const double shiftX = std::trunc(turn.x - (turn.cos * turn.x + turn.sin * turn.y));
        const double shiftY = std::trunc(turn.y + turn.sin * turn.x - turn.cos * turn.y);
        corner_ = {ToInt((shiftX + turn.cos * target.left + turn.sin * target.top - source.left) * kOne),
                   ToInt((shiftY + turn.cos * target.top - turn.sin * target.left - source.top) * kOne)};
    }

    Position Of(int64_t x, int64_t y) const {
        return {corner_.x + x * cos_ + y * sin_, corner_.y + y * cos_ - x * sin_};
    }

    // The source's pixels that the samples of a cell touch.
    RECT Needed(const RECT& cell) const {
        // The mapping is linear, so the positions of the corner pixels enclose those of the rest.
        // Each sample reads two by two pixels.
        RECT needed{};
        for (int32_t x : {cell.left, cell.right - 1})
            for (int32_t y : {cell.top, cell.bottom - 1}) {
                const Position at = Of(x, y);
                const POINT pixel{int32_t(at.x >> kFractionBits), int32_t(at.y >> kFractionBits)};
                needed = Unite(needed, RectAt(pixel, {2, 2}));
            }
        return needed;
    }

private:
    int64_t cos_, sin_;
    Position corner_;
};

// Byte by byte, for the positions whose four neighbours the source holds.
void Sample(const Pixels& source, const Positions& positions, const Pixels& target) {
    // A sample also reads the pixel to the right and the row below, so the last column and row
    // cannot be its corner. Positions outside leave the target's pixel as it is.
    const RECT corners{source.rect.left, source.rect.top, source.rect.right - 1, source.rect.bottom - 1};
    const int32_t size = source.pixelSize;
    for (int32_t y = target.rect.top; y < target.rect.bottom; ++y)
        for (int32_t x = target.rect.left; x < target.rect.right; ++x) {
            const Position at = positions.Of(x, y);
            const POINT corner{int32_t(at.x >> kFractionBits), int32_t(at.y >> kFractionBits)};
            if (!Contains(corners, corner))
                continue;
            // Below 0 this still fits the corner, which was rounded down: position -1 is pixel -1
            // and the fraction 1023.
            const int32_t right = at.x & (kOne - 1), down = at.y & (kOne - 1);
            const uint8_t *above = source.At(corner.x, corner.y), *below = above + source.stride;
            uint8_t* to = target.At(x, y);
            for (int32_t i = 0; i < size; ++i) {
                // Blends across, then down, and adds a half before the shift. Between 0 and 255 at
                // `right` 512, with both rows alike, upper and lower are 130560 and the byte
                // becomes 128. Even 255 << 20 plus the half fits 32 bits.
                const int32_t upper = above[i] * kOne + (above[i + size] - above[i]) * right;
                const int32_t lower = below[i] * kOne + (below[i + size] - below[i]) * right;
                to[i] = (upper * (kOne - down) + lower * down + kOne * kOne / 2) >> 2 * kFractionBits;
            }
        }
}

// Beyond its edge the source repeats its colour and covers nothing.
void RotateBilinear(ZelLayer* layer, const Turn& turn, ZelLayer* target, const Progress& progress) {
    const RECT sourceRect = RectOf(layer), targetRect = RectOf(target);
    // Turns the target back to see whether it meets the source. The extra pixel is for the soft
    // edge, which reaches beyond the source.
    if (IsEmpty(Intersect(turn.Backwards().Bounds(targetRect), Inflated(sourceRect, 1, 1))))
        return;
    const LayerReader source(layer);
    const auto mask = MaskReader(layer);
    // The target decides whether coverage is made. A source without a mask counts as 255 inside
    // its bounds.
    const bool makesMask = MaskOf(target);
    const Positions positions(turn, sourceRect, targetRect);

    FillBlocks(target, {.progress = progress.Silent(), .cancelEvery = 1}, [&](Cell& cell) {
        const RECT needed = Intersect(positions.Needed(cell.rect), Inflated(source.Bounds(), 1, 1));
        Sample(source.FetchPadded(needed), positions, cell.Block().View());
        if (!makesMask)
            return;
        const PixelBuffer coverage(needed, 1);
        if (mask)
            mask->Read(coverage);
        else if (const RECT inside = Intersect(needed, source.Bounds()); !IsEmpty(inside))
            coverage.Part(inside).FillBytes(255);
        Sample(coverage, positions, cell.MaskBlock().View());
    });
}

OwnedLayer EmptyTurned(ZelLayer* layer, const Turn& turn) {
    // The turned layer does not fill its upright bounds, so a mask comes along even if the layer
    // had none.
    OwnedLayer result = Made(NewLayer(turn.Bounds(RectOf(layer)), DepthOf(layer)));
    AttachEmptyMask(result);
    return result;
}

OwnedLayer EmptyDestination(ZelLayer* layer, const RECT& rect) {
    OwnedLayer result = EmptyLike(layer, rect);
    if (DepthOf(layer) != kPixel8 || !PropertyOf(layer, kLayerPalette))
        AttachEmptyMask(result);
    return result;
}

} // namespace

void zopRotateRect(RECT* out, const RECT* in, RotateSpec* turn) {
    if (!turn)
        return;
    // Comes before the test of the rectangles, so the angle in the record changes even without
    // them.
    const Turn clockwise = TurnOf(*turn);
    if (out && in)
        *out = clockwise.Bounds(*in);
}

ZelLayer* zopCreateRotateLayer(ZelLayer* layer, RotateSpec* turn) {
    return Operation([&] {
        Require(turn);
        CheckLayer(layer);
        return EmptyTurned(layer, TurnOf(*turn));
    });
}

ZelLayer* zopRotateLayerEx(const RECT* destination, ZelLayer* layer, RotateSpec* turn,
                           FilterProgress* progress, int32_t* status) {
    return Operation(status, Stores::kStatus, [&] {
        Require(destination && turn);
        CheckLayer(layer);
        const Turn clockwise = TurnOf(*turn);
        // A failure while turning is stored and answered with an empty layer of the wanted
        // rectangle; the partly filled one is dropped. If the checks above or this second layer
        // fail, that goes to Operation.
        try {
            OwnedLayer result = EmptyDestination(layer, *destination);
            RotateBilinear(layer, clockwise, result, progress);
            return result;
        } catch (...) {
            StoreFailure(status, Stores::kStatus);
            return EmptyDestination(layer, *destination);
        }
    });
}

int32_t zopRotatePicture(ZelPicture* picture, RotateParams* params, FilterProgress* progress,
                         int32_t* status) {
    if (!params)
        return 0;
    RotateSpec record{double(params->angle),
                      params->useCentre ? params->centreX : PropertyOf(picture, kPictureWidth) * 0.5,
                      params->useCentre ? params->centreY : PropertyOf(picture, kPictureHeight) * 0.5};
    // One turn serves the whole picture, so its layers go round the same point. The caller finds
    // the clockwise angle in the record afterwards, in whole degrees: 30 becomes 330.
    const Turn turn = TurnOf(record);
    params->angle = static_cast<int32_t>(record.angle);
    return ReplaceLayers(picture, progress, status, [&](ZelLayer* layer, const Progress& share) {
        OwnedLayer result = EmptyTurned(layer, turn);
        RotateBilinear(layer, turn, result, share);
        return result;
    });
}
