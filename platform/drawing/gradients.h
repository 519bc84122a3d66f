// Private: fills whose colour runs from corner to corner.
#pragma once

#include "platform/drawing/device_context_private.h"

#include <array>

struct GradientCorner {
    POINT place; // logical units
    COLORREF colour;
};

// From the left to the right corner, or from the upper to the lower one.
void FillGradientRectangle(PlatformDeviceContext& context, const GradientCorner& first,
                           const GradientCorner& last, bool downwards);
void FillGradientTriangle(PlatformDeviceContext& context, const std::array<GradientCorner, 3>& corners);
