// The parameters of sharpness and noise.
#include "raw/core/parameters/detail.h"

#include "raw/core/detail/denoising.h"
#include "raw/core/parameters/setting.h"
#include "raw/raw.h"

#include <cstring>

namespace raw {
namespace {

// Stores the settings for sharpness and noise and keeps each record's denoise handle configured to
// match. Simple values go through the shared setters, which raise the stages from detail on. Noise
// levels go through SetNoiseLevels, because turning denoising on or off reaches further back. A
// noise table from the host is kept once in the context and loaded into the records' handles by
// LoadNoiseConfig. The denoiser takes the table by address without a size, so both sizes must
// agree at compile time.
static_assert(kIspNoiseTableSize == kNoiseConfigSize);

constexpr float kLargestUsmRadius = 5;
// The levels that go with a noise table of the host's.
constexpr int32_t kTableLuminance = 80, kTableChroma = 90;

// Ties a field of the record to the value asked for, so that one routine can treat two or three
// levels as a group.
struct NoiseLevel {
    int32_t& stored;
    int32_t wanted;
};

// Denoising needs a rim around the region, so switching it on or off changes what development starts from.
void SetNoiseLevels(RecordValues& record, std::initializer_list<NoiseLevel> levels) {
    bool changes = false, wasOn = false, isOn = false;
    for (const NoiseLevel& level : levels) {
        changes |= level.stored != level.wanted;
        wasOn |= level.stored != 0;
        level.stored = kPercent.Limit(level.wanted);
        // Reads the stored value after limiting, since that is what development will use.
        isOn |= level.stored != 0;
    }
    if (changes)
        record.Raise(wasOn && isOn ? kFromDetailDirty : kRawEditDirty | kGroupsDirty);
}

// Subtracts in 64 bits, because a very low level less an offset could overflow 32 bits. Level 30
// with offset 10 gives 20, and a result below the range is raised to kPercent.low.
int32_t AboveOffset(int32_t level, int32_t offset) {
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t{level} - offset, kPercent.low, kPercent.high));
}

void StoreNoiseTable(RawContext& context, const void* table) {
    Buffer<uint8_t> copy;
    // The table is tried on a handle of its own first. If the denoiser rejects it, the exception
    // leaves the context and its records unchanged.
    const std::shared_ptr<DenoiseHandle> trial = NewDenoiseHandle();
    if (!copy.Allocate(kIspNoiseTableSize))
        throw std::bad_alloc();
    std::memcpy(copy.data(), table, copy.bytes());
    RequireDenoiser(NRX_NoiseConfigFromMemory(trial.get(), copy.data()));

    // The host may still hold the address of the table that is there.
    if (context.noiseEstimateTable)
        std::memcpy(context.noiseEstimateTable.data(), copy.data(), copy.bytes());
    else
        context.noiseEstimateTable = std::move(copy);
    // Stored for the context, to go with the new table.
    context.autoDenoiseLuminance = kTableLuminance;
    context.autoDenoiseChroma = kTableChroma;

    // These handles have a configuration already, so loading can't fail.
    for (ParamRecord& record : context.records)
        if (&record == &context.Current() || record.noiseEstimateMethod != 0) {
            // Set even when the record has no handle at the moment: EnsureDenoiseHandle reads it
            // later and loads the table then.
            record.hasNoiseTable = true;
            if (record.denoiseHandle)
                LoadNoiseConfig(context, record, true);
            record.Raise(kFromDetailDirty);
        }
}

} // namespace

std::shared_ptr<DenoiseHandle> NewDenoiseHandle() {
    std::shared_ptr<DenoiseHandle> owner;
    DenoiseHandle* handle = nullptr;
    NRX_CreateHandle(nullptr, &handle);
    // Ownership is taken before the configuration is tried, so a failure there still releases the
    // handle.
    owner.reset(handle, NRX_ReleaseHandle);
    if (NRX_SetDefaultNoiseConfig(handle) != 0)
        throw std::bad_alloc();
    return owner;
}

void LoadNoiseConfig(const RawContext& context, ParamRecord& record, bool wantsTable) {
    DenoiseHandle* handle = record.denoiseHandle.get();
    // Records what is really loaded: it becomes false when a table is wanted but the context has
    // none.
    record.hasNoiseTable = wantsTable && context.noiseEstimateTable;
    RequireDenoiser(record.hasNoiseTable
                        ? NRX_NoiseConfigFromMemory(handle, context.noiseEstimateTable.data())
                        : NRX_SetDefaultNoiseConfig(handle));
}

// Freeing a record's buffers drops its handle but not hasNoiseTable, which tells here what to load
// again.
void EnsureDenoiseHandle(const RawContext& context, ParamRecord& record) {
    if (record.denoiseHandle)
        return;
    record.denoiseHandle = NewDenoiseHandle();
    LoadNoiseConfig(context, record, record.hasNoiseTable);
}

} // namespace raw

using namespace raw;

int32_t ispSetParamSharpness(RawImageInfo* info, int32_t sharpness) {
    return SetInteger(info, &RecordValues::sharpness, sharpness, kPercent, kFromDetailDirty);
}

int32_t ispGetParamSharpness(RawImageInfo* info, int32_t* sharpness) {
    return GetInteger(info, &RecordValues::sharpness, kPercent, sharpness);
}

int32_t ispSetParamUsmStrength(RawImageInfo* info, int32_t strength) {
    return SetInteger(info, &RecordValues::usmStrength, strength, kPercent, kFromDetailDirty);
}

int32_t ispSetParamUsmThreshold(RawImageInfo* info, int32_t threshold) {
    return SetInteger(info, &RecordValues::usmThreshold, threshold, kPercent, kFromDetailDirty);
}

// The radius is limited to the range from 0 to kLargestUsmRadius.
int32_t ispSetParamUsmRadius(RawImageInfo* info, float radius) {
    return SetReal(info, &RecordValues::usmRadius, radius, 0, kLargestUsmRadius, kFromDetailDirty);
}

// Leaves noiseThird as it is. ispSetParamLGNoise sets all three levels.
int32_t ispSetParamNoise(RawImageInfo* info, int32_t luminance, int32_t chroma) {
    return WithRecord(info, [&](ParamRecord& record) {
        SetNoiseLevels(record, {{record.noiseLuminance, luminance}, {record.noiseChroma, chroma}});
    });
}

int32_t ispSetParamLGNoise(RawImageInfo* info, int32_t luminance, int32_t chroma, int32_t third) {
    return WithRecord(info, [&](ParamRecord& record) {
        SetNoiseLevels(
            record,
            {{record.noiseLuminance, luminance}, {record.noiseChroma, chroma}, {record.noiseThird, third}});
    });
}

int32_t ispGetParamNoise(RawImageInfo* info, int32_t* luminance, int32_t* chroma) {
    // Both pointers are checked before either is written, so a bad call doesn't leave half a
    // result.
    if (!luminance || !chroma)
        return kIspBadArgument;
    GetInteger(info, &RecordValues::noiseLuminance, kPercent, luminance);
    return GetInteger(info, &RecordValues::noiseChroma, kPercent, chroma);
}

int32_t ispSetParamAutoDenoise(RawImageInfo* info, const int32_t* levels) {
    const RawContext* context = ContextOf(info);
    if (!context || !levels)
        return kIspBadArgument;
    // Stores only the part that exceeds the mode's own offset: a wanted level of 40 with an offset
    // of 15 is stored as 25.
    return ispSetParamNoise(info, AboveOffset(levels[0], context->modeNoiseLuminance),
                            AboveOffset(levels[1], context->modeNoiseChroma));
}

int32_t ispSetNoiseMethods(RawImageInfo* info, int32_t method) {
    return SetField(info, &RecordValues::noiseMethod, method, kFromDetailDirty);
}

int32_t ispSetNoiseEstimateMethods(RawImageInfo* info, int32_t method) {
    return WithRecord(info, [&](ParamRecord& record) {
        // Comes before the test for an unchanged method. A reset relies on this call to make the
        // handle even when the method is 0 already.
        EnsureDenoiseHandle(*info->context, record);
        if (method == record.noiseEstimateMethod)
            return;
        // Loads before the method is stored. If loading fails, the old method remains and the same
        // call can be tried again.
        LoadNoiseConfig(*info->context, record, method != 0);
        Require(SetField(info, &RecordValues::noiseEstimateMethod, method, kFromDetailDirty));
    });
}

int32_t ispSetNoiseEstimateTable(RawImageInfo* info, const void* table, int32_t size) {
    if (!ContextOf(info))
        return kIspBadArgument;
    return Guarded([&] {
        // A null table or one of another size is passed over, and the table in use stays.
        if (table && size == kIspNoiseTableSize)
            StoreNoiseTable(*info->context, table);
    });
}

// Hands out the address of the context's own buffer and not a copy. It holds as long as the
// context does, because StoreNoiseTable overwrites an existing table in place.
int32_t ispGetNoiseEstimateTable(RawImageInfo* info, const void** table, int32_t* size) {
    if (!ContextOf(info) || !table || !size)
        return kIspBadArgument;
    *table = info->context->noiseEstimateTable.data();
    *size = static_cast<int32_t>(info->context->noiseEstimateTable.bytes());
    return kIspOk;
}
