// What the skin does all day: whole windows and small parts copied into a window's picture, fills, and texts.
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/shapes.h"
#include "platform/drawing/smooth_text.h"
#include "platform/numbers.h"

#include <benchmark/benchmark.h>

#include <string>
#include <vector>

namespace {

struct Canvas {
    // Members are made in the order of their declaration, so the context exists before the bitmap
    // that is made from it, and both exist here.
    Canvas() { SelectObject(context, bitmap); }
    // The context goes first, because a bitmap can't be deleted while it is selected into one.
    ~Canvas() {
        DeleteDC(context);
        DeleteObject(bitmap);
    }
    HDC context = CreateCompatibleDC(nullptr);
    HBITMAP bitmap = CreateCompatibleBitmap(context, 1920, 1080);
};

void CopyRows(benchmark::State& state) {
    const Canvas canvas;
    const auto width = static_cast<int>(state.range(0)), height = static_cast<int>(state.range(1));
    const std::vector<uint8_t> rows(RowStride<size_t>(width) * static_cast<size_t>(height));
    BITMAPINFO info{};
    // The negative height says that the first row in memory is the top one.
    info.bmiHeader = {sizeof(BITMAPINFOHEADER), width, -height, 1, 24, BI_RGB, 0, 0, 0, 0, 0};
    for (auto _ : state) {
        StretchDIBits(canvas.context, 0, 0, width, height, 0, 0, width, height, rows.data(), &info, 0,
                      SRCCOPY);
    }
}
BENCHMARK(CopyRows)->Args({1920, 1080})->Args({100, 30});

// A photograph of 24 megapixels fitted into the window.
void ShrinkPhotograph(benchmark::State& state) {
    const Canvas canvas;
    // A row takes 18,000 bytes, already a multiple of four, so it needs no padding at its end.
    const std::vector<uint8_t> rows(size_t{6000} * 4000 * 3, 90);
    BITMAPINFO info{};
    info.bmiHeader = {sizeof(BITMAPINFOHEADER), 6000, -4000, 1, 24, BI_RGB, 0, 0, 0, 0, 0};
    // Asks for averaging over the source pixels, about 3.7 in each direction here. It is set
    // before the loop, so only the copying is timed.
    SetStretchBltMode(canvas.context, HALFTONE);
    for (auto _ : state) {
        StretchDIBits(canvas.context, 0, 0, 1620, 1080, 0, 0, 6000, 4000, rows.data(), &info, 0, SRCCOPY);
    }
}
BENCHMARK(ShrinkPhotograph)->Unit(benchmark::kMillisecond);

void FillSmallRectangle(benchmark::State& state) {
    const Canvas canvas;
    const HBRUSH brush = CreateSolidBrush(RGB(10, 20, 30));
    // The right and bottom edges lie outside, so this is 100 x 30 pixels.
    const RECT area{10, 10, 110, 40};
    for (auto _ : state) {
        FillRect(canvas.context, &area, brush);
    }
    DeleteObject(brush);
}
BENCHMARK(FillSmallRectangle);

// Measures the text in a room of the given width and, when the first argument is 1, also draws it
// into the measured box. The difference between two runs of the same width is the price of
// drawing.
void SmoothText(benchmark::State& state) {
    const Canvas canvas;
    LOGFONTW record{};
    // Negative means the height of the letters themselves, not of the whole line cell.
    record.lfHeight = -13;
    // The copy writes no end sign. The record was zeroed and the last unit is left alone, so the
    // name is ended in any case.
    std::u16string(u"DejaVu Sans").copy(record.lfFaceName, LF_FACESIZE - 1);
    GpGraphics* graphics;
    GpFont* font;
    GpStringFormat* format;
    GpSolidFill* brush;
    GdipCreateFromHDC(canvas.context, &graphics);
    GdipCreateFontFromLogfontW(canvas.context, &record, &font);
    GdipCreateStringFormat(0, 0, &format);
    GdipCreateSolidFill(0xFFFFFFFF, &brush);
    const char16_t* text = u"Choose the photographs of your panorama";
    for (auto _ : state) {
        const GpRectF room{0, 0, static_cast<float>(state.range(1)), 0};
        GpRectF box;
        GdipMeasureString(graphics, text, -1, font, &room, format, &box, nullptr, nullptr);
        if (state.range(0) != 0) {
            GdipDrawString(graphics, text, -1, font, &box, format, brush);
        }
    }
    GdipDeleteBrush(brush);
    GdipDeleteStringFormat(format);
    GdipDeleteFont(font);
    GdipDeleteGraphics(graphics);
}
// Four runs: each of the two widths, with and without drawing.
BENCHMARK(SmoothText)->ArgNames({"drawn", "width"})->ArgsProduct({{0, 1}, {200, 400}});

} // namespace
