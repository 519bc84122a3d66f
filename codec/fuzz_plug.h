// For tests: what every fuzz target of a format does: open the bytes as a file and read all that is in it.
#pragma once

#include "codec/test_pictures.h"
#include "outside/zelsys/zelsys.h"

// Rows are handed over in buffers of exactly the size that the format asks for.
inline void FuzzRows(PlugInstance* plug, const ImageInfo& info, const RowFormat& rows) {
    // Widened before subtracting, since the edges come from the file and their difference may not
    // fit 32 bits.
    const int64_t width = int64_t{rows.rect.right} - rows.rect.left;
    const int64_t height = int64_t{rows.rect.bottom} - rows.rect.top;
    const int64_t rowBytes = width * info.bits / 8;
    if (width <= 0 || height <= 0 || rowBytes > 1 << 20 || rows.planeCount < 1 || rows.planeCount > 8)
        return;
    // Three rows for each plane and nothing spare, so a write past the third row leaves the
    // allocation.
    std::vector<std::vector<uint8_t>> buffers(rows.planeCount, std::vector<uint8_t>(3 * rowBytes));
    // Eight slots match the upper limit checked above; unused ones stay null.
    uint8_t* planes[8] = {};
    for (int i = 0; i < rows.planeCount; i++)
        planes[i] = buffers[i].data();
    const int64_t most = std::min<int64_t>(height, 1 + (1 << 18) / rowBytes);
    for (int64_t done = 0; done < most; done += 3) {
        // The last batch may be shorter: 7 rows go as 3, 3 and 1. A reader that moves fewer rows
        // than asked still counts as a full batch, so the loop ends.
        const int count = static_cast<int>(std::min<int64_t>(3, height - done));
        if (plug->readRows(plug, count, planes, static_cast<int32_t>(rowBytes)) <= 0)
            return;
    }
}

inline int FuzzPlug(GetPlugStructFunction getPlug, const uint8_t* data, size_t size) {
    BytesStream stream({data, data + size});
    PlugInstance* plug = getPlug(&stream, kPlugRead, kFormatAny);
    if (!plug)
        return 0;
    const auto ignore = [](int32_t id, int32_t length, const void* bytes, void*) {
        // The receiver's own.
        if (id == kItemThumbnail)
            zelHeapFree(nullptr, *static_cast<const HANDLE*>(bytes));
        if (id == kItemFlashPixFile)
            zelFileDelete(static_cast<const char16_t*>(bytes));
        // Touches every byte.
        static volatile uint8_t sum;
        // The volatile sum keeps the reads from being optimised away. For a thumbnail these are
        // the bytes of the handle, not the memory just freed.
        for (int32_t i = 0; i < length; i++)
            sum = sum + static_cast<const uint8_t*>(bytes)[i];
    };
    ImageInfo info{};
    // Plugs from MakePlug copy nothing into a record whose size is 4 or less.
    info.size = sizeof info;
    RowFormat rows{};
    rows.size = sizeof rows;
    if (plug->readInfo(plug, &info)) {
        if (plug->enumImageInfo)
            plug->enumImageInfo(plug, ignore, nullptr);
        if (plug->startReadImage && plug->startReadImage(plug, &rows))
            FuzzRows(plug, info, rows);
        // nextLayer comes before each layer except the first; 40 layers at most keep an input
        // short.
        for (int i = 0; i < std::min(info.layerCount, 40) && plug->startReadLayer; i++) {
            if (i > 0 && (!plug->nextLayer || !plug->nextLayer(plug)))
                break;
            if (plug->startReadLayer(plug, &rows))
                FuzzRows(plug, info, rows);
        }
    }
    plug->destroy(plug);
    return 0;
}
