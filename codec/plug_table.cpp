/*
 * Lists the formats a caller can ask, the built-in ones at indexes 0 to 2 and those of plug files
 * behind them. At answers the first three from a constant table and starts LoadFiles for any
 * higher index; FindByExtension walks the same order through At. LoadFiles tries the list in
 * zelImaging.ini, then the given folder, then the program's folder, and stops at the first that
 * yields a set of functions. LoadFile keeps each useful unit open, since the entries hold
 * addresses inside it, until the destructor closes them all.
 */
#include "codec/plug_table.h"

#include "codec/builtin_formats.h"
#include "outside/zelsys/zelsys.h"
#include "platform/kernel/settings.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace {

constexpr size_t kLongestPath = 259;
constexpr uint32_t kFolderAttribute = 0x10;

std::u16string Uppercase(std::u16string_view text) {
    // The call works in place on text that ends in a zero, and a view promises neither, so a copy
    // is made.
    std::u16string result(text);
    zelStrUppercase(result.data());
    return result;
}

// Without a separator at the end; empty when the platform names none.
std::u16string ProgramFolder() {
    char16_t path[260] = {};
    if (!zelGetWorkDirectory(0, path))
        return {};
    const std::u16string folder(path);
    // "/opt/zel/" gives "/opt/zel". Without a slash rfind gives npos and the whole text stays.
    return folder.substr(0, folder.rfind(u'/'));
}

std::u16string WithNumber(const char16_t* name, size_t number) {
    char16_t text[64];
    zelStrPrintF(text, u"%s%d", name, static_cast<int>(number));
    return text;
}

} // namespace

PlugTable::PlugTable(std::u16string folder) : folder_(std::move(folder)) {}

PlugTable::~PlugTable() {
    for (ZelUnit unit : units_)
        zelUnitClose(unit);
}

const PlugTable::Entry* PlugTable::At(size_t index) {
    static constexpr Entry kBuiltIn[] = {{GetBmpPlug, GetBmpPlugInfo, nullptr},
                                         {GetJpegPlug, GetJpegPlugInfo, nullptr},
                                         {GetTiffPlug, GetTiffPlugInfo, nullptr}};
    if (index < std::size(kBuiltIn))
        return &kBuiltIn[index];
    // Must come before the size is looked at. The list does not grow after this call, so pointers
    // into it stay good as long as the table.
    LoadFiles();
    index -= std::size(kBuiltIn);
    return index < fromFiles_.size() ? &fromFiles_[index] : nullptr;
}

void PlugTable::LoadFiles() {
    // Other threads wait here until the first one has finished, and can then read the list without
    // a lock.
    std::call_once(filesLoaded_, [this] {
        const std::u16string programFolder = ProgramFolder();
        // What counts is the sets found, not the files named: a list whose files all fail to load
        // falls through to the folders.
        if (!programFolder.empty() && LoadListedFiles(programFolder) > 0)
            return;
        if (!folder_.empty() && ScanFolder(folder_) > 0)
            return;
        if (!programFolder.empty())
            ScanFolder(programFolder);
    });
}

size_t PlugTable::LoadListedFiles(const std::u16string& programFolder) {
    const std::u16string settings = programFolder + u"/zelImaging.ini";
    const UINT count = GetPrivateProfileIntW(u"Plugin", u"Plugnum", 0, settings.c_str());
    size_t sets = 0;
    // Reads Plug0 up to one below Plugnum; a missing number is skipped and does not end the list.
    for (UINT i = 0; i < count; i++) {
        char16_t path[512] = {};
        GetPrivateProfileStringW(u"Plugin", WithNumber(u"Plug", i).c_str(), u"", path, 512, settings.c_str());
        if (path[0])
            sets += LoadFile(path);
    }
    return sets;
}

size_t PlugTable::ScanFolder(const std::u16string& folder) {
    const std::u16string pattern = folder + u"/*.*";
    // The pattern adds four characters, so a folder of up to 255 is scanned. This also bounds the
    // descent into folders.
    if (pattern.size() > kLongestPath)
        return 0;
    // Entries are gathered first: loading a file may itself look into folders.
    std::vector<std::pair<std::u16string, bool>> found;
    zelFileEnum(
        pattern.c_str(),
        [](const char16_t* name, uint32_t attributes, intptr_t, void* user) {
            static_cast<decltype(found)*>(user)->emplace_back(name, (attributes & kFolderAttribute) != 0);
            return 1;
        },
        &found);

    size_t sets = 0;
    for (const auto& [name, isFolder] : found) {
        if (isFolder) {
            // Leaves out "." and "..", which would lead the scan in circles, and hidden folders
            // with them.
            if (!name.starts_with(u'.'))
                sets += ScanFolder(folder + u"/" + name);
        } else if (name.size() >= 5 && Uppercase(name).ends_with(u".FLL")) {
            sets += LoadFile(folder + u"/" + name);
        }
    }
    return sets;
}

size_t PlugTable::LoadFile(const std::u16string& path) {
    if (path.size() > kLongestPath)
        return 0;
    ZelUnit unit = zelUnitOpen(path.c_str());
    if (!unit)
        return 0;
    // The first set has the plain names, later ones a number: GetPlugStruct, GetPlugStruct1,
    // GetPlugStruct2.
    const auto find = [&](std::string name, size_t set) {
        if (set > 0)
            name += std::to_string(set);
        return zelUnitProc(unit, name.c_str());
    };
    size_t sets = 0;
    // The first number without a GetPlugStruct ends the search. The other two functions may be
    // null in an entry, so users have to check them.
    while (const auto getPlug = reinterpret_cast<GetPlugStructFunction>(find("GetPlugStruct", sets))) {
        fromFiles_.push_back({getPlug, reinterpret_cast<GetPlugInfoFunction>(find("GetPlugInfo", sets)),
                              reinterpret_cast<AssignProcCtrlFunction>(find("AssignProcCtrl2Plug", sets))});
        sets++;
    }
    if (sets == 0) {
        zelUnitClose(unit);
    } else {
        units_.push_back(unit);
    }
    return sets;
}

const PlugTable::Entry* PlugTable::FindByExtension(ZelIOStream* stream) {
    char16_t name[260] = {};
    if (!stream->getName || !stream->getName(stream, name))
        return nullptr;
    // The search stops at 259, so a name without a closing zero can't lead it out of the buffer.
    const std::u16string path(name, std::find(name, name + 259, u'\0'));
    const size_t dot = path.rfind(u'.');
    if (dot == path.npos)
        return nullptr;
    const std::u16string extension = Uppercase(path.substr(dot));

    // A match among the first three entries returns before any plug file is loaded.
    for (size_t i = 0; const Entry* entry = At(i); i++) {
        PlugInfo info{};
        info.size = sizeof info;
        if (!entry->getInfo || !entry->getInfo(&info))
            continue;
        std::u16string_view list(info.extensions, std::find(info.extensions, info.extensions + 260, u'\0'));
        while (!list.empty()) {
            const std::u16string_view item = list.substr(0, list.find(u';'));
            // Takes the item and its semicolon: "*.jpg;*.jpe" leaves "*.jpe". The last item has no
            // semicolon, hence the minimum.
            list.remove_prefix(std::min(list.size(), item.size() + 1));
            const size_t itemDot = item.find(u'.');
            if (itemDot != item.npos && Uppercase(item.substr(itemDot)) == extension)
                return entry;
        }
    }
    return nullptr;
}
