/*
 * Decodes a JPEG or BMP picture out of memory and keeps it as a kernel object, whose handle the
 * two other functions look up again. The picture stays in 32-bit RGB at its own size, so a drawing
 * scales from the full picture and not from an earlier result.
 */
#include "platform/formats/picture_loader.h"

#include "platform/kernel/kernel_objects.h"
#include "platform/numbers.h"

#include <QBuffer>
#include <QImage>
#include <QImageReader>

#include <climits>
#include <cstring>

namespace {

struct PictureObject : KernelObject {
    QImage image;
};

} // namespace

HANDLE LoadPictureFromMemory(const void* data, size_t size) {
    // Wraps the caller's bytes without a copy, which suffices because decoding ends before the
    // return. Null data or more than INT_MAX bytes give an empty array, which has neither
    // signature and so ends as ERROR_INVALID_PARAMETER.
    const QByteArray bytes = data && size <= INT_MAX
                                 ? QByteArray::fromRawData(static_cast<const char*>(data), qsizetype(size))
                                 : QByteArray();
    const char* format = bytes.startsWith("\xFF\xD8") ? "jpg" : bytes.startsWith("BM") ? "bmp" : nullptr;
    auto picture = std::make_shared<PictureObject>();
    if (format) {
        QBuffer buffer;
        buffer.setData(bytes);
        QImageReader reader(&buffer, format);
        reader.setDecideFormatFromContent(false);
        picture->image = reader.read().convertToFormat(QImage::Format_RGB32);
    }
    if (picture->image.isNull()) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    return KeepObject(std::move(picture));
}

BOOL GetPictureSize(HANDLE handle, SIZE* size) {
    const auto picture = FindObjectOf<PictureObject>(handle);
    if (!picture || !size)
        return FALSE;
    *size = {picture->image.width(), picture->image.height()};
    return TRUE;
}

BOOL DrawPictureInto(HANDLE handle, void* rows, int width, int height) {
    const auto picture = FindObjectOf<PictureObject>(handle);
    if (!picture || !rows || width < 1 || height < 1)
        return FALSE;
    const QImage scaled =
        picture->image.scaled(width, height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
            .convertToFormat(QImage::Format_BGR888);
    if (scaled.isNull()) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return FALSE;
    }
    // At a width of 5 a row has 15 bytes of pixels and a stride of 16; the copy leaves the padding
    // byte as it was.
    const size_t stride = RowStride<size_t>(width);
    for (int y = 0; y < height; y++)
        std::memcpy(static_cast<char*>(rows) + y * stride, scaled.constScanLine(y), size_t(width) * 3);
    return TRUE;
}
