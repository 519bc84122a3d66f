// Measures the picture's noise, once, and tells the levels that go with the measurement.
#include "raw/core/detail/denoising.h"
#include "raw/core/detail/neutral_picture.h"
#include "raw/core/parameters/detail.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/raw.h"

using namespace raw;

namespace {

// The table is kept even if nothing could be measured, so that this is not tried again.
void Measure(RawImageInfo& info, DenoiseHandle* handle, Pixels picture) {
    Buffer<uint16_t> yccSamples;
    if (!yccSamples.Allocate(YccImage::SamplesFor(picture.Extent())))
        throw std::bad_alloc();
    const YccImage converted(yccSamples.data(), picture.Extent());
    converted.ConvertFrom(picture);
    const DenoiseImage image = converted.Record();
    const int32_t result = NRX_NoiseConfigFromImage(handle, &image);
    // Running out of memory throws before a table is set, so a later call measures again.
    if (result == kDenoiseOutOfMemory)
        throw std::bad_alloc();

    RawContext& context = *info.context;
    // Read before the table is set, so that whatever the setter does to the two levels can be
    // undone after a failed measurement.
    const NoiseLevels before = {context.autoDenoiseLuminance, context.autoDenoiseChroma};
    Require(ispSetNoiseEstimateTable(&info, NRX_AccessNoiseConfig(handle), kIspNoiseTableSize));
    if (result == 0)
        return;
    context.autoDenoiseLuminance = before.luminance;
    context.autoDenoiseChroma = before.chroma;
}

void EstimateNoise(RawImageInfo& info, ParamRecord& record) {
    // Once a table exists, or while the record converts, the caller simply gets the levels that
    // the context already holds.
    if (info.context->noiseEstimateTable || record.convertActive)
        return;
    // Has to come first: AnalyseNeutralPicture copies the handle into its temporary record, and
    // Measure uses the same one.
    EnsureDenoiseHandle(*info.context, record);
    return AnalyseNeutralPicture(
        info, record, [&](Pixels picture) { return Measure(info, record.denoiseHandle.get(), picture); });
}

} // namespace

int32_t ispGetParamAutoDenoise(RawImageInfo* info, int32_t* levels) {
    const RawContext* context = ContextOf(info);
    if (!context || !levels)
        return kIspBadArgument;
    if (const int32_t status = RunExport(info, GetCurrentRecord(info), EstimateNoise))
        return status;
    // Written only on success, luminance first; a failed estimate leaves the caller's array as it
    // was.
    levels[0] = context->autoDenoiseLuminance;
    levels[1] = context->autoDenoiseChroma;
    return kIspOk;
}
