#include "skin/engine/animation/timeline.h"

#include <algorithm>

namespace {

template <class Value>
bool Give(Value* out, const Value& value) {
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
    switch (call.message) {
    case kTimelineGetSpan:
        Give(call.A(kTimelineGetSpan), span);
        return 0;
    case kTimelineSetSpan:
        if (const float* wanted = call.A(kTimelineSetSpan))
            span = *wanted;
        return 0;
    case kTimelineEase:
        if (float* time = call.A(kTimelineEase))
            *time = Ease(*time);
        return 0;
    case kTimelineGetBefore:
        if (const float* time = call.A(kTimelineGetBefore))
            if (const Position after = After(*time); after != keyframes_.begin())
                return Give(call.B(kTimelineGetBefore), *(after - 1));
        return 0;
    case kTimelineGetAfter:
        if (const float* time = call.A(kTimelineGetAfter))
            if (const Position after = After(*time); after != keyframes_.end())
                return Give(call.B(kTimelineGetAfter), *after);
        return 0;
    case kTimelineInsert:
        if (const KeyframeDescription* keyframe = call.A(kTimelineInsert))
            keyframes_.insert(After(keyframe->time), *keyframe);
        return 0;
    case kTimelineCount:
        return keyframes_.size();
    case kTimelineGetKeyframe: {
        const auto index = static_cast<size_t>(call.A(kTimelineGetKeyframe));
        if (index >= keyframes_.size())
            return 0;
        Give(call.B(kTimelineGetKeyframe), keyframes_[index]);
        return 1;
    }
    case kTimelineRemove: {
        const auto index = static_cast<size_t>(call.A(kTimelineRemove));
        if (index < keyframes_.size())
            RemoveFrom(index, 1);
        return keyframes_.size();
    }
    case kTimelineRemoveAll:
        RemoveFrom(0, keyframes_.size());
        return 0;
    case kTimelineRun:
        return Run(call.A(kTimelineRun), call.B(kTimelineRun));
    case kTimelineSetEasing:
        easing = call.A(kTimelineSetEasing);
        easingUser = call.B(kTimelineSetEasing);
        return 0;
    case kTimelineSetStep:
        step = call.A(kTimelineSetStep);
        stepUser = call.B(kTimelineSetStep);
        return 0;
    case kTimelineGetStep:
        return call.Answer(kTimelineGetStep, step);
    case kTimelineGetStepUser:
        return call.Answer(kTimelineGetStepUser, stepUser);
    case kTimelineGetEasing:
        return call.Answer(kTimelineGetEasing, easing);
    case kTimelineGetEasingUser:
        return call.Answer(kTimelineGetEasingUser, easingUser);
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
