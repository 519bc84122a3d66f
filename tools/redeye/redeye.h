// Finds the red pupils that a flash leaves, and repairs them in place. It knows only plain pixels of three
// bytes, keeps no state, and is built, hidden, into the libraries that call it. Rows count from the first one
// in memory, whichever way up the picture is. Sides are 1 to 32767 pixels.
//
// Eyes are told from other red things by a classifier that has seen no photographs: it was trained on drawn
// faces alone (classifier/trainer/).
#pragma once

#include <cstddef>
#include <cstdint>

namespace redeye {

enum RedEyeByteOrder : int { kBlueFirst = 0, kRedFirst = 1 };

constexpr int kBadArgument = -1, kBadByteOrder = -2, kNoMemory = -3;
constexpr int kMostEyes = 40;
// Of the block from which the automatic search takes its tables; WorkAreaInit prepares it.
constexpr int kWorkAreaSize = 307200;

int WorkAreaInit(void* area, int size);
// Pixels `first` to `last` become Y, Cb + 128 and Cr + 128, from the start of `out`.
void RgbToYCbCrRow(const uint8_t* row, int order, uint8_t* out, int first, int last);

// ---- Finding and repairing at once, as the editing tools do

// The square around a click in which an eye is looked for.
int RedEyeWindowAtPoint(int width, int height, int x, int y, int* left, int* top, int* windowWidth,
                        int* windowHeight);
// One eye within a rectangle, near the click. 1 when it was repaired.
int RedEyeFixInRect(uint8_t* pixels, int order, int width, int height, int stride, int left, int top,
                    int rectWidth, int rectHeight, int clickX, int clickY);
// All eyes of a picture; answers how many.
int RedEyeAutoFix(uint8_t* pixels, int order, int width, int height, int stride);
// The same for a caller that has the Y, Cb, Cr copy, which is rearranged meanwhile.
int RedEyeDetectAndFix(void* area, int areaSize, uint8_t* copy, int width, int height, int copyStride,
                       uint8_t* pixels, int order, int stride);

// ---- Finding and repairing apart, as RAW development does

struct RedEyeResult {
    uint16_t x, y, radius, reserved;
};

// Both answer how many eyes they wrote.
int RedEyeDetectAll(const uint8_t* pixels, int order, int width, int height, int stride,
                    RedEyeResult* results, int capacity);
int RedEyeDetectList(void* area, int areaSize, uint8_t* copy, int width, int height, int stride,
                     RedEyeResult* results, int capacity);
// 1 when an eye near the point scores more than `leastScore`, of 100. The radius has a margin.
int RedEyeDetectInRect(const uint8_t* pixels, int order, int width, int height, int stride, int left, int top,
                       int rectWidth, int rectHeight, int pointX, int pointY, int leastScore, int* x, int* y,
                       int* radius, int* score);
// The radius has that margin; the strength is a score, 0 for the usual one. 1 unless the radius is 0.
int RedEyeRepairAt(uint8_t* pixels, int order, int width, int height, int stride, int left, int top,
                   int rectWidth, int rectHeight, int x, int y, int radius, int strength);
// Eyes are x, y and radius. `found` is written only when the eye was found again.
int RedEyeRefineEye(const uint8_t* pixels, int order, int width, int height, int stride, const uint16_t* eye,
                    uint16_t* found);

} // namespace redeye
