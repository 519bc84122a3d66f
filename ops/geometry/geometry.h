// Turning, mirroring, cutting, scaling and converting layers, and moving views. These calls store a code only
// for the failures that are named. Positive angles turn counter-clockwise. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"
#include "ops/geometry/resize_params.h"

// ---- Matrices

struct TransformRecord {
    TransformMatrix matrix;
    int32_t widenSource;
    int32_t reserved;
    int32_t fill; // the byte around the picture; only zopTransformEx2 reads it
};

EXPORTED_C ZelLayer* zopTransform(ZelLayer* layer, const TransformRecord* record);
EXPORTED_C ZelLayer* zopTransformEx(ZelLayer* layer, const RECT* crop, const TransformRecord* record);
EXPORTED_C ZelLayer* zopTransformEx2(ZelLayer* layer, const RECT* crop, const TransformRecord* record);

// The bounds of a rectangle through nine doubles, or through their inverse. Both answer the bottom edge.
EXPORTED_C int32_t zopTransformRect(RECT* out, const RECT* in, const double* matrix);
EXPORTED_C int32_t zopUntransformRect(RECT* out, const RECT* in, const double* matrix);

// ---- Rotation

struct RotateParams {
    int32_t angle;               // degrees; comes back within 0 to 359
    int32_t width, height;       // of the picture
    int32_t newWidth, newHeight; // out: of the turned picture
    int32_t centreX, centreY;
    int32_t useCentre; // 0: about the middle of the picture
};

// Right angles lose nothing. Other angles neither report nor ask for cancel.
EXPORTED_C ZelLayer* zopRotateLayer(ZelLayer* layer, RotateParams* params, FilterProgress* progress,
                                    int32_t* ignored);

// ---- Rotation by fractions of a degree. The angle comes back as the clockwise one, 360 for 0.

struct RotateSpec {
    double angle;
    double centreX, centreY;
};

EXPORTED_C void zopRotateRect(RECT* out, const RECT* in, RotateSpec* turn);

// An empty layer with an empty mask where the turned layer would lie.
EXPORTED_C ZelLayer* zopCreateRotateLayer(ZelLayer* layer, RotateSpec* turn);

// The status is kImagingNotMade or kImagingCancelled; the layer then comes back without pixels.
EXPORTED_C ZelLayer* zopRotateLayerEx(const RECT* destination, ZelLayer* layer, RotateSpec* turn,
                                      FilterProgress* progress, int32_t* status);

// Replaces all layers and answers 1, or none and answers 0. The picture keeps its size.
EXPORTED_C int32_t zopRotatePicture(ZelPicture* picture, RotateParams* params, FilterProgress* progress,
                                    int32_t* status);

// ---- Formats. kFilterArgument and kFilterFormat are stored.

enum ConvertMode : int32_t {
    kConvertTo8 = 0,  // from 16 and 24
    kConvertTo16 = 1, // from grey and 48
    kConvertTo24 = 2, // from 8 and 48
    kConvertTo48 = 3, // from 24
};

EXPORTED_C ZelLayer* zopConvertLayer(ZelLayer* layer, int32_t mode, FilterProgress* progress, int32_t* error);

// Other formats give null without a code.
EXPORTED_C ZelLayer* zopConvertLayer24ToGray(ZelLayer* layer, int32_t* error);

// ---- Crop, flip, fill. kFilterArgument and kFilterFormat are stored.

struct FlipParams {
    int32_t horizontal;    // 0: top and bottom change places
    int32_t width, height; // of the picture
};

struct FillColorParams {
    uint8_t red, green, blue;
    uint8_t transparency; // percent
    ZelLayer* area;       // null, or an 8-bit layer that protects the pixels where it is 0
};

// The part under an 8-bit layer, which is multiplied into the mask. A copy without one; null when they do not
// meet.
EXPORTED_C ZelLayer* zopCropLayer(ZelLayer* layer, ZelLayer* cropLayer, int32_t* error);

// A cancel stores kImagingCancelled.
EXPORTED_C ZelLayer* zopFlipLayer(ZelLayer* layer, const FlipParams* params, FilterProgress* progress,
                                  int32_t* status);

// Replaces all layers and answers 1, or none and answers 0.
EXPORTED_C int32_t zopFlipPicture(ZelPicture* picture, const FlipParams* params, FilterProgress* progress,
                                  int32_t* ignored);

// Grey, 24.
EXPORTED_C ZelLayer* zopFillColor(ZelLayer* layer, const FillColorParams* params, FilterProgress* progress,
                                  int32_t* error);

// ---- Size. kFilterArgument is stored, also for a number of a fraction that is not above 0.

struct CropResizeParams {
    RECT rect; // the part of the scaled result that is made
    ResizeParams resize;
};

EXPORTED_C ZelLayer* zopResize(ZelLayer* layer, const ResizeParams* params, FilterProgress* progress,
                               int32_t* error);

// The rectangle is in scaled picture coordinates, but in layer coordinates when nothing is scaled. Only
// nearest and linear. Stores kFilterFailed when copying or the nearest way fails.
EXPORTED_C ZelLayer* zopCropResizeLayer(ZelLayer* layer, const CropResizeParams* params,
                                        FilterProgress* progress, int32_t* error);

// The rectangle counts from the scaled layer's corner and must lie inside it. All modes but linear are
// nearest. When nothing is scaled the result has no mask.
EXPORTED_C ZelLayer* zopCropResizeLayerEx(ZelLayer* layer, const CropResizeParams* params,
                                          FilterProgress* progress, int32_t* error);
EXPORTED_C void zopCalcResizeRect(RECT* out, const RECT* in, const ZoomFactor* scaleX,
                                  const ZoomFactor* scaleY);

// ---- Views

// The point of the picture under the anchor stays in place; it counts from the view's corner and may be null.
// Always 1.
EXPORTED_C int32_t zopZoomView(ZelView* view, const ZoomFactor* zoom, const POINT* anchor);

// Drags the picture with the messages of the left mouse button, one drag at a time. 1 when the view moved.
EXPORTED_C int32_t zopPanProc(ZelView* view, uint32_t message, uintptr_t ignored, intptr_t position);
