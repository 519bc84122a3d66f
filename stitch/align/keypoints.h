// Private: local features of a picture region, and whether two regions show the same scene.
//
// The detector follows the published scale-invariant feature transform; keypoints.cpp, keypoint_search.cpp
// and keypoint_matching.cpp say where it has its own numbers.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

// A 24-bit picture, blue first. The rows follow each other at the stride.
struct SiftImageDesc {
    int width, height, stride;
    const uint8_t* pixels;
};

struct SiftKeypoint {
    int octave;
    int ix, iy, level; // the sample where it was found, in its octave
    float x, y;        // in pixels of the picture
    float refinedLevel;
    float sigma;
    float angle = 0; // radians, from 0 to below 2 pi
    std::array<uint8_t, 128> descriptor = {};
};

// Gets a percentage, and stops the work by an exception.
using KeypointProgress = std::function<void(int)>;

// One region: first its picture, after the detection its keypoints.
class SiftContext {
public:
    static constexpr int kLevelsPerOctave = 3;
    static constexpr int kFirstOctave = -1; // works on the picture doubled in size
    static constexpr int kFirstLevel = -1;
    static constexpr int kLastLevel = kLevelsPerOctave + 1;
    static constexpr int kLevels = kLastLevel - kFirstLevel + 1;
    static constexpr float kBaseSigma = 1.6f;

    explicit SiftContext(const SiftImageDesc& picture);

    int Width() const { return width_; }
    int Height() const { return height_; }
    const std::vector<SiftKeypoint>& Keypoints() const { return keypoints_; }

    // Reports within from .. to. A context is searched once.
    void Detect(int from, int to, const KeypointProgress& progress);

    static float LevelSigma(int octave, int level);

    struct Octave {
        int width, height;
        std::unique_ptr<float[]> gaussian; // levels kFirstLevel .. kLastLevel
        float* Gaussian(int level) const {
            return gaussian.get() + size_t(level - kFirstLevel) * width * height;
        }
    };
    void BuildScaleSpace(int from, int to, const KeypointProgress& progress);
    const std::vector<Octave>& Octaves() const { return octaves_; }

private:
    struct Gradients;

    std::vector<SiftKeypoint> FindExtrema() const;
    bool Refine(SiftKeypoint& candidate) const;

    int width_, height_, octaveCount_;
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
