/*
 * Computes means over rectangular windows at a cost per pixel that does not grow with the window.
 * A sliding box keeps a sum for each byte column of the rows it covers, turns these into running
 * sums along the row, and takes each window as the difference of two of them. The image is cut
 * into strips that run in parallel, each with a box of its own. Three such passes make the blur,
 * and the blend uses it on both the image and its mask before mixing them.
 */
#include "tools/kernels/blurs.h"

#include "platform/errors.h"
#include "platform/numbers.h"
#include "platform/parallel.h"
#include "platform/vector_code.h"

#include <algorithm>
#include <vector>

namespace tools {
namespace {

// A window's sum is at most 255 times its area, so sum times reciprocal stays within 255 * 2^23
// and fits 32 unsigned bits. The reciprocal is cut off: for an area of 9 it is 932067, and a
// window full of 255 yields 254.
constexpr int kReciprocalBits = 23;
constexpr int32_t kLeastStripRows = 32;

bool AreOfOneSize(const KernelImage& a, const KernelImage& b) {
    return a.width == b.width && a.height == b.height;
}

bool AreAlike(const KernelImage& a, const KernelImage& b) {
    return a.kind == b.kind && AreOfOneSize(a, b);
}

void CopyRows(const KernelImage& source, const KernelImage& destination) {
    // Row by row, since the two images may have different strides.
    for (int32_t y = 0; y < source.height; y++)
        std::copy_n(source.Row(y), source.RowSize(), destination.Row(y));
}

// Like `model`, with rows that follow each other in `bytes`.
KernelImage PackedIn(std::vector<uint8_t>& bytes, const KernelImage& model) {
    // The image points into the vector, which has to outlive it and keep its size.
    bytes.resize(model.RowSize() * model.height);
    return {model.kind, model.width, model.height, static_cast<int32_t>(model.RowSize()), bytes.data()};
}

// The part of a window that lies in a row or column of `length` pixels.
struct Window {
    // The end is exclusive. In a row of 10 with 2 on each side, pixel 0 gets 0 to 3 and pixel 9
    // gets 7 to 10. The reach is cut before it is added, so a huge one cannot overflow.
    Window(int32_t at, int32_t before, int32_t after, int32_t length)
        : first(std::max(at - before, 0)), end(at + std::min(after, length - at - 1) + 1) {}
    int32_t Length() const { return end - first; }

    int32_t first, end;
};

VECTOR_CODE void AddRow(uint32_t* sums, const uint8_t* row, size_t size, int32_t times) {
    for (size_t i = 0; i < size; i++)
        sums[i] += times * row[i];
}

// A window that moves down the image. Its sums may wrap around: only their differences count.
class SlidingBox {
public:
    // Starts with no rows in the sums, and the first move adds a whole window. The running sums
    // have one pixel more than the row, which stays 0 for windows that begin at column 0. Finding
    // the first row uses the source and extents, so these must be declared before top_.
    SlidingBox(const KernelImage& source, BoxExtents extents, int32_t firstRow)
        : source_(source), extents_(extents), top_(RowsAt(firstRow).first), bottom_(top_),
          columns_(source.RowSize()), sums_(source.RowSize() + source.PixelSize()),
          reciprocals_(source.width) {}

    // Rows have to be asked for from top to bottom, as the window never moves back up.
    void WriteRow(int32_t y, uint8_t* means) {
        MoveTo(RowsAt(y));
        const int32_t step = source_.PixelSize();
        // Adds the same channel of the pixel before, one step back, so channels never mix.
        for (size_t i = 0; i < columns_.size(); i++)
            sums_[i + step] = sums_[i] + columns_[i];
        for (int32_t x = 0; x < source_.width; x++) {
            const Window window = ColumnsAt(x);
            const uint32_t *first = &sums_[window.first * step], *end = &sums_[window.end * step];
            const uint32_t reciprocal = reciprocals_[x];
            for (int32_t channel = 0; channel < step; channel++)
                *means++ = (end[channel] - first[channel]) * reciprocal >> kReciprocalBits;
        }
    }

private:
    Window RowsAt(int32_t y) const { return {y, extents_.top, extents_.bottom, source_.height}; }
    Window ColumnsAt(int32_t x) const { return {x, extents_.left, extents_.right, source_.width}; }

    void MoveTo(Window rows) {
        // Looks at the old height before the loops change it. That is 0 on the first call, which
        // therefore fills the table; later only rows near the top or bottom edge change it.
        if (rows.Length() != bottom_ - top_)
            for (int32_t x = 0; x < source_.width; x++)
                reciprocals_[x] = (1 << kReciprocalBits) / (int64_t{rows.Length()} * ColumnsAt(x).Length());
        for (; bottom_ < rows.end; bottom_++)
            AddRow(columns_.data(), source_.Row(bottom_), columns_.size(), 1);
        for (; top_ < rows.first; top_++)
            AddRow(columns_.data(), source_.Row(top_), columns_.size(), -1);
    }

    const KernelImage source_;
    const BoxExtents extents_;
    int32_t top_, bottom_;              // the rows in `columns_`
    std::vector<uint32_t> columns_;     // sums down each byte of a row
    std::vector<uint32_t> sums_;        // of all columns left of a pixel
    std::vector<uint32_t> reciprocals_; // of the area of each pixel's window
};

void FilterInStrips(KernelImage source, const KernelImage& destination, BoxExtents extents) {
    std::vector<uint8_t> kept;
    // The box still has to subtract rows it has already passed, and neighbouring strips read
    // across their borders, so the source must not be overwritten. Only images that start at the
    // same pixel are recognised as shared.
    if (source.pixels == destination.pixels) {
        const KernelImage copy = PackedIn(kept, source);
        CopyRows(source, copy);
        source = copy;
    }
    // A strip begins by summing a whole window, so it is no lower than half of one.
    const int32_t rows = std::max({kLeastStripRows, extents.top, extents.bottom});
    ParallelFor(static_cast<int>(DivideUp(source.height, rows)), [&](int strip) {
        // With reaches of up to 50, an image of 120 rows gives strips of 50, 50 and 20.
        const int32_t first = strip * rows, end = first + std::min(rows, source.height - first);
        SlidingBox box(source, extents, first);
        for (int32_t y = first; y < end; y++)
            box.WriteRow(y, destination.Row(y));
    });
}

void BlendRow(const uint8_t* sharp, uint8_t* blurred, const uint8_t* weights, int32_t width) {
    // Weight 0 keeps the blur, but 255 falls just short of a full step: from 100 towards 200 it
    // adds 25500 >> 8 = 99. Going down the shift rounds the other way, so 200 towards 100 arrives
    // at 100.
    for (int32_t x = 0; x < width; x++)
        for (int32_t i = 3 * x; i < 3 * x + 3; i++)
            blurred[i] += (sharp[i] - blurred[i]) * weights[x] >> 8;
}

} // namespace

bool BoxFilter(const KernelImage& source, const KernelImage& destination, BoxExtents extents) {
    const auto [left, top, right, bottom] = extents;
    // A reach to one side is enough in each direction, which is what a window of side 2 needs.
    if (std::min({left, top, right, bottom}) < 0 || !(left || right) || !(top || bottom) ||
        !AreAlike(source, destination) ||
        (source.kind != KernelKind::kColor && source.kind != KernelKind::kMask))
        return false;
    return AnswerOr(false, [&] { return FilterInStrips(source, destination, extents), true; });
}

bool TripleBoxBlur(const KernelImage& source, const KernelImage& destination, int32_t size) {
    if (!AreAlike(source, destination))
        return false;
    // Handled apart because BoxFilter refuses a window of one pixel.
    if (size <= 1) {
        if (source.pixels != destination.pixels)
            CopyRows(source, destination);
        return true;
    }
    // A window of even size has no middle: the first two lean to opposite sides.
    const int32_t more = size / 2, less = (size - 1) / 2;
    // For size 4 the windows reach 2 before and 1 after, then 1 before and 2 after, which brings
    // the result back to the middle; the third is 5 wide. The second and third pass work in place,
    // and a failure between them leaves the destination partly blurred.
    return BoxFilter(source, destination, {more, more, less, less}) &&
           BoxFilter(destination, destination, {less, less, more, more}) &&
           BoxFilter(destination, destination, {more, more, more, more});
}

BlendResult BlendWithMask(const KernelImage& image, const KernelImage& work, const KernelImage* mask,
                          int32_t size, int32_t maskSize) {
    const auto isBad = [](const KernelImage& some) { return CheckKernelImage(&some) != ImageCheck::kValid; };
    if (isBad(image) || isBad(work))
        return BlendResult::kBadImage;
    if (image.kind != KernelKind::kColor || !AreAlike(image, work))
        return BlendResult::kMismatch;
    if (!mask)
        return TripleBoxBlur(image, work, size) ? BlendResult::kDone : BlendResult::kBlurFailed;
    if (isBad(*mask))
        return BlendResult::kBadImage;
    if (mask->kind != KernelKind::kMask || !AreOfOneSize(image, *mask))
        return BlendResult::kMismatch;

    return AnswerOr(BlendResult::kNoMemory, [&] {
        std::vector<uint8_t> bytes;
        // The blurred mask goes to a buffer of its own, so the caller's mask stays as it is.
        const KernelImage weights = PackedIn(bytes, *mask);
        if (!TripleBoxBlur(*mask, weights, maskSize) || !TripleBoxBlur(image, work, size))
            return BlendResult::kBlurFailed;
        // The blur is complete before any row is mixed, and each call writes only its own row.
        ParallelFor(image.height,
                    [&](int y) { BlendRow(image.Row(y), work.Row(y), weights.Row(y), image.width); });
        return BlendResult::kDone;
    });
}

} // namespace tools
