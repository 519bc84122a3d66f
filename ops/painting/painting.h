// Effects that paint a photograph over or put weather on it, for grey and 24 bits. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"

// ---- Paintings. Values out of range are limited.

struct StainedGlassParams {
    int32_t cellSize;  // 2 to 50
    int32_t leadWidth; // 1 to 20
    COLORREF leadColor;
    int32_t light; // 0 to 10: a glow in the middle
};

enum TextureDirection : int32_t {
    kTextureUpright = 1,
    kTextureShifted = 2, // by half its width
    kTextureTurned = 3,
};

struct TextureParams {
    const BlockRecord* texture; // the caller's: 8 or 24 bits, rows without padding; else kFilterFormat
    int32_t direction;          // TextureDirection
    double scale;               // 20 to 400 percent
    int32_t depth;              // 1 to 100
};

struct WaterColorParams {
    int32_t radius;    // 1 to 6
    int32_t darkening; // 0 to 10
};

struct WetBrushParams {
    int32_t brushSize;            // 3 to 50
    int32_t brightness, contrast; // 0 to 100; 50 changes nothing
};

// Amount 1 to 20.
EXPORTED_C ZelLayer* zopPastel(ZelLayer* layer, const int32_t* amount, FilterProgress* progress,
                               int32_t* error);
// 24 bits only. The panes differ from second to second. Stores only kFilterArgument and kFilterFormat.
EXPORTED_C ZelLayer* zopStainedGlass(ZelLayer* layer, const StainedGlassParams* params,
                                     FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopTexture(ZelLayer* layer, const TextureParams* params, FilterProgress* progress,
                                int32_t* error);
EXPORTED_C ZelLayer* zopWaterColor(ZelLayer* layer, const WaterColorParams* params, FilterProgress* progress,
                                   int32_t* error);
EXPORTED_C ZelLayer* zopWetBrush(ZelLayer* layer, const WetBrushParams* params, FilterProgress* progress,
                                 int32_t* error);

// ---- Weather. Values out of range are refused.

struct FrostParams {
    int32_t crystalSize, strokeLength, density; // 1 to 100
    int32_t blendBack;                          // 1 to 255, at which no stroke is left
};

enum SnowMode : int32_t { kSnowOnBright = 1, kSnowOnDark = 2 };

struct SnowParams {
    int32_t amount; // 0 to 100
    int32_t mode;   // SnowMode
};

enum WindDirection : int32_t { kWindLeftwards = 1, kWindRightwards = 2 };
enum WindKind : int32_t { kWindBreeze = 1, kWindGale = 2, kWindStagger = 3 };

struct WindParams {
    int32_t direction; // WindDirection
    int32_t kind;      // WindKind
};

EXPORTED_C ZelLayer* zopFrost(ZelLayer* layer, const FrostParams* params, FilterProgress* progress,
                              int32_t* error);
// Amount 1 to 100. The mask melts too. A cancel before any work stores kFilterArgument.
EXPORTED_C ZelLayer* zopMelt(ZelLayer* layer, const int32_t* amount, FilterProgress* progress,
                             int32_t* error);
EXPORTED_C ZelLayer* zopMoonLight(ZelLayer* layer, FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopSnow(ZelLayer* layer, const SnowParams* params, FilterProgress* progress,
                             int32_t* error);
// Size 1 to 100. Layers of the same size are scattered alike.
EXPORTED_C ZelLayer* zopSplash(ZelLayer* layer, const int32_t* size, FilterProgress* progress,
                               int32_t* error);
EXPORTED_C ZelLayer* zopWind(ZelLayer* layer, const WindParams* params, FilterProgress* progress,
                             int32_t* error);
