// Adding, subtracting and intersecting selections. What is partly selected stays so.
#include "ops/selection/masks.h"
#include "ops/selection/selection.h"

using namespace ops;

namespace {

// `block` holds the first selection's values.
template <class Formula>
void CombineBlock(const Pixels& block, const SelectionReader& second, Formula formula) {
    // Fetched for the same rectangle, so one pointer can run along with ForEachPixel. This relies
    // on the buffer having no padding between rows.
    const PixelBuffer others = second.Fetch(block.rect);
    const uint8_t* other = others.data;
    block.ForEachPixel([&](uint8_t* value) { *value = static_cast<uint8_t>(formula(*value, *other++)); });
}

template <class Formula>
OwnedLayer Combined(ZelLayer* first, ZelLayer* second, const RECT& rect, Formula formula) {
    CheckLayer(first, kSelectionFormats);
    CheckLayer(second, kSelectionFormats);
    // The reader is given the same rectangle as MapSelection, so that a block's coordinates mean
    // the same place in both selections.
    const SelectionReader reader(second, rect);
    return MapSelection(first, rect, {}, [&](const Pixels& block) { CombineBlock(block, reader, formula); });
}

// A value other than 0 counts, however weak. The row 0, 0, 5, 0, 7, 0 gives columns 2 to 5, the
// end not included. An empty row ends with `first` equal to `end`, a box without width that must
// add nothing to the union.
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

// In the picture: the box around what is still selected after `lower` has had a copy of each block.
RECT ContentRect(ZelLayer* mask, const PixelWork& lower) {
    CheckLayer(mask, kSelectionFormats);
    // Each core widens a box of its own, so blocks need not wait for one another; the boxes are
    // joined after the scan.
    PerCore<RECT> found;
    ScanBlocks(mask, {}, [&](const Pixels& block) {
        lower(block);
        found.Use([&](RECT& bounds) { bounds = Unite(bounds, ContentBoundsOfBlock(block)); });
    });
    RECT content{};
    for (const RECT& bounds : found.All())
        content = Unite(content, bounds);
    // Blocks are counted from the mask's corner, so the box is moved to the mask's place in the
    // picture.
    const RECT rect = RectOf(mask);
    return Moved(content, rect.left, rect.top);
}

// These two answer null when nothing is selected.
OwnedLayer TrimMaskToContent(ZelLayer* mask) {
    // Leaves the values alone: the mask is measured as it is and then copied as it is, only
    // smaller.
    const auto keep = [](const Pixels&) {};
    const RECT content = ContentRect(mask, keep);
    return IsEmpty(content) ? OwnedLayer() : MapSelection(mask, content, {}, keep);
}

// Measures first, so that the untrimmed difference is never held.
OwnedLayer Difference(ZelLayer* first, ZelLayer* second) {
    CheckLayer(second, kSelectionFormats);
    // Full selection in `b` clears `a`, none leaves it, and half of it about halves it. The
    // division cuts down, so faint remains can become 0 and fall outside the measured box.
    const auto without = [](int32_t a, int32_t b) { return a * (kSelected - b) / kSelected; };
    const SelectionReader reader(second, RectOf(first));
    const RECT content =
        ContentRect(first, [&](const Pixels& block) { CombineBlock(block, reader, without); });
    // The formula runs a second time, now for the content alone. Combined makes a reader of its
    // own because positions now count from the content's corner.
    return IsEmpty(content) ? OwnedLayer() : Combined(first, second, content, without);
}

OwnedLayer Combination(ZelLayer* current, ZelLayer* other, int32_t combination) {
    const RECT shared = Intersect(RectOf(current), RectOf(other));
    // Where nothing changes, the answer is still a new layer, separate from `current`.
    const auto copy = [&] { return Made(zelCloneLayer(current, 1, nullptr)); };
    switch (combination) {
    case kMasksAdd:
        if (!other)
            return copy();
        return Combined(current, other, Unite(RectOf(current), RectOf(other)),
                        [](int32_t a, int32_t b) { return UnionOf(a, b); });
    // Without overlap there is nothing to take away, and the copy keeps its full rectangle. Only a
    // real difference is trimmed.
    case kMasksSubtract:
        if (IsEmpty(shared))
            return copy();
        return Difference(current, other);
    // Values are multiplied as shares of kSelected, so two half selections leave about a quarter.
    // Without overlap the answer is null.
    case kMasksIntersect:
        if (IsEmpty(shared))
            return {};
        return Combined(current, other, shared, [](int32_t a, int32_t b) { return a * b / kSelected; });
    }
    // An unknown combination gives null as well.
    return {};
}

} // namespace

ZelLayer* zopSelectOperation(ZelLayer* current, ZelLayer* other, int32_t combination) {
    // Here the caller gets `other` itself and not a copy, so the result and the argument are one
    // layer and must not be released twice.
    if (combination == kMasksReplace || (combination == kMasksAdd && !current))
        return other;
    return Operation([&] { return Combination(current, other, combination); });
}

// The result is a new layer cut to the selected part, or null if that is empty; the selection
// passed in is only read.
ZelLayer* zopSelectBounding(ZelLayer* selection) {
    return Operation([&] { return TrimMaskToContent(selection); });
}
