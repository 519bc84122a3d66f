/*
 * Streams a panorama into a QuickTime VR file of raw video, holding one turned tile in memory
 * instead of the whole movie. WriteQtvrMovie checks the sizes, then gives FlattenMovie a callback
 * that cuts a tile and a sink that writes bytes to the file. Both share the percent last reached,
 * and TileCutter reuses its two buffers from tile to tile.
 */
#include "app/result/publish/qtvr_export.h"

#include "app/result/publish/export_files.h"
#include "app/result/publish/qtvr_movie.h"
#include "app/shell/pictures/picture_layers.h"
#include "platform/bytes.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "platform/system/memory.h"
#include "viewpane/viewpane.h"

namespace {

constexpr int32_t kPixelBytes = 3;
constexpr int32_t kBandRows = 64; // few enough to stay in the cache
constexpr int32_t kWidestTile = 32767;
constexpr size_t kBytesBetweenReports = 4 << 20; // a slow card takes seconds for a large tile
constexpr uint64_t kMostPixelBytes = UINT32_MAX;

class TileCutter {
public:
    TileCutter(ZelObject picture, SIZE tile)
        : layer_(Send(picture, kPictureGetLayer, 1)), width_(PictureSize(picture).cx), tile_(tile),
          band_(size_t(tile.cy) * kBandRows * kPixelBytes + 1) {
        const size_t frameBytes = size_t(RowStride(tile.cx)) * tile.cy;
        ReserveInLargePages(frame_, frameBytes);
        frame_.resize(frameBytes);
    }

    // The first is the panorama's right end.
    std::span<const uint8_t> Cut(int32_t index) {
        RECT place = {};
        Send(layer_, kLayerGetRect, 0, &place);
        // Counted from the right, so the columns that the division leaves over stay at the left.
        // With a width of 2410 and tiles of 100 columns, tile 0 starts at 2310 and tile 23 at 10.
        const int32_t left = width_ - (index + 1) * tile_.cy - place.left;
        for (int32_t y = 0; y < tile_.cx; y += kBandRows) {
            const SIZE size = {tile_.cy, std::min(kBandRows, tile_.cx - y)};
            LayerBitsRecord rows{kBlockTopDown, band_.data(), RectAt({left, y - place.top}, size), kPixel24,
                                 size.cx * kPixelBytes};
            std::ranges::fill(band_, 0); // what was never written is not read either
            if (!Send(layer_, kLayerReadBits, 0, &rows))
                FailExport(kStringSaveFailed);
            // Picture row y becomes column y of the frame, so a band lands y pixels in from the
            // left.
            TurnBand(size, &frame_[y * kPixelBytes]);
        }
        // The next Cut overwrites these bytes, so they have to be used before it.
        return frame_;
    }

private:
    // Red comes first in a movie. Reordering the colours in a pass of its own would cost as much as turning.
    void TurnBand(SIZE size, uint8_t* target) const {
        for (int32_t x = size.cx - 1; x >= 0; x--, target += RowStride(tile_.cx)) {
            const uint8_t* from = &band_[x * kPixelBytes];
            for (int32_t y = 0; y < size.cy; y++) {
                // Blue, green, red and one more byte load as 0xBBGGRRxx. The shift leaves
                // 0x00BBGGRR, whose low three bytes lie in little-endian memory as red, green,
                // blue.
                const uint32_t redFirst = LoadBig32(from + y * size.cx * kPixelBytes) >> 8;
                std::memcpy(target + y * kPixelBytes, &redFirst, kPixelBytes);
            }
        }
    }

    ZelObject layer_;
    int32_t width_;
    SIZE tile_;
    std::vector<uint8_t> band_; // one byte longer than its pixels, which are loaded as words
    std::vector<uint8_t> frame_;
};

} // namespace

bool ExportQtvrMovie(ZelObject picture, const std::u16string& path) {
    return RunExport([&](ExportProgress& progress) { WriteQtvrMovie(picture, path, progress); });
}

void WriteQtvrMovie(ZelObject picture, const std::u16string& path, ExportProgress& progress) {
    const SIZE size = PictureSize(picture);
    const SIZE tile = {size.cy, size.cx / int32_t{kQtvrTileCount}};
    if (tile.cx > kWidestTile || uint64_t(size.cx) * size.cy * kPixelBytes > kMostPixelBytes)
        FailExport(kStringPanoramaTooLarge);
    // A picture of fewer than 24 columns gives tiles of 0 columns and ends here.
    if (tile.cx <= 0 || tile.cy <= 0)
        FailExport(kStringSaveFailed);
    CheckPathLength(path);

    TileCutter cutter(picture, tile);
    MovieTrack tiles = RawVideoTrack(tile, kQtvrTileCount);
    int percent = 0;
    tiles.sample = [&](uint32_t index) {
        percent = (index + 1) * 100 / kQtvrTileCount;
        progress.Set(percent);
        return cutter.Cut(index);
    };
    ExportFile file(path);
    FlattenMovie(BuildQtvrMovie(std::move(tiles)), [&](std::span<const uint8_t> bytes) {
        // A tile of 10 MiB goes out as 4, 4 and 2, and its percent is reported again after the
        // first two.
        for (; bytes.size() > kBytesBetweenReports; bytes = bytes.subspan(kBytesBetweenReports)) {
            file.Write(bytes.first(kBytesBetweenReports));
            progress.Set(percent);
        }
        file.Write(bytes);
    });
    file.PutInPlace();
}
