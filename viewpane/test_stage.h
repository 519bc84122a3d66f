// For tests of speed: an image control in a window, showing a picture of so many megapixels.
#pragma once

#include "skin/surface/test_window.h"
#include "viewpane/test_pictures.h"

#include <cstdlib>
#include <map>

constexpr SIZE kView = {800, 500};
constexpr int kBand = 200; // rows that are written at a time

inline ObjectRef NewLargePicture(int megapixels) {
    // About twice as wide as high, with the height rounded up to whole bands so that the last
    // write ends at the last row. 10 megapixels give 2236 / 200, thus 12 bands: 2400 rows of 4166
    // pixels.
    const int height = kBand * static_cast<int>(std::ceil(std::sqrt(megapixels * 1e6 / 2) / kBand));
    const SIZE size = {static_cast<int>(megapixels * 1e6 / height), height};
    const RECT whole = RectAt({}, size);
    std::vector<uint8_t> band(size_t(RowStride(size.cx)) * kBand);
    // `i * 7` alone would repeat every 256 bytes; the second term shifts the pattern by one after
    // each 1001.
    for (size_t i = 0; i < band.size(); i++)
        band[i] = static_cast<uint8_t>(i * 7 + i / 1001);

    ObjectRef picture = ObjectRef::New(kClassPicture), layer = ObjectRef::New(kClassLayer);
    Send(picture, kPictureCreate, 0, &size);
    Send(layer, kLayerCreate, 0, &whole);
    // The same band is written each time, so the picture repeats every 200 rows.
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
        // The 0 keeps a platform that the environment already names.
        setenv("QT_QPA_PLATFORM", "offscreen", 0);
        static Stage& stage = *new Stage;
        // A picture of each size is made once and then reused, so only the first call for a size
        // pays for that.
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

inline void Paint(ZelObject control) {
    Send(control, kImageControlRedraw);
    // UpdateWindow paints before it returns, so a timing of this call includes the painting.
    UpdateWindow(Send(control, kElementGetWindow));
}
