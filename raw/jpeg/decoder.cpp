// Decodes a stream MCU by MCU, straight into the rows of the caller's picture.
#include "raw/jpeg/jpeg.h"
#include "raw/jpeg/scan_reader.h"
#include "raw/jpeg/transforms.h"

#include <cstring>

namespace raw {
namespace jpeg {
namespace {

constexpr int kMaxShrink = 8;
constexpr int kMaxMcuSide = 2 * kBlockSide;

// A cut stream is filled up with grey, but a few bytes must not be able to claim gigabytes that way.
bool IsPlausible(const Headers& headers) {
    constexpr int64_t kPixelsTakenOnTrust = 1 << 25;
    constexpr int64_t kLeastBitsPerBlock = 2;
    const Component& luma = headers.components[0];
    const int64_t blocks =
        int64_t{headers.McuColumns()} * headers.McuRows() * (luma.columns * luma.rows + kComponents - 1);
    return int64_t{headers.width} * headers.height <= kPixelsTakenOnTrust ||
           blocks * kLeastBitsPerBlock / 8 <= std::ssize(headers.scan);
}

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

class JpegDecoder {
public:
    JpegDecoder(const Headers& headers, ScanReader& scan, int shrink)
        : headers_(headers), scan_(scan), shrink_(shrink) {
        for (int i = 0; i < kComponents; ++i)
            multipliers_[i] =
                MultipliersFor(headers.quantization[headers.components[i].quantization], shrink);
    }

    int Width() const { return headers_.width / shrink_; }
    int Height() const { return headers_.height / shrink_; }

    void Decode(uint8_t* pixels) {
        for (int row = 0; row < headers_.McuRows(); ++row) {
            for (int column = 0; column < headers_.McuColumns(); ++column) {
                DecodeMcu();
                StoreMcu(column * headers_.McuWidth() / shrink_, row * headers_.McuHeight() / shrink_,
                         pixels);
            }
        }
    }

private:
    void DecodeMcu() {
        if (!scan_.StartMcu()) {
            std::memset(samples_, kMidGrey, sizeof samples_);
            return;
        }
        const int side = kBlockSide / shrink_;
        for (const int i : headers_.scanOrder)
            for (int y = 0; y < headers_.components[i].rows; ++y)
                for (int x = 0; x < headers_.components[i].columns; ++x)
                    InverseTransform(scan_.ReadBlock(i), multipliers_[i], shrink_,
                                     &samples_[i][(y * kMaxMcuSide + x) * side], kMaxMcuSide);
    }

    // Chroma samples are repeated, not interpolated.
    void StoreMcu(int left, int top, uint8_t* pixels) const {
        const int width = std::min(headers_.McuWidth() / shrink_, Width() - left);
        const int height = std::min(headers_.McuHeight() / shrink_, Height() - top);
        const int shiftX = headers_.components[0].columns - 1, shiftY = headers_.components[0].rows - 1;
        for (int y = 0; y < height; ++y) {
            uint8_t* row = pixels + (Height() - 1 - top - y) * JpegRowStride(Width());
            for (int x = 0; x < width; ++x) {
                const int chroma = (y >> shiftY) * kMaxMcuSide + (x >> shiftX);
                ToBgr(samples_[0][y * kMaxMcuSide + x], samples_[1][chroma], samples_[2][chroma],
                      row + (left + x) * kComponents);
            }
        }
    }

    const Headers& headers_;
    ScanReader& scan_;
    const int shrink_;
    BlockValues multipliers_[kComponents];
    uint8_t samples_[kComponents][kMaxMcuSide * kMaxMcuSide];
};

} // namespace
} // namespace jpeg

JpegStatus DecodeJpegToBgr(const uint8_t* data, size_t size, Buffer<uint8_t>* pixels, int32_t* width,
                           int32_t* height, bool* wasCut) {
    if (!data || !pixels || !width || !height)
        return kJpegFailed;
    const std::optional<jpeg::Headers> headers = jpeg::ReadJpegHeaders({data, size});
    jpeg::ScanReader scan;
    if (!headers || !jpeg::IsPlausible(*headers) || !scan.Open(*headers))
        return kJpegFailed;
    jpeg::JpegDecoder decoder(*headers, scan, jpeg::ChooseShrink(*headers, *width, *height));
    Buffer<uint8_t> picture;
    if (!picture.Allocate(JpegRowStride(decoder.Width()) * decoder.Height()))
        return kJpegFailed;
    decoder.Decode(picture.data());
    *pixels = std::move(picture);
    *width = decoder.Width();
    *height = decoder.Height();
    if (wasCut)
        *wasCut = scan.RanOut();
    return kJpegOk;
}

} // namespace raw
