// Private: where a tool or an operation works, and what it tells the host there.
#pragma once

#include "ops/frame/frame.h"
#include "tools/base/layers.h"
#include "viewpane/tool_calls.h"

namespace tools {

using viewpane::ControlOf, viewpane::GiveCaptureBack, viewpane::ParamsOf, viewpane::TakeCapture;

// An image control with its view and picture, all borrowed. Ask for it anew with each message.
struct Site {
    static Site OfControl(ZelObject control);
    static Site OfTool(ZelObject tool) { return OfControl(ControlOf(tool)); }

    // False when one of the four is missing.
    explicit operator bool() const { return control && view && element && picture; }

    int32_t LayerCount() const { return PropertyOf(picture, kPictureLayerCount); }
    int32_t CurrentIndex() const { return PropertyOf(picture, kPictureCurrentLayer); }
    // Null when there is none.
    ZelLayer* Layer(int32_t index) const { return zelGetLayer(picture, index, nullptr); }
    ZelLayer* CurrentLayer() const { return Layer(CurrentIndex()); }
    ZelLayer* Selection() const { return zelGetSelection(picture, nullptr); }
    SIZE PictureSize() const { return tools::PictureSize(picture); }
    RECT PictureRect() const { return RectAt({}, PictureSize()); }
    int32_t Depth() const { return PropertyOf(picture, kPictureBitsPerPixel); }
    bool HasPalette() const { return Depth() == kPixel8 && PropertyOf(picture, kPicturePalette); }
    bool IsGreyOrColor() const { return Depth() == kPixel24 || (Depth() == kPixel8 && !HasPalette()); }

    // For a POINT or a RECT.
    template <class Place>
    Place ToPicture(const Place& inView) const {
        return viewpane::Converted(control, kImageControlViewToPicture, inView);
    }
    template <class Place>
    Place ToView(const Place& inPicture) const {
        return viewpane::Converted(control, kImageControlPictureToView, inPicture);
    }

    void Redraw(const RECT* inView = nullptr) const { Send(control, kImageControlRedraw, 0, inView); }

    // Whether the layer has 8 or 24 bits and no palette. The host hears of any other depth.
    bool CanPaintOn(ZelLayer* layer) const;
    bool CanPaintOnPicture() const { return Accepts(Depth() == kPixel8 || Depth() == kPixel24); }
    // Answers the verdict on the picture; the host hears the depth of one that is refused.
    bool Accepts(bool isUsable) const {
        if (!isUsable)
            NotifyHost(control, kNotifyPictureChanged, Depth());
        return isUsable;
    }

    ZelObject control = nullptr;
    ZelView* view = nullptr;
    ZelObject element = nullptr; // of the picture
    ZelPicture* picture = nullptr;
};

// The place of a pointer message, in view coordinates.
inline POINT PointerOf(const Call& call) {
    const POINT* point = call.B(kToolPointerDown);
    return point ? *point : POINT{};
}

// The layer that the tool list has prepared for an operation; null outside of a tool list.
ZelLayer* GetEditLayer(ZelObject operation);

// The progress of a work as the callback of a control hears it and may cancel it. The host may draw
// meanwhile.
class HostProgress {
public:
    static constexpr int32_t kAll = 100;

    // Without a control nothing is reported and nothing cancels.
    explicit HostProgress(ZelObject control) : control_(control) {}

    // The record for one call that does this part of the work; it holds until the next is asked for.
    FilterProgress* Range(int32_t start = 0, int32_t end = kAll);

    void Report(int32_t percent) const { NotifyHost(control_, kNotifyProgress, percent); }
    bool IsCancelled() const { return NotifyHost(control_, kNotifyProgressPoll) != 0; }

private:
    ZelObject control_;
    FilterProgress record_ = {};
};

} // namespace tools
