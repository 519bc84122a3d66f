// The pictures that go to a file, a printer or the full screen.
#pragma once

#include "app/view/overlays/result_document.h"
#include "outside/zelbase/zelbase.h"

// A part of a picture as a new one of one layer, without tags. Of a plain picture no pixel is copied: the two
// share them, and the layer reaches beyond the new picture at the left and above. Null when it fails.
ObjectRef SharePicture(ZelObject picture, const RECT& part);

// The frame and the texts of the document as layers on top of the picture, and away again.
void AddFrameLayer(ZelObject picture, const CResultDoc& document);
void AddTextLayers(ZelObject picture, const CResultDoc& document);
void RemoveUpperLayers(ZelObject picture);

// Both lie on the picture for a scope.
class DocumentLayers {
public:
    DocumentLayers(ZelObject picture, const CResultDoc& document) : picture_(ObjectRef::Keep(picture)) {
        AddFrameLayer(picture, document);
        AddTextLayers(picture, document);
    }
    DocumentLayers(const DocumentLayers&) = delete;
    DocumentLayers& operator=(const DocumentLayers&) = delete;
    ~DocumentLayers() { RemoveUpperLayers(picture_); }

private:
    ObjectRef picture_;
};
