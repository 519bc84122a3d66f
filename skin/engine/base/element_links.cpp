#include "skin/engine/base/element_links.h"

#include <mutex>
#include <unordered_map>

namespace {

std::mutex lock;
// Left alone at exit, when elements may still go.
std::unordered_multimap<ZelObject, ZelObject*>& places = *new std::unordered_multimap<ZelObject, ZelObject*>;

} // namespace

void Zel0WatchElement(ZelObject* place, ZelObject element) {
    if (!*place && !element)
        return;
    std::lock_guard guard(lock);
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
    std::lock_guard guard(lock);
    auto [first, last] = places.equal_range(element);
    for (auto at = first; at != last; ++at)
        *at->second = nullptr;
    places.erase(first, last);
}
