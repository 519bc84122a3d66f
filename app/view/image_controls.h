// What the pages ask of the image controls that show their pictures.
#pragma once

#include "app/shell/windows/control.h"
#include "viewpane/viewpane.h"

#include <initializer_list>

using ImageControl = ControlOf<kClassImageControl>;

// Drawn by the skin, without scroll bars; with the pan tool, the zoom operation and the classes named here.
void SetUpImageControl(const ImageControl& control, std::initializer_list<uint32_t> operations = {});

// The room for the picture.
SIZE UsableAreaOf(const ImageControl& control);
// The same in the control's own coordinates.
RECT PreviewRectOf(const ImageControl& control);
ZelObject ShownPictureOf(const ImageControl& control);
// Of the zoomed picture.
SIZE DisplayedSizeOf(const ImageControl& control);
// The pixel of the zoomed picture that lies at the corner of the view.
POINT ScrollOriginOf(const ImageControl& control);
// Draws it anew from the pixels of its picture.
void RedrawImageControl(const ImageControl& control);
void FitImageControl(const ImageControl& control);
// Leaves the fit, and keeps the middle of the view.
void ZoomImageControl(const ImageControl& control, int32_t numerator, int32_t denominator);
// Only a reduced picture is drawn smoothly: each pixel of an enlarged one shows exactly where it lies. The
// callback calls it for kNotifyViewPlaced, since the control has fitted its picture by itself then.
void FollowZoom(const ImageControl& control);

// In pixels of the picture.
RECT VisiblePartOf(const ImageControl& control);
void CentreViewOn(const ImageControl& control, const RECT& part);

// Shows the hand over a picture that can be moved, and holds the pointer while a button is down. For the
// codes of the control's callback; true when the picture may have moved.
bool TrackPanning(const ImageControl& control, uint32_t code, bool isZoomed);
// After a zoom that came without a movement of the pointer.
void RefreshPanCursor(const ImageControl& control, bool isZoomed);
