/*
 * Holds one image set for each state and decides whose image a state shows when it has none
 * itself. The fallback table lists the known states and where each leads; the tag table turns
 * entries of the layout file into states, so it must be set before properties are loaded. Storing
 * an image resolves the map anew; SetState only looks states up in it, switches the active image
 * and asks the owner for a layout.
 */
#include "skin/controls/plus/menus/state_images.h"

#include <algorithm>

ObjectRef StateImages::Make(ZelObject owner, const StateFallback* fallbacks, const StateTag* tags) {
    ObjectRef images = ObjectRef::New(kClassStateImages);
    Send(images, kStateImagesSetOwner, 0, owner);
    Send(images, kStateImagesSetFallbacks, 0, fallbacks);
    Send(images, kStateImagesSetTags, 0, tags);
    return images;
}

int32_t StateImages::StateOfTag(const StateTag* tags, uint32_t tag) {
    for (const StateTag* row = tags; row && row->state != kMenuNoImage; row++)
        if (row->tag == tag)
            return row->state;
    return kMenuNoImage;
}

// A copy starts without owner and state, so its images stay detached and inactive until an element
// sets both.
void StateImages::OnCopy(ZelObject) {
    current_ = kMenuNoImage;
    SetOwner(nullptr);
    ActivateCurrent();
}

Word StateImages::Handle(const Call& call) {
    switch (call.message) {
    case kStateImagesGetOwner:
        return owner_;
    case kStateImagesSetOwner:
        SetOwner(call.B(kStateImagesSetOwner));
        return 1;
    case kStateImagesSetFallbacks:
        SetFallbacks(call.B(kStateImagesSetFallbacks));
        return 1;
    case kStateImagesSetTags:
        tags_ = call.B(kStateImagesSetTags);
        return 1;
    case kStateImagesGetState:
        return current_;
    case kStateImagesSetState:
        SetState(call.A(kStateImagesSetState));
        return 1;
    case kStateImagesGet:
        return Stored(call.A(kStateImagesGet));
    case kStateImagesSet:
        Store(call.A(kStateImagesSet), call.B(kStateImagesSet));
        return 1;
    case kStateImagesGetShown:
        return Shown(call.A(kStateImagesGetShown));
    case kStateImagesStateCount:
        return resolved_.size() - resolved_.count(kMenuNoImage);
    case kStateImagesCount:
        return images_.size();
    case kStateImagesRemoveAll:
        RemoveAll();
        return 1;
    case kLoadProperty:
        return LoadProperty(call.A(kLoadProperty), call.B(kLoadProperty));
    case kLoaded:
        Resolve();
        return 1;
    case kMeasure:
        return Measure(call.A(kMeasure), call.B(kMeasure));
    }
    return call.Base();
}

void StateImages::SetOwner(ZelObject owner) {
    owner_ = owner;
    for (const auto& [state, image] : images_)
        Send(image, kLookSetOwner, 0, owner);
}

void StateImages::SetFallbacks(const StateFallback* fallbacks) {
    // Only the pointer is kept, so the table must outlive its use here and end in a row with
    // kMenuNoImage. The map holds just the direct fallbacks until Resolve runs.
    fallbacks_ = fallbacks;
    resolved_.clear();
    for (const StateFallback* row = fallbacks; row && row->state != kMenuNoImage; row++)
        resolved_[row->state] = row->fallback;
}

void StateImages::SetState(int32_t state) {
    if (state == current_)
        return;
    const int32_t before = std::exchange(current_, resolved_.contains(state) ? state : kMenuNoImage);
    ActivateCurrent();
    if (current_ == kMenuNoImage) {
        if (before != kMenuNoImage)
            Send(owner_, kElementRelayout);
    } else if (before == kMenuNoImage || resolved_[before] != resolved_[current_]) {
        // If states 1 and 2 both show the image of 1, a change between them sends the owner
        // nothing.
        Send(owner_, kElementLayoutChanged);
    }
}

void StateImages::Store(int32_t state, ZelObject image) {
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(image));
    Send(copy, kLookSetOwner, 0, owner_);
    // A state mapped to itself has its own image, and Resolve skips it. Without a copy the
    // fallback goes back in, so that Resolve searches again.
    resolved_[state] = copy ? state : FallbackOf(state);
    // Must come before the next line, after which Stored would find the new image and the old one
    // would keep its owner.
    Send(Stored(state), kLookSetOwner, 0, nullptr);
    images_[state] = std::move(copy);
    Resolve();
}

void StateImages::RemoveAll() {
    for (const auto& [state, image] : images_)
        Send(image, kLookSetOwner, 0, nullptr);
    images_.clear();
    SetFallbacks(fallbacks_);
}

Word StateImages::LoadProperty(uint32_t tag, ZelObject file) {
    const int32_t state = StateOfTag(tags_, tag);
    if (state == kMenuNoImage)
        return 0;
    if (int32_t id = 0; Send(file, kFileReadInteger, 0, &id))
        Store(state, Send(file, kFileGetImageSet, id));
    // A known tag counts as handled even when its value could not be read.
    return 1;
}

int32_t StateImages::Measure(intptr_t limit, SIZE* content) const {
    int32_t height = 0;
    LONG width = 0;
    for (const auto& [state, image] : images_) {
        SIZE own = {};
        // Every image counts, not just the shown one, so the result does not change with the
        // state: heights of 16 and 20 give 20. The width travels in cy, here and in the answer.
        height = std::max(height, Send(image, kMeasure, limit, &own));
        width = std::max(width, own.cy);
    }
    if (content)
        *content = {0, width};
    return height;
}

// ---- Which image a state shows

ZelObject StateImages::Stored(int32_t state) const {
    const auto found = images_.find(state);
    return found == images_.end() ? nullptr : found->second.Get();
}

ZelObject StateImages::Shown(int32_t state) const {
    const auto found = resolved_.find(state);
    return found == resolved_.end() ? nullptr : Stored(found->second);
}

// A state that the table does not list falls back to nothing but itself.
int32_t StateImages::FallbackOf(int32_t state) const {
    for (const StateFallback* row = fallbacks_; row && row->state != kMenuNoImage; row++)
        if (row->state == state)
            return row->fallback;
    return state;
}

void StateImages::Resolve() {
    for (auto& [state, shown] : resolved_) {
        if (shown == state)
            continue;
        // The walk starts at the state itself. With an image only for 1, and fallbacks from 3 to 2
        // and from 2 to 1, state 3 ends at 1. Each miss leaves an empty entry in images_.
        shown = state;
        // Counted, because a table may lead in a circle.
        for (size_t steps = resolved_.size(); steps && !images_[shown]; steps--)
            shown = FallbackOf(shown);
    }
    ActivateCurrent();
}

void StateImages::ActivateCurrent() {
    const ZelObject shown = Shown(current_);
    for (const auto& [state, image] : images_)
        Send(image, kLookSetActive, image == shown);
}
