/*
 * Keeps and exchanges data as blocks of global memory, one for each format. StoredData copies the
 * bytes out of a block that it is given and makes a new block for each request, so giver and taker
 * don't share memory. BytesOf and SetBytes carry plain bytes to and from a data object, and the
 * calls for its files and effects add the layout of those bytes. A medium is freed through
 * ReleaseStgMedium by whoever holds it, unless SetData has taken it over.
 */
#include "platform/transfer/data_objects.h"
#include "platform/locks.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstring>

namespace {

// The view points into the block itself, so callers copy what they need before the block is freed.
std::string_view BytesOfBlock(HGLOBAL block) {
    const auto* bytes = static_cast<const char*>(GlobalLock(block));
    return bytes ? std::string_view(bytes, GlobalSize(block)) : std::string_view();
}

HGLOBAL MakeBlock(std::string_view bytes) {
    const HGLOBAL block = GlobalAlloc(GHND, bytes.size());
    if (block) {
        bytes.copy(static_cast<char*>(GlobalLock(block)), bytes.size());
    }
    return block;
}

// Walks over its own copy of the formats, so a later SetData doesn't disturb it. `position_` never
// passes the end, which keeps the unsigned subtractions below from wrapping.
class FormatEnumerator : public Counted<IEnumFORMATETC, IID_IEnumFORMATETC> {
public:
    FormatEnumerator(std::vector<FORMATETC> formats, size_t position)
        : formats_(std::move(formats)), position_(position) {}

    HRESULT Next(ULONG count, FORMATETC* formats, ULONG* fetched) override {
        if (fetched) {
            *fetched = 0;
        }
        // Without `fetched` the caller could not learn of a short answer, so then only one format
        // may be asked for.
        if (count == 0 || !formats || (!fetched && count != 1)) {
            return S_FALSE;
        }
        // With three formats, position 2 and a count of 5, this takes min(5, 1) = 1 and the answer
        // is S_FALSE.
        const size_t taken = std::min<size_t>(count, formats_.size() - position_);
        std::copy_n(formats_.begin() + static_cast<ptrdiff_t>(position_), taken, formats);
        position_ += taken;
        if (fetched) {
            *fetched = static_cast<ULONG>(taken);
        }
        return taken == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(ULONG count) override {
        // Compared with what is left, so that a large count can't overflow. Skipping too far
        // leaves the position as it was.
        if (count > formats_.size() - position_) {
            return S_FALSE;
        }
        position_ += count;
        return S_OK;
    }
    HRESULT Reset() override {
        position_ = 0;
        return S_OK;
    }
    HRESULT Clone(IEnumFORMATETC** copy) override {
        if (!copy) {
            return S_FALSE;
        }
        *copy = new FormatEnumerator(formats_, position_);
        return S_OK;
    }

private:
    const std::vector<FORMATETC> formats_;
    size_t position_;
};

// The texts up to the first empty one. One whose zero is missing was cut, and is left out.
template <class Unit>
std::vector<std::basic_string<Unit>> SplitAtZeros(std::string_view bytes) {
    // Copied into real units because the bytes may not be aligned for them. An odd byte at the end
    // is dropped.
    std::basic_string<Unit> units(bytes.size() / sizeof(Unit), 0);
    std::memcpy(units.data(), bytes.data(), units.size() * sizeof(Unit));
    std::vector<std::basic_string<Unit>> texts;
    // "ab", 0, "c", 0, 0 gives "ab" and "c": the third search finds its zero right at the start,
    // 5, and stops.
    for (size_t start = 0, end; (end = units.find(Unit{}, start)) != units.npos && end > start;
         start = end + 1) {
        texts.push_back(units.substr(start, end - start));
    }
    return texts;
}

std::vector<std::u16string> ReadFiles(std::string_view block) {
    DROPFILES head;
    if (block.size() < sizeof head) {
        return {};
    }
    std::memcpy(&head, block.data(), sizeof head);
    // An offset inside the head or past the end means a broken block. One equal to the size passes
    // and gives an empty list.
    if (head.pFiles < sizeof head || head.pFiles > block.size()) {
        return {};
    }
    block.remove_prefix(head.pFiles);
    if (head.fWide) {
        return SplitAtZeros<char16_t>(block);
    }
    std::vector<std::u16string> paths;
    for (const std::string& path : SplitAtZeros<char>(block)) {
        // Not ToUtf16, which would lose the bytes of a name that isn't valid UTF-8.
        paths.push_back(FromHostPath(path));
    }
    return paths;
}

} // namespace

// The number is 0xC000 plus the place in the list: the first name gets 0xC000, the second 0xC001.
// Names are only ever appended, or the numbers already handed out would shift. Names that differ
// only in the case of ASCII letters share a number; a null or empty name gets 0.
UINT RegisterClipboardFormatW(const WCHAR* name) {
    constexpr UINT kFirstRegistered = 0xC000;
    struct Table {
        Mutex lock;
        std::vector<std::u16string> names GUARDED_BY(lock);
    };
    static Table& table = *new Table; // outlives the modules that ask
    if (!name || !*name) {
        return 0;
    }
    const Guard guard(table.lock);
    auto& names = table.names;
    auto found =
        std::ranges::find_if(names, [&](const auto& known) { return SameIgnoringCase(known, name); });
    if (found == names.end()) {
        found = names.insert(found, name);
    }
    return kFirstRegistered + static_cast<UINT>(found - names.begin());
}

void ReleaseStgMedium(STGMEDIUM* medium) {
    if (!medium) {
        return;
    }
    // The record is emptied first, so releasing it a second time does nothing.
    const STGMEDIUM released = std::exchange(*medium, {});
    if (released.pUnkForRelease) {
        released.pUnkForRelease->Release();
    } else if (released.tymed == TYMED_HGLOBAL) {
        GlobalFree(released.hGlobal);
    }
}

// ---- Stored data

HRESULT StoredData::Find(const FORMATETC* format, Entry** entry) {
    if (!format) {
        return E_INVALIDARG;
    }
    if (format->ptd) {
        return DV_E_DVTARGETDEVICE;
    }
    const auto found = std::ranges::find_if(entries_, [&](const Entry& stored) {
        return stored.format.cfFormat == format->cfFormat && stored.format.dwAspect == format->dwAspect &&
               stored.format.lindex == format->lindex;
    });
    if (found == entries_.end()) {
        return DV_E_FORMATETC;
    }
    *entry = &*found;
    // The entry is handed out even when the medium is wrong. SetData relies on that to overwrite
    // an entry instead of adding a second one for the same format.
    return format->tymed & TYMED_HGLOBAL ? S_OK : DV_E_TYMED;
}

// Each call makes a fresh block without an owner, so the caller frees it with ReleaseStgMedium.
HRESULT StoredData::GetData(FORMATETC* format, STGMEDIUM* medium) {
    Entry* entry = nullptr;
    if (const HRESULT found = medium ? Find(format, &entry) : E_INVALIDARG; FAILED(found)) {
        return found;
    }
    *medium = {TYMED_HGLOBAL, MakeBlock(entry->bytes), nullptr};
    return medium->hGlobal ? S_OK : E_OUTOFMEMORY;
}

HRESULT StoredData::QueryGetData(FORMATETC* format) {
    Entry* entry = nullptr;
    return Find(format, &entry);
}

HRESULT StoredData::SetData(FORMATETC* format, STGMEDIUM* medium, BOOL release) {
    Entry* entry = nullptr;
    const HRESULT found = medium ? Find(format, &entry) : E_INVALIDARG;
    // The other two failures are no obstacle here: DV_E_FORMATETC means that the format is new,
    // and DV_E_TYMED concerns `format`, while what counts is the medium given.
    if (found == E_INVALIDARG || found == DV_E_DVTARGETDEVICE) {
        return found;
    }
    if (medium->tymed != TYMED_HGLOBAL) {
        return DV_E_TYMED;
    }
    if (!entry) {
        entry = &entries_.emplace_back(Entry{*format, {}});
    }
    // EnumFormatEtc lists this record, so it has to name the medium that GetData hands out.
    entry->format.tymed = TYMED_HGLOBAL;
    entry->bytes = BytesOfBlock(medium->hGlobal);
    // Comes after the copy, and only on success: after a failure the medium is still the caller's.
    if (release) {
        ReleaseStgMedium(medium);
    }
    return S_OK;
}

HRESULT StoredData::EnumFormatEtc(DWORD direction, IEnumFORMATETC** formats) {
    if (!formats) {
        return E_INVALIDARG;
    }
    *formats = nullptr;
    if (direction != DATADIR_GET && direction != DATADIR_SET) {
        return E_NOTIMPL;
    }
    std::vector<FORMATETC> stored;
    for (const Entry& entry : entries_) {
        stored.push_back(entry.format);
    }
    *formats = new FormatEnumerator(std::move(stored), 0);
    return S_OK;
}

// ---- Formats

std::string BytesOf(IDataObject* data, UINT format) {
    // The other fields keep their defaults: the content, index -1, in global memory.
    FORMATETC wanted = {static_cast<CLIPFORMAT>(format)};
    STGMEDIUM medium;
    if (!data || FAILED(data->GetData(&wanted, &medium))) {
        return {};
    }
    std::string bytes(BytesOfBlock(medium.hGlobal));
    ReleaseStgMedium(&medium);
    return bytes;
}

bool SetBytes(IDataObject* data, UINT format, std::string_view bytes) {
    FORMATETC given = {static_cast<CLIPFORMAT>(format)};
    STGMEDIUM medium = {TYMED_HGLOBAL, MakeBlock(bytes), nullptr};
    // TRUE hands the block over, so on success it must not be freed here. After a failure it is
    // still ours.
    if (data && medium.hGlobal && SUCCEEDED(data->SetData(&given, &medium, TRUE))) {
        return true;
    }
    ReleaseStgMedium(&medium);
    return false;
}

std::vector<std::u16string> FilesOf(HDROP files) {
    return ReadFiles(BytesOfBlock(files));
}

std::vector<std::u16string> FilesOf(IDataObject* data) {
    return ReadFiles(BytesOf(data, CF_HDROP));
}

// For "/a" and "/b" the block has 20 + 6 + 6 + 2 = 34 bytes. Paths must not be empty, since
// readers take an empty one for the end of the list.
bool SetFiles(IDataObject* data, const std::vector<std::u16string>& paths) {
    const DROPFILES head = {sizeof head, {}, FALSE, TRUE};
    std::string block(reinterpret_cast<const char*>(&head), sizeof head);
    for (const std::u16string& path : paths) {
        block.append(reinterpret_cast<const char*>(path.c_str()), (path.size() + 1) * sizeof(char16_t));
    }
    block.append(sizeof(char16_t), '\0');
    return SetBytes(data, CF_HDROP, block);
}

UINT DragQueryFileW(HDROP files, UINT index, WCHAR* path, UINT capacity) {
    constexpr UINT kCount = 0xFFFFFFFF;
    const std::vector<std::u16string> paths = FilesOf(files);
    if (index == kCount) {
        return static_cast<UINT>(paths.size());
    }
    // The zero needs room too: a path of 5 units wants a capacity of 6.
    if (index >= paths.size() || (path && paths[index].size() >= capacity)) {
        return 0;
    }
    if (path) {
        CopyText(path, capacity, paths[index]);
    }
    return static_cast<UINT>(paths[index].size());
}

DWORD EffectOf(IDataObject* data, const WCHAR* format) {
    const std::string bytes = BytesOf(data, RegisterClipboardFormatW(format));
    DWORD effect = DROPEFFECT_NONE;
    // A block that is too short counts as no answer; of a longer one the first four bytes are
    // read.
    if (bytes.size() >= sizeof effect) {
        std::memcpy(&effect, bytes.data(), sizeof effect);
    }
    return effect;
}

bool SetEffect(IDataObject* data, const WCHAR* format, DWORD effect) {
    return SetBytes(data, RegisterClipboardFormatW(format),
                    {reinterpret_cast<const char*>(&effect), sizeof effect});
}
