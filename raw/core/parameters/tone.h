// Private to raw/. The tone values that the host may also leave to the preview pipeline: how each is stored
// when it is given by hand, and how a stored or automatic value reads in the host's terms.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// What depends on the camera's colours and the light.
constexpr uint32_t kWhiteBalanceDirty =
    kScaleDirty | kExposureDirty | kLevelsDirty | kAutoExposureDirty | kAutoToneDirty | kGroupsDirty;
constexpr uint32_t kExposureChanged = kExposureDirty | kGroupsDirty;
constexpr uint32_t kToneChanged = kToneDirty | kCurveDirty | kGroupsDirty;
constexpr uint32_t kContrastChanged = kContrastDirty | kLevelsDirty | kGroupsDirty;

// Each ends the automatic mode of its value.
int32_t SetManualExposure(RecordValues& record, float ev);     // -4..4
void SetManualShadows(RecordValues& record, int32_t value);    // 0..100
void SetManualBrightness(RecordValues& record, int32_t value); // -100..100
void SetManualContrast(RecordValues& record, int32_t value);   // -100..100

float ExportedExposure(float gain); // in hundredths of EV
int32_t ExportedShadows(float stored);
int32_t ExportedBrightness(float stored);
int32_t ExportedContrast(float stored);

// Stores the two recoveries and tells whether they changed; then they need the context's fillLightSource,
// which is not made here. Nothing changes while fill light is switched off.
bool StoreHighLightAndShadow(const RawContext& context, RecordValues& record, int32_t highLight,
                             int32_t shadow);

// The values that the parametric curve is built from.
HighlightsShadowsParam Limited(HighlightsShadowsParam values);

} // namespace raw
