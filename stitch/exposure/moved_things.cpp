#include "stitch/exposure/moved_things.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kFarOff = 40, kFarOffShare = 0.25; // levels, or of the brighter level
constexpr double kFarOffWhite = 100; // what is burnt out in one picture has any bright level in the other
constexpr int kBurntOut = 250;
constexpr double kLargestGain = 1.4; // beyond it tone curves differ too much to tell
constexpr double kBlack = 8;         // keeps noise in the dark from counting as a gain
constexpr int kLeastCompact = 7;     // of 3 x 3 pixels; edges that lie a little wrong are thinner
constexpr int kLeastBroad = 23;      // of 5 x 5, somewhere
constexpr int kMargin = 2;           // pixels
constexpr double kLeastShare = 0.01, kLargestShare = 0.5; // of what both pictures show

// By how much the second picture is mostly brighter, in one channel.
double UsualGain(const PicturesTogether& pictures, size_t channel) {
    std::vector<double> gains;
    for (size_t i = 0; i < pictures.shared.size(); i++) {
        const uint8_t a = pictures.first[3 * i + channel], b = pictures.second[3 * i + channel];
        if (pictures.shared[i] && std::max(a, b) < kBurntOut)
            gains.push_back((b + kBlack) / (a + kBlack));
    }
    if (gains.empty())
        return 1;
    const auto middle = gains.begin() + std::ssize(gains) / 2;
    std::ranges::nth_element(gains, middle);
    return *middle;
}

bool IsFarOff(uint8_t a, uint8_t b, double gain) {
    const double expected = std::min((a + kBlack) * gain - kBlack, 255.0);
    const double limit = std::max(a, b) >= kBurntOut
                             ? kFarOffWhite
                             : std::max(kFarOff, kFarOffShare * std::max(expected, double(b)));
    return std::abs(b - expected) > limit;
}

// Marks the pixels around which at least so many are marked.
std::vector<char> Gather(const std::vector<char>& marks, int width, int height, int reach, int least) {
    std::vector<char> gathered(marks.size());
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            int count = 0;
            for (int v = std::max(y - reach, 0); v <= std::min(y + reach, height - 1); v++)
                for (int u = std::max(x - reach, 0); u <= std::min(x + reach, width - 1); u++)
                    count += marks[size_t(v) * width + u];
            gathered[size_t(y) * width + x] = count >= least;
        }
    return gathered;
}

} // namespace

PixelMarks FindMovedThings(const PicturesTogether& pictures, int level) {
    const auto& [width, height, first, second, shared] = pictures;
    std::vector<char> marks(shared.size());
    for (size_t c = 0; c < 3; c++) {
        const double gain = UsualGain(pictures, c);
        if (std::max(gain, 1 / gain) > kLargestGain)
            return {};
        for (size_t i = 0; i < shared.size(); i++)
            marks[i] = marks[i] || (shared[i] && IsFarOff(first[3 * i + c], second[3 * i + c], gain));
    }
    if (std::ranges::count(Gather(marks, width, height, 2, kLeastBroad), true) == 0)
        return {};
    marks = Gather(marks, width, height, 1, kLeastCompact);
    const auto total = double(std::ranges::count(shared, true)),
               moved = double(std::ranges::count(marks, true));
    if (moved < kLeastShare * total || moved > kLargestShare * total)
        return {};
    return {width, height, level, Gather(marks, width, height, kMargin, 1)};
}
