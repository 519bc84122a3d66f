// A JPEG file is read, as a picture and as a thumbnail, and gets a new description.
#include "codec/builtin_formats.h"
#include "codec/fuzz_plug.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    FuzzPlug(GetJpegPlug, data, size);

    BytesStream stream({data, data + size});
    if (PlugInstance* plug = GetJpegPlug(&stream, kPlugRead, kFormatAny)) {
        ImageInfo info{};
        info.size = sizeof info;
        info.width = info.height = 16;
        RowFormat rows{};
        rows.size = sizeof rows;
        if (plug->readThumbInfo(plug, &info) && plug->startReadImage(plug, &rows))
            FuzzRows(plug, info, rows);
        plug->destroy(plug);
    }

    // Two characters and a zero, two bytes without a meaning, and the type.
    constexpr int kDescription = 11006;
    const uint8_t text[] = {'o', 0, 'k', 0, 0, 0, 0, 0, 12, 0, 0, 0};
    PlugInstance* plug = GetJpegPlug(&stream, kPlugUpdate, kFormatAny);
    if (plug->createImage(plug, nullptr, nullptr)) {
        plug->addImageInfo(plug, kDescription, text, sizeof text);
        plug->startWriteImage(plug);
    }
    plug->destroy(plug);
    return 0;
}
