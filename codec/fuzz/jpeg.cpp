#include "codec/builtin_formats.h"
#include "codec/fuzz_plug.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return FuzzPlug(GetJpegPlug, data, size);
}
