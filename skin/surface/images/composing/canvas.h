// Private: one layer of an element's look. It has a picture of colours and one of alpha, placed in an image
// set by insets and alignment.
#pragma once

#include "skin/surface/images/skin_image.h"

struct ImageSet;

struct Canvas : ZelClass<Canvas, kClassCanvas> {
    RECT insets = {}; // from the inner edges of the set
    // 1 left or top, 2 right or bottom, else centred.
    int32_t horizontal = 0;
    int32_t vertical = 0;
    SIZE content = {};
    RECT visible = {0, 0, -1, -1}; // in the canvas's own coordinates
    bool isActive = true;
    OwnObject pictures[2];     // by plane
    ZelObject owner = nullptr; // the image set

    Word Handle(const Call& call);
    void OnCopy(ZelObject) { owner = nullptr; }

    // Where it lies in its set, counted from the set's own corner.
    POINT PlaceIn(const ImageSet& set) const;
    void DropPictures() { pictures[kPlaneColor] = pictures[kPlaneAlpha] = {}; }

private:
    void SetSize(SIZE room);
    int32_t Measure(SIZE* out) const;
    void ShowWithin(const RECT& clip);
    bool Set(bool isQuiet, const CanvasSetting& setting);
    bool SetPicture(bool isQuiet, const PictureRecord& record);
    void SetNineGrid(const NineGridRecord& record);
    void DrawAlpha(const AlphaDrawRecord& record);
    ObjectRef CrossFade(uint8_t share, ZelObject other) const;
};

// The element that shows what belongs to an image set.
inline ZelObject ElementOf(ZelObject set) {
    return Send(set, kLookGetOwner);
}

// A new canvas that covers the area, with pictures to draw into. Its colours are multiplied by the alpha.
ObjectRef NewDrawnCanvas(const RECT& area);
