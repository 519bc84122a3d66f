// The moving dashes around a selection.
#include "imaging/composition.h"
#include "imaging/layer_drawing.h"
#include "imaging/view.h"

#include <array>

namespace {

// With this mode a call leaves the view's phase alone; any other value moves the dashes on by one
// pixel.
constexpr int32_t kStandStill = 2;
// AND with white and OR with black leave the screen as it is, so index 0 gets those colours and
// only the dashes show. Black under AND and white under OR hide whatever was there, so older
// dashes need no erasing.
constexpr uint32_t kAnd = 0x8800C6, kOr = 0xEE0086;

// The selection at the view's zoom, a byte a pixel, over an area in zoomed picture coordinates.
Owned<CLayer> ZoomedSelection(CLayer& selection, const RECT& area, ZoomFactor zoom) {
    auto drawn = CLayer::Make(area);
    drawn->bitsPerPixel = kPixel8;
    // One block spans the whole area, so ShowOutline can lock cell 0 and find every pixel in it.
    drawn->blockWidth = WidthOf(area);
    drawn->blockHeight = HeightOf(area);
    // Whatever DrawLayer does not reach has to count as unselected.
    drawn->FillPixels(drawn->Bounds(), 0);
    DrawLayer(selection, *drawn, &area, zoom, 0);
    return drawn;
}

// Which edges of the view cut the selection off: it gets a line there.
struct CutEdges {
    bool left, top, right, bottom;
};

// Marks a pixel of 127 or more when one of its four neighbours is below 127: 127 beside 126 is
// marked, 127 beside 127 is not. The outermost rows and columns are left out of this test because
// their neighbours would lie beyond the block.
Owned<CBlock> OutlineOf(const CBlock& selected, const CutEdges& edges) {
    const int32_t width = WidthOf(selected.rect), height = HeightOf(selected.rect);
    auto outline = CBlock::MakeFor(selected.rect, kPixel8);
    const auto at = [&](int32_t x, int32_t y) { return *selected.Pixel(x, y); };
    const auto draw = [&](int32_t x, int32_t y) { *outline->Pixel(x, y) = 255; };
    for (int32_t y = 1; y < height - 1; ++y)
        for (int32_t x = 1; x < width - 1; ++x)
            if (at(x, y) > 126 &&
                (at(x - 1, y) < 127 || at(x + 1, y) < 127 || at(x, y - 1) < 127 || at(x, y + 1) < 127))
                draw(x, y);
    // Along a cut edge any value above 0 draws, not just 127 and more.
    for (int32_t y = 0; y < height; ++y) {
        if (edges.left && at(0, y))
            draw(0, y);
        if (edges.right && at(width - 1, y))
            draw(width - 1, y);
    }
    for (int32_t x = 0; x < width; ++x) {
        if (edges.top && at(x, 0))
            draw(x, 0);
        if (edges.bottom && at(x, height - 1))
            draw(x, height - 1);
    }
    return outline;
}

// Every other four diagonals of the outline. The colours are those of index 0 and 255.
void ShowDashes(HDC device, const RECT& destination, const CBlock& outline, int32_t phase, uint8_t rest,
                uint8_t dash, uint32_t operation) {
    auto dashes = CBlock::MakeFor(outline.rect, kPixel8);
    // With phase 0, row 0 keeps x = 0 to 3 and drops 4 to 7; with phase 1 it keeps 0 to 2 and 7.
    // Raising the phase by one thus moves the dashes one pixel to the left.
    for (int32_t y = 0; y < HeightOf(outline.rect); ++y)
        for (int32_t x = 0; x < WidthOf(outline.rect); ++x)
            *dashes->Pixel(x, y) = (x + y + phase) % 8 < 4 ? *outline.Pixel(x, y) : 0;
    std::array<PaletteColor, 256> palette{};
    palette[0] = {rest, rest, rest, 0};
    palette[255] = {dash, dash, dash, 0};
    zelDisplayBitmapEx(device, &destination, dashes->data, &dashes->rect, &dashes->rect, kPixel8,
                       palette.data(), operation, 1);
}

void ShowOutline(CView& view, CLayer& selection, HDC device, const RECT& area, int32_t mode) {
    // ToView takes the scroll off; adding it again gives zoomed picture coordinates, the space
    // that DrawLayer is asked for.
    const RECT zoomed = Moved(view.ToView(selection.rect), view.scroll.x, view.scroll.y);
    RECT part = Intersect(Moved(area, view.scroll.x, view.scroll.y), zoomed);
    if (IsEmpty(part))
        return;
    // The margin brings in unselected pixels around the selection, which its border pixels are
    // compared with, and makes up for the outermost ring that OutlineOf does not test.
    zelRectInflate(&part, 2, 2);
    const auto drawn = ZoomedSelection(selection, part, view.zoom);
    const LockedBlock selected = drawn->Data()->Lock(0);
    if (!selected || !selected->data)
        throw CodedError(kImagingFloat);
    // A negative scroll puts the picture's left or top edge inside the view, so the view does not
    // cut the selection there.
    const RECT bounds = view.Bounds();
    const auto outline = OutlineOf(*selected, {area.left == bounds.left && view.scroll.x >= 0,
                                               area.top == bounds.top && view.scroll.y >= 0,
                                               area.right == bounds.right, area.bottom == bounds.bottom});
    const RECT destination = Moved(part, view.rect.left - view.scroll.x, view.rect.top - view.scroll.y);
    // Black dashes go where the phase puts them, white ones four diagonals further. Standing still
    // at phase 2, the diagonals with (x + y) % 8 of 6, 7, 0 and 1 turn black and 2 to 5 white.
    if (view.outlinePhase != 0)
        ShowDashes(device, destination, *outline, view.outlinePhase, 255, 0, kAnd);
    if (mode != kStandStill)
        view.outlinePhase = (view.outlinePhase + 1) % 8;
    ShowDashes(device, destination, *outline, (view.outlinePhase + 4) % 8, 0, 255, kOr);
}

} // namespace

// Null for the update means the whole view. The answer is 1 as well when there is no picture, no
// selection or nothing to update.
int32_t zelShowSelection(HANDLE view, HDC device, const RECT* update, int32_t mode) {
    auto found = Find<CView>(view);
    if (!found)
        return kImagingNotMade;
    return AnswerOr(1, [&] {
        const RECT area = Intersect(update ? *update : found->Bounds(), found->Bounds());
        const CPicture* picture = found->Picture();
        CLayer* selection = picture ? Find<CLayer>(picture->selection) : nullptr;
        if (selection && !IsEmpty(area))
            ShowOutline(*found, *selection, device, area, mode);
        return 1;
    });
}
