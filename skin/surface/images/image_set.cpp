/*
 * Keeps a stack of canvases that share one place, and passes size, clip, owner and texts on to
 * them. It owns copies of the canvases it is given, and each copy has the set as its owner. Size
 * and position arrive by message; kSetSize and the two show messages decide hasRoom, which
 * together with isActive tells whether the set is drawn. Changed insets are only reported to the
 * owner, and the canvases get their new inner size with the next kSetSize.
 */
#include "skin/surface/images/image_set.h"

#include "outside/zelsys/zelsys.h"

#include <algorithm>

void ImageSet::OnCopy(ZelObject) {
    // A copied set belongs to no element until kLookSetOwner comes, but its canvases have to
    // answer to it and not to another set.
    owner = nullptr;
    for (const OwnObject& canvas : canvases)
        Send(canvas, kCanvasSetOwner, 0, self);
}

Word ImageSet::Handle(const Call& call) {
    switch (call.message) {
    case kMeasure:
        return Measure(call.A(kMeasure), call.B(kMeasure));
    case kGetSize:
        if (SIZE* out = call.B(kGetSize))
            *out = size;
        return call.B(kGetSize) != nullptr;
    case kGetPosition:
        if (POINT* out = call.B(kGetPosition))
            *out = position;
        return call.B(kGetPosition) != nullptr;
    case kSetSize:
        if (const SIZE* wanted = call.B(kSetSize))
            SetSize(*wanted);
        return 0;
    case kSetPosition:
        if (const POINT* wanted = call.B(kSetPosition))
            position = *wanted;
        return 0;

    case kLookCanvasCount:
        return canvases.size();
    case kLookGetCanvas:
        if (const intptr_t index = call.A(kLookGetCanvas);
            index >= 0 && static_cast<size_t>(index) < canvases.size())
            return canvases[index].Get();
        return 0;
    case kLookSetActive:
        isActive = call.A(kLookSetActive);
        return 0;
    case kLookIsActive:
        return isActive;
    case kLookIsDrawable:
        return isActive && hasRoom;
    case kLookShow:
        if (const RECT* clip = call.B(kLookShow))
            Show(*clip);
        return 0;
    case kLookShowOnSurface:
        if (const RECT* clip = call.B(kLookShowOnSurface)) {
            // Starts at zero, so the clip stays as it is if the owner fills nothing in. With an
            // origin of 30, 20 a left edge of 40 becomes 10.
            POINT origin = {};
            Send(owner, kElementGetPartsOrigin, 0, &origin);
            RECT own = *clip;
            zelRectOffset(&own, -origin.x, -origin.y);
            Show(own);
        }
        return 0;
    case kLookAddCanvas:
        return Add(call.A(kLookAddCanvas), call.B(kLookAddCanvas));
    case kLookRemoveCanvas:
        return Remove(call.B(kLookRemoveCanvas));
    case kLookSetOwner:
        owner = call.B(kLookSetOwner);
        return 0;
    case kLookGetOwner:
        return owner;

    case kGetInsets:
        if (RECT* out = call.B(kGetInsets))
            *out = insets;
        return call.B(kGetInsets) != nullptr;
    case kSetInsets:
        // Equal insets are passed over, so that they do not cause a new layout.
        if (const RECT* wanted = call.B(kSetInsets); wanted && !zelRectIsEqual(wanted, &insets)) {
            insets = *wanted;
            Send(owner, kElementLayoutChanged);
        }
        return 0;
    case kGetEffectiveInsets:
        return GetEffectiveInsets(call.B(kGetEffectiveInsets));

    case kResourcesChanged:
    case kResourcesSettled:
        for (const OwnObject& canvas : canvases)
            Send(canvas, call.message, call.a, call.b);
        return 0;
    }
    // Text messages are told by their group, so all of them take the way through ForwardText.
    return call.message.group == kTextGet.group ? ForwardText(call) : call.Base();
}

// ---- Layout

int32_t ImageSet::Measure(intptr_t width, SIZE* out) const {
    if (!out)
        return 0;
    *out = {};
    int32_t height = 0;
    for (const OwnObject& canvas : canvases) {
        SIZE own = {};
        height = std::max(height, Send(canvas, kMeasure, width, &own));
        out->cy = std::max(out->cy, own.cy);
    }
    // The cy of this SIZE holds a width, hence the left and right insets. A set whose canvases
    // need nothing stays at 0, without its own insets.
    if (out->cy > 0)
        out->cy += insets.left + insets.right;
    return height > 0 ? height + insets.top + insets.bottom : height;
}

void ImageSet::SetSize(SIZE newSize) {
    size = newSize;
    // With no canvas only the size is kept, and hasRoom stays as it was.
    if (canvases.empty())
        return;
    const SIZE inner = {size.cx - insets.left - insets.right, size.cy - insets.top - insets.bottom};
    // Insets of 1 on both sides of a width of 2 leave 0, so there is no room. The canvases then
    // keep their former size.
    hasRoom = inner.cx > 0 && inner.cy > 0;
    if (hasRoom)
        for (const OwnObject& canvas : canvases)
            Send(canvas, kSetSize, 0, &inner);
}

void ImageSet::Show(const RECT& clip) {
    // Overwrites the hasRoom that SetSize worked out, and the other way round: the later call
    // decides. An empty clip hides the set, and its canvases keep the clip they had.
    hasRoom = !zelRectIsEmpty(&clip) && size.cx > 0 && size.cy > 0;
    if (hasRoom)
        for (const OwnObject& canvas : canvases)
            Send(canvas, kCanvasSetVisible, 0, &clip);
}

bool ImageSet::GetEffectiveInsets(RECT* out) const {
    bool any = false;
    for (const OwnObject& canvas : canvases) {
        RECT own = {};
        if (!out || !Send(canvas, kGetInsets, 0, &own))
            continue;
        // Each side is the least over all canvases, with the set's own insets added. Canvases {4,
        // 2, 5, 3} and {1, 6, 5, 0} in a set with 1 on each side give {2, 3, 6, 1}. Without an
        // answer from any canvas, out is left untouched.
        own = {own.left + insets.left, own.top + insets.top, own.right + insets.right,
               own.bottom + insets.bottom};
        *out = any ? RECT{std::min(out->left, own.left), std::min(out->top, own.top),
                          std::min(out->right, own.right), std::min(out->bottom, own.bottom)}
                   : own;
        any = true;
    }
    return any;
}

// ---- Canvases

ptrdiff_t ImageSet::Add(ZelObject canvas, Word where) {
    auto place = canvases.end();
    if (where == kFirstChild)
        place = canvases.begin();
    else if (where != kLastChild) {
        // Anything else names the canvas to insert before. It has to be one that the set holds, as
        // kLookGetCanvas returns it, not the object that was once added.
        place = std::ranges::find(canvases, where.As<ZelObject>(), &OwnObject::Get);
        if (place == canvases.end())
            return -1;
    }
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(canvas));
    if (!copy)
        return -1;
    Send(copy, kCanvasSetOwner, 0, self);
    // Taken before the insertion, which makes the iterator invalid.
    const ptrdiff_t index = place - canvases.begin();
    canvases.insert(place, copy);
    return index;
}

bool ImageSet::Remove(ZelObject canvas) {
    const auto found = std::ranges::find(canvases, canvas, &OwnObject::Get);
    if (!canvas || found == canvases.end())
        return false;
    // Has to come before the erase, which may free the canvas. Should someone else still hold it,
    // it no longer points to this set.
    Send(canvas, kCanvasSetOwner, 0, nullptr);
    canvases.erase(found);
    return true;
}

// ---- Texts

Word ImageSet::ForwardText(const Call& call) const {
    switch (call.message) {
    case kTextGetColor:
    case kTextGetFontA:
    case kTextGetPartFontA:
    case kTextGetFont:
        // These fill in what b points to, so without it no canvas is asked.
        if (!call.b)
            return 0;
        [[fallthrough]];
    case kTextGetA:
    case kTextGet:
    case kTextGetString:
        // The first one that has it answers.
        for (const OwnObject& canvas : canvases)
            if (const Word answer = Send(canvas, call.message, call.a, call.b))
                return answer;
        return 0;

    case kTextSetColor:
    case kTextSetFontA:
    case kTextSetPartFontA:
    case kTextSetFont:
        if (!call.b)
            return 0;
        [[fallthrough]];
    case kTextSetA:
    case kTextSet:
    case kTextSetString: {
        bool any = false;
        // Unlike a question, a change goes to all canvases, even after one has accepted it. The
        // result tells whether at least one did.
        for (const OwnObject& canvas : canvases)
            any |= Send(canvas, call.message, call.a, call.b) != 0;
        return any;
    }
    }
    return call.Base();
}
