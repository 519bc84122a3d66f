#include "app/shell/base/strings.h"

#include "app/shell/base/texts.h"
#include "skin/engine/engine.h"

#include <map>

namespace {

// The numbers above belong to the layouts themselves.
constexpr int kLastStringId = 1000;

// Copied out of the layout file, which only the thread of the user interface may ask.
std::map<int, std::u16string> table;

// The lists hold patterns such as "*.jpg"; an extension that is only the beginning of one does not count.
bool IsListed(std::u16string_view extension, int listId) {
    const std::u16string list = GetSkinString(listId);
    for (size_t at = FindNoCase(list, extension); at != list.npos; at = FindNoCase(list, extension, at + 1)) {
        const char16_t next = list[at + extension.size()];
        if (!IsLetterChar(next) && !IsDigitChar(next))
            return true;
    }
    return false;
}

} // namespace

void LoadStringTable(ZelObject layoutFile) {
    if (!table.empty())
        return;
    for (int id = 1; id <= kLastStringId; id++)
        if (const char16_t* text = Send(Send(layoutFile, kFileGetString, id), kTextPeek))
            table[id] = text;
}

void ReleaseStringTable() {
    table.clear();
}

std::u16string GetSkinString(int id) {
    const auto found = table.find(id);
    return found == table.end() ? u"" : found->second;
}

std::u16string GetCurrentLanguageCode() {
    SettingRecord setting = {kSettingLanguage, kEnglish};
    const intptr_t letters = Send(ObjectRef::New(kClassSettings), kSettingsGet, 0, &setting);
    return {static_cast<char16_t>(letters >> 8 & 0xFF), static_cast<char16_t>(letters & 0xFF)};
}

bool IsSupportedPictureExtension(std::u16string_view extension) {
    return IsListed(extension, kStringSupportedPictures);
}

bool IsOpenablePictureExtension(std::u16string_view extension) {
    return IsListed(extension, kStringOpenablePictures);
}
