/*
 * Turns a picture by a small angle, finds the largest crop that the turns leave filled, and lays a
 * pattern of lines over a picture. Angles are whole numbers of tenths of a degree. A point is a
 * row of numbers multiplied by a matrix from the left, so its shift is in m[6] and m[7].
 * StraightenPicture applies a turn, and IsClean follows the same turns backwards to see where the
 * pixels of an area came from.
 */
#include "app/shell/pictures/straightening.h"

#include "app/shell/pictures/layers.h"
#include "app/shell/pictures/picture_layers.h"
#include "ops/geometry/geometry.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace {

constexpr int32_t kBytesPerPixel = 3;

TransformMatrix Shift(double dx, double dy) {
    return {{1, 0, 0, 0, 1, 0, dx, dy, 1}};
}

// Each corner is truncated.
RECT BoundsOf(SIZE size, const TransformMatrix& t) {
    RECT bounds = {INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (const double x : {0, size.cx}) {
        for (const double y : {0, size.cy}) {
            const POINT corner = {ToInt(t.m[0] * x + t.m[3] * y + t.m[6]),
                                  ToInt(t.m[1] * x + t.m[4] * y + t.m[7])};
            bounds = {std::min(bounds.left, corner.x), std::min(bounds.top, corner.y),
                      std::max(bounds.right, corner.x), std::max(bounds.bottom, corner.y)};
        }
    }
    return bounds;
}

// The tile must not be empty, or the loops would never advance. Tiles at the right and bottom are
// clipped, but their stride stays that of a full tile: at a width of 300 and tiles of 128, the
// last one is 44 wide.
ObjectRef TiledLayer(SIZE size, SIZE tile, std::vector<uint8_t>& pixels, int32_t bitsPerPixel) {
    ObjectRef layer = MakeLayer(RectAt({}, size), bitsPerPixel);
    for (int32_t y = 0; y < size.cy; y += tile.cy) {
        for (int32_t x = 0; x < size.cx; x += tile.cx) {
            const LayerBitsRecord rows = {.data = pixels.data(),
                                          .rect = Intersect(RectAt({x, y}, tile), RectAt({}, size)),
                                          .bitsPerPixel = bitsPerPixel,
                                          .stride = tile.cx * bitsPerPixel / 8};
            Send(layer, kLayerWriteBits, 0, &rows);
        }
    }
    return layer;
}

// Whether all of the area comes from inside `clean`, and was not turned out of the picture on its way.
bool IsClean(const RECT& area, SIZE picture, const RECT& clean, std::span<const int> angles) {
    // A turn is placed to a pixel, and blends each with its neighbours.
    const double margin = angles.empty() ? 0 : 2;
    const double middleX = picture.cx / 2.0, middleY = picture.cy / 2.0;
    // A rectangle stays convex when it is turned, so it lies inside another one if its four
    // corners do.
    for (double x : {area.left, area.right}) {
        for (const double cornerY : {area.top, area.bottom}) {
            double fromX = x - middleX, fromY = cornerY - middleY;
            // Holds the point by reference, so each call tests where the point has got to by then.
            const auto isInside = [&](const RECT& rect) {
                return middleX + fromX >= rect.left + margin && middleX + fromX <= rect.right - margin &&
                       middleY + fromY >= rect.top + margin && middleY + fromY <= rect.bottom - margin;
            };
            // The last turn is undone first. The point has to be inside the picture after every
            // step, because what an earlier turn moved outside was lost, even if a later one would
            // bring it back.
            for (auto angle = angles.rbegin(); angle != angles.rend(); ++angle) {
                const TransformMatrix back = MakeTransform(1, 1, *angle * 0.1, 0, 0);
                const double turnedX = back.m[0] * fromX + back.m[3] * fromY;
                // This still needs the old fromX, which is why the new one waits in turnedX.
                fromY = back.m[1] * fromX + back.m[4] * fromY;
                fromX = turnedX;
                if (!isInside(RectAt({}, picture)))
                    return false;
            }
            if (!isInside(clean))
                return false;
        }
    }
    return true;
}

} // namespace

TransformMatrix MakeTransform(double scaleX, double scaleY, double degrees, double dx, double dy) {
    const double angle = degrees * std::numbers::pi / 180;
    double cosine = std::cos(angle), sine = std::sin(angle);
    const double quarters = angle * 2 / std::numbers::pi;
    // The cosine of 90 degrees comes out as a tiny number instead of 0. At whole quarters both
    // values are rounded, so such turns are exact.
    if (std::abs(quarters - std::round(quarters)) < 1e-6) {
        cosine = std::round(cosine);
        sine = std::round(sine);
    }
    return {{scaleX * cosine, scaleX * -sine, 0, scaleY * sine, scaleY * cosine, 0, dx, dy, 1}};
}

// With points as rows, the product does what a does first and then what b does.
TransformMatrix MatrixMultiply(const TransformMatrix& a, const TransformMatrix& b) {
    TransformMatrix product = {};
    for (int row = 0; row < 3; row++) {
        for (int column = 0; column < 3; column++) {
            for (int i = 0; i < 3; i++)
                product.m[row * 3 + column] += a.m[row * 3 + i] * b.m[i * 3 + column];
        }
    }
    return product;
}

ObjectRef StraightenPicture(ZelObject picture, double scale, int angle) {
    if (!picture || std::abs(angle) > kLargestStraightenAngle)
        return {};
    const SIZE size = PictureSize(picture);
    const TransformMatrix turn = MatrixMultiply(
        MatrixMultiply(Shift(size.cx / 2.0, size.cy / 2.0), MakeTransform(scale, scale, -angle * 0.1, 0, 0)),
        Shift(-size.cx / 2.0, -size.cy / 2.0));
    const RECT bounds = BoundsOf(size, turn);
    // The result has the size of the scaled picture before it was turned, rounded to the nearest
    // pixel, so the turned corners are cut off.
    const SIZE scaled = {ToInt(size.cx * scale + 0.5), ToInt(size.cy * scale + 0.5)};
    // Centers that size within the bounds: if these are 110 wide and the result is 100, the corner
    // is 5 to the right of their left edge.
    const POINT corner = {bounds.left - (scaled.cx - WidthOf(bounds)) / 2,
                          bounds.top - (scaled.cy - HeightOf(bounds)) / 2};
    const TransformRecord record = {MatrixMultiply(turn, Shift(-corner.x, -corner.y)), 1, 1, 0};
    const RECT area = RectAt({}, scaled);
    // Only the first layer is drawn, from the corner found above.
    ObjectRef layer =
        ObjectRef::Take(Send(Send(picture, kPictureGetLayer, 1), kLayerTransformInto, &area, &record));

    ObjectRef turned = ObjectRef::New(kClassPicture);
    Send(turned, kPictureCreate, 0, &scaled);
    return InsertLayer(turned, std::move(layer)) ? turned : ObjectRef();
}

ObjectRef FlattenOnBlack(ZelObject picture) {
    constexpr int32_t kSide = 128;
    // A vector starts out as zeros, which is black in 24 bits.
    std::vector<uint8_t> black(kSide * kSide * kBytesPerPixel);
    const BlockRecord background = {
        kBlockTopDown, black.data(), {0, 0, kSide, kSide}, kPixel24, kSide * kBytesPerPixel};
    return WrapImageInPicture(ObjectRef::Take(Send(picture, kPictureFlatten, 0, &background)));
}

RECT CropAfterTurns(const RECT& crop, SIZE picture, const RECT& clean, std::span<const int> before,
                    std::span<const int> after) {
    // A crop that wasn't filled before the new turns either is left as it is.
    if (!IsClean(crop, picture, clean, before))
        return crop;
    RECT best = crop;
    int64_t bestArea = 0;
    // The narrower, the higher it can be.
    int32_t dy = (HeightOf(crop) - 1) / 2;
    // Takes dx columns off both sides and looks for the smallest dy to take off the top and
    // bottom. A narrower crop never needs a larger dy, so dy only falls and isn't searched anew
    // for each dx. For a crop 100 high it starts at 49, which leaves two rows.
    for (int32_t dx = 0; 2 * dx < WidthOf(crop); dx++) {
        while (dy > 0 && IsClean(Inflated(crop, -dx, 1 - dy), picture, clean, after))
            dy--;
        const RECT inner = Inflated(crop, -dx, -dy);
        const int64_t area = int64_t{WidthOf(inner)} * HeightOf(inner);
        // The first dy may not be clean itself, so this is checked again. Of equal areas the
        // widest stays, and if none is clean the crop is returned unchanged.
        if (area > bestArea && IsClean(inner, picture, clean, after)) {
            best = inner;
            bestArea = area;
        }
    }
    return best;
}

void AddReferenceLines(ZelObject picture, ZelObject tile) {
    constexpr int kOpacity = 228;
    const SIZE tileSize = PictureSize(tile);
    std::vector<uint8_t> coverage(size_t(tileSize.cx) * tileSize.cy),
        colors(coverage.size() * kBytesPerPixel);
    const LayerBitsRecord rows = {
        .data = colors.data(), .rect = RectAt({}, tileSize), .stride = tileSize.cx * kBytesPerPixel};
    // An empty tile must end here, as TiledLayer couldn't advance by it.
    if (coverage.empty() || !Send(tile, kPictureReadBits, 0, &rows))
        return;
    for (size_t i = 0; i < coverage.size(); i++) {
        const uint8_t* color = &colors[i * kBytesPerPixel];
        // The three values give 255 together only if each is 255, so pure white becomes clear.
        // Even 255, 255, 254 is covered in full.
        coverage[i] = (color[0] & color[1] & color[2]) == UINT8_MAX ? 0 : UINT8_MAX;
    }
    const SIZE size = PictureSize(picture);
    // Colors and coverage are tiled from the same corner, so that each pixel meets its own mask.
    ObjectRef lines =
        WithMask(TiledLayer(size, tileSize, colors, kPixel24), TiledLayer(size, tileSize, coverage, kPixel8));
    Send(lines, kLayerSetOpacity, kOpacity);
    InsertLayer(picture, std::move(lines));
}
