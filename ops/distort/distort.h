// Distortions, for grey and 24 bits. Values out of range are refused unless noted. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"

// ---- Within the ellipse that touches the layer's sides

struct RadialParams {
    int32_t amount;  // 1 to 100
    int32_t profile; // RadialProfile or WhirlProfile
};

enum RadialProfile : int32_t {
    kRadialPinched = 1,
    kRadialSphere = 2, // whatever the amount
    kRadialBulged = 3, // also any other number
};

enum WhirlProfile : int32_t {
    kWhirlAtRim = 1,
    kWhirlAtCentre = 2,
    kWhirlQuarterTurn = 3, // whatever the amount, as is any other number, which also draws inwards
};

struct TwistParams {
    int32_t amount; // -100 to 100
    int32_t rings;  // 1 to 20
};

// These two are the same; zopBulge takes only kRadialBulged.
EXPORTED_C ZelLayer* zopBubble(ZelLayer* layer, const RadialParams* params, FilterProgress* progress,
                               int32_t* error);
EXPORTED_C ZelLayer* zopPinch(ZelLayer* layer, const RadialParams* params, FilterProgress* progress,
                              int32_t* error);
EXPORTED_C ZelLayer* zopBulge(ZelLayer* layer, const RadialParams* params, FilterProgress* progress,
                              int32_t* error);
EXPORTED_C ZelLayer* zopWhirl(ZelLayer* layer, const RadialParams* params, FilterProgress* progress,
                              int32_t* error);
// Turns the mask too.
EXPORTED_C ZelLayer* zopTwist(ZelLayer* layer, const TwistParams* params, FilterProgress* progress,
                              int32_t* error);

// ---- All over

struct RippleParams {
    int32_t amount; // limited to 1 to 100
};

struct WrinkleParams {
    int32_t amount; // 1 to 100
    COLORREF color; // of what comes in from outside; grey layers take its blue
};

// Each is limited to -100 to 100.
struct LensParams {
    int32_t horizontal, vertical;
};

struct RibbonParams {
    int32_t waves;     // 0 to 100; 20 make a whole wave
    int32_t amplitude; // 0 to 100, which is three quarters of the height
};

enum CurveMirrorMode : int32_t {
    kMirrorColumns = 0,
    kMirrorRows = 1,
    kMirrorMagnify = 2, // these two within the ellipse
    kMirrorTurn = 3,
};

struct ZelicMirrorParams {
    int32_t mode;         // CurveMirrorMode
    const uint8_t* curve; // 256 values; the diagonal changes nothing
    int32_t unused;       // 0 to 8
};

// Ripples the mask too.
EXPORTED_C ZelLayer* zopRipple(ZelLayer* layer, const RippleParams* params, FilterProgress* progress,
                               int32_t* error);
// Layers of the same size wrinkle alike.
EXPORTED_C ZelLayer* zopWrinkle(ZelLayer* layer, const WrinkleParams* params, FilterProgress* progress,
                                int32_t* error);
// 24 bits only. What comes in from outside is black.
EXPORTED_C ZelLayer* zopLens(ZelLayer* layer, const LensParams* params, FilterProgress* progress,
                             int32_t* error);
// Widens the middle and squeezes the sides.
EXPORTED_C ZelLayer* zopStretch(ZelLayer* layer, FilterProgress* progress, int32_t* error);
// The result always has a mask.
EXPORTED_C ZelLayer* zopRibbon(ZelLayer* layer, const RibbonParams* params, FilterProgress* progress,
                               int32_t* error);
EXPORTED_C ZelLayer* zopZelicMirror(ZelLayer* layer, const ZelicMirrorParams* params,
                                    FilterProgress* progress, int32_t* error);
