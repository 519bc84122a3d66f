// Private: the control that shows a picture through a view of the engine and hands input to its tool.
//
// Its messages and tools are in image_control.cpp, its place, fit and drawing in control_display.cpp, its
// scroll bars in control_scrolling.cpp.
#pragma once

#include "viewpane/control/view_window.h"
#include "viewpane/picture_edits.h"

namespace viewpane {

class ImageControl : public ZelClass<ImageControl, kClassImageControl, kClassContainer> {
public:
    ImageControl();
    ImageControl(const ImageControl& other);

    void OnCopy(ZelObject source);
    void OnDestroy();
    Word Handle(const Call& call);

    // A child window shows the new origin at once. When the skin draws, nothing happens: there the origin
    // follows the scroll bars.
    void ScrollWindowTo(POINT origin);

private:
    struct Bar {
        ElementLink container, bar;
    };

    // ---- Messages. Each passes on to the next what it does not know.

    Word HandleSettings(const Call& call);
    Word HandleTools(const Call& call);
    Word HandleDisplay(const Call& call);
    Word HandleScrolling(const Call& call);

    int Tell(uint32_t code, Word a = {}, Word b = {});

    // ---- Tools

    static intptr_t PreviewHandler(ZelObject preview, uint32_t code, intptr_t record, intptr_t control);
    void ImageInputToTool(Input input, Word record);
    void SelectTool(uint32_t toolClass);
    bool Apply(uint32_t operation, const void* parameters);

    // ---- Display

    void SetPicture(ZelObject picture);
    void SetDrawnBySkin(int32_t isDrawnBySkin);
    void FindChildren();
    void LayOut(const RECT* clip);
    bool TakeSizeOfPreview(); // whether it is another one
    void ApplyFitMode();
    bool GetDisplayedSize(SIZE* size) const;
    void ShowCache();
    void Invalidate();
    void Redraw(const RECT* area, bool atOnce);
    bool ShowSelection(HDC context, const RECT* area, int32_t mode);

    RECT PlaceOfWindow() const;
    void EnsureWindow();
    void FollowSurface();
    void ClipWindow(const RECT& bounds, const RECT* clip);

    // ---- Scrolling. `axis` is kBarHorizontal or kBarVertical.

    static intptr_t BarHandler(ZelObject bar, uint32_t code, intptr_t param, intptr_t control);
    POINT OriginWith(int axis, int32_t position) const;
    bool Scroll(int axis, int32_t position, Word b);
    bool SetBar(int axis, const ScrollBarRecord* record);
    bool GetBar(int axis, ScrollBarRecord* record) const;
    void ShowBar(int axis, bool isOn, bool changesVisibility);
    void SetBarMode(ScrollBarMode mode);
    void LayOutAroundBars();

    ZelView* view_;
    std::unique_ptr<ViewWindow> window_;
    ElementLink picture_, toolList_, tool_;
    ElementLink preview_, corner_;
    Bar bars_[2];

    RECT placement_ = {}; // in the surface, at the last layout
    RECT viewRect_ = {};
    FitMode fitMode_ = FitMode::kNone;
    ScrollBarMode barMode_ = ScrollBarMode::kWhenNeeded;
    int32_t isDrawnBySkin_ = 0;
    int32_t isLayoutEnabled_ = 1;
    int32_t paintsDirectly_ = 0;
    bool knowsChildren_ = false;
    bool hasLostCache_ = false; // the view changed its size since the last redraw

    ImageControlCallback callback_ = nullptr;
    intptr_t user_ = 0;
};

} // namespace viewpane
