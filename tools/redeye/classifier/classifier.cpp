/*
 * Decides whether a candidate is an eye by showing the classifier small squares sampled around it.
 * VerifyEyeRegion raises the radius and chooses a sampling, then TryWindows fills the planes for
 * one turn after another and asks about windows of growing size until one passes. For such a
 * window WindowGate first measures mean and deviation, and ValueOf divides by the deviations it
 * returns, so a feature has no value without a Window. The planes only point into memory lent by
 * the caller, which must outlive them.
 */
#include "tools/redeye/classifier/classifier.h"

#include "tools/redeye/base/work_memory.h"

namespace redeye {
namespace {

// Places and sizes in 256ths of a sample.
int HaarFeatureValue(const Integral& sums, int type, int x8, int y8, int width8, int height8) {
    // The rounded start less one: the sums are read just before the box. 256, sample 1, gives 0. A
    // window beginning in the first row or column would give -1.
    const int left = (x8 - 128) >> 8, top = (y8 - 128) >> 8;
    const auto at = [&](int x, int y) {
        // Rounding can reach one sample beyond a window that ends with its plane.
        return int64_t{sums.At(std::min(left + x, sums.width - 1), std::min(top + y, sums.width - 1))};
    };
    // The side that is split is halved first, so w and h measure one cell. At least 1 sample, or
    // the division below would be by zero: a width of 2 at scale 128 is 256, halved 128, rounded
    // 1.
    const auto rounded = [](int length8) { return std::max((length8 + 128) >> 8, 1); };
    const int w = rounded(type == kUpperMinusLower ? width8 : width8 >> 1);
    const int h = rounded(type == kLeftMinusRight ? height8 : height8 >> 1);
    const auto cell = [&](int x, int y) { return at(x + w, y + h) - at(x, y + h) - at(x + w, y) + at(x, y); };
    const int64_t difference = type == kLeftMinusRight    ? cell(0, 0) - cell(w, 0)
                               : type == kUpperMinusLower ? cell(0, 0) - cell(0, h)
                                                          : cell(0, 0) + cell(w, h) - cell(w, 0) - cell(0, h);
    // The mean difference per sample, in 65536ths. In 16 bits the product fits an int, as -32768 *
    // 65536 is just its lowest value. A difference of 40 over cells of 4 samples gives 655360, and
    // 199 once divided by a weighed deviation of 3280.
    return static_cast<int16_t>(difference) * 65536 / (w * h);
}

// The feature pointer runs on from stage to stage, so the table must follow the order of kStages.
// Leniency enters the total as well as the running sum: at 10, the first stage of 3 features
// starts from 30.
bool EyeClassifierTest(const EyePlanes& planes, const Window& window, int leniency) {
    const Feature* feature = kEyeClassifierData;
    int runningSum = 0;
    for (const Stage& stage : kStages) {
        int total = leniency * stage.features;
        for (int i = 0; i < stage.features; ++i, ++feature)
            total += feature->scores[feature->BinOf(planes.ValueOf(feature->shape, window))];
        runningSum += total;
        if (total < stage.leastTotal || runningSum < stage.leastRunningSum)
            return false;
    }
    return true;
}

// The planes around a candidate: every `step`th pixel, `side` of them.
struct Sampling {
    int side, step;

    // Halves the side until it fits, then adds a margin of 4 samples. Radius 30 with at most 128
    // gives 300, 150, 75, so step 4 and side 79.
    Sampling(int radius, int largest) : side(10 * radius), step(1) {
        for (; side > largest; side >>= 1)
            step *= 2;
        side += 4;
    }
};

// Turns count in eighths of a circle. Unturned, the planes' rows run against those in memory.
template <class Picture>
void SampleRotatedWindow(const Picture& picture, const Eye& center, Sampling sampling, int turn,
                         EyePlanes& planes) {
    // 1448 / 2048 is nearly the root of one half, so a step along a diagonal is as long as one
    // along a row.
    constexpr int kDiagonalStep = 1448, kUnit = 2048;
    const int n = sampling.side, k = sampling.step, reach = n * k, a = kDiagonalStep * k;
    const int left = center.x - (reach >> 1), top = center.y - (reach >> 1);
    const auto at = [&](int x, int y) {
        // Around a click there is more of the face, cut off with the window.
        if constexpr (std::is_same_v<Picture, RgbPicture>)
            return picture.YccAt(std::clamp(x, 0, picture.width - 1), std::clamp(y, 0, picture.height - 1));
        return picture.Bounds().Holds(x, y) ? picture.YccAt(x, y) : Ycc{kNeutral, 0, 0};
    };
    planes.Fill([&](int j, int row) {
        const int q = n - 1 - row;
        switch (turn) {
        case 0:
            return at(left + j * k, top + q * k);
        case 2:
            return at(left + reach - 1 - q * k, top + j * k);
        case -2:
            return at(left + q * k, top + reach - 1 - j * k);
        case 1:
            return at(center.x + (j - q) * a / kUnit, center.y + (j + q - n) * a / kUnit);
        default:
            return at(center.x + (j + q - n) * a / kUnit, center.y + (q - j) * a / kUnit);
        }
    });
}

template <class Picture>
bool TryWindows(const Picture& picture, const Eye& eye, Sampling sampling, int32_t* memory,
                Deviations deviations) {
    // Filled anew for each turn, while the windows of all sizes at that turn share them.
    EyePlanes planes(memory, sampling.side);
    for (const int turn : {0, 2, -2, 1, -1}) {
        SampleRotatedWindow(picture, eye, sampling, turn, planes);
        for (int radii = 4; radii <= 10; ++radii) {
            // Centred, and never beginning before sample 1, since the sums are read one before the
            // window. Radius 3 gives planes of 34 samples and windows of 12 to 30, the last
            // beginning at 2.
            const int side = radii * eye.radius / sampling.step, first = (sampling.side - side) / 2;
            if (side >= sampling.side - 2)
                break;
            if (planes.ShowsEye(first, first, side, deviations))
                return true;
        }
    }
    return false;
}

constexpr int kLeastRadius = 3;

// Redder than a shadow on wood or the edge of a poster; a catchlight may hide much of it.
bool IsRedPupil(const YccPicture& picture, const Eye& eye) {
    // Of 49 pixels 13 must be red: 1300 reaches 1225, and 1200 does not.
    constexpr int kLeastLevel = 90, kLeastPercent = 25;
    int64_t red = 0;
    const Box box = picture.Around(eye.x, eye.y, eye.radius);
    ForBox(box, [&](int x, int y) { red += picture.LevelAt(x, y) >= kLeastLevel; });
    return 100 * red >= kLeastPercent * box.Area();
}

} // namespace

// Lays four integrals of side * side words one after the other and puts the two byte planes behind
// them. Side 34 takes 4624 words and 578 more, as WordsFor counts.
EyePlanes::EyePlanes(int32_t* memory, int side) {
    const int count = side * side;
    for (Integral* integral : {&sums_[0], &squares_[0], &sums_[1], &squares_[1]})
        *integral = {std::exchange(memory, memory + count), side};
    luma_ = {reinterpret_cast<uint8_t*>(memory), side, side};
    chroma_ = {luma_.samples + count, side, side};
}

std::optional<Window> EyePlanes::WindowGate(int x, int y, int side, Deviations deviations) const {
    // All in 256ths of a level.
    static constexpr struct {
        int64_t meanAbove, meanUpTo, leastDeviation;
    } kBounds[] = {{10209, 60629, 1972}, {32478, 44822, 440}};
    // Luma comes first, then chroma, which is stored with kNeutral added. The lower bound of the
    // mean is excluded, the upper one included.
    const int64_t count = side * side;
    int weighed[2];
    for (int i = 0; i < 2; ++i) {
        const int64_t sum = sums_[i].OfSquare(x, y, side), mean = sum * 256 / count;
        if (mean <= kBounds[i].meanAbove || mean > kBounds[i].meanUpTo)
            return std::nullopt;
        // This is the variance times count squared; the shift by 16 turns the root into 256ths.
        // Samples 10, 10, 20, 20 give 4 * 1000 - 3600 = 400, a root of 5120 and a deviation of
        // 1280, which is 5 levels.
        const auto spread = static_cast<uint64_t>(squares_[i].OfSquare(x, y, side) * count - sum * sum);
        const int64_t deviation = (deviations.root(spread << 16) + count / 2) / count;
        if (deviation < kBounds[i].leastDeviation)
            return std::nullopt;
        // The gate above keeps this well over zero, so ValueOf can divide by it.
        weighed[i] = static_cast<int>(deviation * deviations.factor >> 6);
    }
    return Window{x, y, side, weighed[0], weighed[1]};
}

int EyePlanes::ValueOf(const FeatureShape& shape, const Window& window) const {
    // One base sample in 256ths of a plane's sample: 128 for a window of 12, 320 for one of 30.
    const int scale = window.side * 256 / kBaseSide;
    const bool isChroma = shape.channel == kRedChroma;
    return HaarFeatureValue(sums_[isChroma], shape.type, scale * shape.x + 256 * window.x,
                            scale * shape.y + 256 * window.y, scale * shape.width, scale * shape.height) /
           (isChroma ? window.chromaDeviation : window.lumaDeviation);
}

bool EyePlanes::ShowsEye(int x, int y, int side, Deviations deviations) const {
    const std::optional<Window> window = WindowGate(x, y, side, deviations);
    return window && EyeClassifierTest(*this, *window, deviations.leniency);
}

bool VerifyEyeRegion(const RgbPicture& picture, Eye& candidate, Deviations deviations) {
    // The caller's candidate keeps the raised radius, even when the answer is no.
    candidate.radius = std::max(candidate.radius, kLeastRadius);
    const Sampling sampling(candidate.radius, 128);
    std::vector<int32_t> memory(EyePlanes::WordsFor(sampling.side));
    return TryWindows(picture, candidate, sampling, memory.data(), deviations);
}

bool VerifyEyeRegion(void* workArea, const YccPicture& picture, Eye& candidate) {
    candidate.radius = std::max(candidate.radius, kLeastRadius);
    // Counting a few pixels comes before taking memory and filling planes.
    if (!IsRedPupil(picture, candidate))
        return false;
    const Sampling sampling(candidate.radius, 96);
    // At most 100 samples a side, so 45000 words, handed back on return. Raises std::bad_alloc if
    // the work area has no room.
    const StackTable<int32_t> memory(workArea, EyePlanes::WordsFor(sampling.side));
    return TryWindows(picture, candidate, sampling, memory.data(),
                      LiesInFace(picture, candidate, kSearchedFace) ? kAutomaticDeviations
                                                                    : kFacelessDeviations);
}

} // namespace redeye
