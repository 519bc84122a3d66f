#include "skin/engine/animation/timeline.h"

#include <algorithm>

namespace {

template <class Value>
Word Give(Value* out, const Value& value) {
    if (out)
        *out = value;
    return out != nullptr;
}

} // namespace

Timeline::Timeline(const Timeline& other)
    : ZelClass(other), span(other.span), easing(other.easing), easingUser(other.easingUser), step(other.step),
      stepUser(other.stepUser), keyframes_(other.keyframes_) {
    for (KeyframeDescription& keyframe : keyframes_)
        keyframe.data = keyframe.data && keyframe.copy ? keyframe.copy(keyframe.data) : nullptr;
}

Word Timeline::Handle(const Call& call) {
    float* time = call.a;
    switch (call.message) {
    case kTimelineGetSpan:
        Give(time, span);
        return 0;
    case kTimelineSetSpan:
        if (time)
            span = *time;
        return 0;
    case kTimelineEase:
        if (time)
            *time = Ease(*time);
        return 0;
    case kTimelineGetBefore:
        if (time)
            if (const Position after = After(*time); after != keyframes_.begin())
                return Give<KeyframeDescription>(call.b, *(after - 1));
        return 0;
    case kTimelineGetAfter:
        if (time)
            if (const Position after = After(*time); after != keyframes_.end())
                return Give<KeyframeDescription>(call.b, *after);
        return 0;
    case kTimelineInsert:
        if (const KeyframeDescription* keyframe = call.a)
            keyframes_.insert(After(keyframe->time), *keyframe);
        return 0;
    case kTimelineCount:
        return keyframes_.size();
    case kTimelineGetKeyframe:
        if (call.a < 0 || call.a >= static_cast<intptr_t>(keyframes_.size()))
            return 0;
        Give<KeyframeDescription>(call.b, keyframes_[static_cast<size_t>(static_cast<intptr_t>(call.a))]);
        return 1;
    case kTimelineRemove:
        if (call.a >= 0 && call.a < static_cast<intptr_t>(keyframes_.size()))
            RemoveFrom(static_cast<size_t>(static_cast<intptr_t>(call.a)), 1);
        return keyframes_.size();
    case kTimelineRemoveAll:
        RemoveFrom(0, keyframes_.size());
        return 0;
    case kTimelineRun:
        return Run(static_cast<AnimationEvent>(static_cast<intptr_t>(call.a)), call.b);
    case kTimelineSetEasing:
        easing = reinterpret_cast<EasingFunction>(static_cast<intptr_t>(call.a));
        easingUser = call.b;
        return 0;
    case kTimelineSetStep:
        step = reinterpret_cast<StepFunction>(static_cast<intptr_t>(call.a));
        stepUser = call.b;
        return 0;
    case kTimelineGetStep:
        return step;
    case kTimelineGetStepUser:
        return stepUser;
    case kTimelineGetEasing:
        return easing;
    case kTimelineGetEasingUser:
        return easingUser;
    }
    return call.Base();
}

Timeline::Position Timeline::After(float time) const {
    return std::ranges::find_if(keyframes_, [&](const auto& keyframe) { return keyframe.time > time; });
}

Word Timeline::Run(AnimationEvent event, const float* time) const {
    if (!step)
        return -1;
    if (event == AnimationEvent::kStopped || event == AnimationEvent::kFinished)
        return step(event, nullptr, stepUser);
    StepRecord record = {time ? *time : 0, nullptr, 0, nullptr, 0};
    if (record.time <= span)
        record.time = Ease(record.time);
    const Position after = After(record.time);
    if (after != keyframes_.begin()) {
        record.before = (after - 1)->data;
        record.timeBefore = (after - 1)->time;
    }
    if (after != keyframes_.end()) {
        record.after = after->data;
        record.timeAfter = after->time;
    }
    return step(event, &record, stepUser);
}

void Timeline::RemoveFrom(size_t first, size_t count) {
    const auto begin = keyframes_.begin() + static_cast<ptrdiff_t>(first);
    const auto end = begin + static_cast<ptrdiff_t>(count);
    const std::vector<KeyframeDescription> removed(begin, end);
    keyframes_.erase(begin, end);
    for (const KeyframeDescription& keyframe : removed)
        if (keyframe.free && keyframe.data)
            keyframe.free(keyframe.data);
}
