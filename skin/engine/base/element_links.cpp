/*
 * Remembers which pointer variables hold an element, so that they become null when it goes.
 * Zel0WatchElement takes a place from its old element to a new one, and ForgetDestroyed clears the
 * places of one element. One lock covers the map and the writes to the places.
 */
#include "skin/engine/base/element_links.h"

#include "platform/locks.h"

#include <unordered_map>

namespace {

Mutex lock;
// Left alone at exit, when elements may still go.
std::unordered_multimap<ZelObject, ZelObject*>&
    places GUARDED_BY(lock) = *new std::unordered_multimap<ZelObject, ZelObject*>;

} // namespace

void Zel0WatchElement(ZelObject* place, ZelObject element) {
    if (!*place && !element)
        return;
    Guard guard(lock);
    // The old content of the place is the key of its entry, so this must come before the place is
    // overwritten.
    auto [first, last] = places.equal_range(*place);
    for (auto at = first; at != last; ++at)
        if (at->second == place) {
            places.erase(at);
            break;
        }
    *place = element;
    if (element)
        places.emplace(element, place);
}

void ForgetDestroyed(ZelObject element) {
    Guard guard(lock);
    auto [first, last] = places.equal_range(element);
    for (auto at = first; at != last; ++at)
        *at->second = nullptr;
    places.erase(first, last);
}
