// Private: the image sets of one list or entry, by state. A state without one shows that of its fallback, and
// only the set of the current state is active. The element that owns them draws them.
#pragma once

#include "skin/controls/plus/menus.h"

#include <map>

struct StateImages : ZelClass<StateImages, kClassStateImages> {
    // Empty, for an element with its two tables.
    static ObjectRef Make(ZelObject owner, const StateFallback* fallbacks, const StateTag* tags);
    // The state that a tag of the layout file stands for, or kMenuNoImage.
    static int32_t StateOfTag(const StateTag* tags, uint32_t tag);

    void OnCopy(ZelObject source);
    void OnDestroy() { RemoveAll(); }
    Word Handle(const Call& call);

private:
    void SetOwner(ZelObject owner);
    void SetFallbacks(const StateFallback* fallbacks);
    void SetState(int32_t state);
    void Store(int32_t state, ZelObject image);
    void RemoveAll();
    Word LoadProperty(uint32_t tag, ZelObject file);
    int32_t Measure(intptr_t limit, SIZE* content) const;

    ZelObject Stored(int32_t state) const;
    ZelObject Shown(int32_t state) const;
    int32_t FallbackOf(int32_t state) const;
    void Resolve();
    void ActivateCurrent();

    std::map<int32_t, OwnObject> images_; // also the states that were looked for in vain
    std::map<int32_t, int32_t> resolved_; // whose image each state shows
    int32_t current_ = kMenuNoImage;
    ZelObject owner_ = nullptr;
    const StateFallback* fallbacks_ = nullptr;
    const StateTag* tags_ = nullptr;
};
