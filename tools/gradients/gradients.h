// The parameters of kClassGradientTool. It paints the current layer, grown to the picture, or the selected
// part of it; the drag says where the gradient starts and ends. It needs a control with a child window. Part
// of tools/tools.h.
#pragma once

#include <cstdint>

// All but the first have their middle where the drag starts.
enum class GradientType : int32_t { kLinear = 0, kCircle = 1, kEllipse = 2, kSquare = 3, kRectangle = 4 };

enum class GradientColorMode : int32_t { kRgb = 0, kHsv = 1 }; // with the second, the hue always turns upward

// Positions are percent of the way; only the distances between them count.
struct GradientStop {
    int32_t position;
    int32_t red, green, blue;
};

struct AlphaStop {
    int32_t position;
    int32_t alpha; // 0 transparent, 255 opaque
};

// b of kToolSetParams, with the control as a. The stops are copied.
struct GradientParams {
    GradientType type;
    int32_t repeats; // back and forth
    int32_t opacity; // percent
    GradientColorMode colorMode;
    int32_t stopCount;
    const GradientStop* stops;
    int32_t hasAlpha;
    int32_t alphaStopCount;
    const AlphaStop* alphaStops;
};
