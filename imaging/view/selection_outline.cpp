// The moving dashes around a selection.
#include "imaging/render/layer_drawing.h"
#include "imaging/view/view.h"
#include "platform/vector_code.h"

#include <array>

namespace {

// In this mode the phase stays put, so repeated calls draw the same dashes.
constexpr int32_t kStandStill = 2;
constexpr uint32_t kAnd = 0x8800C6, kOr = 0xEE0086;

// The selection at the view's zoom, a byte a pixel, over an area in zoomed picture coordinates.
Owned<CLayer> ZoomedSelection(CLayer& selection, const RECT& area, ZoomFactor zoom) {
    auto drawn = CLayer::Make(area);
    drawn->bitsPerPixel = kPixel8;
    // One block as large as the area, so that the Lock(0) in ShowOutline reaches the whole
    // selection.
    drawn->blockWidth = WidthOf(area);
    drawn->blockHeight = HeightOf(area);
    // Pixels that the selection does not reach must read as unselected.
    drawn->FillPixels(drawn->Bounds(), 0);
    DrawLayer(selection, *drawn, &area, zoom, 0);
    return drawn;
}

// Which edges of the view cut the selection off: it gets a line there.
struct CutEdges {
    bool left, top, right, bottom;
};

// Selected pixels with a neighbour that is not.
VECTOR_CODE void FindEdges(const uint8_t* row, ptrdiff_t step, int32_t width, uint8_t* edges) {
    // The outermost columns have no neighbour on one side and are left out, as are the first and
    // last rows in OutlineOf.
    for (int32_t x = 1; x < width - 1; ++x) {
        const uint8_t beside = std::min(row[x - 1], row[x + 1]),
                      across = std::min(row[x - step], row[x + step]);
        // 127 and above counts as selected. A pixel of 255 beside 255, 255, 255 and 0 is an edge,
        // since the least of the four is below 127.
        edges[x] = row[x] > 126 && std::min(beside, across) < 127 ? 255 : 0;
    }
}

Owned<CBlock> OutlineOf(const CBlock& selected, const CutEdges& edges) {
    const int32_t width = WidthOf(selected.rect), height = HeightOf(selected.rect);
    auto outline = CBlock::MakeFor(selected.rect, kPixel8);
    for (int32_t y = 1; y < height - 1; ++y)
        FindEdges(selected.Row(y), selected.RowStep(), width, outline->Row(y));
    // Along a cut the neighbours do not matter, and a pixel with any value but 0 is drawn, not
    // just those from 127 up.
    const auto follow = [&](int32_t x, int32_t y) {
        if (*selected.Pixel(x, y))
            *outline->Pixel(x, y) = 255;
    };
    for (int32_t y = 0; y < height; ++y) {
        if (edges.left)
            follow(0, y);
        if (edges.right)
            follow(width - 1, y);
    }
    for (int32_t x = 0; x < width; ++x) {
        if (edges.top)
            follow(x, 0);
        if (edges.bottom)
            follow(x, height - 1);
    }
    return outline;
}

// Both inputs hold only 0 or 255, so the result does too and can index the two colours of the
// palette.
VECTOR_CODE void KeepDashes(const uint8_t* outline, const uint8_t* pattern, int32_t width, uint8_t* dashes) {
    for (int32_t x = 0; x < width; ++x)
        dashes[x] = outline[x] & pattern[x];
}

// Every other four diagonals of the outline. The colours are those of index 0 and 255.
void ShowDashes(HDC device, const RECT& destination, const CBlock& outline, int32_t phase, uint8_t rest,
                uint8_t dash, uint32_t operation) {
    const int32_t width = WidthOf(outline.rect);
    // Eight more than the width, since a row may start reading up to 7 pixels in.
    std::vector<uint8_t> pattern(size_t(width) + 8);
    for (size_t x = 0; x < pattern.size(); ++x)
        pattern[x] = x % 8 < 4 ? 255 : 0;
    auto dashes = CBlock::MakeFor(outline.rect, kPixel8);
    // Each row starts one pixel further in the pattern, which makes the dashes slant. With phase
    // 3, row 6 starts at 9 % 8 = 1 and so has three set pixels, four clear ones and then set ones
    // again.
    for (int32_t y = 0; y < HeightOf(outline.rect); ++y)
        KeepDashes(outline.Row(y), &pattern[(y + phase) % 8], width, dashes->Row(y));
    std::array<PaletteColor, 256> palette{};
    palette[0] = {rest, rest, rest, 0};
    palette[255] = {dash, dash, dash, 0};
    zelDisplayBitmapEx(device, &destination, dashes->data, &dashes->rect, &dashes->rect, kPixel8,
                       palette.data(), operation, 1);
}

void ShowOutline(CView& view, CLayer& selection, HDC device, const RECT& area, int32_t mode) {
    // ToView answers in view coordinates; adding the scroll gives zoomed picture coordinates.
    const RECT zoomed = Moved(view.ToView(selection.rect), view.scroll.x, view.scroll.y);
    RECT part = Intersect(Moved(area, view.scroll.x, view.scroll.y), zoomed);
    if (IsEmpty(part))
        return;
    // Grown only after the test for emptiness, which it would defeat. The margin gives the pixels
    // at the border of the area real neighbours, so that a partial update draws no false edges
    // there.
    zelRectInflate(&part, 2, 2);
    const auto drawn = ZoomedSelection(selection, part, view.zoom);
    const LockedBlock selected = drawn->Data()->Lock(0);
    if (!selected || !selected->data)
        throw CodedError(kImagingFloat);
    // A side counts as cut only if the area reaches it, so an update in the middle of the view
    // gets no lines. With a negative scroll the picture starts inside the view, and nothing is cut
    // at the left or top.
    const RECT bounds = view.Bounds();
    const auto outline = OutlineOf(*selected, {area.left == bounds.left && view.scroll.x >= 0,
                                               area.top == bounds.top && view.scroll.y >= 0,
                                               area.right == bounds.right, area.bottom == bounds.bottom});
    const RECT destination = Moved(part, view.rect.left - view.scroll.x, view.rect.top - view.scroll.y);
    // Black dashes go on with AND, where white leaves the window as it is; white ones follow with
    // OR, where black does. Four steps of phase put the white into the gaps of the black.
    if (view.outlinePhase != 0)
        ShowDashes(device, destination, *outline, view.outlinePhase, 255, 0, kAnd);
    if (mode != kStandStill)
        view.outlinePhase = (view.outlinePhase + 1) % 8;
    ShowDashes(device, destination, *outline, (view.outlinePhase + 4) % 8, 0, 255, kOr);
}

} // namespace

int32_t zelShowSelection(ZelView* view, HDC device, const RECT* update, int32_t mode) {
    auto found = Find<CView>(view);
    if (!found)
        return kImagingNotMade;
    return AnswerOr(1, [&] {
        // The update is in view coordinates; null stands for the whole view.
        const RECT area = Intersect(update ? *update : found->Bounds(), found->Bounds());
        const CPicture* picture = found->Picture();
        CLayer* selection = picture ? Find<CLayer>(picture->selection) : nullptr;
        if (selection && !IsEmpty(area))
            ShowOutline(*found, *selection, device, area, mode);
        return 1;
    });
}
