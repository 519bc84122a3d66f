// Private: the struct behind GpGraphics.
#pragma once

#include "platform/drawing/smooth_text.h"

#include <QRectF>
#include <QTransform>

#include <optional>

// Starts with the default text hint, no clip rectangle and the identity as world transform.
struct PlatformGraphics {
    HDC context;
    int hint = TextRenderingHintSystemDefault;
    std::optional<QRectF> clip = {};
    QTransform world = {};
};
