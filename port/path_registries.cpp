// The folders registered for keys, and the paths registered under names.
#include "port/file_references.h"

#include <atomic>
#include <cstring>
#include <map>
#include <mutex>

namespace {

constexpr size_t kLongestName = 15;

struct Registries {
    std::mutex guard;
    std::map<PathKey, std::u16string> folders;
    std::map<std::string, std::u16string, std::less<>> values;
    std::atomic<int32_t> changes = 0;
};

// Left alive at exit, since other threads may still look something up then.
Registries& All() {
    static auto* registries = new Registries;
    return *registries;
}

template <class Map, class Key>
std::optional<std::u16string> Find(const Map& entries, const Key& key) {
    std::lock_guard lock(All().guard);
    auto found = entries.find(key);
    if (found == entries.end())
        return std::nullopt;
    return found->second;
}

// Stores the path when there is one; answers what is stored then.
template <class Map, class Key>
const char16_t* Register(Map& entries, const Key& key, const char16_t* path) {
    std::lock_guard lock(All().guard);
    if (path)
        return entries.insert_or_assign(key, path).first->second.c_str();
    auto found = entries.find(key);
    return found == entries.end() ? nullptr : found->second.c_str();
}

} // namespace

std::optional<std::u16string> RegisteredFolder(PathKey key) {
    return Find(All().folders, key);
}

std::optional<std::u16string> RegisteredValue(std::string_view name) {
    return Find(All().values, name);
}

const char16_t* Zel0TranPathRegister(const PathKey* key, const char16_t* path) {
    if (!key)
        return nullptr;
    return UnlessOutOfMemory<const char16_t*>(nullptr, [&] { return Register(All().folders, *key, path); });
}

const char16_t* Zel0FSValRegister(const char* name, const char16_t* path) {
    if (!name || strnlen(name, kLongestName + 1) > kLongestName)
        return nullptr;
    return UnlessOutOfMemory<const char16_t*>(nullptr, [&] {
        const char16_t* stored = Register(All().values, std::string(name), path);
        if (path)
            ++All().changes;
        return stored;
    });
}

void Zel0FSValRemove(const char* name) {
    if (!name)
        return;
    std::lock_guard lock(All().guard);
    auto found = All().values.find(std::string_view(name));
    if (found == All().values.end())
        return;
    All().values.erase(found);
    ++All().changes;
}

int32_t Zel0FSValGetModifyAccount() {
    return All().changes;
}
