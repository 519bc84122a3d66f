// Private: keyframes in the order of their times, and the functions that turn a time into values.
#pragma once

#include "skin/engine/engine.h"

#include <vector>

struct Timeline : ZelClass<Timeline, kClassFloatValue> {
    float span = 0;
    EasingFunction easing = nullptr;
    void* easingUser = nullptr;
    StepFunction step = nullptr;
    void* stepUser = nullptr;

    Timeline() = default;
    Timeline(const Timeline& other);
    ~Timeline() { RemoveFrom(0, keyframes_.size()); }

    Word Handle(const Call& call);

private:
    using Position = std::vector<KeyframeDescription>::const_iterator;

    float Ease(float time) const { return easing ? easing(time, span, easingUser) : time; }
    // The first keyframe later than the time.
    Position After(float time) const;
    Word Run(AnimationEvent event, const float* time) const;
    void RemoveFrom(size_t first, size_t count);

    std::vector<KeyframeDescription> keyframes_;
};
