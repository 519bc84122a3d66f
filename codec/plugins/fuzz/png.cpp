#include "codec/bytes.h"
#include "codec/fuzz_plug.h"
#include "codec/plugins/pack.h"

#include <zlib.h>

// Chunks get the checksums that they need: otherwise hardly a changed file would be read at all.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::vector<uint8_t> file(data, data + size);
    for (size_t at = 8; at + 12 <= file.size();) {
        const size_t length = LoadBig32(&file[at]);
        if (length > file.size() - at - 12)
            break;
        const uint32_t sum = __builtin_bswap32(crc32(0, &file[at + 4], static_cast<uInt>(length + 4)));
        std::memcpy(&file[at + 8 + length], &sum, 4);
        at += 12 + length;
    }
    return FuzzPlug(GetPngPlug, file.data(), file.size());
}
