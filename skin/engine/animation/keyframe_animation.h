// Private: the animation that moves properties of elements and windows from keyframe to keyframe.
#pragma once

#include "skin/engine/animation/property_record.h"

#include <vector>

struct KeyframeAnimation : ZelClass<KeyframeAnimation, kClassKeyframeAnimation, kClassAnimation> {
    KeyframeAnimation() = default;
    // Tracks belong to the run of one animation.
    KeyframeAnimation(const KeyframeAnimation& other) : ZelClass(other) {}
    void OnCreate();
    void OnCopy(ZelObject source);
    void OnDestroy();

    Word Handle(const Call& call);

private:
    using Properties = std::vector<PropertyRecord>;
    // One property over time.
    struct Moment {
        PropertyRecord property;
        float time;
    };
    using Track = std::vector<Moment>;

    ZelObject Values() const { return Send(self, kAnimationGetValue, 0); }
    void Add(Properties properties, float time);
    int32_t GetKeyframe(intptr_t index, Keyframe* out) const;
    Word LoadKeyframes(ZelObject file);
    bool LoadTarget(uint32_t targetClass, ZelObject file, Properties& properties);

    int Run(AnimationEvent event, const StepRecord* record);
    void BuildTracks();
    PropertyRecord Capture(const PropertyRecord& property) const;
    void Step(float time);
    void ShowMoment(const Track& track, float time);
    void SetWindow(const PropertyRecord& property) const;
    void Refresh(ZelObject target);
    void UpdateWindows();

    std::vector<Track> tracks_;
    std::vector<HWND> windows_; // to be painted after the step
};
