// The folders registered for keys, and the paths registered under names.
#include "platform/locks.h"
#include "port/file_references.h"

#include <atomic>
#include <cstring>
#include <map>

namespace {

// Holds two maps for the whole process, folders by key and paths by name, under a single lock.
// Path resolution reads them through Find, which hands out copies, while the registering calls
// share Register and answer with the stored text itself. A separate counter follows the named
// values, so that a caller can notice changes by comparing two readings.
constexpr size_t kLongestName = 15;

struct Registries {
    Mutex guard;
    std::map<PathKey, std::u16string> folders GUARDED_BY(guard);
    // The transparent comparison lets a view be looked up without making a string.
    std::map<std::string, std::u16string, std::less<>> values GUARDED_BY(guard);
    std::atomic<int32_t> changes = 0;
};

// Left alive at exit, since other threads may still look something up then.
Registries& All() {
    static auto* registries = new Registries;
    return *registries;
}

template <class Map, class Key>
std::optional<std::u16string> Find(Map Registries::*registry, const Key& key) {
    // The copy is made while the lock is held, so later registrations cannot change the answer.
    Guard lock(All().guard);
    const Map& entries = All().*registry;
    auto found = entries.find(key);
    if (found == entries.end())
        return std::nullopt;
    return found->second;
}

// Stores the path when there is one; answers what is stored then.
template <class Map, class Key>
const char16_t* Register(Map Registries::*registry, const Key& key, const char16_t* path) {
    Guard lock(All().guard);
    Map& entries = All().*registry;
    // The pointer leads into the map's own string and lasts until this entry is assigned again or
    // removed.
    if (path)
        return entries.insert_or_assign(key, path).first->second.c_str();
    // A null path only asks, and stores nothing.
    auto found = entries.find(key);
    return found == entries.end() ? nullptr : found->second.c_str();
}

} // namespace

std::optional<std::u16string> RegisteredFolder(PathKey key) {
    return Find(&Registries::folders, key);
}

std::optional<std::u16string> RegisteredValue(std::string_view name) {
    return Find(&Registries::values, name);
}

const char16_t* Zel0TranPathRegister(const PathKey* key, const char16_t* path) {
    if (!key)
        return nullptr;
    return AnswerOr<const char16_t*>(nullptr, [&] { return Register(&Registries::folders, *key, path); });
}

const char16_t* Zel0FSValRegister(const char* name, const char16_t* path) {
    // Looks at 16 bytes at most, enough to refuse any name longer than 15.
    if (!name || strnlen(name, kLongestName + 1) > kLongestName)
        return nullptr;
    return AnswerOr<const char16_t*>(nullptr, [&] {
        const char16_t* stored = Register(&Registries::values, std::string(name), path);
        // Storing the same path again counts as a change; merely asking does not.
        if (path)
            ++All().changes;
        return stored;
    });
}

void Zel0FSValRemove(const char* name) {
    if (!name)
        return;
    Guard lock(All().guard);
    auto found = All().values.find(std::string_view(name));
    // Removing an unknown name is no change, so the counter stays.
    if (found == All().values.end())
        return;
    All().values.erase(found);
    ++All().changes;
}

int32_t Zel0FSValGetModifyAccount() {
    return All().changes;
}
