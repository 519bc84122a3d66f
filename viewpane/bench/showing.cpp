// What it costs to get a scrolled or zoomed view onto the screen. The argument is the picture's size in
// megapixels, and should make no difference.
#include "skin/surface/test_window.h"
#include "viewpane/test_pictures.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <map>

namespace {

constexpr SIZE kView = {800, 500};
constexpr int kBand = 200; // rows that are written at a time

ObjectRef NewLargePicture(int megapixels) {
    const int height = kBand * static_cast<int>(std::ceil(std::sqrt(megapixels * 1e6 / 2) / kBand));
    const SIZE size = {static_cast<int>(megapixels * 1e6 / height), height};
    const RECT whole = RectAt({}, size);
    std::vector<uint8_t> band(size_t(RowStride(size.cx)) * kBand);
    for (size_t i = 0; i < band.size(); i++)
        band[i] = static_cast<uint8_t>(i * 7 + i / 1001);

    ObjectRef picture = ObjectRef::New(kClassPicture), layer = ObjectRef::New(kClassLayer);
    Send(picture, kPictureCreate, 0, &size);
    Send(layer, kLayerCreate, 0, &whole);
    for (int top = 0; top < size.cy; top += kBand) {
        const LayerBitsRecord bits = {
            kBlockTopDown, band.data(), {0, top, size.cx, top + kBand}, kPixel24, RowStride(size.cx)};
        Send(layer, kLayerWriteBits, 0, &bits);
    }
    AddTestLayer(picture, layer);
    layer.Release();
    return picture;
}

// A window with a control. It stays, like its pictures, until the process ends.
class Stage {
public:
    static ZelObject Showing(int megapixels) {
        setenv("QT_QPA_PLATFORM", "offscreen", 0);
        static Stage& stage = *new Stage;
        ObjectRef& picture = stage.pictures_[megapixels];
        if (!picture)
            picture = NewLargePicture(megapixels);
        Send(stage.control_, kImageControlSetPicture, picture);
        Send(stage.control_, kImageControlSetFitMode, FitMode::kNone);
        return stage.control_;
    }

private:
    Stage() {
        ImageCtrlInit();
        constexpr Measure kFill = {kSizeWeighted, 1};
        const ZelObject root = Add(nullptr, kClassContainer, kFill, kFill);
        control_ = Add(root, kClassImageControl, kFill, kFill);
        Add(control_, kClassContainer, kFill, kFill, "Imgc_Preview");
        Send(control_, kImageControlSetDrawnBySkin, 1);
        OpenWindow(root, kView.cx, kView.cy);
        Send(root, kElementRedraw);
    }

    TestDesktop desktop_;
    ZelObject control_;
    std::map<int, ObjectRef> pictures_;
};

void Paint(ZelObject control) {
    Send(control, kImageControlRedraw, 1);
    UpdateWindow(Send(control, kElementGetWindow));
}

// `change` gets 0 and 1 in turn. The first two frames may have reduced copies to make, and are not counted.
template <class Change>
void MeasureFrames(benchmark::State& state, ZelObject control, Change change) {
    int frame = 0;
    for (; frame < 2; frame++)
        change(frame), Paint(control);
    for (auto _ : state)
        change(frame++ % 2), Paint(control);
}

void Scroll(benchmark::State& state) {
    const ZelObject control = Stage::Showing(static_cast<int>(state.range(0)));
    Send(control, kImageControlSetZoom, 1, 1);
    MeasureFrames(state, control, [&](int turn) {
        const POINT origin = {100 + 40 * turn, 100 + 25 * turn};
        Send(control, kImageControlSetOrigin, 0, &origin);
    });
}

void ZoomClose(benchmark::State& state) {
    const ZelObject control = Stage::Showing(static_cast<int>(state.range(0)));
    const POINT origin = {};
    Send(control, kImageControlSetOrigin, 0, &origin);
    MeasureFrames(state, control, [&](int turn) { Send(control, kImageControlSetZoom, turn ? 25 : 7, 10); });
}

void ZoomWhole(benchmark::State& state) {
    const ZelObject control = Stage::Showing(static_cast<int>(state.range(0)));
    MeasureFrames(state, control, [&](int turn) {
        Send(control, kImageControlSetFitMode, turn ? FitMode::kFill : FitMode::kFit);
    });
}

BENCHMARK(Scroll)->Arg(1)->Arg(200)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK(ZoomClose)->Arg(1)->Arg(200)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK(ZoomWhole)->Arg(1)->Arg(200)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

} // namespace
