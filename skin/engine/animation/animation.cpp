#include "skin/engine/animation/animation.h"

#include "platform/system/clock.h"
#include "skin/engine/animation/tags.h"
#include "skin/engine/base/names.h"
#include "skin/engine/base/node.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

namespace {

bool IsSameTrigger(const AnimationTrigger& a, const AnimationTrigger& b) {
    return SameName(a.element, b.element) && a.kind == b.kind && a.first == b.first && a.second == b.second &&
           a.flags == b.flags;
}

} // namespace

// ---- Life

void Animation::OnCreate() {
    values_.emplace_back(ObjectRef::New(kClassFloatValue));
    Send(
        values_[0], kTimelineSetEasing,
        +[](float at, float span, void* user) { return Of(static_cast<ZelObject>(user))->Ease(at, span); },
        self);
}

Animation::Animation(const Animation& other)
    : ZelClass(other), duration_(other.duration_), rate_(other.rate_), mode_(other.mode_),
      repeat_(other.repeat_), options_(other.options_), values_(other.values_),
      startTriggers_(other.startTriggers_) {
    std::ranges::copy(other.points_, points_);
}

void Animation::OnCopy(ZelObject) {
    for (const OwnObject& value : values_)
        Send(value, kTimelineSetEasing, Send(value, kTimelineGetEasing), self);
}

// ---- Running

void Animation::Tick() {
    const ObjectRef kept = ObjectRef::Keep(self);
    if (startsAgain_)
        Start();
    else if (isRunning_ && !Step())
        Stop(true);
}

void Animation::Start() {
    // Whoever hears of a start or a stop may want another start: that one comes when all have heard of this.
    if (isChanging_) {
        startsAgain_ = !isRunning_;
        return;
    }
    if (isRunning_ && !(options_ & kAnimationRestarts))
        return;
    const ObjectRef kept = ObjectRef::Keep(self);
    const uint32_t options = std::exchange(options_, options_ & ~kAnimationFinishes);
    Stop(false);
    options_ = options;
    if (isRunning_)
        return;

    isChanging_ = true;
    cycles_ = 0;
    startTick_ = static_cast<double>(GetTickCount64());
    isRunning_ = true;
    time_ = 0;
    ApplyMode();
    Tell(AnimationEvent::kStarted, &time_);
    if (isRunning_)
        Step();
    isChanging_ = false;
    if (isRunning_ || startsAgain_)
        clock_.Start(self, rate_);
    RunOthers(Way::kStart);
}

void Animation::Stop(bool isFinished) {
    startsAgain_ = false;
    clock_.Stop();
    if (!std::exchange(isRunning_, false))
        return;
    const ObjectRef kept = ObjectRef::Keep(self);
    const bool wasChanging = std::exchange(isChanging_, true);
    startTick_ = 0;
    cycles_ = 0;
    if (options_ & kAnimationFinishes) {
        time_ = mode_ == kForward ? duration_ : 0;
        Tell(AnimationEvent::kStep, &time_);
        Tell(AnimationEvent::kAfterStep, &time_);
    }
    Tell(AnimationEvent::kStopped);
    isChanging_ = wasChanging;
    if (isFinished)
        Tell(AnimationEvent::kFinished);
    RunOthers(Way::kStop);
    if (startsAgain_ && !isChanging_)
        Start();
}

bool Animation::Step() {
    time_ = static_cast<float>((static_cast<double>(GetTickCount64()) - startTick_) * 0.001);
    ApplyMode();
    const float at = time_;
    Tell(AnimationEvent::kStep, &at);
    Tell(AnimationEvent::kAfterStep, &at);
    return !repeat_ || cycles_ < repeat_;
}

void Animation::Tell(AnimationEvent event, const float* at) {
    const std::vector<ObjectRef> values(values_.begin(), values_.end());
    for (const ObjectRef& value : values)
        Send(value, kTimelineRun, event, at);
}

// Turns the time since the cycle began into the time that the values see, and begins the next cycle.
void Animation::ApplyMode() {
    const double cycle = double{duration_} * (mode_ == kThereAndBack ? 2 : 1);
    if (time_ >= cycle) {
        startTick_ = std::trunc(startTick_ + cycle * 1000);
        cycles_++;
        const bool isLast = repeat_ && cycles_ >= repeat_;
        if (isLast && mode_ == kBackward) {
            time_ = 0;
            return;
        }
        time_ = static_cast<float>(isLast ? cycle : time_ - cycle);
    }
    if (mode_ == kBackward) {
        time_ = duration_ - time_;
    } else if (mode_ == kThereAndBack && time_ > duration_) {
        const double turns = duration_ > 0 ? std::trunc(double{time_} / duration_) : 0;
        const double rest = duration_ > 0 ? time_ - turns * duration_ : 0;
        time_ = static_cast<float>(std::fmod(turns, 2) == 0 ? rest : duration_ - rest);
    }
}

void Animation::MatchStart() {
    const double since = mode_ == kBackward ? double{duration_} - time_ : double{time_};
    startTick_ = std::trunc(static_cast<double>(GetTickCount64()) - since * 1000);
}

void Animation::SetTime(float wanted) {
    time_ = std::min(wanted, duration_ * (mode_ == kThereAndBack ? 2 : 1));
    MatchStart();
}

// ---- Easing

// The curve in thousandths: x falls from 1000 to 0 while y rises.
void Animation::BuildEasing() {
    const POINT &first = points_[0], &second = points_[1];
    auto sample = [](double value) { return static_cast<LONG>(std::clamp(value, -1e4, 1e4)); };
    for (size_t i = 0; i < curve_.size(); i++) {
        const double t = 0.005 * static_cast<double>(i), u = 1 - t;
        curve_[i] = {sample(1000 * u * u * u + 30 * t * u * u * second.x + 30 * t * t * u * first.x),
                     sample(30 * t * u * u * second.y + 30 * t * t * u * first.y + 1000 * t * t * t)};
    }
    needsCurve_ = false;
}

float Animation::Ease(float at, float span) {
    const auto isPoint = [](const POINT& point, LONG x, LONG y) { return point.x == x && point.y == y; };
    if ((isPoint(points_[0], 0, 100) && isPoint(points_[1], 100, 0)) || span <= 0)
        return at;
    const LONG wanted = static_cast<LONG>(std::clamp(double{at} / span * 1000, -1e4, 1e4));
    if (wanted == 0)
        return at;
    if (needsCurve_)
        BuildEasing();

    // The samples on both sides, coming from the low end and from the high one.
    POINT low = {}, high = {};
    LONG y = -1;
    for (size_t i = curve_.size(); i-- && curve_[i].x <= wanted;) {
        low = curve_[i];
        if (low.x == wanted) {
            y = low.y;
            break;
        }
    }
    if (y < 0) {
        high = {low.y, low.y};
        for (size_t i = 0; i < curve_.size() && curve_[i].x >= wanted; i++) {
            high = curve_[i];
            if (high.x == wanted)
                break;
        }
        if (high.x == wanted || high.x == low.x)
            y = high.y;
        else
            y = low.y + (high.y - low.y) * (wanted - low.x) / (high.x - low.x);
    }
    return static_cast<float>((1000 - y) * double{span} * 0.001);
}

// ---- Messages

Word Animation::Handle(const Call& call) {
    switch (call.message) {
    case kAnimationStart:
        Start();
        return 0;
    case kAnimationStop:
        Stop(call.A(kAnimationStop));
        return 0;
    case kAnimationGetDuration:
        if (float* out = call.A(kAnimationGetDuration))
            *out = duration_;
        return 0;
    case kAnimationSetDuration:
        if (const float* wanted = call.A(kAnimationSetDuration))
            duration_ = *wanted;
        return 0;
    case kAnimationGetRate:
        return rate_;
    case kAnimationSetRate:
        rate_ = call.A(kAnimationSetRate);
        return 0;
    case kAnimationIsRunning:
    case kAnimationGetState:
        return isRunning_ || startsAgain_;
    case kAnimationValueCount:
        return values_.size();
    case kAnimationGetValue: {
        const auto index = static_cast<size_t>(call.A(kAnimationGetValue));
        return index < values_.size() ? values_[index].Get() : nullptr;
    }
    case kAnimationAddValue:
        if (ZelObject timeline = call.A(kAnimationAddValue))
            values_.emplace_back(ObjectRef::Keep(timeline));
        return 0;
    case kAnimationGetMode:
        return mode_;
    case kAnimationSetMode:
        mode_ = call.A(kAnimationSetMode);
        return 0;
    case kAnimationGetRepeat:
        return repeat_;
    case kAnimationSetRepeat:
        repeat_ = call.A(kAnimationSetRepeat);
        return 0;
    case kAnimationGetTime:
        if (float* out = call.A(kAnimationGetTime))
            *out = time_;
        return 0;
    case kAnimationSetTime:
        if (const float* wanted = call.A(kAnimationSetTime))
            SetTime(*wanted);
        return 0;
    case kAnimationResume:
        MatchStart();
        return 0;
    case kAnimationFindTarget:
        return FindFromAncestors(self, call.A(kAnimationFindTarget));
    case kAnimationSetFirstPoint:
    case kAnimationSetSecondPoint:
        if (const POINT* point = call.A(kAnimationSetFirstPoint)) {
            points_[call.message == kAnimationSetSecondPoint] = *point;
            needsCurve_ = true;
        }
        return 0;
    case kAnimationGetFirstPoint:
    case kAnimationGetSecondPoint:
        if (POINT* point = call.A(kAnimationGetFirstPoint))
            *point = points_[call.message == kAnimationGetSecondPoint];
        return 0;
    case kAnimationGetOptions:
        return options_;
    case kAnimationSetOptions:
        options_ = call.A(kAnimationSetOptions);
        return 0;
    case kLoadProperty:
        return LoadAnimationProperty(call.A(kLoadProperty), call.B(kLoadProperty), call);
    case kLoaded:
        RegisterTriggers();
        return call.Base();
    }
    return call.message.group == kAnimationStart.group ? HandleTriggers(call) : call.Base();
}

// ---- Triggers

Word Animation::HandleTriggers(const Call& call) {
    Triggers& triggers = call.message.code < kAnimationStopTriggerCount.code ? startTriggers_ : stopTriggers_;
    auto at = [&](intptr_t index) {
        return static_cast<size_t>(index) < triggers.size() ? &triggers[static_cast<size_t>(index)] : nullptr;
    };
    switch (call.message) {
    case kAnimationStartTriggerCount:
    case kAnimationStopTriggerCount:
        return triggers.size();
    case kAnimationGetStartTrigger:
    case kAnimationGetStopTrigger:
        return call.Answer(kAnimationGetStartTrigger, at(call.A(kAnimationGetStartTrigger)));
    case kAnimationAddStartTrigger:
    case kAnimationAddStopTrigger: {
        const AnimationTrigger* given = call.A(kAnimationAddStartTrigger);
        if (given && given->element[0] && given->kind &&
            std::ranges::none_of(triggers, [&](const auto& known) { return IsSameTrigger(known, *given); }))
            triggers.push_back(*given);
        return 0;
    }
    case kAnimationSetStartTrigger:
    case kAnimationSetStopTrigger: {
        const AnimationTrigger* given = call.A(kAnimationSetStartTrigger);
        if (AnimationTrigger* known = at(call.B(kAnimationSetStartTrigger)); known && given)
            *known = *given;
        return 0;
    }
    case kAnimationRemoveStartTrigger:
    case kAnimationRemoveStopTrigger:
        if (const AnimationTrigger* known = at(call.A(kAnimationRemoveStartTrigger)))
            triggers.erase(triggers.begin() + (known - triggers.data()));
        return 0;
    }
    return 0;
}

// The elements that start and stop this animation keep its name.
void Animation::RegisterTriggers() {
    const std::string name = NameOf(self);
    for (const AnimationTrigger& trigger : Triggers(startTriggers_))
        if (ZelObject element = FindFromAncestors(self, trigger.element)) {
            Send(element, kElementAddStartedAnimation, name.c_str());
            if (trigger.kind == kTriggerState)
                Send(element, kElementTriggerPresentState);
        }
    for (const AnimationTrigger& trigger : Triggers(stopTriggers_))
        Send(FindFromAncestors(self, trigger.element), kElementAddStoppedAnimation, name.c_str());
}

// Starts and stops the animations that wait for this one.
void Animation::RunOthers(Way way) {
    if (isTelling_)
        return;
    isTelling_ = true;
    const std::string own = NameOf(self);
    auto run = [&](auto count, auto get, auto triggerCount, auto getTrigger, auto action) {
        std::vector<std::string> names;
        for (int i = 0, all = Send(self, count); i < all; i++) {
            char name[260] = {};
            NameRequest request = {name, sizeof(name)};
            Send(self, get, i, &request);
            names.emplace_back(name);
        }
        for (const std::string& name : names) {
            const ObjectRef other = ObjectRef::Keep(FindFromAncestors(self, name.c_str()));
            for (int i = 0, all = Send(other, triggerCount); i < all; i++) {
                const AnimationTrigger* trigger = Send(other, getTrigger, i);
                if (trigger && trigger->kind == kTriggerAnimation && SameName(trigger->element, own) &&
                    trigger->first == static_cast<int32_t>(way)) {
                    Send(other, action);
                    break;
                }
            }
        }
    };
    run(kElementStartedAnimationCount, kElementGetStartedAnimation, kAnimationStartTriggerCount,
        kAnimationGetStartTrigger, kAnimationStart);
    run(kElementStoppedAnimationCount, kElementGetStoppedAnimation, kAnimationStopTriggerCount,
        kAnimationGetStopTrigger, kAnimationStop);
    isTelling_ = false;
}

// ---- Properties

Word Animation::LoadAnimationProperty(uint32_t tag, ZelObject file, const Call& call) {
    int32_t value = 0;
    auto read = [&] { return Send(file, kFileReadInteger, 0, &value) != 0; };
    auto setOption = [&](uint32_t option) { options_ = value ? options_ | option : options_ & ~option; };
    switch (tag) {
    case Tag("trig"):
        return LoadTrigger(file, startTriggers_);
    case Tag("strg"):
        return LoadTrigger(file, stopTriggers_);
    case Tag("cvpt"):
        return LoadEasing(file);
    case Tag("sted"):
    case Tag("rest"):
        if (!read())
            return 0;
        setOption(tag == Tag("sted") ? kAnimationFinishes : kAnimationRestarts);
        return 1;
    case Tag("mode"):
        return read() ? (Send(self, kAnimationSetMode, value), 1) : 0;
    case Tag("rate"):
        return read() ? (Send(self, kAnimationSetRate, value), 1) : 0;
    case Tag("rept"):
        return read() ? (Send(self, kAnimationSetRepeat, value), 1) : 0;
    case Tag("dist"): {
        if (!read())
            return 0;
        const float seconds = static_cast<float>(value * 0.001);
        Send(self, kAnimationSetDuration, &seconds);
        return 1;
    }
    }
    return call.Base();
}

Word Animation::LoadTrigger(ZelObject file, Triggers& triggers) {
    AnimationTrigger trigger = {{}, 0, -2, -2, 0};
    while (!Send(file, kFileIsAtEnd)) {
        uint32_t tag = 0;
        if (!ReadTag(file, &tag))
            return 0;
        char name[260] = {};
        int32_t value = 0;
        const bool isName = tag == Tag("ctrl");
        if (!(isName ? Send(file, kFileReadText, sizeof(name), name)
                     : Send(file, kFileReadInteger, 0, &value))) {
            if (!Send(file, kFileSkip))
                return 0;
            continue;
        }
        switch (tag) {
        case Tag("ctrl"):
            std::memset(trigger.element, 0, sizeof(trigger.element));
            CopyName(name, sizeof(trigger.element), trigger.element);
            break;
        case Tag("tgmd"):
            trigger.kind = value;
            break;
        case Tag("tgfm"):
            trigger.first = value;
            break;
        case Tag("tgen"):
            trigger.first = value ? value : static_cast<int32_t>(kNotifyClick);
            break;
        case Tag("tgto"):
            trigger.second = value;
            break;
        case Tag("tgrv"):
            trigger.flags = value ? 1 : 0;
            break;
        default:
            return 0;
        }
    }
    Send(self, &triggers == &startTriggers_ ? kAnimationAddStartTrigger : kAnimationAddStopTrigger, &trigger);
    return 1;
}

Word Animation::LoadEasing(ZelObject file) {
    POINT points[2] = {};
    while (!Send(file, kFileIsAtEnd)) {
        uint32_t tag = 0;
        int32_t value = 0;
        if (!ReadTag(file, &tag) || !Send(file, kFileReadInteger, 0, &value))
            return 0;
        if (tag == Tag("pt1x"))
            points[0].x = value;
        else if (tag == Tag("pt1y"))
            points[0].y = value;
        else if (tag == Tag("pt2x"))
            points[1].x = value;
        else if (tag == Tag("pt2y"))
            points[1].y = value;
        else
            return 0;
    }
    Send(self, kAnimationSetFirstPoint, &points[0]);
    Send(self, kAnimationSetSecondPoint, &points[1]);
    return 1;
}
