// Owners that free drawing objects and memory contexts, and a region as a list of rectangles.
#pragma once

#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/regions.h"

#include <memory>
#include <vector>

struct DrawingDeleter {
    void operator()(HGDIOBJ object) const { DeleteObject(object); }
    void operator()(HDC context) const { DeleteDC(context); }
};

// A pen, brush, font, bitmap, region or palette.
using DrawingObject = std::unique_ptr<PlatformDrawingObject, DrawingDeleter>;
using MemoryContext = std::unique_ptr<PlatformDeviceContext, DrawingDeleter>;

inline std::vector<RECT> RectanglesOf(HRGN region) {
    std::vector<std::byte> bytes(GetRegionData(region, 0, nullptr));
    auto* data = reinterpret_cast<RGNDATA*>(bytes.data());
    if (bytes.empty() || !GetRegionData(region, static_cast<DWORD>(bytes.size()), data))
        return {};
    const auto* first = reinterpret_cast<const RECT*>(data->Buffer);
    return {first, first + data->rdh.nCount};
}
