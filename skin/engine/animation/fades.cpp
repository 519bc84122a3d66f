/*
 * Blends two still pictures into one, by a ratio that an animation can move. ElementSet fades from
 * one element to another, StateSet from one part of an element to another, and both look their
 * elements up by name whenever they need them. kFadeRender captures the two ends if they aren't
 * there yet and mixes them at the current ratio, so later renders only mix. The elements carry the
 * name of the set until kFadeEnd takes it off and drops the pictures.
 */
#include "skin/engine/animation/fades.h"

#include "skin/engine/base/names.h"
#include "skin/engine/base/node.h"
#include "skin/engine/element_calls.h"

#include <algorithm>
#include <cmath>

namespace {

// What a paint list holds as one canvas, in the coordinates of the element at this point of the surface.
ObjectRef Flatten(ZelObject list, POINT origin) {
    ZelObject canvas = nullptr;
    Send(list, kPaintListFlatten, &canvas);
    RECT insets = {};
    // The insets are measured on the surface. For an element at 100, a left inset of 110 becomes
    // 10, so the canvas can be placed wherever the element is.
    if (Send(canvas, kGetInsets, 0, &insets)) {
        insets.left -= origin.x;
        insets.top -= origin.y;
        Send(canvas, kSetInsets, 0, &insets);
    }
    return ObjectRef::Take(canvas);
}

// Runs for each node of a walk that takes parents first, so children enter the list after their
// parents. Each part is moved to its node's origin before it is added, since parts of different
// nodes share one list.
void AddParts(ZelObject list, ZelObject node) {
    const int count = Send(node, kElementDrawnPartCount);
    for (int i = 0; i < count; i++) {
        ZelObject part = Send(node, kElementGetDrawnPart, 0, i);
        POINT origin = {};
        Send(node, kElementGetPartsOrigin, 0, &origin);
        Send(part, kSetPosition, 0, &origin);
        Send(list, kPaintListAdd, 0, part);
    }
}

int CopyOut(const std::string& name, int32_t size, char* buffer) {
    // Cleared even for an empty name, which otherwise would leave the old text in the caller's
    // buffer.
    if (buffer && size > 0)
        std::fill_n(buffer, size, '\0');
    return name.empty() ? 0 : CopyName(name, size, buffer);
}

// Sets don't fade other sets, nor themselves.
ZelObject Plain(ZelObject element) {
    // A set that found itself by name would pass kElementRedraw or kElementGetRoot on to itself
    // without end.
    const uint32_t type = Zel0GetType(element);
    return type == kClassElementSet || type == kClassStateSet ? nullptr : element;
}

// Hides or shows an element for the length of a capture. Focus and mouse capture have to stay
// where they are meanwhile, hence ShowQuietly.
void Show(ZelObject element, bool on) {
    Send(Send(element, kElementGetParent), kElementRelayout);
    ShowQuietly(element, on);
}

// A failed read leaves the name as it was.
bool ReadName(ZelObject file, std::string& name) {
    char text[260] = {};
    const bool isRead = Send(file, kFileReadText, sizeof(text), text) != 0;
    if (isRead)
        name = text;
    return isRead;
}

} // namespace

// ---- The fade itself

// The element that the picture belongs to may be gone.
ZelObject Fade::Picture() {
    // The picture can outlive its owner, so the link is checked at each request and cut before the
    // picture is handed out.
    if (picture_ && !owner_)
        Send(picture_, kLookSetOwner, 0, nullptr);
    return picture_;
}

// Fills the same image set again at every call, so whoever holds the picture sees the new mix
// without asking for another one.
void Fade::Mix(ZelObject owner) {
    if (!picture_)
        picture_ = ObjectRef::New(kClassImageSet);
    if (owner_ != owner) {
        owner_ = owner;
        Send(picture_, kLookSetOwner, 0, owner);
    }
    // Takes out the canvas of the last mix. The break keeps a canvas that can't be removed from
    // holding the loop forever.
    while (ZelObject canvas = Send(picture_, kLookGetCanvas, 0))
        if (!Send(picture_, kLookRemoveCanvas, 0, canvas))
            break;
    // With one end missing the picture exists but stays without a canvas.
    if (!first || !last)
        return;
    // SetRatio accepts any finite number, so the limits are applied here. A ratio of 0.5 gives
    // 127.5, cut to 127, and 1.2 counts as 1 and gives 255.
    const int share = static_cast<int>(std::clamp(ratio_, 0.0f, 1.0f) * 255.0);
    const ObjectRef mixed = ObjectRef::Take(Send(first, kCanvasCrossFade, share, last.Get()));
    if (mixed)
        Send(picture_, kLookAddCanvas, mixed.Get(), -1);
}

void Fade::Reset() {
    first.Reset();
    last.Reset();
    picture_.Reset();
    owner_ = nullptr;
    // Setting a ratio of 0 right after a reset therefore counts as no change.
    ratio_ = 0;
}

// Thousandths count.
bool Fade::SetRatio(const float* wanted) {
    // A ratio going from 0.2503 to 0.2509 stays at 250 thousandths and is dropped, so tiny steps
    // of an animation don't count as changes. NaN has to be refused here, as it would pass through
    // the clamp in Mix and has no defined value as an integer.
    if (!wanted || !std::isfinite(*wanted) ||
        std::trunc(*wanted * 1000.0) == std::trunc(double{ratio_} * 1000.0))
        return false;
    ratio_ = *wanted;
    return true;
}

// Layouts hold the ratio in percent, so 75 becomes 0.75. If nothing can be read, the caller's
// value stays untouched.
bool Fade::ReadRatio(ZelObject file, float* ratio) const {
    int32_t percent = 0;
    const bool isRead = Send(file, kFileReadInteger, 0, &percent);
    if (isRead)
        *ratio = static_cast<float>(percent * 0.01);
    return isRead;
}

// Works in two rounds. Without a request it answers the size of the value, so that the caller can
// make room for it. With one it describes how to get and set the ratio and reads the keyframe's
// value from the layout. The messages are passed in because the two kinds of set have different
// ones for their ratio.
int32_t Fade::GetAnimatedProperty(uint32_t tag, const PropertyRequest* request, Message get,
                                  Message set) const {
    if (tag != Tag("raio"))
        return 0;
    if (!request)
        return sizeof(float);
    AnimatedProperty* property = request->property;
    if (!property || !property->value)
        return 0;
    property->group = get.group;
    property->getCode = get.code;
    property->setCode = set.code;
    property->getMode = kGetThroughA;
    property->setMode = kSetInA;
    property->kind = ValueKind::kFloat;
    return ReadRatio(request->layoutFile, static_cast<float*>(property->value));
}

// ---- From one element to another

Word ElementSet::Handle(const Call& call) {
    switch (call.message) {
    case kElementSetSetSource:
        SetName(source_, call.A(kElementSetSetSource));
        return 0;
    case kElementSetSetTarget:
        SetName(target_, call.A(kElementSetSetTarget));
        return 0;
    case kElementSetGetSource:
        return CopyOut(source_, call.A(kElementSetGetSource), call.B(kElementSetGetSource));
    case kElementSetGetTarget:
        return CopyOut(target_, call.A(kElementSetGetTarget), call.B(kElementSetGetTarget));
    case kElementSetFindSource:
        return Source();
    case kElementSetFindTarget:
        return Target();
    case kElementSetGetRatio:
        if (float* out = call.A(kElementSetGetRatio))
            *out = fade_.Ratio();
        return 0;
    case kElementSetSetRatio:
        return fade_.SetRatio(call.A(kElementSetSetRatio));

    case kFadeGetPicture:
        return fade_.Picture();
    case kFadeEnd:
        End();
        return 0;
    case kFadeRender: {
        Render();
        // The names are given after rendering, because a capture takes an element's fade name off
        // and then puts the former one back.
        const std::string name = NameOf(self);
        for (ZelObject shown : {Source(), Target()})
            Send(shown, kElementSetFadeName, name.c_str());
        return 0;
    }

    // Whatever changes in the set shows in its elements, so both of them are told instead of the
    // set itself.
    case kElementRedraw:
    case kElementLayoutChanged:
        for (ZelObject shown : {Source(), Target()})
            Send(shown, call.message, call.a, call.b);
        return 0;
    case kElementGetRoot: {
        // The target goes first, and the source stands in as long as there is no target.
        ZelObject target = Target();
        return Send(target ? target : Source(), kElementGetRoot);
    }
    case kElementGetAnimatedProperty:
        return fade_.GetAnimatedProperty(call.A(kElementGetAnimatedProperty),
                                         call.B(kElementGetAnimatedProperty), kElementSetGetRatio,
                                         kElementSetSetRatio);
    case kLoadProperty:
        return LoadFadeProperty(call);
    }
    return call.Base();
}

Word ElementSet::LoadFadeProperty(const Call& call) {
    ZelObject file = call.B(kLoadProperty);
    float ratio = 0;
    switch (call.A(kLoadProperty)) {
    case Tag("csrc"):
        return ReadName(file, source_);
    case Tag("cdst"):
        return ReadName(file, target_);
    case Tag("raio"):
        if (!fade_.ReadRatio(file, &ratio))
            return 0;
        fade_.SetRatio(&ratio);
        // SetRatio's own answer won't do here: it is false for a ratio that stays the same,
        // although the property was read.
        return 1;
    }
    return call.Base();
}

ZelObject ElementSet::Source() const {
    // The source is looked for in the set's own parent, the target from the ancestors. Neither is
    // remembered, so elements that come, go or change their names are noticed at the next call.
    return source_.empty() ? nullptr
                           : Plain(Send(Inherited(kElementGetParent), kContainerFind, 1, source_.c_str()));
}

ZelObject ElementSet::Target() const {
    return target_.empty() ? nullptr : Plain(FindFromAncestors(self, target_.c_str()));
}

void ElementSet::SetName(std::string& name, const char* wanted) {
    name = wanted ? wanted : "";
    // The pictures show the element of the former name, so the next render has to capture again.
    fade_.Reset();
}

void ElementSet::End() {
    fade_.Reset();
    for (ZelObject shown : {Source(), Target()})
        Send(shown, kElementSetFadeName, nullptr);
}

void ElementSet::Render() {
    ZelObject source = Source(), target = Target();
    // Returns before Mix, so no picture is made until both ends can be found.
    if (!source || !target)
        return;
    if (!fade_.first)
        fade_.first = Capture(source, target);
    if (!fade_.last)
        fade_.last = Capture(target, source);
    fade_.Mix(target);
}

// An element with everything in it, as if the other one were hidden.
ObjectRef ElementSet::Capture(ZelObject shown, ZelObject hidden) {
    // The fade name is kept aside and taken off, so that the element is captured as itself and not
    // as something in a fade.
    char fadeName[256] = {};
    Send(shown, kElementGetFadeName, sizeof(fadeName), fadeName);
    Send(shown, kElementSetFadeName, nullptr);
    // Both states are read before either element is touched, since they are what gets put back at
    // the end.
    const bool wasShown = StateOf(shown) & kStateVisible, wasHidden = StateOf(hidden) & kStateVisible;
    Show(shown, true);
    Show(hidden, false);

    // The redraw comes after the change of visibility and before the position is read, so that the
    // position and the parts fit the new arrangement.
    Send(Send(Send(shown, kElementGetRoot), kRootGetElement), kElementRedraw);
    POINT origin = {};
    Send(shown, kElementGetSurfacePosition, 0, &origin);
    const ObjectRef list = ObjectRef::New(kClassPaintList);
    // The lambda captures nothing, so the list travels as the user pointer. Answering 1 at every
    // node keeps the walk going.
    NodeWalk walk = {[](ZelObject node, void* user) {
                         AddParts(static_cast<ZelObject>(user), node);
                         return 1;
                     },
                     list.Get()};
    Send(shown, kNodeWalk, kWalkParentsFirst, &walk);
    // The list has to become a canvas before the elements go back to their former state.
    ObjectRef canvas = Flatten(list, origin);

    Show(shown, wasShown);
    Show(hidden, wasHidden);
    // An empty buffer means that there was no name, which is set back with null as above.
    Send(shown, kElementSetFadeName, fadeName[0] ? fadeName : nullptr);
    return canvas;
}

// ---- From one look to another

Word StateSet::Handle(const Call& call) {
    switch (call.message) {
    // Both messages carry the number of a part in the same place, so one branch serves them and
    // only the field differs.
    case kStateSetSetFirst:
    case kStateSetSetLast:
        (call.message == kStateSetSetFirst ? firstPart_ : lastPart_) = call.A(kStateSetSetFirst);
        // A picture of the former part may already be captured, so both ends are dropped.
        Reset();
        return 0;
    case kStateSetGetFirst:
        return firstPart_;
    case kStateSetGetLast:
        return lastPart_;
    case kStateSetSetElement: {
        const char* wanted = call.A(kStateSetSetElement);
        element_ = wanted ? wanted : "";
        Reset();
        return 0;
    }
    case kStateSetGetElement:
        return CopyOut(element_, call.A(kStateSetGetElement), call.B(kStateSetGetElement));
    case kStateSetFindElement:
        return Controlled();
    case kStateSetGetRatio:
        if (float* out = call.A(kStateSetGetRatio))
            *out = fade_.Ratio();
        return 0;
    case kStateSetSetRatio:
        return fade_.SetRatio(call.A(kStateSetSetRatio));

    case kFadeGetPicture:
        return fade_.Picture();
    case kFadeEnd:
        Reset();
        return 0;
    case kFadeRender:
        Render();
        Send(Controlled(), kElementSetFadeName, NameOf(self).c_str());
        return 0;

    case kElementRedraw:
    case kElementLayoutChanged:
        Send(Controlled(), call.message, call.a, call.b);
        return 0;
    case kElementGetRoot:
        return Send(Controlled(), kElementGetRoot);
    case kElementGetAnimatedProperty:
        return fade_.GetAnimatedProperty(call.A(kElementGetAnimatedProperty),
                                         call.B(kElementGetAnimatedProperty), kStateSetGetRatio,
                                         kStateSetSetRatio);
    case kLoadProperty:
        return LoadFadeProperty(call);
    }
    return call.Base();
}

Word StateSet::LoadFadeProperty(const Call& call) {
    ZelObject file = call.B(kLoadProperty);
    float ratio = 0;
    switch (call.A(kLoadProperty)) {
    case Tag("ctrl"):
        return ReadName(file, element_);
    case Tag("sbgn"):
        return Send(file, kFileReadInteger, 0, &firstPart_);
    case Tag("send"):
        return Send(file, kFileReadInteger, 0, &lastPart_);
    case Tag("raio"):
        if (!fade_.ReadRatio(file, &ratio))
            return 0;
        fade_.SetRatio(&ratio);
        return 1;
    case Tag("efty"):
        // The value is passed over and nothing of it is kept, but the tag counts as handled.
        return Send(file, kFileSkip);
    }
    return call.Base();
}

ZelObject StateSet::Controlled() const {
    return element_.empty() ? nullptr : Plain(FindFromAncestors(self, element_.c_str()));
}

void StateSet::Reset() {
    fade_.Reset();
    // Taking off the name belongs to each reset here, so choosing another part also ends a fade
    // that is going on.
    Send(Controlled(), kElementSetFadeName, nullptr);
}

void StateSet::Render() {
    ZelObject element = Controlled();
    if (!element)
        return;
    if (!fade_.first)
        fade_.first = Capture(element, firstPart_);
    if (!fade_.last)
        fade_.last = Capture(element, lastPart_);
    fade_.Mix(element);
}

// One part of the element, whether it shows at the moment or not.
ObjectRef StateSet::Capture(ZelObject element, int32_t index) const {
    ZelObject part = Send(element, kElementGetPart, 1, index);
    // The empty canvas makes Mix leave the picture empty, and as nothing is stored for this end,
    // the next render tries again.
    if (!part)
        return {};
    const bool wasActive = Send(part, kLookIsActive);
    POINT before = {}, origin = {}, partsOrigin = {};
    // A look that does not show was not laid out either.
    SIZE size = {};
    Send(element, kElementGetPartsSize, 0, &size);
    const RECT all = {0, 0, size.cx, size.cy};
    Send(part, kSetSize, 0, &size);
    // The part gets the whole area of the element's parts, so both ends come out at the same size
    // and cover each other in the mix.
    Send(part, kLookShow, 0, &all);
    Send(part, kLookSetActive, 1);
    Send(part, kGetPosition, 0, &before);
    Send(element, kElementGetSurfacePosition, 0, &origin);
    Send(element, kElementGetPartsOrigin, 0, &partsOrigin);
    // Flatten takes the element's surface position off again, so the part has to stand at its
    // place on the surface first. With both origins at 100 it ends up at 0 in the canvas.
    Send(part, kSetPosition, 0, &partsOrigin);
    const ObjectRef list = ObjectRef::New(kClassPaintList);
    Send(list, kPaintListAdd, 0, part);
    ObjectRef canvas = Flatten(list, origin);
    // The part is the live one of the element, so its position and active state go back once the
    // canvas is made.
    Send(part, kSetPosition, 0, &before);
    Send(part, kLookSetActive, wasActive);
    return canvas;
}
