// The parameters of the operations that do their own pixel work. They take layers of 24 bits; one that is
// given a value out of range fails. Part of tools/tools.h.
#pragma once

#include <cstdint>

// kClassColorSimilarityOper changes the colours near one.
struct ColorSimilarityParams {
    uint8_t red, green, blue, reserved;
    uint32_t tolerance;        // 0 to 200
    int32_t hueShift;          // -180 to 180 degrees
    int32_t saturation, value; // -100 to 100
};

// kClassColorSimilarityLumaOper keeps the colours near one and turns all others grey.
struct ColorSimilarityLumaParams {
    uint8_t blue, green, red, reserved;
    uint32_t radius; // 0 to 100
};

// kClassChannelMapOper. Each is -80 to 80 and darkens its channel by two steps a unit; the first three
// lighten the other two channels by one.
struct ChannelMapParams {
    int32_t lessRed, lessGreen, lessBlue;
    int32_t darker;
};

// kClassMaskedBlendOper blurs what is not selected, and fails without a selection.
struct MaskedBlendParams {
    uint32_t feather; // 1 to 201 pixels, of the selection's edge
    uint32_t blur;    // 1 to 121 pixels
};
