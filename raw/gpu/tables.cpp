/*
 * Mirrors the host's look-up tables in device memory. The shared tables are uploaded once as a
 * single block, while each record gets its copies from GpuAllocRecordTables. After that, the
 * upload functions refresh a copy in place when its host table has been rebuilt, without
 * allocating anything.
 */
#include "raw/gpu/tables.h"

#include "raw/stages/machine.h"

namespace raw {
namespace {

Buffer<SdkTables> sharedTables;

template <typename T>
void UploadTable(Buffer<T>& onDevice, const Buffer<T>& table) {
    // The length is that of the device's copy, so a rebuilt host table must not be shorter than
    // when the copy was made.
    if (onDevice && table)
        kDevice.Upload(onDevice.data(), table.data(), onDevice.size());
}

// A copy of the host's table, if that exists.
template <typename T>
bool HaveCopy(Buffer<T>& onDevice, const Buffer<T>& table) {
    // A missing host table counts as success, since there is nothing to copy. An existing copy is
    // left as it is, not refreshed.
    if (onDevice || !table)
        return true;
    if (!AllocateOnDevice(onDevice, table.size()))
        return false;
    UploadTable(onDevice, table);
    return true;
}

} // namespace

void GpuCreateSharedTables(const SdkTables& tables) {
    if (AllocateOnDevice(sharedTables, 1))
        kDevice.Upload(sharedTables.data(), &tables, 1);
}

void GpuFreeSharedTables() {
    sharedTables.Release();
}

const SdkTables* DeviceSdk() {
    return sharedTables.data();
}

bool GpuAllocRecordTables(ParamRecord& record) {
    // The chain stops at the first table that finds no memory. Copies made by then stay with the
    // record, and a later call goes on from there.
    bool all = HaveCopy(record.deviceExposureCurve, record.exposureCurve) &&
               HaveCopy(record.deviceGainTables, record.fillLightTables) &&
               HaveCopy(record.deviceExposureMap, record.exposureMap) &&
               HaveCopy(record.deviceHighlightsShadowsTable, record.levelTables[1]) &&
               HaveCopy(record.deviceWorkingCurve, record.workingCurve);
    for (int32_t c = 0; c < kSamplesPerPixel; ++c)
        all = all && HaveCopy(record.deviceChannelTables[c], record.channelTables[c]);
    return all;
}

void GpuUploadContextTable(RawContext& context) {
    UploadTable(context.deviceContextCurve, context.clipRampTable);
}

void GpuUploadExposureTables(ParamRecord& record) {
    UploadTable(record.deviceExposureMap, record.exposureMap);
    UploadTable(record.deviceExposureCurve, record.exposureCurve);
}

void GpuUploadCurveTable(ParamRecord& record) {
    UploadTable(record.deviceWorkingCurve, record.workingCurve);
}

void GpuUploadToneTable(ParamRecord& record) {
    UploadTable(record.deviceHighlightsShadowsTable, record.levelTables[1]);
}

void GpuUploadLevelTables(ParamRecord& record) {
    for (int32_t c = 0; c < kSamplesPerPixel; ++c)
        UploadTable(record.deviceChannelTables[c], record.channelTables[c]);
}

void GpuUploadGainTables(ParamRecord& record) {
    UploadTable(record.deviceGainTables, record.fillLightTables);
}

} // namespace raw
