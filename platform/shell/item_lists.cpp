// Id lists as bytes, and the calls that answer for one.
#include "platform/shell/shell_item.h"
#include "platform/shell/shell_private.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace {

constexpr size_t kEndSize = sizeof(uint16_t);

const char* BytesOf(const ITEMIDLIST* list) {
    return reinterpret_cast<const char*>(list);
}

// Copied, since an id may have an odd length and the next size then lies at an odd address.
size_t IdSize(const char* id) {
    uint16_t size;
    std::memcpy(&size, id, sizeof size);
    return size;
}

// Without the final size: ids of 6 and 10 bytes give 16, for which ILGetSize returns 18. Null
// counts as empty.
size_t LengthOf(const ITEMIDLIST* list) {
    size_t length = 0;
    while (list && IdSize(BytesOf(list) + length))
        length += IdSize(BytesOf(list) + length);
    return length;
}

} // namespace

UINT ILGetSize(const ITEMIDLIST* list) {
    return list ? static_cast<UINT>(LengthOf(list) + kEndSize) : 0;
}

// Null has to be caught here, as ILCombine would make an empty list of it.
ITEMIDLIST* ILClone(const ITEMIDLIST* list) {
    return list ? ILCombine(list, nullptr) : nullptr;
}

ITEMIDLIST* ILCombine(const ITEMIDLIST* first, const ITEMIDLIST* second) {
    const size_t firstLength = LengthOf(first), secondLength = LengthOf(second);
    // The zeros of calloc already form the final size, so only the ids are copied. The inner
    // copy_n runs first and returns the place where the second list begins.
    auto* bytes = static_cast<char*>(std::calloc(firstLength + secondLength + kEndSize, 1));
    if (bytes)
        std::copy_n(BytesOf(second), secondLength, std::copy_n(BytesOf(first), firstLength, bytes));
    return reinterpret_cast<ITEMIDLIST*>(bytes);
}

// Looks one id ahead and stops where the final size follows. In an empty list it reads the same 0
// again and returns the list itself.
const ITEMIDLIST* ILFindLastID(const ITEMIDLIST* list) {
    const char* id = BytesOf(list);
    while (id && IdSize(id + IdSize(id)))
        id += IdSize(id);
    return reinterpret_cast<const ITEMIDLIST*>(id);
}

void ILFree(ITEMIDLIST* list) {
    std::free(list);
}

BOOL SHGetPathFromIDListW(const ITEMIDLIST* list, WCHAR* path) {
    if (!path)
        return FALSE;
    if (!list || !CopyText(path, MAX_PATH, ShellItem(list).Path()))
        *path = 0;
    // An item without a path may be copied without failure, so the text itself decides.
    return *path != 0;
}

ITEMIDLIST* SHSimpleIDListFromPath(const WCHAR* path) {
    const auto item = ShellItem::FromPath(path ? path : u"");
    return item ? ILClone(item->List()) : nullptr;
}

uintptr_t SHGetFileInfoW(const void* which, DWORD, SHFILEINFOW* info, UINT size, UINT flags) {
    if (!which || !info || size < sizeof *info)
        return 0;
    const auto item = flags & SHGFI_PIDL ? ShellItem(static_cast<const ITEMIDLIST*>(which))
                                         : ShellItem::Parse(static_cast<const WCHAR*>(which));
    if (!item)
        return 0;
    *info = {};
    if (flags & SHGFI_DISPLAYNAME)
        CopyText(info->szDisplayName, MAX_PATH, item->Name());
    if (flags & SHGFI_ATTRIBUTES)
        info->dwAttributes = item->Attributes(~DWORD{0});
    // Without SHGFI_SYSICONINDEX, 1 merely means success; with it, the result is the image list to
    // which iIcon belongs. Fields that weren't asked for stay zero.
    if (!(flags & SHGFI_SYSICONINDEX))
        return 1;
    info->iIcon = item->Icon(flags & SHGFI_OPENICON);
    return kShellImageList;
}

void SHGetSettings(SHELLFLAGSTATE* settings, DWORD) {
    if (settings)
        *settings = {};
}
