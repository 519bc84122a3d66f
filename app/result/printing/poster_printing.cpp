/*
 * Prints a poster as one job with a page for each sheet. PrintPoster starts the job and has
 * PosterJob fill the pages in turn: first the picture, cell by cell through one reused memory
 * block, then the texts over it. The first outcome other than kPrinted stops the loop and is
 * carried up to PrintPoster, which alone ends the job, so a page that failed is left unfinished by
 * the code below it.
 */
#include "app/result/printing/poster_printing.h"

#include "app/shell/base/strings.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/pictures/heap_dib.h"
#include "app/view/overlays/gdi_renderer.h"
#include "app/view/overlays/text_overlay.h"
#include "outside/zelsys/zelsys.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/numbers.h"
#include "platform/printing/printers.h"
#include "platform/rects.h"
#include "print/print.h"
#include "viewpane/viewpane.h"

namespace {

// In pixels of the picture. Each cell is printed over the edge of the one before it, so that no paper shows
// between them.
constexpr int32_t kCellStep = 400;
// Has to stay a multiple of four: rows of a DIB are padded to four bytes, and the block for a cell
// has no room for padding. 404 pixels take 1212 bytes, which need none.
constexpr int32_t kCellSide = 404;
constexpr int32_t kPixelBytes = 3;

// Holds references to the arguments of PrintPoster and must not outlive that call. It is filled by
// position, so the order of the public members matters.
class PosterJob {
public:
    CPrintDesk& desk;
    const Poster& poster;
    ZelObject picture;
    const CResultDoc& document;
    const std::function<bool(int)>& isCancelled;
    HeapBlock cell{sizeof(BITMAPINFOHEADER) + size_t{kCellSide} * kCellSide * kPixelBytes};

    PrintOutcome PrintSheet(int32_t sheet) const;

private:
    PrintOutcome PrintPart(int32_t sheet) const;
    bool ReadCell(const RECT& pixels) const;
    void PaintFrame(const RECT& pixels, uint8_t* rows, size_t stride) const;
    bool PrintTextItem(const TextItem& item, int32_t sheet) const;
};

PrintOutcome PosterJob::PrintSheet(int32_t sheet) const {
    if (!desk.StartPage())
        return PrintOutcome::kFailed;
    if (const PrintOutcome outcome = PrintPart(sheet); outcome != PrintOutcome::kPrinted)
        return outcome;
    for (const TextItem& item : document.Items()) {
        // Texts come after the picture, or its cells would cover them.
        if (!item.text.empty() && !IsPlaceholder(item) && !PrintTextItem(item, sheet))
            return PrintOutcome::kFailed;
    }
    return desk.EndPage() ? PrintOutcome::kPrinted : PrintOutcome::kFailed;
}

PrintOutcome PosterJob::PrintPart(int32_t sheet) const {
    const RECT part = poster.PartOnSheet(sheet);
    const auto across = static_cast<int32_t>(DivideUp(WidthOf(part), kCellStep));
    const auto cells = static_cast<int32_t>(across * DivideUp(HeightOf(part), kCellStep));
    for (int32_t i = 0; i < cells; i++) {
        // Each sheet counts for an equal share, however many cells it has. On the second of two
        // sheets, the third of six cells reports 100 * (6 + 3) / 12 = 75.
        if (isCancelled(100 * (sheet * cells + i + 1) / (poster.SheetCount() * cells)))
            return PrintOutcome::kCancelled;
        // A part 1000 pixels wide gives three cells, from 0 to 404, 400 to 804 and 800 to 1000,
        // the last one cut by the part's edge.
        const POINT corner = {part.left + i % across * kCellStep, part.top + i / across * kCellStep};
        const RECT pixels = Intersect(RectAt(corner, {kCellSide, kCellSide}), part);
        const RECT place = poster.PlaceOnSheet(pixels, sheet);
        // A cell that rounds to no dots at all is passed over and does not count as a failure.
        if (!IsEmpty(place) && !(ReadCell(pixels) && desk.PrintOneCell(place, cell.Handle(), 0)))
            return PrintOutcome::kFailed;
    }
    return PrintOutcome::kPrinted;
}

// Fills the block with a header and the rows after it, ready for PrintOneCell. The pixels must not
// be empty, because the height less one is taken as an unsigned number; PrintPart sees to that.
bool PosterJob::ReadCell(const RECT& pixels) const {
    HeapLock lock(nullptr, cell.Handle());
    if (!lock)
        return false;
    lock.SetChanged();
    BITMAPINFOHEADER& header = *lock.As<BITMAPINFOHEADER>() = {};
    InitBitmapInfoHeader(header, WidthOf(pixels), HeightOf(pixels), kPixel24);
    uint8_t* rows = lock.As<uint8_t>() + sizeof header;
    const size_t stride = RowStride(WidthOf(pixels), kPixel24);
    const LayerBitsRecord record = {.data = rows, .rect = pixels, .stride = static_cast<int32_t>(stride)};
    if (!Send(picture, kPictureReadBits, 0, &record))
        return false;
    // The frame goes in while the rows still run from top to bottom, as its bands do. The swaps
    // then turn them into the bottom-up order of a DIB: with 404 rows, 0 changes places with 403,
    // and 201 with 202.
    PaintFrame(pixels, rows, stride);
    for (size_t top = 0, bottom = HeightOf(pixels) - 1; top < bottom; top++, bottom--)
        std::swap_ranges(rows + top * stride, rows + (top + 1) * stride, rows + bottom * stride);
    return true;
}

// Into the cell: as a layer, the frame would take memory in proportion to the picture.
void PosterJob::PaintFrame(const RECT& pixels, uint8_t* rows, size_t stride) const {
    if (document.FrameStyle() == 0)
        return;
    const COLORREF color = document.FrameColor();
    // Blue comes first in the memory of a 24-bit DIB.
    const uint8_t bytes[kPixelBytes] = {GetBValue(color), GetGValue(color), GetRValue(color)};
    for (const RECT& band : BandsOfFrame(poster.picture, document.FrameMargins())) {
        const RECT inside = Moved(Intersect(band, pixels), -pixels.left, -pixels.top);
        for (int32_t y = inside.top; y < inside.bottom; y++) {
            for (int32_t x = inside.left; x < inside.right; x++)
                std::ranges::copy(bytes, rows + y * stride + x * kPixelBytes);
        }
    }
}

// Draws the item on whichever sheet is asked for, without testing whether it reaches there. The
// clip cuts it to the picture and the printable part, so a text across a seam comes out in pieces
// that join.
bool PosterJob::PrintTextItem(const TextItem& item, int32_t sheet) const {
    constexpr ARGB kOpaque = 0xFF000000;
    const RECT place = poster.PlaceOnSheet(RectAt({item.x, item.y}, {}), sheet);
    // Dots per pixel of the picture: 600 dots per inch at a resolution of 150 make the text four
    // times as large.
    const TextItemStyle style(item, 1.0 * poster.sheet.dotsPerInch.cy / poster.resolution);
    GpSolidFill* brush = nullptr;
    GdipCreateSolidFill(
        kOpaque | GetRValue(item.color) << 16 | GetGValue(item.color) << 8 | GetBValue(item.color), &brush);
    PrintTextSpec spec = {
        .context = desk.GetPrinterDC(),
        .printArea = poster.sheet.printArea,
        .resolution = poster.sheet.dotsPerInch,
        .clip = Intersect(poster.PlaceOnSheet(RectAt({}, poster.picture), sheet), poster.sheet.printArea),
        .text = item.text,
        .font = style.font,
        .x = static_cast<float>(place.left),
        .y = static_cast<float>(place.top),
        .format = style.format,
        .brush = brush};
    desk.GetMargin(&spec.userOffsets.x, &spec.userOffsets.y, 0);
    const GpStatus status = CGdiRenderer::DrawTextItem(spec);
    GdipDeleteBrush(brush);
    return status == Ok;
}

} // namespace

PrintOutcome PrintPoster(CPrintDesk& desk, const Poster& poster, ZelObject picture,
                         const CResultDoc& document, const std::function<bool(int)>& isCancelled) {
    const PosterJob job = {desk, poster, picture, document, isCancelled};
    PrintOutcome outcome = PrintOutcome::kFailed;
    // The outcome is written from inside this call and read right after it, so RunAside has to
    // finish the work before it returns.
    LongWork(kStringPrinting).RunAside([&] { // a print server may be slow to answer
        if (desk.StartPrint(GetSkinString(kStringPanorama).c_str()))
            outcome = PrintOutcome::kPrinted;
    });
    desk.SetPrintMode(0);
    for (int32_t sheet = 0; sheet < poster.SheetCount() && outcome == PrintOutcome::kPrinted; sheet++)
        outcome = job.PrintSheet(sheet);
    // Catches a cancel that came after the last cell was begun.
    if (outcome == PrintOutcome::kPrinted && isCancelled(100))
        outcome = PrintOutcome::kCancelled;
    if (outcome != PrintOutcome::kPrinted) {
        desk.EndPrint(1);
        return outcome;
    }
    bool goesOn = true; // while a slow server takes the job
    // Once false, goesOn stays false and isCancelled is not asked again. It matters only if
    // EndPrint fails: it then tells a cancel from a failure, while a job that ended well counts as
    // printed.
    WatchPrintJob(desk.GetPrinterDC(), [&] { return goesOn = goesOn && !isCancelled(100); });
    return desk.EndPrint(0) ? outcome : goesOn ? PrintOutcome::kFailed : PrintOutcome::kCancelled;
}
