// References: every path that is in use is held once, in one table for the whole process.
#include "port/file_references.h"

#include "platform/locks.h"
#include "port/path_expressions.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <pthread.h>
#include <unordered_map>

namespace {

// Keeps one counted record per distinct path, so that equal paths give the same pointer and can be
// compared by it. Creating calls end in InternPath, which finds or adds a record under the table's
// lock; Zel0FSRRelease takes the same lock to drop the last one. Paths are compared unit by unit
// and stored as given, so "/a" and "/a/" are two records. The remaining calls read a record's path
// or split it, and intern the result when it is a path too.
struct ReferenceTable {
    Mutex guard;
    // Each key is a view into the path of its own record, so a record must leave the map before it
    // is deleted.
    std::unordered_map<std::u16string_view, ZelFSRef*> references GUARDED_BY(guard);
};

// Left alive at exit, since other threads may still hold references then.
ReferenceTable& Table() {
    static auto* table = new ReferenceTable;
    return *table;
}

// Held while the process forks: the new one would wait for ever for a thread of its parent that held it.
void LockTable() NOT_FOLLOWED {
    Table().guard.lock();
}
void UnlockTable() NOT_FOLLOWED {
    Table().guard.unlock();
}
// The lock is taken before the fork and released afterwards in both the parent and the new
// process.
[[maybe_unused]] const int atFork = pthread_atfork(LockTable, UnlockTable, UnlockTable);

void CopyCut(std::u16string_view text, char16_t* buffer, int32_t size) {
    if (!buffer || size <= 0)
        return;
    // Clearing the whole buffer also provides the terminator, as at most size - 1 units are
    // copied: "b.jpg" into 2 units gives "b".
    std::fill_n(buffer, size, u'\0');
    text.copy(buffer, size - 1);
}

struct SplitPath {
    std::u16string_view folder, name;
    bool hasFolder;
};

SplitPath Split(std::u16string_view path) {
    if (path.size() > 1 && path.ends_with(u'/'))
        path.remove_suffix(1);
    // "/a/b/" has become "/a/b" here and splits into "/a" and "b". "/" has nothing after its
    // separator, so it is its own name and has no folder.
    size_t separator = path.rfind(u'/');
    if (separator == path.npos || separator + 1 == path.size())
        return {{}, path, false};
    // The root keeps its separator.
    return {path.substr(0, std::max<size_t>(separator, 1)), path.substr(separator + 1), true};
}

} // namespace

ZelFSRef* InternPath(std::u16string_view path) {
    ReferenceTable& table = Table();
    Guard lock(table.guard);
    if (auto found = table.references.find(path); found != table.references.end()) {
        ++found->second->count;
        return found->second;
    }
    // Owned until the map has taken the entry, so a failing insertion does not leak the record.
    auto reference = std::unique_ptr<ZelFSRef>(new ZelFSRef{1, std::u16string(path)});
    // The key must view the record's path, not the argument, which may be gone after the call.
    table.references.emplace(reference->path, reference.get());
    return reference.release();
}

ZelFSRef* Zel0FSRCreateAbs(const char16_t* path) {
    if (!path)
        return nullptr;
    return AnswerOr<ZelFSRef*>(nullptr, [&] { return InternPath(path); });
}

ZelFSRef* Zel0FSRCreateWithPath(const char16_t* path) {
    return Zel0FSRCreateAbs(path);
}

ZelFSRef* Zel0FSRCreateTK(const PathKey* key) {
    if (!key)
        return nullptr;
    return AnswerOr<ZelFSRef*>(nullptr, [&]() -> ZelFSRef* {
        auto folder = RegisteredFolder(*key);
        return folder ? InternPath(*folder) : nullptr;
    });
}

int32_t Zel0FSRRetain(ZelFSRef* reference) {
    // Answers the count from before the call. The reference that the caller already holds keeps
    // the record alive, so no lock is needed.
    return reference ? reference->count++ : 0;
}

void Zel0FSRRelease(ZelFSRef* reference) {
    if (!reference)
        return;
    ReferenceTable& table = Table();
    Guard lock(table.guard);
    // Counted down under the lock, so that InternPath cannot hand out the record between reaching
    // zero and leaving the table.
    if (--reference->count > 0)
        return;
    table.references.erase(reference->path);
    delete reference;
}

int32_t Zel0FSRToUTF16(const ZelFSRef* reference, char16_t* buffer, int32_t size) {
    if (!reference)
        return 0;
    // Includes the terminator: "/abc" needs 5. A smaller buffer is left untouched, and the caller
    // learns the size from the answer.
    const auto needed = static_cast<int32_t>(reference->path.size() + 1);
    if (buffer && size >= needed)
        std::memcpy(buffer, reference->path.c_str(), needed * sizeof(char16_t));
    return needed;
}

int32_t Zel0FSRToAbs(const ZelFSRef* reference, char16_t* buffer, int32_t size) {
    return Zel0FSRToUTF16(reference, buffer, size);
}

int32_t Zel0FSRIsBaseOnKey(const ZelFSRef* reference, const PathKey* key, const ZelFSRef* base) {
    return AnswerOr(0, [&] { return PathBelow(reference, key, base) ? 1 : 0; });
}

ZelFSRef* ReferenceBelow(const ZelFSRef* folder, std::u16string_view name) {
    std::u16string path = folder->path;
    if (!path.ends_with(u'/'))
        path += u'/';
    path += name;
    auto folded = FoldPath(path);
    return folded ? InternPath(*folded) : nullptr;
}

ZelFSRef* Zel0FSRRemoveLastPathComponent(const ZelFSRef* reference, char16_t* buffer, int32_t size) {
    // Emptied first, so the buffer holds an empty name on the early return.
    CopyCut({}, buffer, size);
    if (!reference || !FitsPathBuffer(reference->path))
        return nullptr;
    SplitPath parts = Split(reference->path);
    CopyCut(parts.name, buffer, size);
    if (!parts.hasFolder)
        return nullptr;
    return AnswerOr<ZelFSRef*>(nullptr, [&] { return InternPath(parts.folder); });
}

int32_t Zel0FSRGetLastPathComponent(const ZelFSRef* reference, char16_t* buffer, int32_t size) {
    CopyCut({}, buffer, size);
    if (!reference || !buffer || !FitsPathBuffer(reference->path))
        return 0;
    CopyCut(Split(reference->path).name, buffer, size);
    return 1;
}
