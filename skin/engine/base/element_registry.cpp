/*
 * Keeps a set of elements that any thread may enter or leave, and visits those in it under the
 * same lock. Other threads therefore wait until a walk is over.
 */
#include "skin/engine/base/element_registry.h"

#include "platform/locks.h"

#include <set>
#include <vector>

namespace {

struct Registry {
    // Recursive, because a visit may enter or leave elements on the thread that already holds the
    // lock.
    RecursiveMutex lock;
    std::set<ZelObject> elements GUARDED_BY(lock);
};

Registry& TheRegistry() {
    // Never destroyed, so elements that go during exit still find it.
    static Registry& registry = *new Registry;
    return registry;
}

} // namespace

void EnterRegistry(ZelObject element) {
    Registry& registry = TheRegistry();
    Guard guard(registry.lock);
    registry.elements.insert(element);
}

void LeaveRegistry(ZelObject element) {
    Registry& registry = TheRegistry();
    Guard guard(registry.lock);
    registry.elements.erase(element);
}

void ForEachTopElement(const std::function<void(ZelObject)>& visit) {
    Registry& registry = TheRegistry();
    Guard guard(registry.lock);
    // What is visited may enter and leave.
    const std::vector<ZelObject> present(registry.elements.begin(), registry.elements.end());
    // An earlier visit may have removed a later element, so each is looked up again before it is
    // touched.
    for (ZelObject element : present)
        if (registry.elements.contains(element))
            visit(element);
}
