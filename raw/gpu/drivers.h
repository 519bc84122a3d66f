// Private to raw/. The device's twins of the stages, for a record that RunsOnDevice. Each takes its images as
// previewMode says, and gives the pixels of the processor's stage named beside it. A lack of memory is
// kIspOutOfMemory, after a fall back to the processor.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// ---- The development group

void GpuScaleColors(const ParamRecord& record);                                  // ScaleColorsStage
void GpuApplyGainTable(const ParamRecord& record);                               // ApplyGainTable
void GpuShadowRecovery(const ParamRecord& record);                               // ShadowRecoveryStage
void GpuApplyContextTable(const RawContext& context, const ParamRecord& record); // ApplyClipRamp
void GpuExposureTone(const RawContext& context, const ParamRecord& record);      // ApplyExposureTables
void GpuApplyRecordCurve(const ParamRecord& record);                             // ApplyWorkingCurve
void GpuColorSpace(const RawContext& context, const ParamRecord& record);        // ColorSpaceStage
int32_t GpuLensGeometry(RawContext& context, ParamRecord& record);               // ApplyLensGeometry

// ---- The detail group

int32_t GpuUnsharpMask(RawContext& context, const ParamRecord& record); // UnsharpMaskStage

// ---- The finishing group. Either of the first two fills its image.

void GpuCopyDeviceImage(const ParamRecord& record);
int32_t GpuHueSaturation(RawContext& context, ParamRecord& record); // HueSaturationCpu
int32_t GpuColorAdjust(RawContext& context, const ParamRecord& record,
                       const ColorAdjustment& values);                                // ApplyColorAdjustment
int32_t GpuToneCurve(RawContext& context, const ParamRecord& record);                 // ToneCurveStage
void GpuCurves(const ParamRecord& record);                                            // ApplyCurvesAndLevels
void GpuMonoMix(const ParamRecord& record, int32_t red, int32_t green, int32_t blue); // MonoMixImage
int32_t GpuSepia(RawContext& context, const ParamRecord& record);                     // ApplySepia

// A tile into deviceOutput, converted by the tables or not at all.
void GpuOutput24(ParamRecord& record, bool converts); // WriteTileOutput8

} // namespace raw
