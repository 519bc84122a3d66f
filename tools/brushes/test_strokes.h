// For tests: strokes by mouse on a picture at 1 : 1. Colours of pictures are 0xRRGGBB.
#pragma once

#include "platform/windows/input.h"
#include "tools/test_tools.h"

class StrokeTest : public ToolsTest {
protected:
    static constexpr uint32_t kGrey = 0x808080;

    StrokeTest() { OpenView(600, 400); }

    void Stroke(std::initializer_list<POINT> points) {
        Press(points.begin()->x, points.begin()->y);
        for (POINT point : points)
            Drag(point.x, point.y);
        Release(std::data(points)[points.size() - 1].x, std::data(points)[points.size() - 1].y);
    }
    void SetSource(int x, int y) {
        Mouse(WM_MOUSEMOVE, x, y, MK_SHIFT);
        Mouse(WM_LBUTTONDOWN, x, y, MK_SHIFT | MK_LBUTTON);
        Release(x, y);
    }
    // Straight to the tool, for its answer.
    bool Tell(ZelObject tool, ToolInput message, POINT point = {}) {
        return Send(tool, message, control, &point);
    }

    uint32_t At(int x, int y) const { return ComposedPixel(picture, x, y); }
    // Of a layer or mask of 8 bits.
    static int LevelOf(ZelLayer* layer, int x, int y) {
        uint8_t level = 0;
        ReadPixels(layer, {x, y, x + 1, y + 1}, &level, 1);
        return level;
    }

    // On top, and current.
    ZelLayer* AddLayer(ObjectRef layer) {
        const ZelObject added = AddTestLayer(picture, std::move(layer));
        Send(picture, kPictureSetCurrentIndex, Send(added, kLayerGetIndex));
        return Send(added, kLayerGetHandle);
    }
    ZelLayer* AddEmptyLayer(RECT rect) {
        ObjectRef layer = ObjectRef::New(kClassLayer);
        Send(layer, kLayerCreate, 0, &rect);
        return AddLayer(std::move(layer));
    }
};
