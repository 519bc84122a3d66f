// What the pages ask of the image controls that show their pictures.
#pragma once

#include "outside/zelbase/zelbase.h"

#include <initializer_list>

// Drawn by the skin, without scroll bars; with the pan tool, the zoom operation and the classes named here.
void SetUpImageControl(ZelObject control, std::initializer_list<uint32_t> operations = {});

// The room for the picture.
SIZE UsableAreaOf(ZelObject control);
// The same in the control's own coordinates.
RECT PreviewRectOf(ZelObject control);
ZelObject ShownPictureOf(ZelObject control);
// Of the zoomed picture.
SIZE DisplayedSizeOf(ZelObject control);
// The pixel of the zoomed picture that lies at the corner of the view.
POINT ScrollOriginOf(ZelObject control);
// Draws it anew from the pixels of its picture.
void RedrawImageControl(ZelObject control);
void FitImageControl(ZelObject control);
// Leaves the fit, and keeps the middle of the view.
void ZoomImageControl(ZelObject control, int32_t numerator, int32_t denominator);

// In pixels of the picture.
RECT VisiblePartOf(ZelObject control);
void CentreViewOn(ZelObject control, const RECT& part);

// Shows the hand over a picture that can be moved, and holds the pointer while a button is down. For the
// codes of the control's callback; true when the picture may have moved.
bool TrackPanning(ZelObject control, uint32_t code, bool isZoomed);
// After a zoom that came without a movement of the pointer.
void RefreshPanCursor(ZelObject control, bool isZoomed);
