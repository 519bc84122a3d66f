// Private. The colour of a light as temperature and tint, and what makes a picture taken under it neutral.
#pragma once

#include "ops/frame/matrix.h"

#include <cstdint>

namespace ops {

struct Illuminant {
    int32_t temperature; // kelvin
    int32_t tint;

    bool operator==(const Illuminant&) const = default;
    // Within 2000 to 12000 and -150 to 150.
    Illuminant Limited() const;
};

// Needs no correction.
constexpr Illuminant kNeutralLight{5000, 10};

// The light under which these gains of red, green and blue make grey grey, to the nearest 50 kelvin.
Illuminant IlluminantOfGains(const Vector3& gains);

// For linear red, green and blue from 0 to 1.
struct WhiteCorrection {
    Matrix3 matrix;
    Vector3 clipLevels; // where each channel of the light's white stops
};
WhiteCorrection CorrectionFor(Illuminant light);

} // namespace ops
