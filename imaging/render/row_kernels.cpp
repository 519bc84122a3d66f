/*
 * Draws a rectangle of pixels over another in upright strips of at most kPieceWidth pixels, each
 * from its top row to its bottom. For a row, Drawing first gets the source in the target's format,
 * then a coverage from mask and opacity, and then copies or mixes. Where the target keeps coverage
 * of its own the two are joined, which overwrites the row's coverage buffer with the source's
 * share. DrawRows asks CanDrawRows first, and the conversions rely on that.
 */
#include "imaging/render/row_kernels.h"

#include "imaging/document/block.h"
#include "imaging/pixels/blend_rows.h"
#include "imaging/pixels/blend_tables.h"

#include <algorithm>
#include <cstring>

namespace {

// Pixels are handled in pieces of rows that stay in the nearest cache.
constexpr int32_t kPieceWidth = 512;
constexpr int32_t kLargestPixel = 6;

template <int size>
void PickPixels(uint8_t* picked, const uint8_t* row, const int32_t* columns, int32_t left, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        std::memcpy(picked + i * size, row + ptrdiff_t{columns[i] - left} * size, size);
}

// Has a way for the pixel sizes of the formats that CanDrawRows lets through; another size would
// leave `picked` unwritten.
void PickPixels(int32_t size, uint8_t* picked, const uint8_t* row, const int32_t* columns, int32_t left,
                int32_t count) {
    switch (size) {
    case 1:
        return PickPixels<1>(picked, row, columns, left, count);
    case 2:
        return PickPixels<2>(picked, row, columns, left, count);
    case 3:
        return PickPixels<3>(picked, row, columns, left, count);
    case 6:
        return PickPixels<6>(picked, row, columns, left, count);
    }
}

// To blue, green and red bytes.
void ConvertTo24(uint8_t* colors, const uint8_t* pixels, int32_t bits, const LayerPalette* palette,
                 int32_t count) {
    // Deep samples lie low byte first, and just the high byte is kept, without rounding: 0xFF,
    // 0x12 becomes 0x12.
    for (int32_t i = 0; i < count; ++i, colors += 3) {
        if (bits == kPixel48) {
            colors[0] = pixels[6 * i + 1];
            colors[1] = pixels[6 * i + 3];
            colors[2] = pixels[6 * i + 5];
        } else if (palette) {
            const PaletteColor& color = palette->colors[pixels[i]];
            colors[0] = color.blue;
            colors[1] = color.green;
            colors[2] = color.red;
        } else {
            colors[0] = colors[1] = colors[2] = bits == kPixel16 ? pixels[2 * i + 1] : pixels[i];
        }
    }
}

class Drawing {
public:
    // Opacity counts for 8 and 24-bit sources only. Without mask rows it is multiplied with the
    // mask's fill into one coverage for all pixels: 128 and 128 give 64. evenCoverage_ has to stay
    // declared after opacity_ and hasMask_, which it is worked out from.
    explicit Drawing(const RowKernelParams& job)
        : job_(job), hasMask_(job.mask.IsThere()), isScaled_(job.columns != nullptr),
          sourceSize_(BytesPerPixel(job.sourceBits)), targetSize_(BytesPerPixel(job.targetBits)),
          isDeep_(job.targetBits == kPixel16 || job.targetBits == kPixel48),
          isGreyIn24_(job.targetBits == kPixel24 && job.sourceBits == kPixel8 && !job.palette),
          opacity_(job.sourceBits == kPixel8 || job.sourceBits == kPixel24 ? job.opacity : 255),
          evenCoverage_(job.mask.first ? -1 : MulTable[opacity_][hasMask_ ? job.mask.fill & 255 : 255]) {}

    bool Run() {
        if (job_.sourceBits == kPixel8 && job_.targetBits == kPixel24 && job_.palette) {
            if (hasMask_)
                return false;
            // Opacity is left out for palettes: their colours are copied whole.
            evenCoverage_ = 255;
        }
        // A uniform mask of 0 hides everything, which counts as drawn though the target is not
        // touched.
        if (hasMask_ && !job_.mask.first && (job_.mask.fill & 255) == 0)
            return true;
        // One row filled once serves all rows and pieces, as no later piece is wider than the
        // first.
        if (!job_.source.first)
            FillRows(pixels_, 0, std::min(job_.width, kPieceWidth), 1, job_.sourceBits,
                     static_cast<uint32_t>(job_.source.fill));
        for (int32_t left = 0; left < job_.width; left += kPieceWidth) {
            pieceLeft_ = left;
            count_ = std::min(kPieceWidth, job_.width - left);
            // The buffers still hold columns of the piece before, so its last row must not be
            // taken for one of this piece.
            sourceRow_ = -1;
            for (int32_t y = 0; y < job_.height; ++y)
                DrawPiece(y);
        }
        return true;
    }

private:
    void DrawPiece(int32_t y) {
        uint8_t* target = job_.target + job_.targetStep * y + ptrdiff_t{pieceLeft_} * targetSize_;
        uint8_t* under =
            job_.targetCoverage ? job_.targetCoverage + job_.targetCoverageStep * y + pieceLeft_ : nullptr;
        const uint8_t* source = SourcePiece(y);
        if (evenCoverage_ == 255) {
            std::memcpy(target, source, size_t{static_cast<uint32_t>(count_)} * targetSize_);
            if (under)
                std::memset(under, 255, count_);
            return;
        }
        // Filled again for every row, since joining with the target's coverage overwrites it.
        if (evenCoverage_ >= 0)
            std::memset(coverage_, evenCoverage_, count_);
        else
            ReadMask(y);
        // Grey goes over colours in one of two ways. Byte by byte, 200 at coverage 128 over 10,
        // 20, 30 gives 105, 110, 115; MixGrey gives 105 three times. MixGrey is taken when the
        // target has coverage, or at a scale without a mask.
        if (isDeep_)
            MixDeep(target, source, under);
        else if (isGreyIn24_ && (under || (isScaled_ && !hasMask_)))
            MixGrey(target, source, under);
        else
            MixBytes(target, source, under, targetSize_);
    }

    // The source's pixels in the target's format.
    const uint8_t* SourcePiece(int32_t y) {
        const bool isUniform = !job_.source.first;
        const int32_t row = isUniform ? 0 : isScaled_ ? job_.rows[y] - job_.sourceTop : y;
        if (row == sourceRow_)
            return piece_; // enlarging repeats rows
        sourceRow_ = row;
        piece_ = pixels_;
        if (!isUniform) {
            const uint8_t* first = job_.source.first + job_.source.step * row;
            if (isScaled_)
                PickPixels(sourceSize_, pixels_, first, job_.columns + pieceLeft_, job_.sourceLeft, count_);
            else
                piece_ = first + ptrdiff_t{pieceLeft_} * sourceSize_;
        }
        // Formats can differ only when the target has 24 bits, so this one conversion is enough.
        if (job_.sourceBits != job_.targetBits) {
            ConvertTo24(converted_, piece_, job_.sourceBits, job_.palette, count_);
            piece_ = converted_;
        }
        return piece_;
    }

    // The mask uses the same columns and rows as the source but subtracts its own start, so it may
    // begin elsewhere.
    void ReadMask(int32_t y) {
        const uint8_t* row = job_.mask.first + job_.mask.step * (isScaled_ ? job_.rows[y] - job_.maskTop : y);
        if (isScaled_)
            PickPixels<1>(coverage_, row, job_.columns + pieceLeft_, job_.maskLeft, count_);
        else
            std::memcpy(coverage_, row + pieceLeft_, count_);
        if (opacity_ != 255)
            ScaleCoverage(coverage_, opacity_, count_);
    }

    // Joining has to come first: it turns coverage_ into the source's share of the new coverage,
    // by which the blend weighs. 128 over 128 joins to 192 with a share of 170, so white over
    // black gives (170 * 255) >> 8 = 169.
    void MixBytes(uint8_t* target, const uint8_t* source, uint8_t* under, int32_t channels) {
        if (under)
            JoinCoverage(under, coverage_, count_);
        if (channels == 1)
            (under ? BlendRow : MixRow)(target, source, coverage_, count_);
        else
            (under ? BlendPixels : MixPixels)(target, source, coverage_, count_);
    }

    // The target counts as grey: its first byte is mixed and all three get the result.
    void MixGrey(uint8_t* target, const uint8_t* source, uint8_t* under) {
        uint8_t greys[kPieceWidth], layer[kPieceWidth];
        for (int32_t i = 0; i < count_; ++i) {
            greys[i] = target[3 * i];
            layer[i] = source[3 * i];
        }
        // MixBytes may overwrite coverage_, so the given one is kept to tell which pixels are
        // hidden; those keep their colours and do not turn grey.
        uint8_t given[kPieceWidth];
        std::copy_n(coverage_, count_, given);
        MixBytes(greys, layer, under, 1);
        for (int32_t i = 0; i < count_; ++i)
            if (given[i])
                target[3 * i] = target[3 * i + 1] = target[3 * i + 2] = greys[i];
    }

    void MixDeep(uint8_t* target, const uint8_t* source, uint8_t* under) {
        const int32_t channels = targetSize_ / 2, samples = count_ * channels;
        // Has to be spread before the joining below, because BlendSamples takes the coverage as it
        // was given as well as the shares.
        SpreadCoverage(spread_, coverage_, count_, channels);
        auto to = reinterpret_cast<Sample*>(target);
        auto from = reinterpret_cast<const Sample*>(source);
        if (!under)
            return MixSamples(to, from, spread_, samples);
        uint8_t shares[kPieceWidth * 3];
        JoinCoverage(under, coverage_, count_);
        SpreadCoverage(shares, coverage_, count_, channels);
        BlendSamples(to, from, spread_, shares, samples);
    }

    const RowKernelParams& job_;
    const bool hasMask_, isScaled_;
    const int32_t sourceSize_, targetSize_;
    const bool isDeep_, isGreyIn24_;
    const uint8_t opacity_;
    int32_t evenCoverage_; // of all pixels; -1 when the mask has rows

    int32_t pieceLeft_ = 0, count_ = 0;
    // The row that piece_ holds now, -1 for none.
    int32_t sourceRow_ = -1;
    const uint8_t* piece_ = nullptr;
    alignas(32) uint8_t pixels_[kPieceWidth * kLargestPixel];
    alignas(32) uint8_t converted_[kPieceWidth * 3];
    alignas(32) uint8_t coverage_[kPieceWidth];
    alignas(32) uint8_t spread_[kPieceWidth * 3];
};

} // namespace

bool CanDrawRows(int32_t sourceBits, int32_t targetBits) {
    switch (targetBits) {
    case kPixel24:
        return sourceBits == kPixel8 || sourceBits == kPixel16 || sourceBits == kPixel24 ||
               sourceBits == kPixel48;
    case kPixel8:
    case kPixel16:
    case kPixel48:
        return sourceBits == targetBits;
    }
    return false;
}

// An empty rectangle gives false too.
bool DrawRows(const RowKernelParams& job) {
    return CanDrawRows(job.sourceBits, job.targetBits) && job.width > 0 && job.height > 0 &&
           Drawing(job).Run();
}
