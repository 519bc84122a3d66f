// Private to raw/. White balance as the camera sees it: between a light and the multipliers that make it
// grey.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// The matrix for a light: the two of the calibration, blended.
Matrix3 XYZToCamera(const Calibration& calibration, double kelvin);
// What turns a colour into grey.
Multipliers MultipliersFor(const Vec3& neutral);

// From the record's wbMultipliers to its temperature, in tens of kelvin, and its tint.
void WhiteBalanceToTempTint(const RawContext& context, RecordValues& record);
// From those two to wbMultipliers, wbNeutral, wbMatrixA and wbMatrixB.
void TempTintToWhiteBalance(const RawContext& context, RecordValues& record);

// Fills autoWbMultipliers, once, so that the mean of the unclipped samples becomes grey. They stay 0 while
// the context has no samples.
void EstimateWhiteBalance(RawContext& context);

} // namespace raw
