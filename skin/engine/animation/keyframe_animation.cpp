#include "skin/engine/animation/keyframe_animation.h"

#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/regions.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/engine/animation/tags.h"
#include "skin/engine/base/names.h"
#include "skin/engine/element_calls.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr float kUsualDuration = 0.4f;

// Codes of the properties that windows have.
constexpr uint32_t kGetAlpha = 0, kSetAlpha = 1, kGetRegion = 2, kSetRegion = 3, kGetPlace = 4, kSetPlace = 5;

void MakeLayered(HWND window) {
    SetWindowLongW(window, GWL_EXSTYLE, GetWindowLongW(window, GWL_EXSTYLE) | WS_EX_LAYERED);
}

} // namespace

// ---- Life

void KeyframeAnimation::OnCreate() {
    Send(
        Values(), kTimelineSetStep,
        +[](AnimationEvent event, const StepRecord* record, void* user) {
            return Of(static_cast<ZelObject>(user))->Run(event, record);
        },
        self);
    Send(self, kAnimationSetDuration);
    Send(self, kAnimationSetRate, 30);
}

void KeyframeAnimation::OnCopy(ZelObject) {
    Send(Values(), kTimelineSetStep, Send(Values(), kTimelineGetStep), self);
}

void KeyframeAnimation::OnDestroy() {
    Send(self, kAnimationStop);
    Send(Values(), kTimelineSetStep);
}

// ---- Keyframes, which the first timeline owns

void KeyframeAnimation::Add(Properties properties, float time) {
    KeyframeDescription keyframe = {
        new Properties(std::move(properties)), time,
        [](void* data) { delete static_cast<Properties*>(data); },
        [](void* data) -> void* { return new Properties(*static_cast<const Properties*>(data)); }};
    Send(Values(), kTimelineInsert, &keyframe);
}

int32_t KeyframeAnimation::GetKeyframe(intptr_t index, Keyframe* out) const {
    KeyframeDescription keyframe = {};
    if (!Send(Values(), kTimelineGetKeyframe, index, &keyframe) || !keyframe.data)
        return 0;
    const Properties& properties = *static_cast<const Properties*>(keyframe.data);
    if (out) {
        out->time = keyframe.time;
        out->count = static_cast<int32_t>(properties.size());
        for (size_t i = 0; out->properties && i < properties.size(); i++) {
            out->properties[i] = properties[i].fields;
            out->properties[i].hold = 0;
        }
    }
    return static_cast<int32_t>(properties.size());
}

Word KeyframeAnimation::Handle(const Call& call) {
    switch (call.message) {
    case kAnimationSetDuration: {
        const float* given = call.A(kAnimationSetDuration);
        const float duration = given ? *given : kUsualDuration;
        Inherited(kAnimationSetDuration, &duration);
        Send(Values(), kTimelineSetSpan, &duration);
        return 0;
    }
    case kKeyframesAdd:
        if (const Keyframe* keyframe = call.A(kKeyframesAdd); keyframe && keyframe->properties) {
            Properties properties;
            for (int32_t i = 0; i < keyframe->count; i++)
                properties.emplace_back(keyframe->properties[i]);
            Add(std::move(properties), keyframe->time);
        }
        return 0;
    case kKeyframesRemove:
        Send(Values(), kTimelineRemove, call.A(kKeyframesRemove));
        return 0;
    case kKeyframesCount:
        return Send(Values(), kTimelineCount);
    case kKeyframesRemoveAll:
        Send(Values(), kTimelineRemoveAll);
        return 0;
    case kKeyframesGet:
        return GetKeyframe(call.A(kKeyframesGet), call.B(kKeyframesGet)) != 0;
    case kKeyframesGetCount:
        return GetKeyframe(call.A(kKeyframesGetCount), nullptr);
    case kLoadProperty:
        return call.A(kLoadProperty) == Tag("fram") ? LoadKeyframes(call.B(kLoadProperty)) : call.Base();
    }
    return call.Base();
}

// fram{kyfm{kytm{#milliseconds}elem{name{of the target}tag{value}...}...}...}
Word KeyframeAnimation::LoadKeyframes(ZelObject file) {
    uint32_t tag = 0;
    while (!Send(file, kFileIsAtEnd)) {
        if (!ReadTag(file, &tag) || tag != Tag("kyfm"))
            return 0;
        Properties properties;
        int32_t milliseconds = 0;
        while (!Send(file, kFileIsAtEnd)) {
            if (!ReadTag(file, &tag))
                return 0;
            if (!(tag == Tag("kytm") ? Send(file, kFileReadInteger, 0, &milliseconds) != 0
                                     : LoadTarget(tag, file, properties)))
                return 0;
        }
        if (!properties.empty())
            Add(std::move(properties), static_cast<float>(milliseconds * 0.001));
    }
    return 1;
}

// The class of the target knows how its properties are read.
bool KeyframeAnimation::LoadTarget(uint32_t targetClass, ZelObject file, Properties& properties) {
    const ObjectRef target = ObjectRef::New(targetClass);
    char name[260] = {};
    while (!Send(file, kFileIsAtEnd)) {
        uint32_t tag = 0;
        if (!ReadTag(file, &tag))
            return false;
        if (tag == Tag("name")) {
            if (!Send(file, kFileReadText, sizeof(name), name))
                return false;
            continue;
        }
        PropertyRecord& property = properties.emplace_back();
        CopyName(name, sizeof(property.fields.target), property.fields.target);
        PropertyRequest request = {&property.fields, file};
        const int32_t size = Send(target, kElementGetAnimatedProperty, tag);
        if ((size <= 0 || size > static_cast<int32_t>(PropertyRecord::kLargestValue) ||
             !Send(target, kElementGetAnimatedProperty, tag, &request)) &&
            !Send(file, kFileSkip))
            return false;
    }
    return true;
}

// ---- Running

int KeyframeAnimation::Run(AnimationEvent event, const StepRecord* record) {
    // A handler may let the last reference go.
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (event) {
    case AnimationEvent::kStarted:
        BuildTracks();
        Notify(self, kNotifyAnimationStarted, record);
        break;
    case AnimationEvent::kStep:
        if (!record)
            break;
        Step(record->time);
        Notify(self, kNotifyAnimationStep, record);
        break;
    case AnimationEvent::kStopped:
        for (const Track& track : std::exchange(tracks_, {}))
            if (!track[0].property.IsForWindow())
                if (ZelObject target = Send(self, kAnimationFindTarget, track[0].property.fields.target)) {
                    Send(target, kFadeEnd);
                    Refresh(target);
                }
        Notify(self, kNotifyAnimationStopped);
        break;
    case AnimationEvent::kAfterStep:
        UpdateWindows();
        Notify(self, kNotifyAnimationAfterStep, record);
        break;
    case AnimationEvent::kFinished:
        UpdateWindows();
        Notify(self, kNotifyAnimationFinished);
        break;
    }
    return 0;
}

// A property whose first keyframe comes later starts from what it is now.
void KeyframeAnimation::BuildTracks() {
    tracks_.clear();
    const int count = Send(Values(), kTimelineCount);
    for (int i = 0; i < count; i++) {
        KeyframeDescription keyframe = {};
        Send(Values(), kTimelineGetKeyframe, i, &keyframe);
        if (!keyframe.data)
            continue;
        for (const PropertyRecord& property : *static_cast<const Properties*>(keyframe.data)) {
            auto track = std::ranges::find_if(
                tracks_, [&](const Track& known) { return known[0].property.IsSameAs(property); });
            if (track == tracks_.end()) {
                track = tracks_.emplace(tracks_.end());
                if (keyframe.time != 0)
                    track->push_back({Capture(property), 0});
            }
            track->push_back({property, keyframe.time});
        }
    }
}

PropertyRecord KeyframeAnimation::Capture(const PropertyRecord& property) const {
    PropertyRecord present;
    void* value = present.fields.value;
    present.fields = property.fields;
    present.fields.hold = 0;
    present.fields.value = value;
    const AnimatedProperty& fields = present.fields;
    if (property.IsForWindow()) {
        HWND window = property.Window();
        if (!IsWindow(window))
            return present;
        if (fields.getCode == kGetAlpha) {
            MakeLayered(window);
            GetLayeredWindowAttributes(window, nullptr, static_cast<BYTE*>(value), nullptr);
        } else if (fields.getCode == kGetRegion) {
            HRGN region = CreateRectRgn(0, 0, 0, 0);
            if (GetWindowRgn(window, region))
                GetRgnBox(region, static_cast<RECT*>(value));
            DeleteObject(region);
        } else if (fields.getCode == kGetPlace) {
            GetWindowRect(window, static_cast<RECT*>(value));
        }
        return present;
    }
    ZelObject target = Send(self, kAnimationFindTarget, fields.target);
    const Message get = {fields.group, fields.getCode};
    if (fields.getMode == kGetThroughA) {
        Send(target, get, Word(value));
    } else if (fields.getMode == kGetThroughB) {
        Send(target, get, 0, Word(value));
    } else if (fields.getMode == kGetAsAnswer) {
        const int32_t answer = Send(target, get);
        if (fields.kind == ValueKind::kInteger || fields.kind == ValueKind::kMode ||
            fields.kind == ValueKind::kSwitch)
            std::memcpy(value, &answer, sizeof(answer));
        else if (fields.kind == ValueKind::kByte)
            *static_cast<uint8_t*>(value) = static_cast<uint8_t>(answer);
    }
    return present;
}

void KeyframeAnimation::Step(float time) {
    // What is set may stop this animation.
    const std::vector<Track> tracks = tracks_;
    for (const Track& track : tracks)
        ShowMoment(track, time);
}

void KeyframeAnimation::ShowMoment(const Track& track, float time) {
    const Moment* before = nullptr;
    for (const Moment& moment : track)
        if (moment.time < time)
            before = &moment;
    for (const Moment& moment : track)
        if (!before && moment.time <= time)
            before = &moment;
    const Moment* after = before ? before + 1 : track.data();
    if (after == track.data() + track.size())
        after = nullptr;
    if (!before && !after)
        return;

    PropertyRecord value = (before ? before : after)->property;
    if (before && after) {
        const double span = double{after->time} - before->time;
        const bool jumps =
            (after->property.fields.hold & kHoldsValue) || value.fields.kind == ValueKind::kSwitch;
        const double share = span > 0 ? (double{time} - before->time) / span : 1;
        value = Mix(value, after->property, jumps ? time == after->time : share);
    }
    if (value.IsForWindow()) {
        SetWindow(value);
        return;
    }
    const AnimatedProperty& fields = value.fields;
    const ObjectRef target = ObjectRef::Keep(Send(self, kAnimationFindTarget, fields.target));
    if (!target || (fields.setMode != kSetInA && fields.setMode != kSetInB))
        return;
    const Message set = {fields.group, fields.setCode};
    Send(target, set, fields.setMode == kSetInA ? value.Passed() : Word(),
         fields.setMode == kSetInB ? value.Passed() : Word());
    if (fields.kind == ValueKind::kFloat)
        Send(target, before && after ? kFadeRender : kFadeEnd);
    Refresh(target);
}

void KeyframeAnimation::SetWindow(const PropertyRecord& property) const {
    HWND window = property.Window();
    if (!IsWindow(window))
        return;
    const RECT& area = *static_cast<const RECT*>(property.fields.value);
    switch (property.fields.setCode) {
    case kSetAlpha:
        MakeLayered(window);
        SetLayeredWindowAttributes(window, 0, *static_cast<const BYTE*>(property.fields.value), LWA_ALPHA);
        break;
    case kSetRegion:
        SetWindowRgn(window, CreateRectRgnIndirect(&area), TRUE);
        break;
    case kSetPlace:
        MoveWindow(window, area.left, area.top, area.right - area.left, area.bottom - area.top, TRUE);
        break;
    }
}

// Lays the surroundings of an element out again and remembers its window.
void KeyframeAnimation::Refresh(ZelObject target) {
    ZelObject root = Send(target, kElementGetRoot);
    Send(root, kRootRequest, kRequestParts);
    Send(target, kElementLayoutChanged);
    ZelObject area = Send(target, kElementGetParent);
    while (area && Send(area, kElementGetLayoutKind) == kLayoutOverlayCell)
        area = Send(area, kElementGetParent);
    Send(area ? area : target, kElementRedraw);
    HWND window = Send(Send(root, kRootGetSurface), kSurfaceGetWindow);
    if (window && std::ranges::find(windows_, window) == windows_.end())
        windows_.push_back(window);
}

void KeyframeAnimation::UpdateWindows() {
    for (HWND window : std::exchange(windows_, {}))
        UpdateWindow(window);
}
