/*
 * Describes each of the eight orientations by three flags and copies pixels accordingly. A turn is
 * found from an orientation or an angle, can be joined with another, and then tells sizes, places
 * and the matching lossless JPEG transform. CopyTurned needs no case for each orientation: it
 * reduces the flags to a starting corner and two steps in memory.
 */
#include "app/decoding/turning.h"

#include "imaging/layers.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>

namespace {

struct Orientation {
    PixelTurn turn;
    JpegTransform transform;
};

// From orientation 1 on.
constexpr Orientation kOrientations[] = {
    {{false, false, false}, kTransformNone}, {{true, false, false}, kMirrorLeftRight},
    {{true, true, false}, kRotate180},       {{false, true, false}, kMirrorTopBottom},
    {{false, false, true}, kTranspose},      {{false, true, true}, kRotate90},
    {{true, true, true}, kTransverse},       {{true, false, true}, kRotate270}};

// `right` and `down` lead through the stored pixels from the one for the target's corner.
template <int pixelBytes>
void CopyPixels(const uint8_t* corner, ptrdiff_t right, ptrdiff_t down, SIZE size, PixelArea target) {
    // Rows that are written side by side, so that a stored row is not fetched anew for each of its pixels.
    constexpr int kBand = 8;
    // Twenty rows make bands of 8, 8 and 4.
    for (int band = 0; band < size.cy; band += kBand)
        for (int x = 0; x < size.cx; ++x)
            for (int y = band; y < std::min(band + kBand, size.cy); ++y)
                std::memcpy(target.top + target.stride * y + pixelBytes * x, corner + right * x + down * y,
                            pixelBytes);
}

} // namespace

PixelTurn PixelTurn::OfOrientation(uint32_t orientation) {
    return orientation >= 1 && orientation <= std::size(kOrientations) ? kOrientations[orientation - 1].turn
                                                                       : PixelTurn{};
}

PixelTurn PixelTurn::OfDocument(ZelPicture* document) {
    return OfOrientation(PropertyOf(document, kItemOrientation));
}

PixelTurn PixelTurn::OfAngle(int32_t angle) {
    // The orientations for 0, 90, 180 and 270 degrees anticlockwise. Adding 4 brings negative
    // angles into range: -90 gives (-1 + 4) % 4 = 3, so orientation 6; 450 gives 1, so orientation
    // 8.
    constexpr uint32_t kOfQuarters[] = {1, 8, 3, 6};
    return angle % 90 == 0 ? OfOrientation(kOfQuarters[(angle / 90 % 4 + 4) % 4]) : PixelTurn{};
}

PixelTurn PixelTurn::Then(const PixelTurn& next) const {
    // The flags speak of stored sides. Once the picture lies on its side, the next turn's right is
    // a stored bottom or top, so its two flags change places. Orientation 6 twice gives {true,
    // true, false}, a half turn.
    return {fromRight != (liesOnSide ? next.fromBottom : next.fromRight),
            fromBottom != (liesOnSide ? next.fromRight : next.fromBottom), liesOnSide != next.liesOnSide};
}

JpegTransform PixelTurn::AsJpegTransform() const {
    // The table holds all eight combinations of the three flags, so the search always finds one.
    // An entry taken out would break this.
    return std::ranges::find(kOrientations, *this, &Orientation::turn)->transform;
}

RECT PixelTurn::RectAfter(RECT part, SIZE stored) const {
    // Mirrored first, while the sides are still the stored ones, and only then swapped. In a
    // stored picture of 300 x 200 with orientation 6, the rows 128 to 200 become {0, 0, 300, 72}
    // and then {0, 0, 72, 300}.
    if (fromRight)
        part = {stored.cx - part.right, part.top, stored.cx - part.left, part.bottom};
    if (fromBottom)
        part = {part.left, stored.cy - part.bottom, part.right, stored.cy - part.top};
    return liesOnSide ? RECT{part.top, part.left, part.bottom, part.right} : part;
}

// The two areas must not overlap, as pixels are read while others are written.
void CopyTurned(PixelArea stored, SIZE storedSize, int32_t pixelBytes, const PixelTurn& turn,
                PixelArea target) {
    const uint8_t* corner = stored.top + (turn.fromRight ? pixelBytes * (storedSize.cx - 1) : 0) +
                            (turn.fromBottom ? stored.stride * (storedSize.cy - 1) : 0);
    ptrdiff_t right = turn.fromRight ? -pixelBytes : pixelBytes;
    ptrdiff_t down = turn.fromBottom ? -stored.stride : stored.stride;
    // Now a step to the right in the target is a step along a stored column. For orientation 6 the
    // copy starts at the bottom left and goes up, so "abc", "def" begins with "da".
    if (turn.liesOnSide)
        std::swap(right, down);

    const SIZE size = turn.SizeAfter(storedSize);
    // Pixels that follow each other in the target also do so in memory, so whole rows can be
    // copied, even when they come from the bottom up.
    if (right == pixelBytes) {
        for (int y = 0; y < size.cy; ++y)
            std::memcpy(target.top + target.stride * y, corner + down * y, size_t(size.cx) * pixelBytes);
        return;
    }
    // The size is a template argument, so that each small copy has a constant length. Whatever is
    // not 1 to 4 is copied as 6 bytes.
    const auto copy = pixelBytes == 1   ? CopyPixels<1>
                      : pixelBytes == 2 ? CopyPixels<2>
                      : pixelBytes == 3 ? CopyPixels<3>
                      : pixelBytes == 4 ? CopyPixels<4>
                                        : CopyPixels<6>;
    copy(corner, right, down, size, target);
}
