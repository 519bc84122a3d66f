// The exported interface: handles, their levels and configuration, and the whole denoising of a picture.
#include "denoise/denoise.h"

#include "denoise/noise/noise_config.h"
#include "denoise/noise/noise_estimate.h"
#include "denoise/pools/memory_pool.h"
#include "denoise/pools/worker_pool.h"
#include "denoise/tile_driver.h"

#include <new>

namespace denoise {

namespace {

// The numbers are the selectors that callers pass, and the indexes into levels and inching.
// kSelectors is their count, so it must stay last.
enum Selector { kDetailBoost, kNoiseLevel, kReduction, kSelectors };

// The levels of the luminance or the colour channels, by selector.
struct TunerGroup {
    int32_t scales;
    int32_t levels[kSelectors];
    int32_t inching[kSelectors][kScales]; // added to the level of a scale
};

struct DenoiserModes {
    int32_t type;
    uint8_t luminance[kScales], chrominance[kScales];
};

// Found by type, not by position, as the numbers jump from 7 to 16. A type that isn't listed gets
// mode 0 at every scale.
constexpr DenoiserModes kModes[] = {
    {0, {0x10, 0x10, 0x10, 0x10}, {0x15, 0x15, 0x15, 0x10}},
    {1, {0x15, 0x15, 0x15, 0x10}, {0x17, 0x15, 0x15, 0x10}},
    {2, {0x17, 0x15, 0x15, 0x10}, {0x17, 0x17, 0x17, 0x10}},
    {3, {0x17, 0x17, 0x17, 0x10}, {0x17, 0x17, 0x17, 0x10}},
    {4, {0x22, 0x22, 0x20, 0x20}, {0x22, 0x22, 0x20, 0x20}},
    {5, {0x23, 0x23, 0x21, 0x21}, {0x23, 0x23, 0x21, 0x21}},
    {6, {0x26, 0x23, 0x21, 0x21}, {0x26, 0x26, 0x23, 0x23}},
    {7, {0x26, 0x23, 0x21, 0x21}, {0x26, 0x26, 0x23, 0x23}},
    {16, {0x31, 0x31, 0x30, 0x30}, {0x33, 0x31, 0x31, 0x31}},
    {17, {0x33, 0x31, 0x31, 0x31}, {0x33, 0x31, 0x31, 0x31}},
    {18, {0x33, 0x33, 0x31, 0x31}, {0x33, 0x33, 0x31, 0x31}},
    {19, {0x37, 0x37, 0x33, 0x33}, {0x37, 0x37, 0x33, 0x33}},
    {20, {0x40, 0x40, 0x40, 0x40}, {0x40, 0x40, 0x40, 0x40}},
    {21, {0x44, 0x41, 0x41, 0x40}, {0x44, 0x41, 0x41, 0x40}},
    {22, {0x44, 0x41, 0x41, 0x40}, {0x44, 0x41, 0x41, 0x41}},
    {23, {0x44, 0x41, 0x41, 0x41}, {0x44, 0x41, 0x41, 0x41}},
};

// Any number may be set as a level; beyond these limits it makes no further difference.
int32_t Limited(int64_t value) {
    return static_cast<int32_t>(std::clamp<int64_t>(value, -16384, 16384));
}

// Turns levels into factors where 256 stands for one. A noise level of 50 gives 50 * 50 * 256 /
// 2500 = 256, a reduction of 80 gives 204, and a detail boost of 20 gives 256 + 51 = 307. The last
// scale has no boost, whatever its level.
GroupSettings Derive(const TunerGroup& group, const uint8_t* modes) {
    GroupSettings settings = {};
    settings.scales = group.scales;
    for (int i = 0; i < kScales; ++i) {
        const auto level = [&](Selector selector) {
            // Added in 64 bits, since both numbers come from the caller unchecked and could
            // overflow 32.
            return int64_t(group.levels[selector]) + group.inching[selector][i];
        };
        // Negative levels count as 0. The upper limit keeps the squared result at 27487790 at
        // most, which fits 32 bits.
        const int64_t noise = std::clamp<int64_t>(level(kNoiseLevel), 0, 16384);
        settings.noiseFactor[i] = static_cast<int32_t>(noise * noise * 256 / 2500);
        settings.reduction[i] = Limited(level(kReduction) * 256 / 100);
        settings.detailGain[i] = i == kScales - 1 ? 256 : Limited(256 + level(kDetailBoost) * 256 / 100);
        settings.mode[i] = modes ? modes[i] : 0;
    }
    return settings;
}

} // namespace

} // namespace denoise

// Lives in memory from the caller's pool, as does its configuration. NRX_ReleaseHandle frees both
// without running destructors, so no member may own something that needs one.
struct DenoiseHandle {
    DenoisePool* pool;
    denoise::NoiseConfig* config; // null until there is one
    int32_t type;
    denoise::TunerGroup luminance, chrominance;

    // Any group but 0 means the colour channels.
    denoise::TunerGroup& Group(int32_t group) { return group == 0 ? luminance : chrominance; }
    denoise::LevelCounts Levels() const { return {luminance.scales, chrominance.scales}; }

    // Allocates once; later calls give the same object, so a pointer from NRX_AccessNoiseConfig
    // stays good when the configuration is replaced. It throws when memory runs out, so callers
    // use it inside Answer.
    denoise::NoiseConfig& MakeConfig() {
        if (!config) {
            void* memory = denoise::AlignedPoolAlloc(pool, sizeof(denoise::NoiseConfig), 16);
            if (!memory)
                throw CodedError(kDenoiseOutOfMemory);
            config = new (memory) denoise::NoiseConfig;
        }
        return *config;
    }

    // From the first subsampled picture on, colour has a scale less.
    void AdaptTo(const denoise::ImageView& image) {
        denoise::CheckWholeBlocks(image);
        if (image.format->subsampling != denoise::Subsampling::kNone)
            chrominance.scales = 3;
    }

    denoise::Settings Settings() const {
        const denoise::DenoiserModes* modes = nullptr;
        for (const denoise::DenoiserModes& entry : denoise::kModes) {
            if (entry.type == type)
                modes = &entry;
        }
        return {denoise::Derive(luminance, modes ? modes->luminance : nullptr),
                denoise::Derive(chrominance, modes ? modes->chrominance : nullptr)};
    }
};

namespace denoise {

namespace {

int32_t Denoise(DenoiseHandle& handle, const ImageView& in, const ImageView& out, const DenoiseArea* area,
                DenoiseProgress progress, void* user) {
    // Has to come before Settings and Levels, which copy the number of scales that this may lower.
    handle.AdaptTo(in);
    const Settings settings = handle.Settings();
    // A copy, because the scaling below changes it. Scaling the handle's own would add up from
    // call to call. An estimate made here isn't kept either, so without a configuration in the
    // handle each call estimates anew.
    NoiseConfig config;
    if (handle.config)
        config = *handle.config;
    else
        EstimateNoise(handle.pool, in, handle.Levels(), config);
    for (int c = 0; c < 3; ++c) {
        const GroupSettings& group = settings.Of(c);
        // Scales beyond the configuration's tables are allowed only where nothing is filtered.
        // With 3 tables and 4 scales, a nonzero mode at scale 3 ends the call before any tile is
        // denoised.
        for (int i = config.TableCount(c); i < group.scales; ++i) {
            if (group.mode[i] != 0)
                return kDenoiseBadRecord;
        }
        config.Scale(c, group.noiseFactor);
        config.Scale(c, group.detailGain);
    }
    return DenoiseTiles(handle.pool, in, out, config, settings, area, progress, user);
}

int32_t CheckAndDenoise(DenoiseHandle* handle, const DenoiseImage* in, const DenoiseImage* out,
                        const DenoiseArea* area, DenoiseProgress progress, void* user) {
    if (!handle || !in || !out || in->width != out->width || in->height != out->height ||
        in->format != out->format)
        return kDenoiseBadRecord;
    // The views are made inside the function given to Answer, so an exception from ViewOf reaches
    // Answer too.
    return Answer(kFailureCodes,
                  [&] { return Denoise(*handle, ViewOf(*in), ViewOf(*out), area, progress, user); });
}

} // namespace

} // namespace denoise

int32_t NRX_CreateHandle(DenoisePool* pool, DenoiseHandle** out) {
    if (!out)
        return kDenoiseBadRecord;
    *out = nullptr;
    // The answer is null by now, so a failure here leaves no stale pointer with the caller. The
    // reference to the workers is taken only once there is memory, and NRX_ReleaseHandle gives it
    // back.
    void* memory = denoise::AlignedPoolAlloc(pool, sizeof(DenoiseHandle), 16);
    if (!memory)
        return kDenoiseOutOfMemory;
    denoise::WorkerPool::Shared().AddReference();
    *out = new (memory) DenoiseHandle{pool, nullptr, 2, {4, {20, 50, 80}, {}}, {4, {20, 50, 90}, {}}};
    return 0;
}

void NRX_ReleaseHandle(DenoiseHandle* handle) {
    if (!handle)
        return;
    // Read first, as the handle's own memory is freed below while the pool is still needed.
    DenoisePool* pool = handle->pool;
    denoise::AlignedPoolFree(pool, handle->config);
    denoise::AlignedPoolFree(pool, handle);
    denoise::WorkerPool::Shared().ReleaseReference();
}

int32_t NRX_Denoise(DenoiseHandle* handle, const DenoiseImage* in, DenoiseImage* out,
                    DenoiseProgress progress, void* user) {
    return denoise::CheckAndDenoise(handle, in, out, nullptr, progress, user);
}

int32_t DenoiseInArea(DenoiseHandle* handle, const DenoiseImage& in, const DenoiseImage& out,
                      const DenoiseArea& area) {
    return denoise::CheckAndDenoise(handle, &in, &out, &area, nullptr, nullptr);
}

int32_t NRX_SetDenoiserType(DenoiseHandle* handle, int32_t type) {
    // Answers the type set before. Any number is stored; what it selects is looked up when a
    // picture is denoised.
    return handle ? std::exchange(handle->type, type) : kDenoiseNoHandle;
}

int32_t NRX_SetTunerLevel(DenoiseHandle* handle, int32_t value, int32_t group, int32_t selector) {
    // Checked before the handle, so a wrong selector answers 0 even without one. Otherwise the
    // answer is the level set before. Levels are stored as given, and Derive limits them.
    if (selector < 0 || selector >= denoise::kSelectors)
        return 0;
    return handle ? std::exchange(handle->Group(group).levels[selector], value) : kDenoiseNoHandle;
}

int32_t NRX_InchingTunerLevel(DenoiseHandle* handle, int32_t value, int32_t group, int32_t scale,
                              int32_t selector) {
    if (selector < 0 || selector >= denoise::kSelectors)
        return 0;
    if (!handle)
        return kDenoiseNoHandle;
    if (scale < 0 || scale >= denoise::kScales)
        return 0;
    // Replaces the earlier offset rather than adding to it. With a noise level of 50, an offset of
    // -10 makes 40 at this scale alone, and its factor falls from 256 to 163.
    return std::exchange(handle->Group(group).inching[selector][scale], value);
}

int32_t NRX_NoiseConfigFromImage(DenoiseHandle* handle, const DenoiseImage* image) {
    if (!handle || !image)
        return kDenoiseBadRecord;
    return Answer(denoise::kFailureCodes, [&] {
        const denoise::ImageView view = denoise::ViewOf(*image);
        // May lower the number of colour scales, which Levels then passes to the estimate.
        handle->AdaptTo(view);
        denoise::EstimateNoise(handle->pool, view, handle->Levels(), handle->MakeConfig());
        return 0;
    });
}

int32_t NRX_NoiseConfigFromMemory(DenoiseHandle* handle, const void* source) {
    if (!handle || !source)
        return kDenoiseBadRecord;
    return Answer(denoise::kFailureCodes, [&]() -> int32_t {
        // Loaded aside first, so that data that can't be read leaves the handle's configuration as
        // it was.
        denoise::NoiseConfig loaded;
        if (!loaded.Load(source))
            return kDenoiseBadRecord;
        handle->MakeConfig() = loaded;
        return 0;
    });
}

int32_t NRX_SetDefaultNoiseConfig(DenoiseHandle* handle) {
    if (!handle)
        return kDenoiseBadRecord;
    return Answer(denoise::kFailureCodes, [&] {
        // From now on NRX_Denoise uses this configuration instead of estimating one from each
        // picture.
        handle->MakeConfig().SetDefault();
        return 0;
    });
}

void* NRX_AccessNoiseConfig(DenoiseHandle* handle) {
    // Null until a configuration has been made. The handle keeps ownership, and changes made
    // through the pointer count from the next NRX_Denoise on, which copies the configuration at
    // its start.
    return handle ? handle->config : nullptr;
}

const DenoiseVersion* NRX_GetVersion() {
    // Static, so the pointer stays valid after the call and isn't the caller's to free.
    static const DenoiseVersion version = {
        {1, 3, 0, 3}, "Porelight - 1.3.0.3", "08/19/2008", "Photo denoising library"};
    return &version;
}
