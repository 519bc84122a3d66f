// Any bytes as a RAW file: it is opened, and gives its thumbnails and its developed picture.
#include "raw/raw.h"

namespace {

// A few bytes may truly describe a large picture, and working on that says nothing new.
constexpr int64_t kMostPixels = 1 << 16;

void QueryThumbnail(RawImageInfo& info, size_t choice) {
    constexpr decltype(&IspQueryThumbnail) kQueries[] = {IspQueryThumbnail, IspQueryThumbnailFromRaw,
                                                         IspQueryEmbedThumbnail, IspQueryAccurateThumbnail};
    uint8_t* picture = nullptr;
    int32_t width = 12, height = 9;
    kQueries[choice % (sizeof kQueries / sizeof *kQueries)](&info, &picture, &width, &height);
}

// The automatic values follow the file's colours wherever those lead.
void Develop(RawImageInfo& info, bool automatic) {
    if (IspQueryImageData(&info) != kIspOk || ispSetParamDefault(&info) != kIspOk)
        return;
    if (automatic) {
        ispSetParamTemperatureTint(&info, kIspWbAutomatic, 0, 0);
        ispSetParamExposure(&info, 0, 1);
        ispRegionWhiteBalance(&info, 2, 9, 3, 8);
    }
    ispConvertImage(&info);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const int32_t started = ispStartSDK();
    RawImageInfo info{};
    if (started != kIspOk || IspQueryImageInfo(data, size, &info) != kIspOk)
        return 0;
    if (int64_t{info.width} * info.height <= kMostPixels) {
        QueryThumbnail(info, size);
        Develop(info, size % 3 == 0);
    }
    ispDisposeRawImage(&info);
    return 0;
}
