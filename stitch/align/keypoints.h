// Private: local features of a picture region, and whether two regions show the same scene.
//
// The detector follows the published scale-invariant feature transform; keypoints.cpp, keypoint_search.cpp
// and keypoint_matching.cpp say where it has its own numbers.
#pragma once

#include "stitch/session/picture.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

struct SiftKeypoint {
    int octave, level;             // where it was found
    float x = 0, y = 0, sigma = 0; // in pixels of the picture
    float angle = 0;               // radians, from 0 to below 2 pi
    std::array<uint8_t, 128> descriptor = {};
};

// Gets a percentage, and stops the work by an exception.
using KeypointProgress = std::function<void(int)>;

// One picture, or a region of it: first its grey values, after the detection its keypoints.
class SiftContext {
public:
    static constexpr int kLevelsPerOctave = 3;
    static constexpr int kFirstLevel = -1;
    static constexpr int kLastLevel = kLevelsPerOctave + 1;
    static constexpr int kLevels = kLastLevel - kFirstLevel + 1;
    static constexpr float kBaseSigma = 1.6f;

    // Keypoints are described from every so many-th row around them, 1 or 2.
    explicit SiftContext(const CImage& picture, const RECT& region = {0, 0, INT_MAX, INT_MAX},
                         int rowStep = 1);

    // Of the whole picture.
    int Width() const { return width_; }
    int Height() const { return height_; }
    const std::vector<SiftKeypoint>& Keypoints() const { return keypoints_; }

    // A context is searched once.
    void Detect(const KeypointProgress& progress = [](int) {});

    // The first one works on the picture doubled in size.
    struct Octave {
        int width, height;
        float period;                      // of its samples, in pixels of the picture
        std::unique_ptr<float[]> gaussian; // levels kFirstLevel .. kLastLevel
        float* Gaussian(int level) const {
            return gaussian.get() + size_t(level - kFirstLevel) * width * height;
        }
    };
    void BuildScaleSpace(const KeypointProgress& progress = [](int) {});
    const std::vector<Octave>& Octaves() const { return octaves_; }

private:
    struct Gradients;
    static constexpr int kPercentOfScaleSpace = 20;

    static bool Refine(const Octave& octave, int ix, int iy, SiftKeypoint& keypoint);
    std::vector<SiftKeypoint> FindExtrema() const;

    int width_, height_, rowStep_;
    RECT region_;
    std::vector<float> grey_;
    std::vector<Octave> octaves_;
    std::vector<SiftKeypoint> keypoints_;
};

struct KeypointPair {
    int xA, yA, xB, yB;
};

// Hears where a match would put B's corner in A; those that it refuses don't count.
using PlaceTest = std::function<bool(float dx, float dy)>;

// Five or more point pairs when the two regions show the same scene, otherwise none. They are a sample: of
// many, only those that agree best are left.
std::vector<KeypointPair> SiftMatchContexts(const SiftContext& a, const SiftContext& b,
                                            const PlaceTest& mayLie = nullptr);
