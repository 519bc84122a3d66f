// Private: what the rest of the room needs of references and registries beyond the exported calls.
#pragma once

#include "platform/errors.h"
#include "port/port.h"

#include <atomic>
#include <optional>
#include <string>
#include <string_view>

struct ZelFSRef {
    std::atomic<int32_t> count;
    std::u16string path;
};

// Most operations on the path of a reference accept one that fits into a buffer of MAX_PATH units.
inline bool FitsPathBuffer(std::u16string_view path) {
    return path.size() < MAX_PATH;
}

ZelFSRef* InternPath(std::u16string_view path);

std::optional<std::u16string> RegisteredFolder(PathKey key);
std::optional<std::u16string> RegisteredValue(std::string_view name);

// The path with its "." and ".." segments removed; nothing when there is too little before them.
std::optional<std::u16string> FoldPath(std::u16string_view path);

// The name appended below the folder. It is an ordinary file name: a "%" in it means nothing.
ZelFSRef* ReferenceBelow(const ZelFSRef* folder, std::u16string_view name);
