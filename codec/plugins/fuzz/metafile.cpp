#include "codec/fuzz_plug.h"
#include "codec/plugins/pack.h"

// Windows metafiles come from the stream; enhanced ones are opened by their path.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const auto getNamed = [](ZelIOStream* stream, int32_t mode, int32_t format) {
        static_cast<BytesStream*>(stream)->name = u"/nowhere/a.wmf";
        return GetMetafilePlug(stream, mode, format);
    };
    return FuzzPlug(getNamed, data, size);
}
