// For tests: canvases and image sets made in code.
#pragma once

#include "skin/surface/images/images.h"

#include <vector>

inline Word SetPicture(ZelObject canvas, int plane, uint32_t type, SIZE size, const void* data) {
    PictureRecord record = {sizeof(record), size.cx, size.cy, type, data, plane, plane ? size.cx : 0};
    const CanvasSetting setting = {kCanvasPicture, Word(&record)};
    return Send(canvas, kCanvasSet, 0, &setting);
}

// One colour and one alpha, as large as the image set.
inline ObjectRef PlainCanvas(uint32_t color, uint32_t alpha = 255) {
    ObjectRef canvas = ObjectRef::New(kClassCanvas);
    SetPicture(canvas, kPlaneColor, kClassSolidImage, {}, &color);
    SetPicture(canvas, kPlaneAlpha, kClassSolidImage, {}, &alpha);
    return canvas;
}

inline ObjectRef LookOf(const std::vector<ObjectRef>& canvases) {
    ObjectRef set = ObjectRef::New(kClassImageSet);
    for (const ObjectRef& canvas : canvases)
        Send(set, kLookAddCanvas, canvas.Get(), -1);
    return set;
}

// Gives an image set its place, all of it visible.
inline void Place(ZelObject set, RECT r) {
    const POINT at = {r.left, r.top};
    const SIZE size = {r.right - r.left, r.bottom - r.top};
    const RECT all = {0, 0, size.cx, size.cy};
    Send(set, kSetPosition, 0, &at);
    Send(set, kSetSize, 0, &size);
    Send(set, kLookShow, 0, &all);
}
