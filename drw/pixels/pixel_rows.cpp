/*
 * Builds one table of row operations for each pixel format by running the functions of Pixel over
 * runs. OperationsOf picks the table by format number, so the format is decided once and the loops
 * needn't test it. The tables are static constants, so a pointer to one stays valid and is not to
 * be freed.
 */
#include "drw/pixels/pixel_rows.h"

#include <algorithm>

namespace {

template <DrawPixelFormat format>
struct Rows {
    using P = Pixel<format>;
    static constexpr int32_t kBytes = P::kBytes;
    // A whole number of pixels of every size, and of the widest stores.
    static constexpr int32_t kBlockPixels = 16;

    // Writes the first 16 pixels singly and copies them as a block. 40 pixels of 3 bytes take 120
    // bytes: 48 are written, 48 copied, and the last copy covers bytes 72 to 119.
    static void Write(uint8_t* pixels, int32_t count, uint32_t color) {
        const int32_t head = std::min(count, kBlockPixels);
        for (int32_t i = 0; i < head; i++)
            P::Write(pixels + i * kBytes, color);
        // Beyond this point 16 finished pixels are needed to fill the block.
        if (count <= kBlockPixels)
            return;
        constexpr int32_t kBlock = kBlockPixels * kBytes;
        uint8_t block[kBlock];
        std::memcpy(block, pixels, kBlock);
        uint8_t* to = pixels + kBlock;
        uint8_t* const end = pixels + intptr_t(count) * kBytes;
        for (; end - to >= kBlock; to += kBlock)
            std::memcpy(to, block, kBlock);
        // The last block may lie over the one before: both hold the same pixels there.
        std::memcpy(end - kBlock, block, kBlock);
    }

    static void Blend(uint8_t* pixels, int32_t count, uint32_t color, int32_t weight) {
        for (int32_t i = 0; i < count; i++)
            P::Blend(pixels + i * kBytes, color, weight);
    }

    static void BlendEach(uint8_t* pixels, int32_t count, const uint32_t* colors, int32_t colorStep,
                          const uint8_t* weights) {
        // Weight 0 is skipped here and not left to Blend, which in kDrawRgba32 clears the colour
        // bytes of a pixel with alpha 0.
        for (int32_t i = 0; i < count; i++, pixels += kBytes, colors += colorStep)
            if (weights[i])
                P::Blend(pixels, *colors, weights[i]);
    }

    static void PaintSolid(uint8_t* row, std::span<const CoverageRun> runs, uint32_t color) {
        const int32_t alpha = Channel(color, 3);
        for (const CoverageRun& run : runs) {
            uint8_t* const pixels = row + intptr_t(run.first) * kBytes;
            const int32_t count = run.end - run.first;
            // Sixteenths scale alpha, so 8 of them at alpha 255 make a weight of 127. kInterior is
            // a mark and must not be scaled: 17 would give 270, beyond the range of a weight.
            if (run.coverage != kInterior) {
                Blend(pixels, count, color, (run.coverage * alpha) >> 4);
            } else if (alpha >= kOpaqueWeight) {
                Write(pixels, count, color);
            } else {
                Blend(pixels, count, color, alpha);
            }
        }
    }

    static constexpr PixelRowOperations kOperations = {kBytes, Write, Blend, BlendEach, PaintSolid};
};

} // namespace

const PixelRowOperations* OperationsOf(int32_t format) {
    switch (format) {
    case kDrawGray8:
        return &Rows<kDrawGray8>::kOperations;
    case kDrawRgb12:
        return &Rows<kDrawRgb12>::kOperations;
    case kDrawRgb12Plain:
        return &Rows<kDrawRgb12Plain>::kOperations;
    case kDrawRgb15:
        return &Rows<kDrawRgb15>::kOperations;
    case kDrawRgb16:
        return &Rows<kDrawRgb16>::kOperations;
    case kDrawRgb18:
        return &Rows<kDrawRgb18>::kOperations;
    case kDrawRgb24:
        return &Rows<kDrawRgb24>::kOperations;
    case kDrawRgb32:
        return &Rows<kDrawRgb32>::kOperations;
    case kDrawRgba32:
        return &Rows<kDrawRgba32>::kOperations;
    default:
        return nullptr;
    }
}
