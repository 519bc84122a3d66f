#include "imaging/transforms.h"

#include "imaging/compositing.h"
#include "imaging/masks.h"
#include "imaging/picture.h"
#include "imaging/zoom_levels.h"
#include "platform/parallel.h"

#include <cmath>

namespace {

// ---- Matrices

struct Point {
    double x, y;
};

Point Apply(const TransformMatrix& t, double x, double y) {
    return {t.m[0] * x + t.m[3] * y + t.m[6], t.m[1] * x + t.m[4] * y + t.m[7]};
}

// One that has no inverse stays as it is.
TransformMatrix Inverse(const TransformMatrix& t) {
    const double* m = t.m;
    const double determinant = m[0] * (m[4] * m[8] - m[5] * m[7]) - m[1] * (m[3] * m[8] - m[5] * m[6]) +
                               m[2] * (m[3] * m[7] - m[4] * m[6]);
    if (determinant == 0)
        return t;
    TransformMatrix inverse{{m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
                             m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
                             m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7],
                             m[0] * m[4] - m[1] * m[3]}};
    for (double& entry : inverse.m)
        entry /= determinant;
    return inverse;
}

bool IsIdentity(const TransformMatrix& t) {
    for (int i = 0; i < 9; ++i)
        if (!(std::fabs(t.m[i] - (i % 4 == 0)) < 1e-6))
            return false;
    return true;
}

bool IsUpright(const TransformMatrix& t) {
    return std::fabs(t.m[1]) < 1e-10 && std::fabs(t.m[3]) < 1e-10 && t.m[0] >= 0 && t.m[4] >= 0;
}

// ---- Where pixels come from

// The pixel of the source at or before a place, and the weight of the next one, of 256.
struct Sample {
    int32_t column, row;
    uint16_t right, below;
};

class Sampler {
public:
    Sampler(const RECT& source, const TransformMatrix& matrix)
        : source_(source), width_(WidthOf(source)), height_(HeightOf(source)), matrix_(matrix),
          inverse_(Inverse(matrix)) {
        const double xs[] = {double(source.left), double(source.right)};
        const double ys[] = {double(source.top), double(source.bottom)};
        corners_ = {Apply(matrix, xs[0], ys[0]), Apply(matrix, xs[1], ys[0]), Apply(matrix, xs[1], ys[1]),
                    Apply(matrix, xs[0], ys[1])};
    }
    virtual ~Sampler() = default;

    // Where the source's rectangle comes to lie. Empty when that is too large for a layer.
    RECT Bounds() const {
        double left = corners_[0].x, right = left, top = corners_[0].y, bottom = top;
        for (const Point& corner : corners_) {
            left = std::min(left, corner.x);
            right = std::max(right, corner.x);
            top = std::min(top, corner.y);
            bottom = std::max(bottom, corner.y);
        }
        constexpr double kFar = INT32_MAX / 4;
        if (!(left > -kFar && top > -kFar && right < kFar && bottom < kFar))
            return {};
        return {static_cast<int32_t>(std::floor(left)), static_cast<int32_t>(std::floor(top)),
                static_cast<int32_t>(std::ceil(right)), static_cast<int32_t>(std::ceil(bottom))};
    }

    // The source's pixels that a rectangle of the result is made of, in layer coordinates; with the next
    // column and row. Places beyond the source take its nearest pixels.
    RECT Needed(const RECT& part) const {
        RECT needed{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
        for (int corner = 0; corner < 4; ++corner) {
            const Point place =
                PlaceOf(corner & 1 ? part.right - 1 : part.left, corner & 2 ? part.bottom - 1 : part.top);
            const auto x = static_cast<int32_t>(std::clamp(std::floor(place.x), 0.0, width_ - 1.0));
            const auto y = static_cast<int32_t>(std::clamp(std::floor(place.y), 0.0, height_ - 1.0));
            needed = {std::min(needed.left, x), std::min(needed.top, y), std::max(needed.right, x + 2),
                      std::max(needed.bottom, y + 2)};
        }
        return Intersect(needed, {0, 0, width_, height_});
    }

    // The samples of a row from `left` to `right`, which may come closer to each other.
    virtual void Locate(int32_t y, int32_t& left, int32_t& right, Sample* samples) const = 0;

protected:
    // In layer coordinates of the source.
    Point PlaceOf(int32_t x, int32_t y) const {
        const Point place = Apply(inverse_, x + 0.5, y + 0.5);
        return {place.x - source_.left, place.y - source_.top};
    }

    const RECT source_;
    const int32_t width_, height_;
    const TransformMatrix matrix_, inverse_;
    std::array<Point, 4> corners_;
};

class SlantedSampler final : public Sampler {
public:
    using Sampler::Sampler;

    void Locate(int32_t y, int32_t& left, int32_t& right, Sample* samples) const override {
        const auto [from, to] = Span(y);
        left = std::max(left, from);
        right = std::min(right, to);
        for (int32_t x = left; x < right; ++x, ++samples) {
            const Point place = PlaceOf(x, y);
            Set(place.x, width_, samples->column, samples->right);
            Set(place.y, height_, samples->row, samples->below);
        }
    }

private:
    static void Set(double place, int32_t size, int32_t& index, uint16_t& weight) {
        const double whole = std::floor(place);
        weight = static_cast<uint16_t>((place - whole) * 256);
        if (whole < 0 || whole >= size - 1) {
            weight = 0;
            index = whole < 0 ? 0 : size - 1;
        } else {
            index = static_cast<int32_t>(whole);
        }
    }

    // The columns that the source's rectangle touches in a row.
    std::pair<int32_t, int32_t> Span(int32_t y) const {
        double left = INT32_MAX, right = INT32_MIN;
        for (int i = 0; i < 4; ++i) {
            Point a = corners_[i], b = corners_[(i + 1) % 4];
            if (a.y > b.y)
                std::swap(a, b);
            const double top = std::max(a.y, double(y)), bottom = std::min(b.y, y + 1.0);
            if (top > bottom)
                continue;
            const double slope = b.y > a.y ? (b.x - a.x) / (b.y - a.y) : 0;
            for (double x : {b.y > a.y ? a.x + (top - a.y) * slope : a.x,
                             b.y > a.y ? a.x + (bottom - a.y) * slope : b.x}) {
                left = std::min(left, x);
                right = std::max(right, x);
            }
        }
        return left > right ? std::pair{0, 0}
                            : std::pair{static_cast<int32_t>(std::floor(left)),
                                        static_cast<int32_t>(std::ceil(right))};
    }
};

// Columns and rows can be looked up one by one. Pixels beyond the source's first and last ones are plain
// means.
class UprightSampler final : public Sampler {
public:
    using Sampler::Sampler;

    void Locate(int32_t y, int32_t& left, int32_t& right, Sample* samples) const override {
        const Place row = Find(inverse_.m[4] * (y + 0.5) + inverse_.m[7] - source_.top, height_);
        for (int32_t x = left; x < right; ++x, ++samples) {
            const Place column = Find(inverse_.m[0] * (x + 0.5) + inverse_.m[6] - source_.left, width_);
            const bool isEdge = row.isEdge || column.isEdge;
            *samples = {column.index, row.index, isEdge ? kHalf : column.weight, isEdge ? kHalf : row.weight};
        }
    }

private:
    static constexpr uint16_t kHalf = 128;

    struct Place {
        int32_t index;
        uint16_t weight;
        bool isEdge;
    };

    static Place Find(double place, int32_t size) {
        const double whole = std::floor(place);
        if (whole < 0 || whole >= size - 1)
            return {whole < 0 ? 0 : size - 1, kHalf, true};
        return {static_cast<int32_t>(whole), static_cast<uint16_t>((place - whole) * 256), false};
    }
};

// ---- Pixels

// A part of the source, with its last column and row once more.
class Scratch {
public:
    Scratch(const RECT& part, int32_t pixelSize)
        : part_(part), size_(pixelSize), step_(ptrdiff_t{WidthOf(part) + 1} * pixelSize),
          bytes_(step_ * (HeightOf(part) + 1)) {}

    template <class Read>
    void Fill(Read read) {
        read(bytes_.data(), part_, step_);
        for (int32_t y = 0; y < HeightOf(part_); ++y) {
            uint8_t* end = bytes_.data() + step_ * (y + 1) - size_;
            std::copy_n(end - size_, size_, end);
        }
        std::copy_n(bytes_.end() - 2 * step_, step_, bytes_.end() - step_);
    }

    void Mix(uint8_t* target, const Sample* samples, int32_t count) const {
        switch (size_) {
        case 1:
            return MixRow<1>(target, samples, count);
        case 2:
            return MixRow<2>(target, samples, count);
        case 3:
            return MixRow<3>(target, samples, count);
        case 4:
            return MixRow<4>(target, samples, count);
        case 6:
            return MixRow<6>(target, samples, count);
        }
    }

private:
    template <int size>
    void MixRow(uint8_t* target, const Sample* samples, int32_t count) const {
        for (int32_t i = 0; i < count; ++i, target += size) {
            const Sample& sample = samples[i];
            const uint8_t* upper = bytes_.data() + step_ * (sample.row - part_.top) +
                                   ptrdiff_t{sample.column - part_.left} * size;
            const uint8_t* lower = upper + step_;
            const uint32_t right = sample.right, left = 256 - right, below = sample.below,
                           above = 256 - below;
            for (int b = 0; b < size; ++b)
                target[b] = ((upper[b] * left + upper[b + size] * right) * above +
                             (lower[b] * left + lower[b + size] * right) * below) >>
                            16;
        }
    }

    RECT part_;
    int32_t size_;
    ptrdiff_t step_;
    std::vector<uint8_t> bytes_;
};

// One block of the result on its way.
struct Tile {
    RECT rect; // in picture coordinates
    Owned<CBlock> block, mask;
    std::unique_ptr<Scratch> pixels, coverage;
};

void DrawTile(const Tile& tile, const Sampler& sampler) {
    std::vector<Sample> samples(WidthOf(tile.rect));
    for (int32_t y = tile.rect.top; y < tile.rect.bottom; ++y) {
        int32_t left = tile.rect.left, right = tile.rect.right;
        sampler.Locate(y, left, right, samples.data());
        if (left >= right)
            continue;
        const int32_t x = tile.block->rect.left + left - tile.rect.left;
        const int32_t row = tile.block->rect.top + y - tile.rect.top;
        tile.pixels->Mix(tile.block->Pixel(x, row), samples.data(), right - left);
        if (tile.coverage)
            tile.coverage->Mix(tile.mask->Pixel(x, row), samples.data(), right - left);
    }
}

// Fills the blocks of a layer, and of the layer that becomes its mask when there is one.
void Resample(CLayer& result, CLayer* resultMask, CLayer& source, const LayerMasks& masks,
              const Sampler& sampler, int32_t fill) {
    constexpr size_t kTilesAtOnce = 64;
    const int32_t bits = source.bitsPerPixel;
    std::vector<Tile> tiles;
    const auto finish = [&] {
        ParallelFor(static_cast<int>(tiles.size()), [&](int i) { DrawTile(tiles[i], sampler); });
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
        const RECT needed = sampler.Needed(tile.rect);
        tile.block = CBlock::MakeFor(place, bits);
        if (fill > 0)
            tile.block->FillRect(place, (fill & 255) * 0x01010101u);
        tile.pixels = std::make_unique<Scratch>(needed, BytesPerPixel(bits));
        tile.pixels->Fill([&](uint8_t* bytes, const RECT& part, ptrdiff_t step) {
            source.ReadStoredPixels(bytes, part, step);
        });
        if (resultMask) {
            tile.mask = CBlock::MakeFor(place, kPixel8);
            tile.coverage = std::make_unique<Scratch>(needed, 1);
            tile.coverage->Fill([&](uint8_t* bytes, const RECT& part, ptrdiff_t step) {
                ReadCoverage(masks, source.ToPicture(part), bytes, step);
            });
        }
        tiles.push_back(std::move(tile));
        if (tiles.size() == kTilesAtOnce)
            finish();
    }
    finish();
}

bool IsTooLarge(const RECT& rect) {
    const int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
    return width >= kLayerSideLimit || height >= kLayerSideLimit || width * height > kLayerAreaLimit;
}

// A layer like another one, without pixels, for the coverage of the result.
Owned<CLayer> MaskLike(const CLayer& layer, const RECT& rect, const CLayer& result) {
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
    if (result->isBitmap) {
        result->blockWidth = WidthOf(area);
        result->blockHeight = HeightOf(area);
    }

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
        outline->opacity = 255;
        SetOutline(*outline, matrix);
        result->mask = outline.release()->Handle();
    }
    Resample(*result, mask.get(), source, masks, *sampler, isUpright ? -1 : fill);
    if (mask)
        result->mask = mask.release()->Handle();
    return result;
}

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

HANDLE zelCropTransform(HANDLE layer, const RECT* crop, const TransformMatrix* matrix, int32_t widen,
                        intptr_t ignored) {
    return zelCropTransformEx(layer, crop, matrix, widen, ignored, 255);
}

HANDLE zelTransform(HANDLE layer, const TransformMatrix* matrix, int32_t widen, intptr_t ignored) {
    return zelCropTransform(layer, nullptr, matrix, widen, ignored);
}
