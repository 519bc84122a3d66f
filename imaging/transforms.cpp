/*
 * Draws a turned, slanted or scaled copy of a layer into a new layer. TransformLayer and
 * ScaledCopy pick a sampler, work out the rectangle of the result and set up empty layers, which
 * Resample then fills block by block. It reads source pixels and mask coverage while setting up
 * tiles, mixes bands of their rows in parallel, and only then adds the blocks to the result. The
 * mask that Resample fills shares the rectangle and block size of the result, so one walk over the
 * cells serves both. The exports treat identity matrices apart and adjust some slanted ones before
 * they call TransformLayer.
 */
#include "imaging/transforms.h"

#include "imaging/compositing.h"
#include "imaging/masks.h"
#include "imaging/picture.h"
#include "imaging/sampling.h"
#include "imaging/zoom_levels.h"
#include "platform/parallel.h"

#include <cmath>

namespace {

// Entries 0, 4 and 8 are the diagonal of the 3 by 3 matrix and must be 1, the others 0. Written as
// a negated comparison, the test also turns down NaN.
bool IsIdentity(const TransformMatrix& t) {
    for (int i = 0; i < 9; ++i)
        if (!(std::fabs(t.m[i] - (i % 4 == 0)) < 1e-6))
            return false;
    return true;
}

// Scaling without turning, shearing or mirroring. A mirror image has a negative m[0] or m[4] and
// therefore goes to the slanted sampler.
bool IsUpright(const TransformMatrix& t) {
    return std::fabs(t.m[1]) < 1e-10 && std::fabs(t.m[3]) < 1e-10 && t.m[0] >= 0 && t.m[4] >= 0;
}

// One block of the result on its way.
struct Tile {
    RECT rect; // in picture coordinates
    // The block and the mask are later moved into the result layers. Mask and coverage stay null
    // when the result gets no mask from Resample.
    Owned<CBlock> block, mask;
    std::unique_ptr<SampledPixels> pixels, coverage;
};

// Draws the rows from top to bottom, in picture coordinates. Several bands of one tile may run at
// the same time, so a call writes only to its own rows and has its own sample buffer.
void DrawTile(const Tile& tile, const Sampler& sampler, int32_t top, int32_t bottom) {
    Samples samples(WidthOf(tile.rect));
    for (int32_t y = top; y < bottom; ++y) {
        int32_t left = tile.rect.left, right = tile.rect.right;
        // Locate may narrow left and right. Pixels outside them are not written and keep the fill.
        sampler.Locate(y, left, right, samples);
        if (left >= right)
            continue;
        // From picture coordinates to those of the block: with a tile that starts at 100, a block
        // that starts at 64 and left at 110, x is 74.
        const int32_t x = tile.block->rect.left + left - tile.rect.left;
        const int32_t row = tile.block->rect.top + y - tile.rect.top;
        tile.pixels->Mix(tile.block->Pixel(x, row), samples, right - left);
        // The same samples serve pixels and coverage, which keeps the two in register.
        if (tile.coverage)
            tile.coverage->Mix(tile.mask->Pixel(x, row), samples, right - left);
    }
}

// Fills the blocks of a layer, and of the layer that becomes its mask when there is one.
void Resample(CLayer& result, CLayer* resultMask, CLayer& source, const LayerMasks& masks,
              const Sampler& sampler, int32_t fill) {
    // Limits how many tiles, with the source pixels read for them, are in memory at once.
    constexpr size_t kTilesAtOnce = 64;
    constexpr int32_t kRowsAtOnce = 256; // larger blocks are drawn in pieces
    const int32_t bits = source.bitsPerPixel;
    std::vector<Tile> tiles;
    const auto finish = [&] {
        // A tile of 600 rows gives three bands, of 256, 256 and 88 rows. They point into the
        // tiles, so that vector must not change until ParallelFor is done.
        std::vector<std::pair<const Tile*, int32_t>> bands;
        for (const Tile& tile : tiles)
            for (int32_t top = tile.rect.top; top < tile.rect.bottom; top += kRowsAtOnce)
                bands.push_back({&tile, top});
        ParallelFor(static_cast<int>(bands.size()), [&](int i) {
            const auto [tile, top] = bands[i];
            DrawTile(*tile, sampler, top, std::min(top + kRowsAtOnce, tile->rect.bottom));
        });
        // Layers are changed here on the calling thread, after the last band is drawn.
        for (Tile& tile : tiles) {
            result.AddBlock(std::move(tile.block));
            if (resultMask)
                resultMask->AddBlock(std::move(tile.mask));
        }
        tiles.clear();
    };
    const CDataLayer& data = result.EnsureData();
    for (int32_t cell = 0; cell < data.CellCount(); ++cell) {
        const RECT place = data.CellRect(cell);
        Tile tile;
        tile.rect = result.ToPicture(place);
        // The part of the source that the tile draws from, in the source layer's own coordinates.
        const RECT needed = sampler.Needed(tile.rect);
        tile.block = CBlock::MakeFor(place, bits);
        // Repeats the low byte four times, so 200 becomes 0xC8C8C8C8. With 0 or -1 nothing is
        // filled.
        if (fill > 0)
            tile.block->FillRect(place, (fill & 255) * 0x01010101u);
        tile.pixels = std::make_unique<SampledPixels>(needed, BytesPerPixel(bits));
        tile.pixels->Fill([&](uint8_t* bytes, const RECT& part, ptrdiff_t step) {
            source.ReadStoredPixels(bytes, part, step);
        });
        // Coverage is read in picture coordinates, because masks have places of their own; hence
        // ToPicture, which the pixels do not need.
        if (resultMask) {
            tile.mask = CBlock::MakeFor(place, kPixel8);
            tile.coverage = std::make_unique<SampledPixels>(needed, 1);
            tile.coverage->Fill([&](uint8_t* bytes, const RECT& part, ptrdiff_t step) {
                ReadCoverage(masks, source.ToPicture(part), bytes, step);
            });
        }
        tiles.push_back(std::move(tile));
        if (tiles.size() == kTilesAtOnce)
            finish();
    }
    // The last tiles, fewer than a full batch.
    finish();
}

// Sides are taken in 64 bits, since those of extreme rectangles overflow 32. A side equal to its
// limit is already too large, an area equal to its limit is not.
bool IsTooLarge(const RECT& rect) {
    const int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
    return width >= kLayerSideLimit || height >= kLayerSideLimit || width * height > kLayerAreaLimit;
}

// A layer like another one, without pixels, for the coverage of the result.
Owned<CLayer> MaskLike(const CLayer& layer, const RECT& rect, const CLayer& result) {
    auto mask = layer.Clone(false);
    if (!mask)
        return nullptr;
    // The clone gives up what belongs to the other layer's kind of content. Each pointer is
    // exchanged for null, so that the clone's destruction does not release it again.
    zelHeapFree(nullptr, std::exchange(mask->palette, nullptr));
    DestroyObject(std::exchange(mask->runMask, nullptr));
    mask->outline.reset();
    mask->contentKind = kContentRaster;
    mask->bitsPerPixel = kPixel8;
    mask->rect = rect;
    // The cells of the mask have to match those of the result, because Resample adds to both a
    // block made for the same place.
    mask->blockWidth = result.blockWidth;
    mask->blockHeight = result.blockHeight;
    return mask;
}

} // namespace

// The crop is in picture coordinates and may be null. The answer is null when nothing is left to
// draw, the area is too large or a clone cannot be made.
Owned<CLayer> TransformLayer(CLayer& source, const RECT* crop, const TransformMatrix& matrix, int32_t fill) {
    const bool isUpright = IsUpright(matrix);
    std::unique_ptr<Sampler> sampler;
    if (isUpright)
        sampler = std::make_unique<UprightSampler>(source.rect, matrix);
    else
        sampler = std::make_unique<SlantedSampler>(source.rect, matrix);
    const RECT bounds = sampler->Bounds(), area = crop ? Intersect(bounds, *crop) : bounds;
    if (IsEmpty(area) || IsTooLarge(area) || IsEmpty(source.rect))
        return nullptr;
    auto result = source.Clone(false);
    if (!result)
        return nullptr;
    result->rect = area;
    // A bitmap layer keeps its pixels in a single block.
    if (result->isBitmap) {
        result->blockWidth = WidthOf(area);
        result->blockHeight = HeightOf(area);
    }

    // The extra mask is left out here, while ScaledCopy takes both masks into its coverage.
    const LayerMasks masks{SourceOf(source).masks.mask, nullptr};
    const auto picture = Find<CPicture>(source.picture);
    Owned<CLayer> mask;
    if (masks.mask) {
        mask = MaskLike(*masks.mask, area, *result);
        if (!mask)
            return nullptr;
    } else if (!isUpright &&
               (source.bitsPerPixel == kPixel24 ||
                (source.bitsPerPixel == kPixel8 && !source.palette && !(picture && picture->palette)))) {
        // The edges are cut by the turned rectangle.
        auto outline = MaskLike(source, source.rect, *result);
        if (!outline)
            return nullptr;
        // This mask is an outline rather than pixels: it is made with the source's rectangle, and
        // SetOutline gets the matrix. Resample has no part in it.
        outline->contentKind = kContentOutline;
        outline->opacity = 255;
        SetOutline(*outline, matrix);
        result->mask = outline.release()->Handle();
    }
    // The fill is for the corners around a slanted layer; an upright one passes -1 and gets none.
    Resample(*result, mask.get(), source, masks, *sampler, isUpright ? -1 : fill);
    if (mask)
        result->mask = mask.release()->Handle();
    return result;
}

// Scales by the zoom, 1 to 4 giving 0.25, and keeps only what lies in the part, which is in zoomed
// coordinates. The result starts as a plain new layer that takes over just the depth, and one mask
// holds the coverage of both source masks.
Owned<CLayer> ScaledCopy(CLayer& source, const RECT& part, ZoomFactor zoom) {
    const double scale = double(zoom.numerator) / zoom.denominator;
    const UprightSampler sampler(source.rect, {{scale, 0, 0, 0, scale, 0, 0, 0, 1}});
    const RECT area = Intersect(sampler.Bounds(), part);
    if (IsEmpty(area) || IsTooLarge(area))
        return nullptr;
    auto result = CLayer::Make(area);
    result->bitsPerPixel = source.bitsPerPixel;
    const LayerMasks masks = SourceOf(source).masks;
    Owned<CLayer> mask;
    if (masks.mask || masks.extra) {
        mask = CLayer::Make(area);
        mask->bitsPerPixel = kPixel8;
    }
    Resample(*result, mask.get(), source, masks, sampler, -1);
    if (mask)
        result->mask = mask.release()->Handle();
    return result;
}

// ---- Exports

HANDLE zelCropTransformEx(HANDLE layer, const RECT* crop, const TransformMatrix* matrix, int32_t, intptr_t,
                          int32_t fill) {
    return AnswerOr<HANDLE>(nullptr, [&]() -> HANDLE {
        auto found = Find<CLayer>(layer);
        if (!found || !matrix)
            return nullptr;
        Owned<CLayer> result;
        if (IsIdentity(*matrix)) {
            result = found->Clone(true);
            if (CLayer* mask = result ? MasksOf(*found).mask : nullptr)
                result->mask = mask->Clone(true).release()->Handle();
        } else {
            // The caller's matrix is const, so a copy is adjusted. A shear with m[1] = 0.5 and
            // m[3] = 0 gets m[3] = 1e-6; a quarter turn, where m[0] and m[4] are both 0, keeps its
            // zeros.
            TransformMatrix safe = *matrix;
            if (!IsUpright(safe)) {
                double* m = safe.m;
                if (std::fabs(m[3]) < 1e-6 && std::fabs(m[1]) > 1e-6)
                    m[3] = 1e-6;
                if (std::fabs(m[0]) < 1e-6 && std::fabs(m[4]) > 1e-6)
                    m[0] = 1e-6;
            }
            result = TransformLayer(*found, crop, safe, fill);
        }
        // The caller owns the new layer and has to destroy it.
        return result ? result.release()->Handle() : nullptr;
    });
}

HANDLE zelCropTransform(HANDLE layer, const RECT* crop, const TransformMatrix* matrix, int32_t widen,
                        intptr_t ignored) {
    // Fills with 255, which makes the bare corners of a slanted 24-bit layer white.
    return zelCropTransformEx(layer, crop, matrix, widen, ignored, 255);
}

HANDLE zelTransform(HANDLE layer, const TransformMatrix* matrix, int32_t widen, intptr_t ignored) {
    return zelCropTransform(layer, nullptr, matrix, widen, ignored);
}
