/*
 * Converts between the host's and the device's pixel layouts on the processor, in a page-locked
 * buffer that is filled and emptied run by run.
 */
#include "raw/gpu/transfers.h"

namespace raw {
namespace {

// At four samples of two bytes this makes a buffer of 2 MiB, however large the image is.
constexpr size_t kStagedPixels = 1 << 18;

// Calls move(page-locked memory, first pixel, pixels) for one run after the other.
template <typename Move>
void InStagedRuns(size_t pixels, Move move) {
    Buffer<uint16_t> staging;
    if (!AllocatePinned(staging, std::min(pixels, kStagedPixels) * kDeviceSamplesPerPixel))
        throw std::bad_alloc();
    // 600000 pixels go in runs of 262144, 262144 and 75712.
    for (size_t first = 0; first < pixels; first += kStagedPixels)
        move(staging.data(), first, std::min(kStagedPixels, pixels - first));
}

} // namespace

void UploadImage(Pixels onDevice, const uint16_t* samples, const int16_t* gains) {
    InStagedRuns(onDevice.Count(), [&](uint16_t* staging, size_t first, size_t count) {
        uint16_t* pixel = staging;
        for (size_t i = first; i < first + count; ++i, pixel += kDeviceSamplesPerPixel) {
            std::copy_n(samples + i * kSamplesPerPixel, kSamplesPerPixel, pixel);
            // The signed gain travels as its bare 16 bits.
            pixel[kGainSample] = static_cast<uint16_t>(gains ? gains[i] : 0);
        }
        kDevice.Upload(onDevice.data + first * kDeviceSamplesPerPixel, staging,
                       count * kDeviceSamplesPerPixel);
    });
}

void DownloadImage(Pixels onDevice, uint16_t* samples, int16_t* gains) {
    InStagedRuns(onDevice.Count(), [&](uint16_t* staging, size_t first, size_t count) {
        kDevice.Download(staging, onDevice.data + first * kDeviceSamplesPerPixel,
                         count * kDeviceSamplesPerPixel);
        // The run has to be unpacked before the next one overwrites the same buffer.
        const uint16_t* pixel = staging;
        for (size_t i = first; i < first + count; ++i, pixel += kDeviceSamplesPerPixel) {
            if (samples)
                std::copy_n(pixel, kSamplesPerPixel, samples + i * kSamplesPerPixel);
            if (gains)
                gains[i] = GainOf(pixel);
        }
    });
}

} // namespace raw
