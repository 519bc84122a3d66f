// The interface: checks of the arguments, and the order of finding and repairing.
#include "tools/redeye/redeye.h"

#include "platform/errors.h"
#include "platform/parallel.h"
#include "platform/system/memory.h"
#include "platform/vector_code.h"
#include "tools/redeye/automatic/automatic_search.h"
#include "tools/redeye/base/work_memory.h"
#include "tools/redeye/point/detector.h"
#include "tools/redeye/repair.h"

namespace redeye {
namespace {

// Offers two ways to find and repair red eyes in a caller's pixels. The functions that take a
// point cut out a rectangle and work on it directly, with RedEyeDetector where an eye has to be
// found. Those for a whole picture search a YCbCr copy with AutoDetectEyes and repair the
// original; RedEyeAutoFix and RedEyeDetectAll make the copy and the work area themselves, then
// call the variants that are handed both. Checks throw coded errors inside Answer, and they come
// before the first pixel is read or written.
constexpr int kLongestSide = 32767, kShortestSide = 8;
constexpr FailureCodes kFailures{kNoMemory, kNoMemory};

// Without this check an unknown order would pass for red first, since RgbToYCbCrRow compares with
// blue first only.
void CheckOrder(int order) {
    if (order != kBlueFirst && order != kRedFirst)
        throw CodedError(kBadByteOrder);
}

void Require(bool holds) {
    if (!holds)
        throw CodedError(kBadArgument);
}

// Only the repair writes to it. The order is not checked yet: bad arguments come first.
RgbPicture PictureOf(const uint8_t* pixels, int order, int width, int height, int stride) {
    // Rows may be padded but not overlap, and a negative stride is refused. The limit on the sides
    // keeps 3 * width small and lets coordinates fit the 16 bits of a result.
    Require(pixels && width > 0 && height > 0 && width <= kLongestSide && height <= kLongestSide &&
            stride >= 3 * width);
    return {{const_cast<uint8_t*>(pixels), width, height, stride}, order};
}

// A rectangle within the picture that holds the point.
RgbPicture PartOf(const RgbPicture& picture, int left, int top, int width, int height, int x, int y) {
    // Subtracting on the picture's side cannot overflow, whereas left + width could for huge
    // arguments. Right and bottom of the box are inclusive, hence the - 1 below.
    Require(left >= 0 && top >= 0 && width > 0 && height > 0 && width <= picture.width - left &&
            height <= picture.height - top);
    const Box box{left, top, left + width - 1, top + height - 1};
    Require(box.Holds(x, y));
    CheckOrder(picture.order);
    return picture.Part(box);
}

bool IsTooSmall(const RgbPicture& picture) {
    return picture.width < kShortestSide || picture.height < kShortestSide;
}

// Red sits at 0 or 2 and blue at the other end, with green in the middle either way. Cb and Cr are
// signed and are shifted by kNeutral to fit a byte. Input and output must not overlap, as
// __restrict promises.
template <int kRedAt>
VECTOR_CODE void ConvertPixels(const uint8_t* __restrict from, uint8_t* __restrict to, int count) {
    for (int i = 0; i < count; ++i, from += 3, to += 3) {
        const Ycc c = YccOf({from[kRedAt], from[1], from[2 - kRedAt]});
        to[0] = static_cast<uint8_t>(c.y);
        to[1] = static_cast<uint8_t>(c.cb + kNeutral);
        to[2] = static_cast<uint8_t>(c.cr + kNeutral);
    }
}

// Calls `search(work area, copy)`. A search that fails has found nothing.
template <class Search>
int SearchCopy(const RgbPicture& picture, Search search) {
    // Has to come before the conversion, which accepts any order.
    CheckOrder(picture.order);
    if (IsTooSmall(picture))
        return 0;
    const size_t rowBytes = size_t{3} * picture.width;
    // Left uninitialised, because the loop below writes each row in full. The rows don't depend on
    // each other and can be converted in parallel.
    const auto copy = std::make_unique_for_overwrite<uint8_t[]>(rowBytes * picture.height);
    PreferLargePages(copy.get(), rowBytes * picture.height);
    ParallelFor(picture.height, [&](int y) {
        RgbToYCbCrRow(picture.Bytes(0, y), picture.order, &copy[rowBytes * y], 0, picture.width - 1);
    });
    // The work area is a temporary that lives until the search has returned. A negative answer
    // becomes 0 here, so argument errors that the caller should see must be raised before the
    // search.
    return std::max(search(NewWorkArea().get(), copy.get()), 0);
}

// Calls `take(eyes)` with those that were found, and answers what that does.
template <class Take>
int Detect(void* area, int areaSize, const YccPicture& copy, Take take) {
    // Returned rather than thrown, and only after the callers have checked their pictures.
    if (areaSize < kWorkAreaSize)
        return kNoMemory;
    const StackTable<Eye> eyes(area, kMostEyes);
    // The eyes are handed over while their table still exists; take must copy what it wants to
    // keep.
    return take(eyes.first(AutoDetectEyes(area, copy, eyes)));
}

YccPicture CopyOf(void* area, uint8_t* copy, int width, int height, int stride) {
    Require(area);
    // The copy holds no red or blue, so its byte order only fills the field; the call is made for
    // the checks of size and stride.
    return {PictureOf(copy, kBlueFirst, width, height, stride)};
}

} // namespace

// First and last are both included, and the output starts with the pixel at first, not at the
// row's beginning. A last below first writes nothing.
void RgbToYCbCrRow(const uint8_t* row, int order, uint8_t* out, int first, int last) {
    if (order == kBlueFirst)
        ConvertPixels<2>(row + 3 * first, out, last - first + 1);
    else
        ConvertPixels<0>(row + 3 * first, out, last - first + 1);
}

int RedEyeWindowAtPoint(int width, int height, int x, int y, int* left, int* top, int* windowWidth,
                        int* windowHeight) {
    if (!left || !top || !windowWidth || !windowHeight || x < 0 || x >= width || y < 0 || y >= height)
        return kBadArgument;
    // With a shorter side of 1000 this is 3 * 100 = 300, which makes a window of 150 that starts
    // 75 before the point. The clamp keeps windows between 96 and 300 before the picture's borders
    // cut them.
    const int shorter = std::min(width, height),
              reach = 3 * std::clamp(shorter / (shorter < 200 ? 4 : 10), 64, 200);
    *left = std::max(x - reach / 4, 0);
    *top = std::max(y - reach / 4, 0);
    *windowWidth = std::min(reach / 2, width - *left);
    *windowHeight = std::min(reach / 2, height - *top);
    return 0;
}

int RedEyeFixInRect(uint8_t* pixels, int order, int width, int height, int stride, int left, int top,
                    int rectWidth, int rectHeight, int clickX, int clickY) {
    // The score that Detect gives an eye it merely assumes at the click is below this least score,
    // so the default radius never leads to a repair.
    constexpr int kDefaultRadius = 10, kLeastScore = 41;
    return Answer(kFailures, [&] {
        const RgbPicture part = PartOf(PictureOf(pixels, order, width, height, stride), left, top, rectWidth,
                                       rectHeight, clickX, clickY);
        if (IsTooSmall(part))
            return 0;
        // The detector counts from the corner of the part; PartOf has made sure that the point
        // lies in it, so neither difference is negative.
        RedEyeDetector detector(part, clickX - left, clickY - top);
        detector.Detect(kDefaultRadius, false);
        return detector.score >= kLeastScore && detector.eye.radius > 0 &&
                       RepairDetected(part, detector.eye, detector.score, false)
                   ? 1
                   : 0;
    });
}

int RedEyeAutoFix(uint8_t* pixels, int order, int width, int height, int stride) {
    return Answer(kFailures, [&] {
        // The copy is packed, hence its stride of 3 * width, while the original keeps its own
        // stride for the repair.
        return SearchCopy(PictureOf(pixels, order, width, height, stride), [&](void* area, uint8_t* copy) {
            return RedEyeDetectAndFix(area, kWorkAreaSize, copy, width, height, 3 * width, pixels, order,
                                      stride);
        });
    });
}

int RedEyeDetectAndFix(void* area, int areaSize, uint8_t* copy, int width, int height, int copyStride,
                       uint8_t* pixels, int order, int stride) {
    return Answer(kFailures, [&] {
        const YccPicture converted = CopyOf(area, copy, width, height, copyStride);
        const RgbPicture picture = PictureOf(pixels, order, width, height, stride);
        // The copy needs no order, so the original's is checked here, before any search or repair.
        CheckOrder(order);
        return Detect(area, areaSize, converted, [&](std::span<const Eye> eyes) {
            // The first repair that fails ends the loop. The answer is the number of eyes found,
            // not of those repaired.
            for (const Eye& eye : eyes)
                if (!RepairSpot(picture, eye))
                    break;
            return static_cast<int>(eyes.size());
        });
    });
}

int RedEyeDetectAll(const uint8_t* pixels, int order, int width, int height, int stride,
                    RedEyeResult* results, int capacity) {
    return Answer(kFailures, [&] {
        // Checked ahead of the costly conversion, and outside SearchCopy, which would turn the
        // failure into 0 eyes.
        Require(results);
        return SearchCopy(PictureOf(pixels, order, width, height, stride), [&](void* area, uint8_t* copy) {
            return RedEyeDetectList(area, kWorkAreaSize, copy, width, height, 3 * width, results, capacity);
        });
    });
}

int RedEyeDetectList(void* area, int areaSize, uint8_t* copy, int width, int height, int stride,
                     RedEyeResult* results, int capacity) {
    return Answer(kFailures, [&] {
        Require(results);
        return Detect(area, areaSize, CopyOf(area, copy, width, height, stride),
                      [&](std::span<const Eye> eyes) {
                          // Eyes beyond the capacity are dropped and a negative capacity counts as
                          // 0; the answer is the number written.
                          const int count = std::clamp(capacity, 0, static_cast<int>(eyes.size()));
                          for (const Eye& eye : eyes.first(count))
                              *results++ = {static_cast<uint16_t>(eye.x), static_cast<uint16_t>(eye.y),
                                            static_cast<uint16_t>(eye.radius), 0};
                          return count;
                      });
    });
}

int RedEyeDetectInRect(const uint8_t* pixels, int order, int width, int height, int stride, int left, int top,
                       int rectWidth, int rectHeight, int pointX, int pointY, int leastScore, int* x, int* y,
                       int* radius, int* score) {
    return Answer(kFailures, [&] {
        Require(x && y && radius && score && leastScore >= 0 && leastScore <= 100);
        const RgbPicture part = PartOf(PictureOf(pixels, order, width, height, stride), left, top, rectWidth,
                                       rectHeight, pointX, pointY);
        if (IsTooSmall(part))
            return 0;
        *score = 0;
        RedEyeDetector detector(part, pointX - left, pointY - top);
        // The radius for an eye that is only assumed at the click: a rectangle 90 wide gives 6.
        detector.Detect(std::clamp(rectWidth / 15, 1, 10), true);
        const Eye& eye = detector.eye;
        // The score has to be above the least, not equal to it, so even a least score of 0 refuses
        // an eye without any score.
        if (detector.score <= leastScore || eye.radius < 1)
            return 0;
        *x = eye.x + left;
        *y = eye.y + top;
        *radius = eye.radius + (eye.radius < 9 ? 1 : 2);
        *score = detector.score;
        return 1;
    });
}

int RedEyeRepairAt(uint8_t* pixels, int order, int width, int height, int stride, int left, int top,
                   int rectWidth, int rectHeight, int x, int y, int radius, int strength) {
    constexpr int kUsualStrength = 90;
    return Answer(kFailures, [&] {
        // A radius of 0 is valid and repairs nothing, but the other arguments are still checked
        // first.
        Require(radius >= 0);
        const RgbPicture part =
            PartOf(PictureOf(pixels, order, width, height, stride), left, top, rectWidth, rectHeight, x, y);
        if (radius == 0)
            return 0;
        // Takes a margin off the given radius: 8 becomes 7 and 14 becomes 12, while 1 stays 1.
        const int inner = std::clamp(radius - (radius < 9 ? 1 : 2), 1, kLongestSide / 2);
        // Strength 0 stands for the usual one; otherwise only the low byte counts. The answer is 1
        // whatever the repair returns.
        RepairDetected(part, {x - left, y - top, inner}, strength == 0 ? kUsualStrength : strength & 0xFF,
                       true);
        return 1;
    });
}

int RedEyeRefineEye(const uint8_t* pixels, int order, int width, int height, int stride, const uint16_t* eye,
                    uint16_t* found) {
    return Answer(kFailures, [&] {
        Require(eye && found);
        const RgbPicture picture = PictureOf(pixels, order, width, height, stride);
        CheckOrder(order);
        const Eye known{eye[0], eye[1], eye[2]};
        // Worked out before the eye is checked, which is harmless: its numbers come from 16 bits,
        // so five radii fit an int easily.
        const Box window = picture.Around(known.x, known.y, 5 * known.radius);
        Require(picture.Bounds().Holds(known.x, known.y) && known.radius >= 1 &&
                known.radius <= std::min(width, height) && window.Width() > 1 && window.Height() > 1);
        RedEyeDetector detector(picture.Part(window), known.x - window.left, known.y - window.top);
        // Runs without Detect, so the result is neither fitted nor scored. For radius 10 away from
        // the borders the window is 101 wide, of which the detector searches the middle 69.
        if (detector.GuessByRedness()) {
            found[0] = static_cast<uint16_t>(detector.eye.x + window.left);
            found[1] = static_cast<uint16_t>(detector.eye.y + window.top);
            found[2] = static_cast<uint16_t>(detector.eye.radius);
        }
        // The same answer with or without a better place; without one, found keeps what it held.
        return 0;
    });
}

} // namespace redeye
