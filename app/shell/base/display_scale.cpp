#include "app/shell/base/display_scale.h"

#include "skin/engine/engine.h"

#include <algorithm>
#include <cmath>

double DisplayScale() {
    double scale = 1;
    Zel0GetEngineConfig(kConfigScale, &scale);
    return scale;
}

// Cut, not rounded: as the layouts are.
int Scaled(int pixels) {
    return static_cast<int>(pixels * DisplayScale());
}

double FittingScale(double desktopScale, SIZE designed, SIZE room) {
    const double largest = std::min(double(room.cx) / designed.cx, double(room.cy) / designed.cy);
    // In quarters, at which the layouts' multiples of 4 stay whole pixels.
    return std::max(1.0, std::min(desktopScale, std::floor(largest * 4) / 4));
}

void SetDisplayScale(double scale) {
    Zel0ConfigEngine(kConfigScale, Word(&scale));
}
