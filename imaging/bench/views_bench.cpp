// What a window costs that shows a picture of 100 megapixels: all of it new, after one pixel changed, and
// when it scrolls.
#include "imaging/imaging.h"
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

constexpr int32_t kWidth = 12000, kHeight = 8400;
constexpr RECT kWindow{0, 0, 1920, 1080};

ZelPicture* ShownPicture() {
    static ZelPicture* picture = [] {
        ZelPicture* made = zelCreatePicture(nullptr);
        ZelLayer* layer = zelCreateLayer(0, 0, kWidth, kHeight, nullptr);
        std::vector<uint8_t> rows(size_t{kWidth} * 3 * 64);
        for (size_t i = 0; i < rows.size(); ++i)
            rows[i] = static_cast<uint8_t>(i * 31 >> 4);
        for (int32_t y = 0; y < kHeight; y += 64)
            zelSetLayerBits(rows.data(), layer, 0, y, kWidth, y + 64, kWidth * 3, 0);
        zelSetPictureProperty(made, kPictureWidth, &kWidth, 4, 0);
        zelSetPictureProperty(made, kPictureHeight, &kHeight, 4, 0);
        zelInsertLayer(made, layer, 1);
        return made;
    }();
    return picture;
}

// A view of 1920 x 1080 at a zoom of 1 / state.range(0), with a device to draw on.
class Window {
public:
    // Draws once at the end, so that the loops measure only what becomes pending after it.
    explicit Window(const benchmark::State& state) : view(zelCreateView(nullptr, nullptr)) {
        ZelPicture* picture = ShownPicture();
        const ZoomFactor zoom{1, static_cast<int32_t>(state.range(0))};
        zelSetViewProperty(view, kViewRect, &kWindow, sizeof(kWindow), 0);
        zelSetViewProperty(view, kViewZoom, &zoom, sizeof(zoom), 0);
        zelSetViewProperty(view, kViewPicture, &picture, sizeof(picture), 0);
        BITMAPINFO info{};
        // A negative height puts the top row first in memory. Without compression the image size
        // may stay 0.
        info.bmiHeader = {sizeof(BITMAPINFOHEADER), kWindow.right, -kWindow.bottom, 1, 32, 0, 0, 0, 0, 0, 0};
        void* memory = nullptr;
        device_ = CreateCompatibleDC(nullptr);
        bitmap_ = CreateDIBSection(device_, &info, DIB_RGB_COLORS, &memory, nullptr, 0);
        before_ = SelectObject(device_, bitmap_);
        Show();
    }
    ~Window() {
        // The former bitmap goes back first, as a bitmap must not be deleted while it is selected
        // into a device context.
        SelectObject(device_, before_);
        DeleteObject(bitmap_);
        DeleteDC(device_);
        zelDestroyView(view);
    }
    // Draws only the rectangle that the view reports as pending, so the cost follows the size of
    // the change. An empty one is skipped.
    void Show() {
        RECT dirty;
        zelViewGetDirty(view, &dirty);
        if (dirty.right > dirty.left)
            zelDrawView(view, device_, &dirty, 1);
    }
    void ScrollTo(POINT corner) { zelSetViewProperty(view, kViewScroll, &corner, sizeof(corner), 0); }

    ZelView* const view;

private:
    HDC device_;
    HBITMAP bitmap_;
    HGDIOBJ before_;
};

void ShowAll(benchmark::State& state) {
    Window window(state);
    int32_t isManaged = 0;
    for (auto _ : state) {
        zelSetViewProperty(window.view, kViewColorManaged, &isManaged, 4, 0); // makes all of it pending
        // Each pass after the first thus sets a value other than the last one. Passes with and
        // without colour management alternate, and the result is the mean of both.
        isManaged = !isManaged;
        window.Show();
    }
}
// At 1 / 6 the window takes in 11520 x 6480 pixels of the picture, at 1 / 1 only 1920 x 1080. Real
// time is measured, so waiting for other threads counts.
BENCHMARK(ShowAll)->Arg(1)->Arg(6)->Unit(benchmark::kMicrosecond)->UseRealTime();

void ShowOnePixel(benchmark::State& state) {
    Window window(state);
    ZelLayer* layer = zelGetLayer(ShownPicture(), 1, nullptr);
    int32_t color = 0;
    for (auto _ : state) {
        // The pixel lies within the window at both zooms: at 700, 600 for 1 / 1 and near 116, 100
        // for 1 / 6.
        zelSetLayerBits(nullptr, layer, 700, 600, 701, 601, 0, ++color);
        window.Show();
    }
}
BENCHMARK(ShowOnePixel)->Arg(1)->Arg(6)->Unit(benchmark::kMicrosecond)->UseRealTime();

void Scroll(benchmark::State& state) {
    Window window(state);
    int32_t step = 0;
    for (auto _ : state) {
        // Goes 10, 20 and so on to 290, then back to 0, as % and * bind equally and from the left.
        window.ScrollTo({0, ++step % 30 * 10});
        window.Show();
    }
}
BENCHMARK(Scroll)->Arg(1)->Arg(6)->Unit(benchmark::kMicrosecond)->UseRealTime();

} // namespace
