// For tests: a control with a window of its own, on which outlines show, and a clock that stands still.
#pragma once

#include "platform/system/clock.h"
#include "tools/test_tools.h"

using Inside = std::function<bool(int x, int y)>;

inline Inside In(RECT rect) {
    return [rect](int x, int y) { return Contains(rect, {x, y}); };
}

class SelectingTest : public ToolsTest {
protected:
    static constexpr SIZE kView = {400, 300};

    SelectingTest() { Wait(); }
    ~SelectingTest() override { SetTickCountForTests(0); }

    void Start(ObjectRef shown, ScrollBarMode bars = ScrollBarMode::kNever) {
        OpenView(kView.cx, kView.cy, Drawn::kInWindow, bars);
        Show(std::move(shown));
    }
    void Zoom(int numerator, int denominator) {
        const POINT corner = {};
        Apply(kClassZoomOper, ZoomParams{&corner, {numerator, denominator}});
    }

    // Too long for a double click.
    void Wait() { SetTickCountForTests(now_ += 10 * GetDoubleClickTime()); }

    void DragAlong(const std::vector<POINT>& points, WPARAM keys = 0) {
        Wait();
        Press(points[0].x, points[0].y);
        for (size_t i = 1; i < points.size(); i++)
            Mouse(WM_MOUSEMOVE, points[i].x, points[i].y, MK_LBUTTON | keys);
        Mouse(WM_LBUTTONUP, points.back().x, points.back().y, keys);
    }
    // With a double click at the last.
    void ClickAround(const std::vector<POINT>& corners) {
        for (const POINT& corner : corners) {
            Wait();
            Click(corner.x, corner.y);
        }
        Click(corners.back().x, corners.back().y);
    }
    bool Tell(ZelObject tool, ToolInput message, POINT point) { return Send(tool, message, control, &point); }

    ZelPicture* Engine() const { return Send(picture, kPictureGetHandle); }
    ZelLayer* Selection() const { return zelGetSelection(Engine(), nullptr); }

    // The pixels of the picture that are not 255 inside and 0 outside.
    int CountMisselected(const Inside& isInside) const {
        const SIZE size = tools::PictureSize(Engine());
        const std::vector<uint8_t> values = tools::PixelsOf(Selection(), RectAt({}, size));
        int count = 0;
        for (int y = 0; y < size.cy; y++)
            for (int x = 0; x < size.cx; x++)
                count += values[y * size.cx + x] != (isInside(x, y) ? 255 : 0);
        return count;
    }

    // The selection's pixels become a floating layer of the layer at the index.
    void Float(int32_t index, RECT rect) {
        SelectRect(picture, rect);
        LooseLayer lifted = WithSelectionLifted(LayerAt(index), Selection(), false);
        SwapLayerAt(Engine(), index, lifted);
    }

    std::vector<uint32_t> Shown() {
        Settle();
        const HDC context = Send(control, kImageControlGetContext);
        std::vector<uint32_t> pixels;
        for (int y = 0; y < kView.cy; y++)
            for (int x = 0; x < kView.cx; x++)
                pixels.push_back(GetPixel(context, x, y));
        return pixels;
    }

private:
    uint64_t now_ = 0;
};
