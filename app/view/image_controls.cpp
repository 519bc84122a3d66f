#include "app/view/image_controls.h"

#include "app/shell/base/cursors.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"

void SetUpImageControl(const ImageControl& control, std::initializer_list<uint32_t> operations) {
    Send(control, kImageControlSetDrawnBySkin, 1);
    Send(control, kImageControlUseScrollBars, 0);
    const ObjectRef tools = ObjectRef::New(kClassToolList);
    Send(control, kImageControlSetToolList, tools);
    for (const auto& classes : {std::initializer_list<uint32_t>{kClassPanTool, kClassZoomOper}, operations}) {
        for (const uint32_t id : classes)
            Send(ObjectRef::New(id), kElementMove, tools, kLastChild);
    }
    Send(control, kImageControlSelectTool, 0, kClassPanTool);
}

RECT PreviewRectOf(const ImageControl& control) {
    const SIZE size = SizeOf(control);
    const RECT insets = InsetsOf(Send(FindIn(control, "Imgc_Preview"), kElementGetParent));
    return {insets.left, insets.top, size.cx - insets.right, size.cy - insets.bottom};
}

SIZE UsableAreaOf(const ImageControl& control) {
    const RECT rect = PreviewRectOf(control);
    return {WidthOf(rect), HeightOf(rect)};
}

ZelObject ShownPictureOf(const ImageControl& control) {
    ZelObject picture = nullptr;
    Send(control, kImageControlGetPicture, 0, &picture);
    return picture;
}

SIZE DisplayedSizeOf(const ImageControl& control) {
    SIZE size = {};
    Send(control, kImageControlGetDisplayedSize, 0, &size);
    return size;
}

POINT ScrollOriginOf(const ImageControl& control) {
    POINT origin = {};
    Send(control, kImageControlGetOrigin, 0, &origin);
    return origin;
}

void RedrawImageControl(const ImageControl& control) {
    Send(control, kImageControlRedraw);
}

void FitImageControl(const ImageControl& control) {
    Send(control, kImageControlSetFitMode, FitMode::kFit);
    FollowZoom(control);
}

void ZoomImageControl(const ImageControl& control, int32_t numerator, int32_t denominator) {
    Send(control, kImageControlSetFitMode, FitMode::kNone);
    const ZoomParams zoom = {nullptr, {numerator, denominator}};
    Send(control, kImageControlApply, kClassZoomOper, &zoom);
    FollowZoom(control);
}

void FollowZoom(const ImageControl& control) {
    int32_t numerator = 1, denominator = 1;
    Send(control, kImageControlGetZoom, &numerator, &denominator);
    Send(control, kImageControlSetQuality, numerator < denominator);
}

RECT VisiblePartOf(const ImageControl& control) {
    const SIZE area = UsableAreaOf(control);
    POINT corners[] = {{0, 0}, {area.cx, area.cy}};
    Send(control, kImageControlViewToPicture, std::size(corners), corners);
    return Intersect({corners[0].x, corners[0].y, corners[1].x, corners[1].y},
                     RectAt({}, PictureSize(ShownPictureOf(control))));
}

void CentreViewOn(const ImageControl& control, const RECT& part) {
    int32_t numerator = 1, denominator = 1;
    Send(control, kImageControlGetZoom, &numerator, &denominator);
    const double zoom = double{1} * numerator / denominator;
    const SIZE area = UsableAreaOf(control), displayed = DisplayedSizeOf(control);
    const POINT before = ScrollOriginOf(control);
    // A side that fits into the view stays in its middle.
    const auto along = [&](int32_t ends, int32_t room, int32_t length, int32_t centred) {
        return length <= room ? centred
                              : std::clamp(ToInt((zoom * ends + 1) * 0.5) - room / 2, 0, length - room);
    };
    const POINT origin = {along(part.left + part.right, area.cx, displayed.cx, before.x),
                          along(part.top + part.bottom, area.cy, displayed.cy, before.y)};
    Send(control, kImageControlSetOrigin, 0, &origin);
    RedrawImageControl(control);
}

bool TrackPanning(const ImageControl& control, uint32_t code, bool isZoomed) {
    if (code != kToolPointerDown.code && code != kToolPointerMove.code && code != kToolPointerUp.code)
        return false;
    const bool wasHeld = Zel0GetGValue(kSlotCapture) == control;
    if (code == kToolPointerDown.code)
        Zel0SetGValue(kSlotCapture, control);
    else if (code == kToolPointerUp.code && wasHeld)
        Zel0SetGValue(kSlotCapture, nullptr);
    const bool isHeld = Zel0GetGValue(kSlotCapture) == control;
    POINT pointer = {};
    const bool isOver = GetCursorIn(control, &pointer) && Contains(PreviewRectOf(control), pointer);
    const int hand = isHeld ? kCursorClosedHand : kCursorOpenHand;
    SetAppCursor(isZoomed && (isHeld || isOver) ? hand : IDC_ARROW, GetControlWindow(control));
    return isZoomed && (wasHeld || code == kToolPointerUp.code);
}

void RefreshPanCursor(const ImageControl& control, bool isZoomed) {
    // What lies beside the control in its stack, such as the crop frame, stands for it.
    const ZelObject stack = Send(control, kElementGetParent);
    for (ZelObject hovered = Zel0GetGValue(kSlotHover); hovered; hovered = Send(hovered, kElementGetParent)) {
        if (hovered == stack)
            TrackPanning(control, kToolPointerMove.code, isZoomed);
    }
}
