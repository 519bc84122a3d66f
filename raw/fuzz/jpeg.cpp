// Any bytes as a JPEG stream; their number chooses how far the picture may shrink.
#include "raw/jpeg/jpeg.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    raw::Buffer<uint8_t> pixels;
    int32_t width = static_cast<int32_t>(size % 32), height = 1;
    raw::DecodeJpegToBgr(data, size, &pixels, &width, &height);
    return 0;
}
