// Private: the graphics card that blends, as long as it does so as the processor does.
#pragma once

#include <atomic>
#include <functional>

// Blends a band of three-channel pictures by the weights of A; the result replaces A. False when it fails.
using BandBlending =
    std::function<bool(float* a, const float* b, const float* weights, int width, int height)>;

class BlendDevice {
public:
    BlendDevice(std::function<bool()> select, BandBlending blend)
        : select_(std::move(select)), blend_(std::move(blend)) {}

    // Makes the card current. False without one; one that failed, or blended a test band wrongly, is not
    // asked again.
    bool Select();
    bool Blend(float* a, const float* b, const float* weights, int width, int height);

private:
    enum State { kUntried, kSound, kFailed };

    const std::function<bool()> select_;
    const BandBlending blend_;
    std::atomic<State> state_ = kUntried;
};

extern BlendDevice blendDevice;

// How far the blending of a test band lies from the processor's on average, in steps of 255. Infinite when it
// fails, or when a single place lies far off.
double DistanceFromProcessor(const BandBlending& blend, int width, int height);
