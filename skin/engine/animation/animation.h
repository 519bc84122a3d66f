// Private: the element that lets time run. Its timelines hear of every step and change other elements.
#pragma once

#include "skin/engine/animation/animation_clock.h"

#include <array>
#include <vector>

struct Animation : ZelClass<Animation, kClassAnimation, kClassElement> {
    Animation() = default;
    Animation(const Animation& other);
    void OnCreate();
    void OnCopy(ZelObject source);
    void OnDestroy() { Stop(false); }

    Word Handle(const Call& call);
    // A step of the clock.
    void Tick();

private:
    enum Mode { kForward = 0, kBackward = 1, kThereAndBack = 2 };
    enum class Way { kStart = 1, kStop = 2 };
    using Triggers = std::vector<AnimationTrigger>;

    void Start();
    void Stop(bool isFinished);
    // Answers whether the run goes on.
    bool Step();
    void Tell(AnimationEvent event, const float* at = nullptr);
    void ApplyMode();
    void MatchStart();
    void SetTime(float wanted);

    float Ease(float at, float span);
    void BuildEasing();

    Word HandleTriggers(const Call& call);
    void RegisterTriggers();
    void RunOthers(Way way);
    Word LoadAnimationProperty(uint32_t tag, ZelObject file, const Call& call);
    Word LoadTrigger(ZelObject file, Triggers& triggers);
    Word LoadEasing(ZelObject file);

    bool isRunning_ = false;
    bool isChanging_ = false;  // others are hearing of a start or a stop
    bool startsAgain_ = false; // after that
    bool isTelling_ = false;   // others that it starts may lead back here
    double startTick_ = 0;     // milliseconds
    float time_ = 0, duration_ = 0;
    int32_t rate_ = 30;
    int32_t mode_ = kForward;
    uint32_t repeat_ = 1, cycles_ = 0;
    uint32_t options_ = 0;
    std::vector<OwnObject> values_;
    Triggers startTriggers_, stopTriggers_;

    // The curve from the start to the end is bent by two points, in percent, y downwards.
    POINT points_[2] = {{0, 100}, {100, 0}};
    std::array<POINT, 201> curve_ = {};
    bool needsCurve_ = true;

    AnimationClock clock_;
};
