// Private to raw/. The device's copies of the look-up tables.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// Without a device, or without memory on it, there are no shared tables and no picture uses the device.
void GpuCreateSharedTables(const SdkTables& tables);
void GpuFreeSharedTables();
// In device memory: only good for the addresses of its members. May be null.
const SdkTables* DeviceSdk();
inline const uint16_t* DeviceTable(SdkTable table) {
    return (DeviceSdk()->*table).data();
}

// Makes those that the record lacks.
[[nodiscard]] bool GpuAllocRecordTables(ParamRecord& record);

// Whoever rebuilds a table calls one of these. They do nothing where the device has no copy.
void GpuUploadContextTable(RawContext& context);
void GpuUploadExposureTables(ParamRecord& record);
void GpuUploadCurveTable(ParamRecord& record);
void GpuUploadToneTable(ParamRecord& record);
void GpuUploadLevelTables(ParamRecord& record);
void GpuUploadGainTables(ParamRecord& record);

} // namespace raw
