/*
 * Keeps a place for a picture for each face of a control, works out whose picture stands in where
 * a place is empty, and marks the one that shows as active. Pictures come in through Answer, from
 * a caller or from the layout file, and both ways end in Store. Changes of state come in through
 * Show, which swaps the active picture and tells animations. What each face shows is derived from
 * the pictures, so FindShown has to run after a picture changes and before Shown is asked again.
 */
#include "skin/controls/faces/faces.h"

#include <algorithm>

// The current face is left out, so a copy starts with none; its pictures get their new owner
// through TellOwner.
Faces::Faces(const Faces& other)
    : kinds_(other.kinds_), stateBits_(other.stateBits_), pictures_(other.pictures_), shown_(other.shown_) {}

void Faces::TellOwner(ZelObject control) {
    for (const OwnObject& picture : pictures_) {
        Send(picture, kLookSetActive, 0);
        Send(picture, kLookSetOwner, 0, control);
    }
}

void Faces::Detach() {
    for (const OwnObject& picture : pictures_)
        Send(picture, kLookSetOwner, 0, nullptr);
}

// An empty result means that the base class should answer; 0 is an answer of its own.
std::optional<Word> Faces::Answer(const Call& call) {
    const auto isFace = [&](intptr_t face) { return face >= 0 && face < std::ssize(pictures_); };
    switch (call.message) {
    case kMeasure: {
        SIZE* content = call.B(kMeasure);
        if (content)
            *content = {};
        int32_t height = 0;
        for (const OwnObject& picture : pictures_) {
            SIZE own = {};
            height = std::max(height, Send(picture, kMeasure, call.A(kMeasure), &own));
            if (content)
                content->cy = std::max(content->cy, own.cy);
        }
        return height;
    }
    case kElementPartCount:
        return call.A(kElementPartCount)
                   ? pictures_.size()
                   : pictures_.size() - std::ranges::count(pictures_, nullptr, &OwnObject::Get);
    case kElementGetPart: {
        intptr_t index = call.B(kElementGetPart);
        if (call.A(kElementGetPart))
            return isFace(index) ? pictures_[static_cast<size_t>(index)].Get() : nullptr;
        // Empty places do not count: with pictures for faces 0 and 3, index 1 gives that of face
        // 3.
        for (const OwnObject& picture : pictures_)
            if (picture && index-- == 0)
                return picture.Get();
        return nullptr;
    }
    case kElementSetPart:
        if (const intptr_t face = call.A(kElementSetPart); isFace(face))
            Store(call.self, face, call.B(kElementSetPart));
        return 1;
    case kLoadProperty: {
        const auto kind = std::ranges::find(kinds_, call.A(kLoadProperty), &FaceKind::tag);
        if (kind == kinds_.end() || !kind->tag)
            return {};
        int32_t look = 0;
        const ZelObject file = call.B(kLoadProperty);
        if (!Send(file, kFileReadInteger, 0, &look))
            return 0;
        Store(call.self, kind - kinds_.begin(), Send(file, kFileGetImageSet, look));
        return 1;
    }
    case kLoaded:
        FindShown();
        return {};
    }
    return {};
}

void Faces::TriggerPresentState(ZelObject control) const {
    Send(control, kElementTriggerState, StateOf(current_), StateOf(current_));
}

// A control is as large as the largest of its faces, so another one concerns nobody around it.
static void Redraw(ZelObject control) {
    StateChange change = {kStateOwnLayout, 1};
    Send(control, kElementChangeState, 0, &change);
    const ZelObject root = Send(control, kElementGetRoot);
    Send(root, kRootQueueRepaint, control);
    Send(root, kRootRequest, kRequestPaint);
}

void Faces::Show(ZelObject control, int face, uint32_t before) {
    if (face == current_)
        return;
    const ZelObject old = Shown(current_);
    const ZelObject now = Shown(face);
    const int oldFace = std::exchange(current_, face);
    // Two faces may show the same picture, and then there is nothing to redraw.
    if (old != now) {
        Send(old, kLookSetActive, 0);
        Send(now, kLookSetActive, 1);
        Redraw(control);
    }
    // UpdateFace without an argument passes the present state as the former one, so no bit differs
    // and no animation is triggered.
    if ((before ^ ::StateOf(control)) & stateBits_)
        Send(control, kElementTriggerState, StateOf(oldFace), StateOf(face));
}

ZelObject Faces::Shown(int face) const {
    const size_t at = static_cast<size_t>(face);
    // kNoFace lies beyond the end and so shows nothing.
    return at < pictures_.size() ? pictures_[shown_[at]].Get() : nullptr;
}

int Faces::StateOf(int face) const {
    return face >= 0 && face < std::ssize(kinds_) ? kinds_[static_cast<size_t>(face)].state : face;
}

void Faces::Store(ZelObject control, intptr_t face, ZelObject picture) {
    OwnObject& place = pictures_[static_cast<size_t>(face)];
    if (place == picture)
        return;
    Send(place, kLookSetOwner, 0, nullptr);
    const ZelObject before = Shown(current_);
    const bool wasShown = before == place.Get();
    place = ObjectRef::Take(Zel0CopyObject(picture));
    Send(place, kLookSetOwner, 0, control);
    FindShown();
    // Another picture may stand in for the current face now.
    const ZelObject now = Shown(current_);
    // If the replaced picture was the one shown, this pointer may be to a released object by now,
    // so it is left alone.
    if (!wasShown && before != now)
        Send(before, kLookSetActive, 0);
    // Off first, then on: when the new picture is the one that shows, it must end up active.
    Send(place, kLookSetActive, 0);
    Send(now, kLookSetActive, 1);
    Send(control, kElementLayoutChanged);
    Send(Send(control, kElementGetRoot), kRootRequest, kRequestParts);
}

void Faces::FindShown() {
    // Goes upwards and reads entries already renewed, so a face without a picture must not refer
    // to a later one. With pictures for 0 and 1, a face whose similar one is 1 shows 1.
    for (size_t i = 0; i < shown_.size(); i++) {
        const uint8_t similar = kinds_[i].similar;
        shown_[i] = pictures_[i]                 ? static_cast<uint8_t>(i)
                    : shown_[similar] == similar ? similar
                                                 : shown_[kinds_[i].otherwise];
    }
}
