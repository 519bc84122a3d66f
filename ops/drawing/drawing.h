// Effects that make a drawing or a pattern of a photograph, for grey and 24 bits. Values out of range are
// limited unless noted. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"

// ---- Strokes and patches

struct CharcoalParams {
    int32_t darkRange, lightRange; // 0 to 20
    int32_t contrast;              // 0 to 5; 1 leaves the tones
};
struct CrossHatchParams {
    int32_t strokeLength; // 5 to 60
};
struct AcrylicParams {
    int32_t radius; // 2 to 32
};
struct MarkerParams {
    int32_t size; // 2 to 32
};
struct ImpressionisticParams {
    int32_t cellSize; // 3 to 300
};
struct PointillismParams {
    int32_t dotSize; // 3 to 300
};

enum OldPhotoBorder : int32_t { kOldPhotoNoBorder = 0, kOldPhotoBorderFirst = 1, kOldPhotoBorderLast = 2 };

// Grey layers are only blurred.
struct OldPhotoParams {
    int32_t blur;
    int32_t border; // OldPhotoBorder
    int32_t fade;
    int32_t spots;
    int32_t borderWidth; // a border fails below 2 and from half a side of the layer on
};

EXPORTED_C ZelLayer* zopCharcoal(ZelLayer* layer, const CharcoalParams* params, FilterProgress* progress,
                                 int32_t* error);
EXPORTED_C ZelLayer* zopCrossHatch(ZelLayer* layer, const CrossHatchParams* params, FilterProgress* progress,
                                   int32_t* error);
EXPORTED_C ZelLayer* zopAcrylic(ZelLayer* layer, const AcrylicParams* params, FilterProgress* progress,
                                int32_t* error);
EXPORTED_C ZelLayer* zopDarkMarker(ZelLayer* layer, const MarkerParams* params, FilterProgress* progress,
                                   int32_t* error);
EXPORTED_C ZelLayer* zopLightMarker(ZelLayer* layer, const MarkerParams* params, FilterProgress* progress,
                                    int32_t* error);
EXPORTED_C ZelLayer* zopImpressionistic(ZelLayer* layer, const ImpressionisticParams* params,
                                        FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopPointillism(ZelLayer* layer, const PointillismParams* params,
                                    FilterProgress* progress, int32_t* error);
// Radius 1 to 15.
EXPORTED_C ZelLayer* zopOilPainting(ZelLayer* layer, const int32_t* radius, FilterProgress* progress,
                                    int32_t* error);
// Stores only kFilterFailed, also for what it refuses.
EXPORTED_C ZelLayer* zopOldPhoto(ZelLayer* layer, const OldPhotoParams* params, FilterProgress* progress,
                                 int32_t* error);

// ---- Edges

enum EmbossMode : int32_t {
    kEmbossOnPicture = 1,
    kEmbossChannels = 2, // on grey
    kEmbossSummed = 3,   // on grey
    kEmbossOnColor = 4,
};

// Values out of range are refused.
struct EmbossParams {
    int32_t depth; // 1 to 10
    int32_t mode;  // EmbossMode
    COLORREF colour;
    int32_t direction; // 1 to 8; d and 9 - d are opposite
};

struct ContourDrawingParams {
    int32_t threshold; // 0 to 254
    int32_t inverted;  // 0: light edges on black; 1: dark lines on white
};

struct FindContourParams {
    int32_t level;      // 1 to 254
    int32_t channel;    // 0 all, 1 red, 2 green, 3 blue
    int32_t brightSide; // marks the pixels above the level, not those below
};

EXPORTED_C ZelLayer* zopEmboss(ZelLayer* layer, const EmbossParams* params, FilterProgress* progress,
                               int32_t* error);
EXPORTED_C ZelLayer* zopContourDrawing(ZelLayer* layer, const ContourDrawingParams* params,
                                       FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopFindContour(ZelLayer* layer, const FindContourParams* params,
                                    FilterProgress* progress, int32_t* error);

// ---- Patterns and overlays

struct Grid3DParams {
    int32_t gridSize;   // 1 to 3: cells of 16, 32 or 64 pixels
    int32_t shadeLevel; // 0, the strongest, to 2
    int32_t wobble;     // 0 or 1
};

struct MosaicParams {
    int32_t cellWidth, cellHeight; // 2 to 100
};

enum BlindsOrientation : int32_t { kBlindsUpright = 1, kBlindsLevel = 2 };

// Values out of range are refused.
struct BlindsParams {
    int32_t orientation; // BlindsOrientation
    int32_t rampFlag;    // 1 or 2; the colour grows across a slat when it equals the orientation
    int32_t period;      // at least 2
    double opacity;      // 1 to 100
    COLORREF colour;
};

EXPORTED_C ZelLayer* zop3DGrid(ZelLayer* layer, const Grid3DParams* params, FilterProgress* progress,
                               int32_t* error);
// Takes palette indices for greys. Stores refusals, kImagingCancelled and kImagingMemory.
EXPORTED_C ZelLayer* zopMosaic(ZelLayer* layer, const MosaicParams* params, FilterProgress* progress,
                               int32_t* error);
EXPORTED_C ZelLayer* zopBlinds(ZelLayer* layer, const BlindsParams* params, FilterProgress* progress,
                               int32_t* error);
// 24 bits only.
EXPORTED_C ZelLayer* zopFireLight(ZelLayer* layer, FilterProgress* progress, int32_t* error);
