// Controls that change their look with their state. Each has a fixed number of faces, and for each of them a
// picture or none: then that of a similar face is shown. The pictures are the parts of the element, and the
// one that shows is marked active.
#pragma once

#include "skin/engine/element_calls.h"
#include "skin/engine/engine.h"

#include <optional>
#include <span>
#include <vector>

constexpr int kNoFace = 4096; // hidden

// One of three faces, by what the pointer does. A press counts only while the pointer is over the control.
constexpr int ByPointer(uint32_t state, int away, int hovered, int pressed) {
    if (!(state & kStateHovered))
        return away;
    return state & kStatePressed ? pressed : hovered;
}

// What all controls of a class agree on about one of their faces.
struct FaceKind {
    uint32_t tag; // in the layout file
    // What animations know it by: faces with and without the focus are the same.
    uint8_t state;
    // Whose picture it shows when it has none: that of the first one, if there is one, else what the second
    // one shows.
    uint8_t similar, otherwise;

    constexpr FaceKind(uint32_t itsTag, int itsState, int shownInstead)
        : FaceKind(itsTag, itsState, shownInstead, shownInstead) {}
    constexpr FaceKind(uint32_t itsTag, int itsState, int first, int second)
        : tag(itsTag), state(static_cast<uint8_t>(itsState)), similar(static_cast<uint8_t>(first)),
          otherwise(static_cast<uint8_t>(second)) {}
};

class Faces {
public:
    // `stateBits`: changes of the element's state that are told to animations.
    Faces(std::span<const FaceKind> kinds, uint32_t stateBits)
        : kinds_(kinds), stateBits_(stateBits), pictures_(kinds.size()), shown_(kinds.size()) {}
    Faces(const Faces& other);
    Faces& operator=(const Faces&) = delete;

    // The messages that all controls with faces answer alike.
    std::optional<Word> Answer(const Call& call);
    // `before` is the element's state until now.
    void Show(ZelObject control, int face, uint32_t before);
    void TriggerPresentState(ZelObject control) const;
    void TellOwner(ZelObject control);
    void Detach();

private:
    ZelObject Shown(int face) const;
    void Store(ZelObject control, intptr_t face, ZelObject picture);
    void FindShown();
    int StateOf(int face) const;

    std::span<const FaceKind> kinds_;
    uint32_t stateBits_;
    std::vector<OwnObject> pictures_;
    std::vector<uint8_t> shown_; // whose picture each face shows
    int current_ = kNoFace;
};

// The base of the controls. `Part` has `static constexpr FaceKind kFaces[]` and `uint32_t kStateBits`, and
// says with `int ChooseFace(uint32_t state)` how it looks while it is visible.
template <class Part, uint32_t id>
struct FaceControl : ZelClass<Part, id, kClassElement> {
    Faces faces{Part::kFaces, Part::kStateBits};

    void OnCopy(ZelObject) { faces.TellOwner(this->self); }
    void OnDestroy() { faces.Detach(); }

    void UpdateFace(uint32_t before) {
        const ZelObject self = this->self;
        const bool isVisible = Send(self, kElementIsVisible);
        faces.Show(self, isVisible ? static_cast<Part*>(this)->ChooseFace(StateOf(self)) : kNoFace, before);
    }
    // After a change that is the control's own.
    void UpdateFace() { UpdateFace(StateOf(this->self)); }

    // What a class answers when it has nothing of its own to say.
    Word AnswerOrBase(const Call& call) {
        if (call.message == kElementStateChanged) {
            UpdateFace(call.A(kElementStateChanged));
            return 1;
        }
        const std::optional<Word> answer = faces.Answer(call);
        return answer ? *answer : call.Base();
    }
};
