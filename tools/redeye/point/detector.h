// Private: finds one eye near a click. The classifier scans the square around it; where that finds nothing,
// redness alone decides. What is found then loses score for everything about it that pupils don't have.
#pragma once

#include "tools/redeye/base/measures.h"

namespace redeye {

class RedEyeDetector {
public:
    // The picture is the rectangle that the user chose; all coordinates count from its corner.
    RedEyeDetector(const RgbPicture& picture, int clickX, int clickY);

    // Always leaves an eye; where there is none it lies at the click, has this radius and scores too little.
    // Whoever repairs what was found without showing it first wants no guess.
    void Detect(int defaultRadius, bool mayGuess);
    // The square with the most red, whatever that is.
    bool GuessByRedness();

    Eye eye;
    int score = 0; // of 100

private:
    // In the coordinates of the search area.
    struct Candidate {
        int x, y, windowSide;
        float scale;
    };
    struct Square {
        Eye eye;
        bool isMostlyFull = false, isTiny = false;
    };

    bool DetectByClassifier();
    std::vector<Candidate> ScanCandidates() const;
    void ScanLevel(int side, int sourceSide, bool isFirst, std::vector<Candidate>& found) const;
    std::optional<Eye> RefineCandidates(const std::vector<Candidate>& candidates);
    void LocatePupil(const Eye& rough);
    bool VerifyRegions(bool onlyClicked);

    Plane RednessMap();
    std::vector<uint8_t> RedSamples(const Box& box);
    Square FindFullestSquare(const Plane& red, const Box& part) const;
    Eye InPicture(Eye inArea) const { return {inArea.x + area_.left, inArea.y + area_.top, inArea.radius}; }
    int ShorterSide() const { return std::min(area_.Width(), area_.Height()); }
    bool IsClicked(const Eye& found) const { return DistanceToClick(found) <= 2 * found.radius; }
    bool IsCertain(Eye found) const;
    int DistanceToClick(const Eye& found) const {
        return static_cast<int>(ExactSqrt(SquaredLength(found.x - clickX_, found.y - clickY_)));
    }

    const RgbPicture picture_;
    const int clickX_, clickY_;
    const Box area_; // in which it searches
    std::vector<uint8_t> redness_;
};

// The pupil near the middle of a rough eye; nothing when there is no red one.
std::optional<Eye> FitPupil(const RgbPicture& picture, Eye rough);

// The score that is left of an eye's.
int VerifyEye(const RgbPicture& picture, const Eye& eye, int score);

} // namespace redeye
