// Private to raw/. What a brush adjustment or a graduated filter does where its mask is full.
#pragma once

#include "raw/core/context/record_edits.h"
#include "raw/stages/pixels.h"

namespace raw {

// The values that both kinds of adjustment have.
struct LocalEffects {
    template <typename Param>
    explicit LocalEffects(const Param& param)
        : exposure(param.exposure), toneGamma(param.toneGamma), toneContrast(param.toneContrast),
          hue(param.hue), saturation(param.saturation), sharpness(param.sharpness), blur(param.blur) {}

    bool HasSameTables(const LocalEffects& other) const;
    // How far around a pixel ApplyLocalEffects reads, in pixels of the view.
    int32_t Reach(int32_t shift) const;

    float exposure;
    int32_t toneGamma, toneContrast, hue, saturation, sharpness, blur;
};

EffectTables BuildEffectTables(const LocalEffects& effects);

// The exposure table exists.
void ApplyLocalExposure(Pixels image, const LocalEffects& effects, const EffectTables& tables);

bool HasLocalEffects(const LocalEffects& effects, const EffectTables& tables);
// All but the exposure, on an image without padding that is halved `shift` times.
void ApplyLocalEffects(Pixels image, const LocalEffects& effects, const EffectTables& tables, int32_t shift);

} // namespace raw
