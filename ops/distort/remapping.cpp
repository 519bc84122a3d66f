#include "ops/distort/remapping.h"

namespace ops {
namespace {

// A whirl draws a block out into a long arc. A part is halved until what it comes from is not much larger.
constexpr int64_t kMostFetchedPerPixel = 16, kAlwaysFetched = 4096;

void CopyPart(const Pixels& block, const RECT& part, const LayerReader& source,
              std::span<const POINT> places) {
    const auto forPlaces = [&](auto visit) {
        for (int32_t y = part.top; y < part.bottom; ++y) {
            const POINT* place =
                &places[size_t(y - block.rect.top) * block.Width() + (part.left - block.rect.left)];
            for (int32_t x = part.left; x < part.right; ++x, ++place)
                if (Contains(source.Bounds(), *place))
                    visit(x, y, *place);
        }
    };
    RECT from{INT32_MAX, INT32_MAX, 0, 0};
    forPlaces([&](int32_t, int32_t, POINT at) {
        from = {std::min(from.left, at.x), std::min(from.top, at.y), std::max(from.right, at.x + 1),
                std::max(from.bottom, at.y + 1)};
    });
    if (IsEmpty(from))
        return;
    if (int64_t{WidthOf(from)} * HeightOf(from) >
        kAlwaysFetched + kMostFetchedPerPixel * WidthOf(part) * HeightOf(part)) {
        RECT first = part, second = part;
        if (WidthOf(part) > HeightOf(part))
            first.right = second.left = part.left + WidthOf(part) / 2;
        else
            first.bottom = second.top = part.top + HeightOf(part) / 2;
        CopyPart(block, first, source, places);
        CopyPart(block, second, source, places);
        return;
    }
    const PixelBuffer fetched = source.Fetch(from);
    WithPixelSize(block.pixelSize, [&]<int32_t kSize>() {
        forPlaces([&](int32_t x, int32_t y, POINT at) {
            std::memcpy(block.At(x, y), fetched.At(at.x, at.y), kSize);
        });
    });
}

} // namespace

void CopyFromPlaces(const Pixels& block, const LayerReader& source, std::span<const POINT> places) {
    CopyPart(block, block.rect, source, places);
}

} // namespace ops
