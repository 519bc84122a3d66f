// Private: elements that show a fade in place of others: from one element to another, or from one look of an
// element to another. The elements that are faded draw the picture of the set whose name they are lent.
#pragma once

#include "skin/engine/engine.h"

#include <string>

// The two ends of a fade, and the picture between them.
class Fade {
public:
    Fade() = default;
    // A copy begins anew.
    Fade(const Fade&) {}

    ObjectRef first, last; // canvases

    // Null before it was first mixed. The element is the one that the picture belongs to.
    ZelObject Picture();
    void Mix(ZelObject owner);
    void Reset();

    float Ratio() const { return ratio_; }
    bool SetRatio(const float* wanted);

    // The ratio as layout files have it.
    bool ReadRatio(ZelObject file, float* ratio) const;
    int32_t GetAnimatedProperty(uint32_t tag, const PropertyRequest* request, Message get, Message set) const;

private:
    ObjectRef picture_;
    ElementLink owner_;
    float ratio_ = 0;
};

struct ElementSet : ZelClass<ElementSet, kClassElementSet, kClassElement> {
    void OnDestroy() { End(); }
    Word Handle(const Call& call);

private:
    ZelObject Source() const;
    ZelObject Target() const;
    void SetName(std::string& name, const char* wanted);
    void End();
    void Render();
    ObjectRef Capture(ZelObject shown, ZelObject hidden);
    Word LoadFadeProperty(const Call& call);

    Fade fade_;
    std::string source_, target_;
};

struct StateSet : ZelClass<StateSet, kClassStateSet, kClassElement> {
    Word Handle(const Call& call);

private:
    ZelObject Controlled() const;
    void Reset();
    void Render();
    ObjectRef Capture(ZelObject element, int32_t part) const;
    Word LoadFadeProperty(const Call& call);

    Fade fade_;
    std::string element_;
    int32_t firstPart_ = 0, lastPart_ = 0;
};
