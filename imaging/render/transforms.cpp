/*
 * Makes a new layer by working backwards: for each block of the result, a sampler tells which
 * source pixels are needed, these are copied, and rows of the result are mixed from the copies on
 * several cores. TransformLayer and ScaledCopy choose the sampler, the area and the masks, and
 * Resampling does the drawing for both. Source pixels are read before the parallel step, which
 * works only on the copies. The exported functions check their arguments and hand the finished
 * layer to the caller.
 */
#include "imaging/render/transforms.h"

#include "imaging/document/masks.h"
#include "imaging/document/picture.h"
#include "imaging/pixels/sampling.h"
#include "imaging/render/layer_blending.h"
#include "imaging/render/zoom_levels.h"
#include "platform/parallel.h"

#include <cmath>

namespace {

// The places 0, 4 and 8 of the nine form the diagonal and must be 1, the others 0. The comparison
// is negated so that a NaN counts as a difference.
bool IsIdentity(const TransformMatrix& t) {
    for (int i = 0; i < 9; ++i)
        if (!(std::fabs(t.m[i] - (i % 4 == 0)) < 1e-6))
            return false;
    return true;
}

// Mirroring is not upright: a negative scale goes to the slanted sampler, just like a turn or a
// shear.
bool IsUpright(const TransformMatrix& t) {
    return std::fabs(t.m[1]) < 1e-10 && std::fabs(t.m[3]) < 1e-10 && t.m[0] >= 0 && t.m[4] >= 0;
}

// Fills the blocks of a layer, and of the layer that becomes its mask when there is one.
class Resampling {
public:
    // Source and sampler are kept by reference and must outlive this object.
    Resampling(CLayer& source, const LayerMasks& masks, const Sampler& sampler)
        : source_(source), masks_(masks), sampler_(sampler) {}

    // Works in batches of up to 64 cells. The result and its mask get blocks for the same cells,
    // so both layers need the same rectangle and block size.
    void Run(CLayer& result, CLayer* resultMask, int32_t fill) {
        const CDataLayer& data = result.EnsureData();
        // Without the reserve a growing vector would move its tiles and leave the parts with
        // dangling pointers. A batch never exceeds 64, and clearing keeps the room.
        tiles_.reserve(kTilesAtOnce); // parts point to them
        for (int32_t cell = 0; cell < data.CellCount(); ++cell) {
            const RECT place = data.CellRect(cell);
            Tile& tile = tiles_.emplace_back();
            tile.corner = {result.rect.left, result.rect.top};
            tile.block = CBlock::MakeFor(place, source_.bitsPerPixel);
            // The low byte is repeated in all four, 0x80 becoming 0x80808080, so the bytes are
            // alike whatever the size of a pixel.
            if (fill > 0)
                tile.block->FillRect(place, (fill & 255) * 0x01010101u);
            if (resultMask)
                tile.mask = CBlock::MakeFor(place, kPixel8);
            AddPart(tile, result.ToPicture(place));
            if (tiles_.size() < kTilesAtOnce && cell + 1 < data.CellCount())
                continue;
            // Has to come before the blocks are moved into the layers, because parts that wait
            // still draw into them.
            DrawParts();
            for (Tile& done : tiles_) {
                result.AddBlock(std::move(done.block));
                if (resultMask)
                    resultMask->AddBlock(std::move(done.mask));
            }
            tiles_.clear();
        }
    }

private:
    static constexpr size_t kTilesAtOnce = 64;
    // A part needs at most 2^20 source pixels unless it is down to one pixel. Waiting parts are
    // drawn once they hold more than 2^25 together, which bounds the memory for copies.
    static constexpr int64_t kPixelsOfPart = 1 << 20, kPixelsAtOnce = 1 << 25;

    struct Tile {
        Owned<CBlock> block, mask;
        POINT corner; // of the layer in the picture
    };

    // What one core draws at a time, with the pixels that it needs.
    struct Part {
        const Tile* tile;
        RECT rect; // in picture coordinates
        SampledPixels pixels;
        std::optional<SampledPixels> coverage;
    };

    // Results that are much smaller than their source need much of it for few pixels.
    void AddPart(const Tile& tile, const RECT& rect) {
        const RECT needed = sampler_.Needed(rect);
        const int64_t size = int64_t{WidthOf(needed)} * HeightOf(needed);
        const int32_t width = WidthOf(rect), height = HeightOf(rect);
        // The longer side is halved until the need is small enough. If 100 by 100 pixels need 2000
        // by 2000, that is 4 million; two rounds give four parts of about a million each, below
        // 1048576. A single pixel cannot be divided and is taken whatever it needs.
        if (size > kPixelsOfPart && (width > 1 || height > 1)) {
            RECT first = rect, second = rect;
            if (height >= width)
                first.bottom = second.top = rect.top + height / 2;
            else
                first.right = second.left = rect.left + width / 2;
            AddPart(tile, first);
            AddPart(tile, second);
            return;
        }
        Part part{&tile, rect, SampledPixels(needed, BytesPerPixel(source_.bitsPerPixel)), {}};
        part.pixels.Fill([&](uint8_t* bytes, const RECT& read, ptrdiff_t step) {
            source_.ReadStoredPixels(bytes, read, step);
        });
        if (tile.mask) {
            part.coverage.emplace(needed, 1);
            // The rectangles to read are in the source layer's coordinates, but coverage is asked
            // for in those of the picture, hence the conversion.
            part.coverage->Fill([&](uint8_t* bytes, const RECT& read, ptrdiff_t step) {
                ReadCoverage(masks_, source_.ToPicture(read), bytes, step);
            });
        }
        parts_.push_back(std::move(part));
        pixelsInHand_ += size;
        // This may happen in the middle of a tile. Its remaining parts are drawn later, as the
        // tile stays in the batch.
        if (pixelsInHand_ > kPixelsAtOnce)
            DrawParts();
    }

    void DrawParts() {
        // The parts do not overlap, since halves share only an edge, so the cores write to
        // different pixels of a block.
        ParallelFor(static_cast<int>(parts_.size()), [&](int i) { Draw(parts_[i]); });
        parts_.clear();
        pixelsInHand_ = 0;
    }

    void Draw(const Part& part) const {
        const Tile& tile = *part.tile;
        Samples samples(WidthOf(part.rect));
        for (int32_t y = part.rect.top; y < part.rect.bottom; ++y) {
            int32_t left = part.rect.left, right = part.rect.right;
            // Narrows left and right to what the source reaches in this row. Pixels outside keep
            // what the block held before.
            sampler_.Locate(y, left, right, samples);
            if (left >= right)
                continue;
            const int32_t x = left - tile.corner.x, row = y - tile.corner.y;
            part.pixels.Mix(tile.block->Pixel(x, row), samples, right - left);
            if (part.coverage)
                part.coverage->Mix(tile.mask->Pixel(x, row), samples, right - left);
        }
    }

    CLayer& source_;
    const LayerMasks masks_;
    const Sampler& sampler_;
    std::vector<Tile> tiles_;
    std::vector<Part> parts_;
    int64_t pixelsInHand_ = 0;
};

// The sides are computed in 64 bits, because the difference of two 32-bit edges can overflow.
bool IsTooLarge(const RECT& rect) {
    const int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
    return width >= kLayerSideLimit || height >= kLayerSideLimit || width * height > kLayerAreaLimit;
}

// A layer like another one, without pixels, for the coverage of the result.
Owned<CLayer> MaskLike(const CLayer& layer, const RECT& rect, const CLayer& result) {
    // Palette, run mask and outline describe the layer that was cloned and would be wrong for
    // plain 8-bit coverage, so they are released here.
    auto mask = layer.Clone(false);
    if (!mask)
        return nullptr;
    zelHeapFree(nullptr, std::exchange(mask->palette, nullptr));
    DestroyObject(std::exchange(mask->runMask, nullptr));
    mask->outline.reset();
    mask->contentKind = kContentRaster;
    mask->bitsPerPixel = kPixel8;
    mask->rect = rect;
    mask->blockWidth = result.blockWidth;
    mask->blockHeight = result.blockHeight;
    return mask;
}

} // namespace

// The result is a clone without pixels, so it keeps the source's other properties. An existing
// mask is resampled along with the pixels; a turned layer without one may get an outline as its
// mask instead.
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
    // A bitmap is a single block, so the block has to grow or shrink with the area.
    if (result->isBitmap) {
        result->blockWidth = WidthOf(area);
        result->blockHeight = HeightOf(area);
    }

    // The extra mask is left out here; ScaledCopy takes both.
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
        outline->contentKind = kContentOutline;
        // The result has its own opacity, so the outline must not weaken it a second time.
        outline->opacity = 255;
        SetOutline(*outline, matrix, source.rect);
        result->mask = outline.release()->Handle();
    }
    Resampling(source, masks, *sampler).Run(*result, mask.get(), isUpright ? -1 : fill);
    if (mask)
        result->mask = mask.release()->Handle();
    return result;
}

// Unlike TransformLayer this starts from a fresh layer and takes over only the pixel size. Zoom
// 1/4 becomes a matrix that scales both axes by 0.25 about the picture's origin.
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
    Resampling(source, masks, sampler).Run(*result, mask.get(), -1);
    if (mask)
        result->mask = mask.release()->Handle();
    return result;
}

// ---- Exports

ZelLayer* zelCropTransformEx(ZelLayer* layer, const RECT* crop, const TransformMatrix* matrix, int32_t,
                             intptr_t, int32_t fill) {
    return AnswerOr<ZelLayer*>(nullptr, [&]() -> ZelLayer* {
        auto found = Find<CLayer>(layer);
        if (!found || !matrix)
            return nullptr;
        Owned<CLayer> result;
        // Copied and not resampled, so that the pixels stay the same byte for byte.
        if (IsIdentity(*matrix)) {
            result = found->Clone(true);
            if (CLayer* mask = result ? MasksOf(*found).mask : nullptr)
                result->mask = mask->Clone(true).release()->Handle();
        } else {
            // Works on a copy, as the caller's matrix is const. A shear with m[1] = 0.5 and m[3] =
            // 0 gets m[3] = 1e-6, which moves a point 10000 pixels away by only 0.01. A quarter
            // turn, with m[0] and m[4] both 0, stays as it is.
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
        return result ? result.release()->Handle() : nullptr;
    });
}

ZelLayer* zelCropTransform(ZelLayer* layer, const RECT* crop, const TransformMatrix* matrix, int32_t widen,
                           intptr_t ignored) {
    // With 255, the corners that a turned source does not reach are white in 24 bits.
    return zelCropTransformEx(layer, crop, matrix, widen, ignored, 255);
}

ZelLayer* zelTransform(ZelLayer* layer, const TransformMatrix* matrix, int32_t widen, intptr_t ignored) {
    return zelCropTransform(layer, nullptr, matrix, widen, ignored);
}
