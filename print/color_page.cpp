// The sheet for comparing colour profiles: three rows of three pictures, each with its number and name.
#include "platform/errors.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "platform/system/language.h"
#include "print/captions.h"
#include "print/cell_bitmap.h"
#include "print/core.h"
#include "print/names.h"

using namespace printdesk;

namespace {

constexpr int kGridSide = 3;

// All in inches.
struct TestPaper {
    double width, height, gap;
};

// Three long sides and two gaps have to fit on the long side of the paper: A4 needs 9.7 of its
// 11.69 inches, Letter 9.8 of 11.
constexpr TestPaper kA4 = {8.266667, 11.691667, 0.35}, kLetter = {8.5, 11, 0.4};
constexpr double kShortSide = 2, kLongSide = 3; // of a cell

// Asks for the paper lying on its side, then measures what the printer really took. It changes the
// printer it is given, so the caller passes one of its own.
bool TakePaper(CPrinterAccess& printer, TestPaper paper) {
    constexpr int32_t kTolerance = 100; // device pixels
    printer.SetPortrait(false);
    if (!printer.SetPaperSize(paper.width, paper.height))
        return false;
    // `paper` is a copy, so turning it here leaves the caller's measures alone.
    if (!printer.IsPortrait())
        std::swap(paper.width, paper.height);
    const SIZE size = printer.GetPaperSize(), dots = printer.GetResolution();
    // A4 on its side at 100 dots per inch should be 1169 wide; a sheet of 1069 dots is already
    // refused.
    return std::abs(size.cx - RoundHalfAway(dots.cx * paper.width)) < kTolerance &&
           std::abs(size.cy - RoundHalfAway(dots.cy * paper.height)) < kTolerance;
}

// In the coordinates of the device context.
RECT CellAt(CPrinterAccess& printer, double gap, int index) {
    const SIZE dots = printer.GetResolution();
    const RECT area = printer.GetPrintArea();
    const double width = printer.IsPortrait() ? kShortSide : kLongSide;
    const double height = printer.IsPortrait() ? kLongSide : kShortSide;
    // Centres the grid on the print area. For A4 on its side at 100 dots per inch, with margins of
    // 20 dots, the grid takes 970 of 1129 dots, so column 0 starts at 79 and column 1 at 79 + 335.
    const auto start = [&](int32_t room, double side, int32_t perInch, int position) {
        const int32_t grid = RoundHalfAway((kGridSide * side + (kGridSide - 1) * gap) * perInch);
        return (room - grid) / 2 + position * RoundHalfAway(perInch * (side + gap));
    };
    return RectAt({start(WidthOf(area), width, dots.cx, index % kGridSide),
                   start(HeightOf(area), height, dots.cy, index / kGridSide)},
                  {RoundHalfAway(dots.cx * width), RoundHalfAway(dots.cy * height)});
}

// Keeps the picture's shape and centres it along the side that has room to spare. In a cell of 300
// by 200, a picture of aspect 6 becomes 300 by 50 and starts 75 lower; one of aspect 1 becomes 200
// by 200 and starts 50 further right.
RECT FittedInto(const RECT& cell, double aspect) {
    const int32_t width = WidthOf(cell), height = HeightOf(cell);
    if (aspect >= double(width) / height) {
        return RectAt({cell.left, cell.top + RoundHalfAway((height - width / aspect) * 0.5)},
                      {width, RoundHalfAway(width / aspect)});
    }
    return RectAt({cell.left + RoundHalfAway((width - aspect * height) * 0.5), cell.top},
                  {RoundHalfAway(height * aspect), height});
}

void DrawCaption(HDC context, const RECT& picture, int32_t letterSize, int number, std::u16string_view name) {
    constexpr int32_t kSlack = 10;
    const std::u16string caption = ToUtf16(std::to_string(number) + " - ").append(name);
    SIZE extent = {};
    GetTextExtentPointW(context, caption.c_str(), static_cast<int>(caption.size()), &extent);
    const int32_t middle = (picture.left + picture.right) / 2;
    // Twice as wide as the text, which is centred in it. With letters of 14 dots the box reaches
    // from 4 to 38 dots below the picture.
    RECT box = {middle - extent.cx, picture.bottom + letterSize - kSlack, middle + extent.cx,
                picture.bottom + 2 * letterSize + kSlack};
    DrawTextW(context, caption.c_str(), -1, &box, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

bool DrawPictures(HDC context, CPrinterAccess& printer, double gap,
                  const std::vector<tagColorManageDib*>& pictures) {
    const DrawingObject font = MakeCaptionFont(printer.GetResolution().cy);
    SelectObject(context, font.get());
    // Pictures beyond the ninth are left out; fewer than nine leave their places blank.
    for (int i = 0; i < kGridSide * kGridSide && i < std::ssize(pictures); ++i) {
        const tagColorManageDib* picture = pictures[i];
        const auto bitmap = picture ? CellBitmap::Lock(picture->dib) : std::nullopt;
        if (!bitmap || picture->width <= 0 || picture->height <= 0)
            return false;
        const RECT place = FittedInto(CellAt(printer, gap, i), double(picture->width) / picture->height);
        // The height keeps its sign in the header, negative for rows from top to bottom, so the
        // source size needs its absolute value. Lock has already made the width positive.
        StretchDIBits(context, place.left, place.top, WidthOf(place), HeightOf(place), 0, 0,
                      bitmap->header.biWidth, std::abs(bitmap->header.biHeight), bitmap->rows, bitmap->Info(),
                      DIB_RGB_COLORS, SRCCOPY);
        DrawCaption(context, place, CaptionLetterSize(printer.GetResolution().cy), i + 1,
                    TextInField(picture->name, kPrintNameSize));
    }
    return true;
}

} // namespace

int32_t CPrintDesk::PrintColorManage(const std::vector<tagColorManageDib*>* pictures, const WCHAR* title) {
    if (!pictures || pictures->empty() || GetPrinterCount() == 0 || !Printer())
        return 0;
    return AnswerOr(false, [&] {
        const auto printer = CPrinterAccess::Select(Printer()->GetName(), true); // the desk's settings stay
        const TestPaper& paper = MeasuresInInches() ? kLetter : kA4;
        if (!printer || !TakePaper(*printer, paper))
            return false;
        const MemoryContext context(printer->CreateDC());
        const DOCINFOW document = {.lpszDocName = title ? title : u"Color Profile Page"};
        SetStretchBltMode(context.get(), COLORONCOLOR);
        if (StartDocW(context.get(), &document) <= 0 || ::StartPage(context.get()) <= 0)
            return false;
        SetPrintMode(1);
        // Each step runs only if the one before succeeded, so a failed picture does not get as far
        // as ending the document.
        return DrawPictures(context.get(), *printer, paper.gap, *pictures) && ::EndPage(context.get()) > 0 &&
               EndDoc(context.get()) > 0;
    });
}
