// Any bytes as a JPEG stream; their number chooses how far the picture may shrink, and a region of it.
#include "raw/jpeg/jpeg.h"

#include "raw/jpeg/decoder.h"

using namespace raw;

namespace {

// A few bytes may claim a large grey picture, and filling that says nothing new.
constexpr int64_t kMostPixels = 1 << 20;

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    jpeg::JpegDecoder decoder;
    if (!decoder.Open({data, size}) || int64_t{decoder.Frame().width} * decoder.Frame().height > kMostPixels)
        return 0;
    const int32_t choice = static_cast<int32_t>(size % 32);
    Buffer<uint8_t> pixels;
    int32_t width = choice, height = 1;
    DecodeJpegToBgr(data, size, &pixels, &width, &height);

    if (!decoder.SetDecodeScale(1 << choice % 4))
        return 0;
    for (const Rect wanted : {Rect{choice, 40, choice / 2, 40}, Rect{0, 9, 0, 9}}) {
        const Rect area = decoder.OutputRect(wanted);
        const int32_t stride = area.Width() * decoder.Frame().componentCount;
        std::vector<uint8_t> rows(size_t(stride) * area.Height());
        if (!decoder.DecodeJpegRegion(wanted, {rows.data(), {area.Width(), area.Height()}, stride}))
            std::abort();
    }
    return 0;
}
