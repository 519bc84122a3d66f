/*
 * Decodes a JPEG one MCU at a time into a small sample buffer and copies from there into the
 * caller's rows. DecodeJpegRegion walks over the MCUs of a rectangle, DecodeMcuAt finds each one
 * through the index of start positions, ReadMcu fills the samples and StoreMcu turns them into
 * pixels. Open must succeed before anything else, and the scale must be set before rectangles are
 * computed. DecodeJpegToBgr drives all this for a whole picture.
 */
#include "raw/jpeg/decoder.h"

#include "raw/jpeg/jpeg.h"

#include <cstring>

namespace raw {
namespace jpeg {
namespace {

// A cut stream is filled up with grey, but a few bytes must not be able to claim gigabytes that way.
bool IsPlausible(const Headers& headers) {
    // Up to 33554432 pixels pass unchecked. Beyond that each block needs at least two bits, one
    // for its first code and one for the next. A picture of 8000 x 6000 with MCUs of 16 x 16 has
    // 187500 MCUs of 6 blocks, so its scan must have 281250 bytes.
    constexpr int64_t kPixelsTakenOnTrust = 1 << 25;
    constexpr int64_t kLeastBitsPerBlock = 2;
    const Component& luma = headers.components[0];
    const int64_t blocks = int64_t{headers.McuColumns()} * headers.McuRows() *
                           (luma.columns * luma.rows + headers.componentCount - 1);
    return int64_t{headers.width} * headers.height <= kPixelsTakenOnTrust ||
           blocks * kLeastBitsPerBlock / 8 <= std::ssize(headers.scan);
}

// Doubles the shrink while both sides still reach the wanted size, counting whole MCUs instead of
// the picture's own pixels. A width of 1008 with 250 wanted gives 504, then 252, and stops before
// 126: the shrink is 4 if the height allows it.
int ChooseShrink(const Headers& headers, int wantedWidth, int wantedHeight) {
    if (wantedWidth == 0 || wantedHeight == 0)
        return 1;
    const int width = headers.McuColumns() * headers.McuWidth(),
              height = headers.McuRows() * headers.McuHeight();
    int shrink = 1;
    while (shrink < kMaxShrink && width / (2 * shrink) >= wantedWidth &&
           height / (2 * shrink) >= wantedHeight)
        shrink *= 2;
    return shrink;
}

// The factors are in 16-bit fixed point, and half a unit is added to round. A red chroma 100 above
// mid-grey adds 140, so a luma of 200 would give 340 and is clamped to 255.
void ToBgr(int luma, int blueChroma, int redChroma, uint8_t* pixel) {
    constexpr int kCbToBlue = 116130, kCbToGreen = -22554, kCrToGreen = -46802, kCrToRed = 91881;
    const auto channel = [luma](int term) {
        return static_cast<uint8_t>(std::clamp(luma + ((term + (1 << 15)) >> 16), 0, UINT8_MAX));
    };
    const int cb = blueChroma - kMidGrey, cr = redChroma - kMidGrey;
    pixel[0] = channel(kCbToBlue * cb);
    pixel[1] = channel(kCbToGreen * cb + kCrToGreen * cr);
    pixel[2] = channel(kCrToRed * cr);
}

} // namespace

bool JpegDecoder::Open(Bytes stream) {
    const std::optional<Headers> headers = ReadJpegHeaders(stream);
    // Positions belong to one stream, so those of the last one go before anything can fail.
    scan_ = {};
    mcuIndex_.clear();
    if (!headers || !IsPlausible(*headers) || !scan_.Open(*headers))
        return false;
    headers_ = *headers;
    return SetDecodeScale(1);
}

bool JpegDecoder::SetDecodeScale(int shrink) {
    // Only divisors of 8 pass. The multipliers depend on the shrink and are rebuilt, but the MCU
    // positions do not and stay valid.
    if (shrink < 1 || kMaxShrink % shrink != 0)
        return false;
    shrink_ = shrink;
    for (int i = 0; i < headers_.componentCount; ++i)
        multipliers_[i] = MultipliersFor(headers_.quantization[headers_.components[i].quantization], shrink);
    return true;
}

// Needs the headers, so it comes after Open and has to be repeated for another stream. At a shrink
// above 1 it has no effect on the samples.
void JpegDecoder::DecodeExactly() {
    isExact_ = true;
    for (int i = 0; i < headers_.componentCount; ++i)
        exactMultipliers_[i] =
            ExactMultipliersFor(headers_.quantization[headers_.components[i].quantization]);
}

Rect JpegDecoder::OutputRect(Rect wanted) const {
    const int width = headers_.width / shrink_, height = headers_.height / shrink_;
    const Rect inside = {std::max(wanted.left, 0), std::min(wanted.right, width), std::max(wanted.top, 0),
                         std::min(wanted.bottom, height)};
    if (inside.IsEmpty())
        return {};
    const int across = headers_.McuWidth() / shrink_, down = headers_.McuHeight() / shrink_;
    // With MCUs 16 wide and a picture of 60, columns 20 to 50 widen to 16 to 64 and are cut to 60.
    return {inside.left / across * across, std::min((inside.right + across - 1) / across * across, width),
            inside.top / down * down, std::min((inside.bottom + down - 1) / down * down, height)};
}

bool JpegDecoder::DecodeJpegRegion(Rect wanted, const DecodedRows& rows) {
    const Rect area = OutputRect(wanted);
    if (rows.size.width < area.Width() || rows.size.height < area.Height())
        return false;
    const int across = headers_.McuWidth() / shrink_, down = headers_.McuHeight() / shrink_;
    for (int top = area.top; top < area.bottom; top += down) {
        uint8_t* row = rows.top + (top - area.top) * rows.stride;
        for (int left = area.left; left < area.right; left += across) {
            DecodeMcuAt(size_t(top / down) * headers_.McuColumns() + left / across);
            // At the right and bottom edge only the part of the MCU inside the picture is stored.
            StoreMcu(row + (left - area.left) * headers_.componentCount, rows.stride,
                     {std::min(across, area.right - left), std::min(down, area.bottom - top)});
        }
    }
    return true;
}

// Entry n of the index is where MCU n begins, and reading the newest entry adds the next. With
// entries 0 to 2, a request for MCU 5 first reads 2, 3 and 4 without keeping samples.
void JpegDecoder::DecodeMcuAt(size_t number) {
    if (mcuIndex_.empty())
        mcuIndex_.push_back(scan_.Tell());
    while (mcuIndex_.size() <= number)
        ReadMcu(mcuIndex_.size() - 1, false);
    ReadMcu(number, true);
}

void JpegDecoder::ReadMcu(size_t number, bool keepSamples) {
    scan_.Seek(mcuIndex_[number]);
    if (scan_.StartMcu()) {
        const int side = kBlockSide / shrink_;
        for (const int i : headers_.scanOrder)
            for (int y = 0; y < headers_.components[i].rows; ++y)
                for (int x = 0; x < headers_.components[i].columns; ++x) {
                    // The blocks are read even if their samples are not wanted, because codes vary
                    // in length and only reading them shows where the next MCU begins.
                    const Coefficients block = scan_.ReadBlock(i);
                    // Blocks lie side by side in rows of 16 samples. At a shrink of 2 a block has
                    // side 4, and the one at x = 1, y = 1 begins at 17 * 4 = 68, which is row 4,
                    // column 4.
                    uint8_t* samples = &samples_[i][(y * kMaxMcuSide + x) * side];
                    if (keepSamples && isExact_ && shrink_ == 1)
                        InverseTransformExactly(block, exactMultipliers_[i], samples, kMaxMcuSide);
                    else if (keepSamples)
                        InverseTransform(block, multipliers_[i], shrink_, samples, kMaxMcuSide);
                }
    } else {
        std::memset(samples_, kMidGrey, sizeof samples_);
    }
    // Runs for missing data too; otherwise the loop in DecodeMcuAt would never end. An MCU read
    // again adds nothing.
    if (number + 1 == mcuIndex_.size())
        mcuIndex_.push_back(scan_.Tell());
}

// Chroma samples are repeated, not interpolated.
void JpegDecoder::StoreMcu(uint8_t* corner, ptrdiff_t stride, Size size) const {
    // Luma with 2 blocks in a direction gives a shift of 1, so columns 4 and 5 both take chroma
    // column 2.
    const int shiftX = headers_.components[0].columns - 1, shiftY = headers_.components[0].rows - 1;
    for (int y = 0; y < size.height; ++y) {
        const uint8_t* luma = &samples_[0][y * kMaxMcuSide];
        uint8_t* row = corner + y * stride;
        if (headers_.componentCount == 1) {
            std::copy_n(luma, size.width, row);
            continue;
        }
        for (int x = 0; x < size.width; ++x) {
            const int chroma = (y >> shiftY) * kMaxMcuSide + (x >> shiftX);
            ToBgr(luma[x], samples_[1][chroma], samples_[2][chroma], row + x * kComponents);
        }
    }
}

} // namespace jpeg

// Width and height are the wanted size on entry, with 0 in either for full size, and the decoded
// size on return. The results are written only on success, and a stream without three components
// is refused.
JpegStatus DecodeJpegToBgr(const uint8_t* data, size_t size, Buffer<uint8_t>* pixels, int32_t* width,
                           int32_t* height, bool* wasCut, bool exactly) {
    jpeg::JpegDecoder decoder;
    if (!data || !pixels || !width || !height || !decoder.Open({data, size}) ||
        decoder.Frame().componentCount != jpeg::kComponents)
        return kJpegFailed;
    if (exactly)
        decoder.DecodeExactly();
    const int shrink = jpeg::ChooseShrink(decoder.Frame(), *width, *height);
    const Size shrunk = {decoder.Frame().width / shrink, decoder.Frame().height / shrink};
    const ptrdiff_t stride = JpegRowStride(shrunk.width);
    Buffer<uint8_t> picture;
    if (!decoder.SetDecodeScale(shrink))
        return kJpegFailed;
    if (!picture.Allocate(stride * shrunk.height))
        return kJpegNoMemory;
    // The bottom row is first in memory, so the top row begins at the last stride. A picture lower
    // than the shrink has no rows, and max keeps the address from falling before the buffer.
    const jpeg::DecodedRows rows = {picture.data() + stride * std::max(shrunk.height - 1, 0), shrunk,
                                    -stride};
    try {
        if (!decoder.DecodeJpegRegion(shrunk.Whole(), rows))
            return kJpegFailed;
    } catch (const std::bad_alloc&) {
        return kJpegNoMemory;
    }
    *pixels = std::move(picture);
    *width = shrunk.width;
    *height = shrunk.height;
    if (wasCut)
        *wasCut = decoder.RanOut();
    return kJpegOk;
}

} // namespace raw
