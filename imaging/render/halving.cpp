// Reducing layers to half their size.
#include "imaging/render/zoom_levels.h"

#include "platform/parallel.h"
#include "platform/vector_code.h"

#include <cstring>

namespace {

// Means of neighbouring pixels in two rows.
VECTOR_CODE void HalveBytes(uint8_t* target, const uint8_t* upper, const uint8_t* lower, int pixels) {
    // The four bytes are summed as int, at most 1020, and the shift drops the remainder: 10, 11,
    // 12 and 14 make 47 and give 11. Both rows must hold 2 * pixels bytes, so a last column
    // without a right neighbour must not come here.
    for (int i = 0; i < pixels; ++i)
        target[i] = (upper[2 * i] + upper[2 * i + 1] + lower[2 * i] + lower[2 * i + 1]) >> 2;
}

// In pixels of three bytes, upper[0] and upper[3] are the same sample of two neighbours. So the
// sources advance by 6 bytes while the target advances by 3.
VECTOR_CODE void HalveColors(uint8_t* target, const uint8_t* upper, const uint8_t* lower, int pixels) {
    for (int i = 0; i < pixels; ++i, target += 3, upper += 6, lower += 6) {
        target[0] = (upper[0] + upper[3] + lower[0] + lower[3]) >> 2;
        target[1] = (upper[1] + upper[4] + lower[1] + lower[4]) >> 2;
        target[2] = (upper[2] + upper[5] + lower[2] + lower[5]) >> 2;
    }
}

// Pairs one block of the half with one of the source. It keeps references and owns nothing, so
// both blocks must stay locked while it is used. Callers pass picture coordinates, which the two
// corners turn into the layer coordinates of the blocks.
class Halving {
public:
    Halving(CBlock& half, const POINT& halfCorner, const CBlock& source, const POINT& sourceCorner)
        : half_(half), source_(source), halfCorner_(halfCorner), sourceCorner_(sourceCorner),
          size_(BytesPerPixel(half.bitsPerPixel)), isDeep_(size_ == 2 || size_ == 6) {}

    // The pixels whose upper left source pixel lies in the source block. Those at its edge get the mean of
    // what the block has of them. A block that layers share may reach beyond `layer`.
    void Reduce(const RECT& part, const RECT& layer) const {
        const RECT block = Intersect(Moved(source_.rect, sourceCorner_.x, sourceCorner_.y), layer);
        // Rounding both edges up gives a half pixel to the block that has its upper left source
        // pixel. A block from 3 to 8 makes columns 2 and 3 out of source columns 4 to 7. Half
        // column 1 is left to the block that has source column 2.
        const RECT cells{
            static_cast<int32_t>(DivideUp(block.left, 2)), static_cast<int32_t>(DivideUp(block.top, 2)),
            static_cast<int32_t>(DivideUp(block.right, 2)), static_cast<int32_t>(DivideUp(block.bottom, 2))};
        const RECT inside = Intersect(part, cells);
        if (IsEmpty(inside))
            return;
        // A block without data has one value throughout, and so has any mean of its pixels.
        if (!source_.data)
            return half_.FillRect(Moved(inside, -halfCorner_.x, -halfCorner_.y), source_.FillValue());
        for (int32_t y = inside.top; y < inside.bottom; ++y) {
            const bool hasLower = 2 * y + 1 < block.bottom;
            // With block.right at 7, whole is 3: half columns up to 2 have both source columns,
            // while column 3 has just source column 6 and goes to the slower loop below.
            const int32_t whole = std::min(inside.right, static_cast<int32_t>(DivideDown(block.right, 2)));
            if (hasLower && !isDeep_ && whole > inside.left)
                (size_ == 1 ? HalveBytes
                            : HalveColors)(HalfPixel(inside.left, y), SourcePixel(2 * inside.left, 2 * y),
                                           SourcePixel(2 * inside.left, 2 * y + 1), whole - inside.left);
            for (int32_t x = hasLower && !isDeep_ ? std::max(whole, inside.left) : inside.left;
                 x < inside.right; ++x)
                ReducePixel(x, y, 2 * x + 1 < block.right, hasLower);
        }
    }

    // Takes the nearest pixel over for one whose upper left source pixel does not exist.
    void CopyNearest(int32_t x, int32_t y, int32_t sourceX, int32_t sourceY) const {
        if (source_.data)
            std::memcpy(HalfPixel(x, y), SourcePixel(sourceX, sourceY), size_);
        else
            FillRows(HalfPixel(x, y), 0, 1, 1, half_.bitsPerPixel, source_.FillValue());
    }

private:
    uint8_t* HalfPixel(int32_t x, int32_t y) const {
        return half_.Pixel(x - halfCorner_.x, y - halfCorner_.y);
    }
    const uint8_t* SourcePixel(int32_t x, int32_t y) const {
        return source_.Pixel(x - sourceCorner_.x, y - sourceCorner_.y);
    }

    // Takes the mean of one, two or four pixels. The division rounds down like the shift in the
    // fast loops, so pixels made either way agree. The flags keep it from reading beyond the
    // block.
    void ReducePixel(int32_t x, int32_t y, bool hasRight, bool hasLower) const {
        const uint8_t* pixels[4] = {SourcePixel(2 * x, 2 * y)};
        int count = 1;
        if (hasRight)
            pixels[count++] = SourcePixel(2 * x + 1, 2 * y);
        if (hasLower)
            pixels[count++] = SourcePixel(2 * x, 2 * y + 1);
        if (hasRight && hasLower)
            pixels[count++] = SourcePixel(2 * x + 1, 2 * y + 1);
        uint8_t* to = HalfPixel(x, y);
        if (count == 1) {
            std::memcpy(to, pixels[0], size_);
            return;
        }
        // Of 16-bit samples only the high bytes count.
        for (int32_t i = isDeep_ ? 1 : 0; i < size_; i += isDeep_ ? 2 : 1) {
            int sum = 0;
            for (int p = 0; p < count; ++p)
                sum += pixels[p][i];
            to[i] = static_cast<uint8_t>(sum / count);
        }
    }

    CBlock& half_;
    const CBlock& source_;
    const POINT halfCorner_, sourceCorner_;
    const int32_t size_;
    const bool isDeep_;
};

// One block of the half, or the part of it to be made, with the source blocks that feed it. The
// locks last as long as the struct, since workers go straight to the pixels.
struct HalvedCell {
    LockedBlock half;
    RECT part; // in picture coordinates of the half
    std::vector<LockedBlock> sources;
};

void HalveCell(HalvedCell& cell, const CLayer& half, const CLayer& source) {
    const POINT halfCorner{half.rect.left, half.rect.top}, corner{source.rect.left, source.rect.top};
    for (const LockedBlock& block : cell.sources)
        Halving(*cell.half, halfCorner, *block, corner).Reduce(cell.part, source.rect);
    // A source that begins at odd places leaves the first column and row without an upper left pixel.
    const auto copy = [&](int32_t x, int32_t y) {
        // With the source's left edge at 5, half column 2 would begin at source column 4, so max
        // picks 5.
        const int32_t sourceX = std::max(2 * x, corner.x), sourceY = std::max(2 * y, corner.y);
        for (const LockedBlock& block : cell.sources)
            if (zelRectIsPtIn(&block->rect, sourceX - corner.x, sourceY - corner.y))
                Halving(*cell.half, halfCorner, *block, corner).CopyNearest(x, y, sourceX, sourceY);
    };
    if (2 * cell.part.top < corner.y)
        for (int32_t x = cell.part.left; x < cell.part.right; ++x)
            copy(x, cell.part.top);
    if (2 * cell.part.left < corner.x)
        for (int32_t y = cell.part.top; y < cell.part.bottom; ++y)
            copy(cell.part.left, y);
}

} // namespace

bool HalveLayerInto(CLayer& half, CLayer& source, const std::vector<RECT>& parts) {
    if (!half.Data() || !source.Data() || half.bitsPerPixel != source.bitsPerPixel ||
        half.bitsPerPixel == kPixel32)
        return false;
    constexpr size_t kCellsAtOnce = 64;
    bool isWritten = false;
    std::vector<HalvedCell> cells;
    // Workers touch only blocks that were locked beforehand on the calling thread. Clearing the
    // list lets the locks go, so it has to follow ParallelFor.
    const auto work = [&] {
        ParallelFor(static_cast<int>(cells.size()), [&](int i) { HalveCell(cells[i], half, source); });
        isWritten |= !cells.empty();
        cells.clear();
    };
    const auto prepare = [&](int32_t index, const RECT& area) {
        HalvedCell cell;
        cell.part = Intersect(half.ToPicture(half.Data()->CellRect(index)), area);
        // Half columns 2 to 4 need source columns 4 to 8, right edges excluded.
        const RECT read{2 * cell.part.left, 2 * cell.part.top, 2 * cell.part.right, 2 * cell.part.bottom};
        source.Data()->ForCellsOf(source.ToLayer(Intersect(read, source.rect)), [&](int32_t from) {
            LockedBlock block = source.Data()->LockPixels(from, false);
            if (block && block->bitsPerPixel == half.bitsPerPixel)
                cell.sources.push_back(std::move(block));
        });
        // Without a source block the half's block is neither locked nor marked, and keeps what it
        // has.
        if (cell.sources.empty())
            return;
        cell.half = half.Data()->LockPixels(index);
        if (!cell.half)
            return;
        cell.half.SetModified();
        cells.push_back(std::move(cell));
        if (cells.size() == kCellsAtOnce)
            work();
    };
    for (const RECT& part : parts) {
        const RECT area = Intersect(part, half.rect);
        half.Data()->ForCellsOf(half.ToLayer(area), [&](int32_t index) { prepare(index, area); });
    }
    // Draws the last batch, which may have fewer than 64 cells.
    work();
    return isWritten;
}
