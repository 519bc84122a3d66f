// For tests: a printer that prints into a PDF, and its pages as pixels, read back by poppler.
#pragma once

#include "platform/drawing/bitmaps.h"
#include "platform/kernel/test_folder.h"
#include "platform/numbers.h"
#include "platform/printing/printer_table.h"
#include "platform/rects.h"
#include "platform/system/memory.h"
#include "print/print.h"

#include <gmock/gmock.h>

#include <cstring>
#include <sstream>

constexpr int kTestDots = 100; // an inch: A4 is 827 x 1169, with margins of 20
constexpr uint32_t kPaperWhite = 0xFFFFFF;

// As an array the sides can be compared at once, and a failed test prints them.
inline std::array<int32_t, 4> Sides(const RECT& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

// Colours are 0xRRGGBB.
struct PrintedPage {
    // Three bytes a pixel, red first, with no padding between rows. The caller keeps x and y
    // inside the page.
    uint32_t At(int x, int y) const {
        const auto* pixel = reinterpret_cast<const uint8_t*>(bytes.data()) + (size_t(y) * width + x) * 3;
        return pixel[0] << 16 | pixel[1] << 8 | pixel[2];
    }
    // Around all that has the colour, or without one, that is not white.
    RECT Bounds(std::optional<uint32_t> color = {}) const {
        // Right and bottom are exclusive: a single pixel at (3, 4) gives 3, 4, 4, 5. If nothing
        // matches, all sides stay 0.
        RECT bounds = {};
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                if (color ? At(x, y) == color : At(x, y) != kPaperWhite)
                    bounds = Unite(bounds, {x, y, x + 1, y + 1});
            }
        }
        return bounds;
    }

    int width = 0, height = 0;
    std::string bytes;
};

class PrintTest : public testing::Test {
protected:
    // Frees the blocks that Cell made, so a test must not free them itself. The body runs before
    // the members go, so `desk` still exists then.
    ~PrintTest() override {
        for (const HANDLE cell : cells_)
            GlobalFree(cell);
    }

    // Each printer made here writes to the same job.pdf, the file that Page reads.
    PrinterDescription Printer(std::u16string name = u"Office", int dots = kTestDots) const {
        return PdfPrinter(std::move(name), folder.File("job.pdf"), dots);
    }

    void Install(std::vector<PrinterDescription> printers) {
        // The table is replaced first, so that Init runs with the new printers.
        SetPrinterTable(std::move(printers));
        desk.UnInit();
        desk.Init();
    }

    // Builds a bitmap in one block, the header followed by its rows. `color` gets coordinates from
    // the top left.
    HANDLE Cell(int width, int height, const std::function<uint32_t(int x, int y)>& color) {
        // Rows are padded to a multiple of four bytes: 7 pixels take 21 bytes, and 24 with the
        // padding.
        const size_t stride = RowStride<size_t>(width);
        const HANDLE block =
            cells_.emplace_back(GlobalAlloc(GHND, sizeof(BITMAPINFOHEADER) + stride * height));
        auto* header = static_cast<BITMAPINFOHEADER*>(GlobalLock(block));
        *header = {sizeof *header, width, height, 1, 24, BI_RGB, 0, 0, 0, 0, 0};
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const uint32_t pixel = color(x, y);
                // A positive height means that the bottom row comes first, so y = 0 goes last. The
                // low three bytes of 0xRRGGBB lie in memory as blue, green, red, the order a
                // bitmap wants.
                std::memcpy(reinterpret_cast<BYTE*>(header + 1) + (height - 1 - y) * stride + 3 * x, &pixel,
                            3);
            }
        }
        return block;
    }

    HANDLE Cell(uint32_t color) {
        return Cell(7, 5, [=](int, int) { return color; });
    }

    // Poppler has nothing to complain of.
    PrintedPage Page(int number = 1, const std::string& dots = "-r 100") const {
        const std::string page = std::to_string(number);
        // The same page is given as first and last, so page.ppm holds just one. EXPECT is used
        // because ASSERT can't stand in a function that returns a value.
        EXPECT_TRUE(RunCommand("(cd " + folder.File("") + " && pdftoppm " + dots + " -f " + page + " -l " +
                               page + " job.pdf >page.ppm 2>complaints)"));
        EXPECT_EQ(folder.Read("complaints"), "");
        std::istringstream file(folder.Read("page.ppm"));
        PrintedPage printed;
        std::string word;
        // The header is "P6", width, height and the largest value; `word` takes the first and the
        // last.
        file >> word >> printed.width >> printed.height >> word;
        // Drops the one blank that ends the header; left in, it would shift each colour by a byte.
        file.ignore();
        printed.bytes.assign(std::istreambuf_iterator(file), {});
        return printed;
    }

    // These two share the buffer `name`, and return copies of it.
    std::u16string PrinterName() { return desk.GetCurrentPrinterName(name); }
    std::u16string PaperName() { return desk.GetCurrentPaperName(name) ? name : u""; }
    std::array<int32_t, 4> Area() {
        RECT area = {};
        desk.GetPrintArea(&area);
        return Sides(area);
    }

    // The order matters: Printer() needs the folder while `printers` is built, and `desk` comes
    // after both, so it is also destroyed before them.
    const TestFolder folder;
    const PrintersForTests printers{{Printer()}};
    CPrintDesk desk;
    WCHAR name[kPrintNameSize] = {};

private:
    std::vector<HANDLE> cells_;
};
