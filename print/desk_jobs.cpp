// The desk: jobs, their pages, and drawing on them.
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/shapes.h"
#include "platform/drawing/smooth_images.h"
#include "platform/errors.h"
#include "platform/numbers.h"
#include "print/cell_bitmap.h"
#include "print/core.h"

#include <algorithm>

using namespace printdesk;

namespace {

template <class Object>
using Owned = std::unique_ptr<Object, GpStatus (*)(Object*)>;

// Turns a failed call into an exception, so the functions that use it are called inside AnswerOr
// or Answer.
void Check(GpStatus status) {
    if (status != Ok)
        throw CodedError(status);
}

Owned<GpGraphics> GraphicsOn(HDC context) {
    GpGraphics* made = nullptr;
    Check(GdipCreateFromHDC2(context, Printer() ? Printer()->GetHandle() : nullptr, &made));
    Owned<GpGraphics> graphics(made, GdipDeleteGraphics);
    // Printers otherwise count in hundredths of an inch: at 300 dots per inch a cell would come
    // out three times too large. `graphics` already owns the object if this fails.
    Check(GdipSetPageUnit(made, UnitPixel));
    return graphics;
}

// Turns and mirrors what is drawn. After a right angle `center` is where it was; other angles turn about the
// corner.
void TurnAbout(GpGraphics* graphics, GpPointF center, int32_t angle, bool mirror) {
    constexpr GpMatrix kMirror = {-1, 0, 0, 1, 0, 0};
    if (angle > 0)
        Check(GdipRotateWorldTransform(graphics, static_cast<float>(angle), MatrixOrderPrepend));
    // Appended, so it mirrors what is already turned; x changes its sign.
    if (mirror)
        Check(GdipMultiplyWorldTransform(graphics, &kMirror, MatrixOrderAppend));
    if (angle != 0 && angle != 90 && angle != 180 && angle != 270)
        return;
    // The centre is followed through the transform and then shifted back. At 90 degrees (100, 50)
    // lands on (-50, 100), so everything moves by (150, -50).
    GpMatrix turn;
    GpPointF moved = center;
    Check(GdipGetWorldTransform(graphics, &turn));
    Check(GdipTransformMatrixPoints(&turn, &moved, 1));
    Check(GdipTranslateWorldTransform(graphics, center.X - moved.X, center.Y - moved.Y, MatrixOrderAppend));
}

// Without a layout box, lines are set about the origin; this brings their box back behind it.
void MakeUpForAlignment(GpGraphics* graphics, const GpStringFormat* format, const GpRectF& box) {
    int alignment = StringAlignmentNear, flags = 0;
    Check(GdipGetStringFormatAlign(format, &alignment));
    Check(GdipGetStringFormatFlags(format, &flags));
    // Lines set to the far end reach back by the whole box, centred ones by half of it: a box 240
    // wide moves by 240 or by 120. Vertical text moves by its height instead.
    const float share = alignment == StringAlignmentFar ? 1 : alignment == StringAlignmentCenter ? 0.5f : 0;
    const bool isVertical = flags & StringFormatFlagsDirectionVertical;
    // Prepended, so the move follows the text's own directions, before it is turned.
    Check(GdipTranslateWorldTransform(graphics, isVertical ? 0 : box.Width * share,
                                      isVertical ? box.Height * share : 0, MatrixOrderPrepend));
}

// A black brush, as only the alpha bits are set. Percentages outside 0 to 100 count as the nearest
// end, which also keeps the alpha within its 8 bits.
Owned<GpBrush> ShadowBrush(int32_t percent) {
    constexpr double kLevelsPerPercent = 2.55;
    const auto alpha = static_cast<ARGB>(ToInt(std::clamp(percent, 0, 100) * kLevelsPerPercent));
    GpBrush* brush = nullptr;
    Check(GdipCreateSolidFill(alpha << 24, &brush));
    return {brush, GdipDeleteBrush};
}

} // namespace

int32_t CPrintDesk::StartPrint(const WCHAR* documentName) {
    // A job still open is cancelled, and its context deleted, before printerDC_ is replaced.
    EndPrint(1);
    return AnswerOr(false, [&] {
        printerDC_ = Printer() ? Printer()->CreateDC() : nullptr;
        const DOCINFOW document = {.lpszDocName = documentName};
        SetStretchBltMode(printerDC_, COLORONCOLOR);
        return printerDC_ && StartDocW(printerDC_, &document) > 0;
    });
}

int32_t CPrintDesk::StartPage() {
    return printerDC_ && ::StartPage(printerDC_) > 0;
}

int32_t CPrintDesk::EndPage() {
    return printerDC_ && ::EndPage(printerDC_) > 0;
}

// Without a job there is nothing to end, which counts as success. Otherwise the context is deleted
// and forgotten even when the printer reports a failure, so the desk is ready for another
// StartPrint.
int32_t CPrintDesk::EndPrint(int32_t abort) {
    if (!printerDC_)
        return 1;
    const int result = abort ? AbortDoc(printerDC_) : EndDoc(printerDC_);
    DeleteDC(std::exchange(printerDC_, nullptr));
    return result > 0;
}

HDC CPrintDesk::GetPrinterDC() {
    return printerDC_;
}

void CPrintDesk::SetPrintMode(int32_t colorsAreManaged) {
    if (printerDC_)
        SetICMMode(printerDC_, colorsAreManaged ? ICM_DONE_OUTSIDEDC : ICM_ON);
}

// What is added to a place on the sheet: the context starts at the printable area, and the user has offsets.
POINT CPrintDesk::SheetToContext() {
    RECT area = {};
    POINT offset = {};
    GetPrintArea(&area);
    GetMargin(&offset.x, &offset.y, 1);
    // With a margin of 50 dots on the left and an offset of 100, a place at 100 goes to 150 in the
    // context, which is 200 on the sheet.
    return {offset.x - area.left, offset.y - area.top};
}

// Draws the cell scaled to `rect`. When that fails the page is ended at once, so the caller's own
// EndPage then fails.
bool CPrintDesk::DrawCell(const RECT& rect, void* dib) {
    const bool isDrawn = AnswerOr(false, [&] {
        const std::optional<CellBitmap> cell = CellBitmap::Lock(dib);
        if (!cell)
            return false;
        const Owned<GpGraphics> graphics = GraphicsOn(printerDC_);
        GpBitmap* made = nullptr;
        Check(GdipCreateBitmapFromGdiDib(cell->Info(), cell->rows, &made));
        const Owned<GpBitmap> bitmap(made, GdipDisposeImage);
        Check(GdipSetInterpolationMode(graphics.get(), InterpolationModeHighQualityBicubic));
        const POINT shift = SheetToContext();
        const auto left = static_cast<float>(rect.left), top = static_cast<float>(rect.top);
        return GdipDrawImageRect(graphics.get(), made, left + shift.x, top + shift.y, rect.right - left,
                                 rect.bottom - top) == Ok;
    });
    if (!isDrawn)
        EndPage();
    return isDrawn;
}

int32_t CPrintDesk::PrintOneCell(RECT rect, void* dib, int32_t) {
    if (!printerDC_ || !dib)
        return 0;
    SetICMMode(printerDC_, ICM_ON);
    const bool isDrawn = DrawCell(rect, dib);
    // Left off whatever it was before, unlike in PrintOneCellNoPrinterICM, which puts the earlier
    // mode back.
    SetICMMode(printerDC_, ICM_OFF);
    return isDrawn;
}

int32_t CPrintDesk::PrintOneCellNoPrinterICM(RECT rect, void* dib, int32_t) {
    if (!printerDC_ || !dib)
        return 0;
    const int before = SetICMMode(printerDC_, ICM_QUERY);
    SetICMMode(printerDC_, ICM_OFF);
    const bool isDrawn = DrawCell(rect, dib);
    SetICMMode(printerDC_, before);
    return isDrawn;
}

int32_t CPrintDesk::DrawLine(HPEN pen, POINT from, POINT to) {
    if (!printerDC_ || !pen)
        return 0;
    const POINT shift = SheetToContext();
    const HPEN before = SelectObject(printerDC_, pen);
    MoveToEx(printerDC_, from.x + shift.x, from.y + shift.y, nullptr);
    // LineTo leaves out the end point: from 100 to 200 a thin pen draws 100 dots.
    LineTo(printerDC_, to.x + shift.x, to.y + shift.y);
    // The caller's pen must not stay selected, or the caller could not delete it.
    SelectObject(printerDC_, before);
    return 1;
}

// Measures the text, turns the world about the middle of its box, then draws shadow and text in
// that world. The measuring has to come first because both the turn and the alignment need the
// box.
GpStatus CPrintDesk::DrawString(const WCHAR* text, int32_t length, const GpFont* font, const GpPointF& origin,
                                const GpStringFormat* format, const GpBrush* brush, int32_t angle,
                                int32_t mirror, const GpPointF* shadowOrigin, int32_t shadowAlpha,
                                int32_t hint) {
    if (!text || !font || !brush || !printerDC_)
        return InvalidParameter;
    return Answer({OutOfMemory, GenericError}, [&] {
        const Owned<GpGraphics> graphics = GraphicsOn(printerDC_);
        const POINT shift = SheetToContext();
        const auto layoutAt = [&](const GpPointF& place) {
            // No width or height: the text has a place but no limits, so it is not wrapped.
            return GpRectF{place.X + shift.x, place.Y + shift.y, 0, 0};
        };
        const GpRectF layout = layoutAt(origin), unbounded = {};
        GpRectF box;
        Check(GdipSetTextRenderingHint(graphics.get(), hint));
        Check(GdipMeasureString(graphics.get(), text, length, font, &unbounded, format, &box, nullptr,
                                nullptr));
        TurnAbout(graphics.get(), {layout.X + box.Width / 2, layout.Y + box.Height / 2}, angle, mirror);
        if (format)
            MakeUpForAlignment(graphics.get(), format, box);
        if (shadowOrigin) {
            const GpRectF behind = layoutAt(*shadowOrigin);
            // Drawn first, so the text covers it, and turned together with it.
            Check(GdipDrawString(graphics.get(), text, length, font, &behind, format,
                                 ShadowBrush(shadowAlpha).get()));
        }
        return GdipDrawString(graphics.get(), text, length, font, &layout, format, brush);
    });
}
