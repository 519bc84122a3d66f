// How long it takes to put a whole window together, up to the pixels that its surface gets.
#include "skin/surface/images/test_pictures.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

// Wraps the canvas in a look of its own, so that one canvas can be placed many times with
// different rectangles.
void AddSet(ZelObject list, RECT r, const ObjectRef& canvas) {
    ObjectRef set = LookOf({canvas});
    Place(set, r);
    Send(list, kPaintListAdd, 0, set.Get());
}

ObjectRef Mask(int width, int height) {
    ObjectRef canvas = ObjectRef::New(kClassCanvas);
    std::vector<uint8_t> mask(static_cast<size_t>(width) * height);
    for (size_t i = 0; i < mask.size(); i++)
        mask[i] = static_cast<uint8_t>(i * 37);
    const uint32_t color = 0x030201;
    SetPicture(canvas, kPlaneColor, kClassSolidImage, {}, &color);
    SetPicture(canvas, kPlaneAlpha, kClassPixelImage, {width, height}, mask.data());
    return canvas;
}

// A rounded button of nine pieces of eight by eight pixels.
ObjectRef Button() {
    ObjectRef piece = ObjectRef::New(kClassCanvas);
    // Eight pixels of three bytes make a row of 24, already a multiple of four, so no padding is
    // needed. An alpha of 200 is neither clear nor opaque, so no pixel can simply be skipped or
    // copied.
    const std::vector<uint8_t> colors(24 * 8, 90), alphas(64, 200);
    SetPicture(piece, kPlaneColor, kClassPixelImage, {8, 8}, colors.data());
    SetPicture(piece, kPlaneAlpha, kClassPixelImage, {8, 8}, alphas.data());
    ObjectRef canvas = ObjectRef::New(kClassCanvas);
    // The inner rectangle from 8 to 16 cuts the 24 by 24 picture into nine equal fields, which all
    // share one piece.
    NineGridRecord record = {24, 24, {8, 8, 16, 16}, {}};
    for (ZelObject& each : record.canvases)
        each = piece;
    const CanvasSetting setting = {kCanvasNineGrid, Word(&record)};
    Send(canvas, kCanvasSet, 0, &setting);
    return canvas;
}

void PaintAll(benchmark::State& state, ZelObject list) {
    PaintRecord record = {0, 0, {0, 0, 1920, 1080}, nullptr, nullptr, nullptr};
    // The list is built once beforehand; only the painting is timed.
    for (auto _ : state)
        Send(list, kPaintListPaintAll, nullptr, &record);
}

void Window(benchmark::State& state) {
    Zel0InitImage();
    ObjectRef list = ObjectRef::New(kClassPaintList);
    AddSet(list, {0, 0, 1920, 1080}, PlainCanvas(0x303030));
    AddSet(list, {200, 50, 1900, 1000}, PlainCanvas(0x404040));
    ObjectRef button = Button();
    ObjectRef text = Mask(70, 16);
    for (int i = 0; i < state.range(0); i++) {
        // Eighteen buttons to a row: number 19 lands at x = 115, y = 90. The last column ends at
        // 1890 and the twelfth row at 918, so 200 buttons fit the window without overlapping.
        const int x = i % 18 * 105 + 10, y = i / 18 * 80 + 10;
        AddSet(list, {x, y, x + 95, y + 28}, button);
        // Exactly 70 by 16, the size of the mask, so the text isn't stretched.
        AddSet(list, {x + 10, y + 6, x + 80, y + 22}, text);
    }
    PaintAll(state, list);
    list.Reset();
    Zel0UninitImage();
}
// With 0 only the two backgrounds are painted; the difference to 200 is the cost of the buttons
// and their texts.
BENCHMARK(Window)->Arg(0)->Arg(200)->Unit(benchmark::kMillisecond);

// Everything half transparent: the most that can come.
void FullMask(benchmark::State& state) {
    Zel0InitImage();
    ObjectRef list = ObjectRef::New(kClassPaintList);
    AddSet(list, {0, 0, 1920, 1080}, PlainCanvas(0x303030));
    AddSet(list, {0, 0, 1920, 1080}, Mask(1920, 1080));
    PaintAll(state, list);
    // Dropped by hand, because the destructor would run only after Zel0UninitImage.
    list.Reset();
    Zel0UninitImage();
}
BENCHMARK(FullMask)->Unit(benchmark::kMillisecond);

} // namespace
