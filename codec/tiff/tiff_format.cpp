/*
 * Hands out the TIFF reader or writer for a mode, or null when another format is asked for, and
 * copies out the description of the format with its file patterns.
 */
#include "codec/tiff/tiff_format.h"

#include "codec/builtin_formats.h"
#include "codec/format_plug.h"

PlugInstance* GetTiffPlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    if (format != kFormatAny && format != kFormatTiff)
        return nullptr;
    // Reading needs a stream to look into.
    if (mode == kPlugRead)
        return stream ? MakeTiffReader(stream) : nullptr;
    return MakeTiffWriter(stream, mode);
}

int32_t GetTiffPlugInfo(PlugInfo* info) {
    static constexpr PlugInfo kInfo = {
        sizeof(PlugInfo), 1, kFormatTiff, 0, 1, 1, {1, 1, 1, 1}, u"TIFF(*.TIF;*.TIFF)", u"*.TIF;*.TIFF"};
    return CopyPlugInfo(kInfo, info);
}
