/*
 * Uses and fills the gain plane of a device image. Two kernels read the gain stored beside each
 * pixel's colours, one to scale the pixel by a table entry, the other to recover highlights and
 * shadows. A third copies gains from a slab of rows into the plane, which must be done before the
 * other two can use them.
 */
#include "raw/gpu/modules/fill_light.h"

#include "raw/stages/kernels/retinex.h"
#include "raw/stages/kernels/tone.h"

namespace raw {
namespace {

using namespace retinex;
using device::kHandleOf;

// The signed gain is the index itself, so a gain of -3 reads the entry three places before the
// pointer. The table therefore needs entries on both sides of entry 0.
void FillLight(int32_t x, int32_t y, const Pixels& image, const int16_t* table) {
    ScalePixel(image.At(x, y), table[GainOf(image.At(x, y))]);
}

void Recover(int32_t x, int32_t y, const Pixels& image, const int16_t* highlights, const int16_t* shadows) {
    RecoverPixel(image.At(x, y), GainOf(image.At(x, y)), highlights, shadows);
}

void StoreGain(int32_t x, int32_t y, const Pixels& image, int32_t firstRow,
               const PixelView<const int16_t>& slab) {
    *GainPlaneOf(image).At(x, firstRow + y) = *slab.At(x, y);
}

// All but the last three are launched by RunRetinexGain, which serves the processor and the device.
const device::KernelModule cudaFilllight = {
    {"cuda_GenerateRetinexLogGainKernelTable1", kHandleOf<FillLogarithms>},
    {"cuda_GenerateRetinexLogGainKernelTable2", kHandleOf<FillRoots>},
    {"cuda_GenerateRetinexLogGainKernelTable3", kHandleOf<FillTextureShares>},
    {"cuda_GenerateRetinexLogGainKernel3", kHandleOf<TakeLogarithm>},
    {"cuda_GenerateRetinexLogGainKernel5", kHandleOf<MoveLevel>},
    {"cuda_GenerateRetinexLogGainKernel6", kHandleOf<SquareDetail>},
    {"cuda_GenerateRetinexLogGainKernel7", kHandleOf<TakeRoot>},
    {"cuda_GenerateRetinexLogGainKernel8", kHandleOf<WriteGain>},
    {"cuda_GenerateMeanKernel", kHandleOf<SumRun>},
    {"cuda_Downscale2x2Kernel", kHandleOf<Halve>},
    {"cuda_SmoothDoubleBlendKernel1", kHandleOf<Blur<1, 0>>},
    {"cuda_SmoothDoubleBlendKernel2", kHandleOf<Blur<0, 1>>},
    {"cuda_SmoothDoubleBlendKernel3", kHandleOf<DoubleWidth>},
    {"cuda_SmoothDoubleBlendKernel4", kHandleOf<DoubleHeightAndBlend>},
    {"cuda_ApplyGainTableKernel", kHandleOf<FillLight>},
    {"cuda_GenerateRecoveryShadowsImageKernel", kHandleOf<Recover>},
    {"cuda_CopyOriginalRetinexToDevicebufferKernel", kHandleOf<StoreGain>},
};

} // namespace

void LaunchGainTable(Pixels image, const int16_t* table) {
    Launch<FillLight>(image, image, table);
}

void LaunchShadowRecovery(Pixels image, const int16_t* highlights, const int16_t* shadows) {
    Launch<Recover>(image, image, highlights, shadows);
}

// Runs one thread for each gain of the slab, not of the image. With firstRow 256, row 0 of the
// slab lands in row 256 of the image, and the slab must end at or before the image's last row.
void LaunchRetinexSlab(Pixels image, int32_t firstRow, PixelView<const int16_t> slab) {
    Launch<StoreGain>(slab, image, firstRow, slab);
}

} // namespace raw
