// Classes come in any order. Each is linked with its line up to the root when the first object is made of it.
#include "outside/zelbase/classes.h"

#include "platform/locks.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <deque>
#include <string>
#include <unordered_map>

namespace {

// The record stays the caller's and is written to here: its `base` and `depth` are filled in.
// `linked` is null until the class is first looked for, and again once a class of its line is
// unregistered.
struct Registration {
    ClassRecord* record;
    intptr_t module;
    const LinkedClass* linked;
};

// Its number, or the letters of its tag.
std::string NameOfClass(uint32_t id) {
    std::string name;
    for (uint32_t letters = id; letters; letters >>= 8)
        name += static_cast<char>(letters & 0xFF);
    const bool isTag = std::ranges::all_of(name, [](unsigned char letter) { return std::isgraph(letter); });
    // The lowest byte comes first, so 0x74736554 gives 'Test'. 0x4142 is printable too, but small
    // enough to be shown as the number 16706.
    return isTag && id > 0xFFFF ? "'" + name + "'" : std::to_string(id);
}

// Ends the chain of `base` procedures, so a message that is passed up to the root gets 0.
intptr_t AnswerNothing(ZelObject, uint32_t, uint32_t, intptr_t, intptr_t) {
    return 0;
}

ClassRecord rootRecord = {.recordSize = sizeof(ClassRecord),
                          .reserved = 0,
                          .parent = 0,
                          .id = kRootClass,
                          .partSize = 0,
                          .init = nullptr,
                          .destroy = nullptr,
                          .copy = nullptr,
                          .procedure = AnswerNothing,
                          .reserved2 = 0,
                          .base = AnswerNothing,
                          .construct = nullptr,
                          .duplicate = nullptr,
                          .destruct = nullptr,
                          .depth = 0};

struct Registry {
    SharedMutex lock;
    std::unordered_map<uint32_t, Registration> classes GUARDED_BY(lock){
        {kRootClass, {&rootRecord, 0, nullptr}}};
    // Only grows. A deque doesn't move its elements when one is added at the end, so the pointers
    // that FindClass hands out outlive even the unregistering of the class.
    std::deque<LinkedClass> linked GUARDED_BY(lock);
};

// Left alone at exit: other libraries may still release objects then.
Registry& TheRegistry() {
    static Registry& registry = *new Registry;
    return registry;
}

// The pointer survives later insertions, as the map's nodes stay where they are, but not the
// erasing of its entry.
Registration* Find(Registry& registry, uint32_t id) REQUIRES_SHARED(registry.lock) {
    auto found = registry.classes.find(id);
    return found == registry.classes.end() ? nullptr : &found->second;
}

// Null if a class of the line is not registered or the line is a circle. Nothing has been changed
// by then, so a later call can succeed once the parent is there.
const LinkedClass* Link(Registry& registry, uint32_t id) REQUIRES(registry.lock) {
    // From the class up to the first one that is linked already, or the root. Another thread may just have
    // linked the class itself.
    std::vector<Registration*> missing;
    const LinkedClass* above = nullptr;
    for (uint32_t at = id; !above;) {
        Registration* registration = Find(registry, at);
        if (!registration || std::ranges::count(missing, registration))
            return nullptr;
        above = registration->linked;
        if (!above)
            missing.push_back(registration);
        if (at == kRootClass)
            break;
        at = registration->record->parent;
    }
    // The topmost class was added last and is taken first, because each one copies the line and
    // the parts of the one above.
    for (; !missing.empty(); missing.pop_back()) {
        ClassRecord* record = missing.back()->record;
        LinkedClass& linked = registry.linked.emplace_back();
        linked.record = record;
        linked.module = missing.back()->module;
        if (above) {
            linked.line = above->line;
            linked.parts = above->parts;
        }
        linked.line.push_back(&linked);
        linked.partOffset = above ? above->dataSize : 0;
        // Taken before the class adds its own part, so it is that part's index: 0 for the root, 1
        // for its children.
        record->depth = linked.parts.size();
        linked.parts.push_back({record, linked.partOffset});
        // Rounded up to 16, so that the next part begins aligned. Below the root, a part of 20
        // bytes gives 32; a child's part of 8 then begins at 32 and gives 48.
        linked.dataSize = (linked.partOffset + record->partSize + 15) & ~size_t{15};
        missing.back()->linked = above = &linked;
    }
    return above;
}

} // namespace

const LinkedClass* FindClass(uint32_t id) {
    Registry& registry = TheRegistry();
    {
        SharedGuard reading(registry.lock);
        Registration* registration = Find(registry, id);
        if (!registration || registration->linked)
            return registration ? registration->linked : nullptr;
    }
    // The lock was free for a moment, so the registration found above may be gone. Link looks it
    // up again.
    Guard writing(registry.lock);
    return Link(registry, id);
}

// Registered classes count even without objects. Unregistered ones count as long as objects exist
// whose line contains them, which the kept links still tell.
bool IsModuleInUse(intptr_t module) {
    Registry& registry = TheRegistry();
    SharedGuard reading(registry.lock);
    for (const auto& [id, registration] : registry.classes)
        if (registration.module == module)
            return true;
    return std::ranges::any_of(registry.linked, [&](const LinkedClass& linked) {
        return linked.objects > 0 && std::ranges::any_of(linked.line, [&](const LinkedClass* above) {
                   return above->module == module;
               });
    });
}

int Zel0RegisterClass(ClassRecord* record, intptr_t module) {
    Registry& registry = TheRegistry();
    Guard writing(registry.lock);
    if (!record || !record->procedure)
        return 0;
    // An entry that exists is left as it is: the same record again gives 1 and keeps its first
    // module.
    auto [place, isNew] = registry.classes.try_emplace(record->id, Registration{record, module, nullptr});
    if (!isNew && place->second.record != record) {
        // Modules don't ask for the answer, and one class would pass for the other.
        std::fprintf(stderr, "The class %s is there already; a second one was refused.\n",
                     NameOfClass(record->id).c_str());
        return 0;
    }
    if (!isNew)
        return 1;
    if (Registration* parent = Find(registry, record->parent))
        record->base = parent->record->procedure;
    // Children may have come before their parent; they get their `base` only now.
    for (auto& [id, other] : registry.classes)
        if (other.record->parent == record->id)
            other.record->base = record->procedure;
    return 1;
}

int Zel0UnregisterClass(uint32_t id) {
    Registry& registry = TheRegistry();
    Guard writing(registry.lock);
    Registration* gone = Find(registry, id);
    if (!gone || id == kRootClass)
        return 0;
    // A line contains its own class, so this unlinks the class and all its descendants. Objects
    // made earlier keep the old link, while the next FindClass builds a new one.
    if (const LinkedClass* linked = gone->linked)
        for (auto& [otherId, other] : registry.classes)
            if (other.linked && std::ranges::count(other.linked->line, linked))
                other.linked = nullptr;
    registry.classes.erase(id);
    return 1;
}

// Follows the records, not the links, so it also answers for classes that were never linked. An id
// is of its own type even if it is unregistered.
int Zel0IsTypeOf(uint32_t id, uint32_t base) {
    Registry& registry = TheRegistry();
    SharedGuard reading(registry.lock);
    // No line is longer than the number of classes; one that is leads round in a circle.
    for (size_t steps = 0; steps <= registry.classes.size(); steps++) {
        if (id == base)
            return 1;
        Registration* registration = Find(registry, id);
        if (!registration)
            return 0;
        id = registration->record->parent;
    }
    return 0;
}
