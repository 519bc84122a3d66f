/*
 * Works out what a dab or a stroke does to the bytes of a layer. Tips are united in a mask, and a
 * kernel then visits the mask's non-zero pixels through ForMasked. The paint kernels compare two
 * results, the dab laid on the live pixel and the whole stroke laid on the saved one, and Advanced
 * holds the live value at the second. So `saved` must show the layer before the stroke, not before
 * the dab.
 */
#include "tools/brushes/kernels.h"

#include "platform/drawing/drawing_objects.h"
#include "platform/vector_code.h"

namespace tools::brushes {
namespace {

// A value moves only away from the saved one, towards the candidate of this dab, and no further than the
// limit that the stroke's opacity sets.
uint8_t Advanced(int32_t live, int32_t saved, int32_t candidate, int32_t limit) {
    // With saved 100, candidate 60 and limit 70, a live 90 becomes 70 and a live 65 stays. A
    // candidate equal to the saved value changes nothing.
    if (candidate < saved)
        live = std::min(live, std::max(candidate, limit));
    else if (candidate > saved)
        live = std::max(live, std::min(candidate, limit));
    return static_cast<uint8_t>(live);
}

// Paint of some coverage over a pixel of some alpha.
struct Over {
    Over(int32_t coverage, int32_t under)
        : paint(coverage), left(ScreenTable(coverage, under)), alpha(paint + left) {}
    // A weighted mean, rounded down: value 200 with 127 left and ink 100 with paint 128 give 38200
    // / 255 = 149. An alpha of 0 would divide by zero, so PaintPixel tests for it first.
    int32_t Mix(int32_t value, int32_t ink) const { return (value * left + ink * paint) / alpha; }

    int32_t paint, left, alpha;
};

void PaintPixel(Patch& live, const Patch& saved, POINT at, const uint8_t* ink, Over dab, Over stroke) {
    if (dab.alpha == 0 || stroke.alpha == 0)
        return;
    uint8_t* pixel = live.At(at.x, at.y);
    const uint8_t* was = saved.At(at.x, at.y);
    // The candidate starts from the live value, so dabs build up; the limit starts from the saved
    // one and does not move with them.
    for (int32_t c = 0; c < live.channels; c++)
        pixel[c] = Advanced(pixel[c], was[c], dab.Mix(pixel[c], ink[c]), stroke.Mix(was[c], ink[c]));
}

POINT WrappedInto(const RECT& area, POINT at) {
    const auto wrapped = [](int32_t offset, int32_t size) {
        // A negative offset has a negative remainder in C++, hence the second round: -3 in a size
        // of 10 gives -3, then 7. An empty area gives 0 instead of a division by zero.
        return size > 0 ? (offset % size + size) % size : 0;
    };
    return {area.left + wrapped(at.x - area.left, WidthOf(area)),
            area.top + wrapped(at.y - area.top, HeightOf(area))};
}

} // namespace

// ---- The mask

VECTOR_CODE void StampTip(Patch& mask, const Patch& tip, const RECT& place) {
    const RECT shared = Intersect(mask.rect, place);
    const int32_t width = WidthOf(shared);
    for (int32_t y = shared.top; y < shared.bottom; y++) {
        const uint8_t* __restrict from = tip.At(shared.left - place.left, y - place.top);
        uint8_t* __restrict to = mask.At(shared.left, y);
        // UnionTable in 16 bits, which the compiler does for many pixels at once.
        for (int32_t x = 0; x < width; x++) {
            // The largest sum, 255 * 255 + 127 = 65152, still fits 16 bits. Two values of 128 give
            // 16511 / 255 = 64, so their union is 192.
            const auto product = static_cast<uint16_t>(from[x] * to[x] + kFullLevel / 2);
            to[x] = static_cast<uint8_t>(from[x] + to[x] - product / kFullLevel);
        }
    }
}

VECTOR_CODE void ScaleMask(Patch& mask, int32_t opacity) {
    if (opacity != kOpaque)
        for (uint8_t& value : mask.bytes)
            value = static_cast<uint8_t>(ProductTable(value, opacity));
}

// ---- Paint

Ink InkOf(COLORREF color, int32_t channels) {
    if (channels == 1)
        return {static_cast<uint8_t>(GreyOfColor(color))};
    return {GetBValue(color), GetGValue(color), GetRValue(color)};
}

void PaintOverKernel(const Patch& mask, LayerPatch& live, const LayerPatch& saved, Ink ink, int32_t opacity) {
    ForMasked(mask, mask.rect, [&](int32_t x, int32_t y, int32_t coverage) {
        uint8_t& alpha = *live.alpha.At(x, y);
        // Both are built before alpha is written, because the colours below need the weights of
        // the old alpha.
        const Over dab(coverage, alpha), stroke(opacity, *saved.alpha.At(x, y));
        if (alpha < dab.alpha)
            alpha = static_cast<uint8_t>(std::min(dab.alpha, stroke.alpha));
        PaintPixel(live.pixels, saved.pixels, {x, y}, ink.data(), dab, stroke);
    });
}

void PaintOpaqueKernel(const Patch& mask, Patch& live, const Patch& saved, Ink ink, int32_t opacity) {
    ForMasked(mask, mask.rect, [&](int32_t x, int32_t y, int32_t coverage) {
        uint8_t* pixel = live.At(x, y);
        const uint8_t* was = saved.At(x, y);
        for (int32_t c = 0; c < live.channels; c++)
            pixel[c] = Advanced(pixel[c], was[c],
                                InverseProductTable(pixel[c], coverage) + ProductTable(ink[c], coverage),
                                InverseProductTable(was[c], opacity) + ProductTable(ink[c], opacity));
    });
}

void CloneKernel(Patch& mask, LayerPatch& live, const LayerPatch& saved, const LayerPatch& source,
                 int32_t opacity, bool isCoverageLocked, bool tiles) {
    const RECT& area = source.pixels.rect;
    ForMasked(mask, mask.rect, [&](int32_t x, int32_t y, int32_t coverage) {
        uint8_t& alpha = *live.alpha.At(x, y);
        const POINT from = tiles ? WrappedInto(area, {x, y}) : POINT{x, y};
        // Beyond the source this is 0, so dab.paint is 0 too and the visit ends before
        // source.pixels is read there.
        const int32_t shows = Contains(area, from) ? *source.alpha.At(from.x, from.y) : 0;
        const int32_t savedAlpha = *saved.alpha.At(x, y);
        const Over dab(ProductTable(coverage, shows), alpha),
            stroke(ProductTable(opacity, shows), savedAlpha);
        // ForMasked has already read this entry, so clearing it does not disturb the walk.
        if (dab.paint == 0 || (isCoverageLocked && alpha == 0)) {
            *mask.At(x, y) = 0;
            return;
        }
        if (!isCoverageLocked && savedAlpha < dab.alpha)
            alpha = static_cast<uint8_t>(std::min(dab.alpha, stroke.alpha));
        PaintPixel(live.pixels, saved.pixels, {x, y}, source.pixels.At(from.x, from.y), dab, stroke);
    });
}

// ---- Retouching

void ColorKernel(const Patch& mask, Patch& live, const Patch& saved, int32_t levels) {
    ForMasked(mask, mask.rect, [&](int32_t x, int32_t y, int32_t coverage) {
        uint8_t* pixel = live.At(x, y);
        // The target comes from the saved pixel, so a second pass does not add the levels again:
        // saved 128 with 64 levels stops at 192.
        for (int32_t c = 0; c < live.channels; c++)
            pixel[c] = Mixed(pixel[c], std::clamp(saved.At(x, y)[c] + levels, 0, kFullLevel), coverage);
    });
}

void BlurKernel(const Patch& mask, Patch& live, const Patch& saved, int32_t strength) {
    constexpr int32_t kNeighborhood = 9;
    // Byte steps to the neighbours. Without the extra pixel around `saved` they would leave the
    // patch or land in another row.
    const int32_t right = saved.channels, down = saved.Stride();
    ForMasked(mask, mask.rect, [&](int32_t x, int32_t y, int32_t) {
        for (int32_t c = 0; c < live.channels; c++) {
            const uint8_t* middle = saved.At(x, y) + c;
            int32_t sum = 0;
            for (const uint8_t* row : {middle - down, middle, middle + down})
                sum += row[-right] + row[0] + row[right];
            // Strength -50 on a 100 whose mean is 80 gives (100 * 150 - 80 * 50) / 100 = 110. Such
            // results can leave the byte range, hence the clamp.
            const int32_t value =
                (*middle * (kPercent - strength) + sum / kNeighborhood * strength) / kPercent;
            live.At(x, y)[c] = static_cast<uint8_t>(std::clamp(value, 0, kFullLevel));
        }
    });
}

void StampKernel(const Patch& mask, Patch& live, Patch& stamp, int32_t strength, bool onlyDarkens) {
    ForMasked(mask, live.rect, [&](int32_t x, int32_t y, int32_t coverage) {
        uint8_t *pixel = live.At(x, y), *carried = stamp.At(x, y);
        for (int32_t c = 0; c < live.channels; c++) {
            // Strength 50 at full coverage is a share of 127. The stamp takes the mixture even
            // where onlyDarkens keeps the pixel as it was.
            carried[c] = Mixed(pixel[c], carried[c], strength * coverage / kPercent);
            pixel[c] = onlyDarkens ? std::min(pixel[c], carried[c]) : carried[c];
        }
    });
}

} // namespace tools::brushes
