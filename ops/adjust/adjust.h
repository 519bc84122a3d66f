// Tone and colour. Values out of range are limited unless noted. Part of ops/ops.h.
#pragma once

#include "ops/frame/frame.h"

// ---- Brightness

struct BriAndContParams {
    int16_t brightness, contrast; // -128 to 128
    int16_t reserved;
};

// Grey, 16, 24, 48. Progress runs from 0, whatever the record's start.
EXPORTED_C ZelLayer* zopBriAndCont(ZelLayer* layer, const BriAndContParams* params, FilterProgress* progress,
                                   int32_t* error);

// Grey, 24. Moves every sample towards white by 0 to 100 percent; other amounts are refused.
EXPORTED_C ZelLayer* zopExposure(ZelLayer* layer, const int32_t* amount, FilterProgress* progress,
                                 int32_t* error);

// ---- Colour, all for 24 bits

enum ToneRange : int32_t { kToneShadows = 0, kToneMidtones = 1, kToneHighlights = 2 };

struct ColorBalanceParams {
    int32_t cyanRed, magentaGreen, yellowBlue; // -100 to 100
    int32_t range;                             // ToneRange
    int32_t preserveLuminosity;
};

struct HueSaturationParams {
    int32_t hue;        // -180 to 180 degrees
    int32_t saturation; // -100 to 100; positive pulls towards grey
};

enum WhiteBalanceMode : int32_t {
    kWhiteBalanceNeutral = 0,
    kWhiteBalanceEstimated = 1,
    kWhiteBalanceDaylight = 2,
    kWhiteBalanceCloudy = 3,
    kWhiteBalanceShade = 4,
    kWhiteBalanceTungsten = 5,
    kWhiteBalanceFluorescent = 6,
    kWhiteBalanceFlash = 7,
    kWhiteBalanceCustom = 8,
};

struct WhiteBalanceParams {
    int32_t mode;        // WhiteBalanceMode; others are refused
    int32_t temperature; // 2000 to 12000 kelvin
    int32_t tint;        // -150 to 150
    int32_t* result;     // null, or room for the temperature and the tint that were used
};

EXPORTED_C ZelLayer* zopColorBalance(ZelLayer* layer, const ColorBalanceParams* params,
                                     FilterProgress* progress, int32_t* error);

// A duotone. The tint is three bytes: red, green, blue.
EXPORTED_C ZelLayer* zopColorTone(ZelLayer* layer, const uint8_t* tint, FilterProgress* progress,
                                  int32_t* error);

// Also 48 bits. Stores a code only on failure.
EXPORTED_C ZelLayer* zopHueAndSaturation(ZelLayer* layer, const HueSaturationParams* params,
                                         FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopCool(ZelLayer* layer, FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopSepia(ZelLayer* layer, FilterProgress* progress, int32_t* error);

// Neither reports nor asks for cancel.
EXPORTED_C ZelLayer* zopWhiteBalence(ZelLayer* layer, const WhiteBalanceParams* params,
                                     FilterProgress* progress, int32_t* error);

// ---- Curves, for grey and 24 bits unless noted

struct LevelsParams {
    int32_t inLow, inHigh;
    double gamma;
    int32_t outLow, outHigh;
};

// With any other value a colour layer is copied.
enum ChannelChoice : int32_t { kChannelAll = 0, kChannelRed = 1, kChannelGreen = 2, kChannelBlue = 3 };

struct ToneAdjustParams {
    int32_t highlights, midtones, shadows; // -100 to 100
    int32_t channel;                       // ChannelChoice
};

struct ColorReductionParams {
    int32_t levels;  // 1 to 128
    int32_t channel; // ChannelChoice
};

// Fills a table of 256 bytes.
EXPORTED_C void zopLevels8Bit(uint8_t* table, const LevelsParams* params);

// Four records: all channels, blue, green, red. Progress runs from 0.
EXPORTED_C ZelLayer* zopLevels(ZelLayer* layer, const LevelsParams* params, FilterProgress* progress,
                               int32_t* error);

// Also maps the indices of a palette layer.
EXPORTED_C ZelLayer* zopLogarithm(ZelLayer* layer, FilterProgress* progress, int32_t* error);

// Also 16 and 48 bits.
EXPORTED_C ZelLayer* zopNegative(ZelLayer* layer, FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopThreshold(ZelLayer* layer, const int32_t* threshold, FilterProgress* progress,
                                  int32_t* error);
EXPORTED_C ZelLayer* zopToneAdjustment(ZelLayer* layer, const ToneAdjustParams* params,
                                       FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopSolarization(ZelLayer* layer, FilterProgress* progress, int32_t* error);

// Only 24 bits.
EXPORTED_C ZelLayer* zopColorReduction(ZelLayer* layer, const ColorReductionParams* params,
                                       FilterProgress* progress, int32_t* error);

// ---- Corrections that measure the layer first, for grey and 24 bits

// Only 24 bits.
EXPORTED_C ZelLayer* zopAutoColor(ZelLayer* layer, FilterProgress* progress, int32_t* error);

// Stretch the channels together, and each by itself. Both fail when there is nothing to stretch.
EXPORTED_C ZelLayer* zopAutoContrast(ZelLayer* layer, FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopAutoLevel(ZelLayer* layer, FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopEqualization(ZelLayer* layer, FilterProgress* progress, int32_t* error);
EXPORTED_C ZelLayer* zopAutoExposure(ZelLayer* layer, FilterProgress* progress, int32_t* error);
