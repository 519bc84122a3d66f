// Any bytes as a RAW file: it is opened and decoded.
#include "raw/raw.h"

namespace {

// A few bytes may truly describe a large picture, and working on that says nothing new.
constexpr int32_t kMostPixels = 1 << 20;

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const int32_t started = ispStartSDK();
    RawImageInfo info{};
    if (started != kIspOk || IspQueryImageInfo(data, size, &info) != kIspOk)
        return 0;
    if (int64_t{info.width} * info.height <= kMostPixels && IspQueryImageData(&info) == kIspOk)
        ispSetParamDefault(&info);
    ispDisposeRawImage(&info);
    return 0;
}
