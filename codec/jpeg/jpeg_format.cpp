/*
 * Picks the reader, writer or updater for a JPEG stream and describes the format to those who list
 * it. Another format, an unknown mode or a stream to read that lacks the start marker gives a null
 * pointer.
 */
#include "codec/jpeg/jpeg_format.h"

#include "codec/builtin_formats.h"
#include "codec/bytes.h"
#include "codec/format_plug.h"

PlugInstance* GetJpegPlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    if (format != kFormatAny && format != kFormatJpeg)
        return nullptr;
    switch (mode) {
    case kPlugRead:
        return BeginsWith(stream, "\xFF\xD8", 2) ? MakeJpegReader(stream) : nullptr;
    case kPlugCreate:
        return MakeJpegWriter(stream);
    case kPlugUpdate:
        // The first bytes aren't looked at here, so refusing a file of another format is left to
        // the updater.
        return stream ? MakeJpegUpdater(stream) : nullptr;
    default:
        return nullptr;
    }
}

int32_t GetJpegPlugInfo(PlugInfo* info) {
    static constexpr PlugInfo kInfo = {sizeof(PlugInfo),
                                       1,
                                       kFormatJpeg,
                                       0,
                                       1,
                                       1,
                                       {1, 1, 0, 0},
                                       u"JPEG(*.JPEG;*.JPE;*.JPG;*.JIF;*.JFIF)",
                                       u"*.JPEG;*.JPE;*.JPG;*.JIF;*.JFIF"};
    return CopyPlugInfo(kInfo, info);
}
