// Adding, subtracting and intersecting selections. What is partly selected stays so.
#include "ops/selection/masks.h"

using namespace ops;

namespace {

template <class Formula>
OwnedLayer Combined(HANDLE first, HANDLE second, const RECT& rect, Formula formula) {
    CheckLayer(first, kSelectionFormats);
    CheckLayer(second, kSelectionFormats);
    const SelectionReader reader(second, rect);
    return MapSelection(first, rect, {}, [&](const Pixels& block) {
        const PixelBuffer others = reader.Fetch(block.rect);
        const uint8_t* other = others.data;
        block.ForEachPixel([&](uint8_t* value) { *value = static_cast<uint8_t>(formula(*value, *other++)); });
    });
}

RECT ContentBoundsOfBlock(const Pixels& block) {
    RECT bounds{};
    for (int32_t y = block.rect.top; y < block.rect.bottom; ++y) {
        const uint8_t* row = block.Row(y);
        int32_t first = 0, end = block.Width();
        while (first < end && !row[first])
            ++first;
        while (first < end && !row[end - 1])
            --end;
        bounds = Unite(bounds, {block.rect.left + first, y, block.rect.left + end, y + 1});
    }
    return bounds;
}

// Null when nothing is selected.
OwnedLayer TrimMaskToContent(HANDLE mask) {
    CheckLayer(mask, kSelectionFormats);
    PerCore<RECT> found;
    ScanBlocks(mask, {}, [&](const Pixels& block) {
        found.Use([&](RECT& bounds) { bounds = Unite(bounds, ContentBoundsOfBlock(block)); });
    });
    RECT content{};
    for (const RECT& bounds : found.All())
        content = Unite(content, bounds);
    if (IsEmpty(content))
        return {};
    const RECT rect = RectOf(mask);
    return MapSelection(mask, Moved(content, rect.left, rect.top), {}, [](const Pixels&) {});
}

OwnedLayer Combination(HANDLE current, HANDLE other, int32_t combination) {
    const RECT shared = Intersect(RectOf(current), RectOf(other));
    const auto copy = [&] { return OwnedLayer(zelCloneLayer(current, 1, nullptr)); };
    switch (combination) {
    case kMasksAdd:
        if (!other)
            return copy();
        return Combined(current, other, Unite(RectOf(current), RectOf(other)),
                        [](int32_t a, int32_t b) { return UnionOf(a, b); });
    case kMasksSubtract:
        if (IsEmpty(shared))
            return copy();
        return TrimMaskToContent(Combined(current, other, RectOf(current), [](int32_t a, int32_t b) {
            return a * (kSelected - b) / kSelected;
        }));
    case kMasksIntersect:
        if (IsEmpty(shared))
            return {};
        return Combined(current, other, shared, [](int32_t a, int32_t b) { return a * b / kSelected; });
    }
    return {};
}

} // namespace

HANDLE zopSelectOperation(HANDLE current, HANDLE other, int32_t combination) {
    if (combination == kMasksReplace || (combination == kMasksAdd && !current))
        return other;
    return Operation([&] { return Combination(current, other, combination); });
}

HANDLE zopSelectBounding(HANDLE selection) {
    return Operation([&] { return TrimMaskToContent(selection); });
}
