// The language of the interface, from the language of the desktop.
#include "skin/engine/base/languages.h"
#include "platform/system/language.h"
#include "skin/engine/base/settings.h"

namespace {

struct Language {
    int id; // without its variant, or with it
    const char* code;
};

// Variants come before the language that they belong to.
constexpr Language kVariants[] = {{0x404, "ct"},  {0xc04, "ct"},  {0x80a, "mx"},  {0x100a, "la"},
                                  {0x140a, "la"}, {0x180a, "la"}, {0x1c0a, "la"}, {0x200a, "la"},
                                  {0x240a, "la"}, {0x280a, "la"}, {0x2c0a, "la"}, {0x300a, "la"},
                                  {0x340a, "la"}, {0x380a, "la"}, {0x3c0a, "la"}, {0x400a, "la"},
                                  {0x440a, "la"}, {0x480a, "la"}, {0x4c0a, "la"}, {0x500a, "la"}};

// These ids are the low ten bits of a full one.
constexpr Language kLanguages[] = {
    {0x01, "ar"}, {0x04, "cs"}, {0x05, "cz"}, {0x06, "da"}, {0x07, "de"}, {0x08, "el"}, {0x0a, "es"},
    {0x0b, "fi"}, {0x0c, "fr"}, {0x10, "it"}, {0x11, "ja"}, {0x12, "ko"}, {0x13, "nl"}, {0x14, "no"},
    {0x15, "pl"}, {0x16, "br"}, {0x19, "ru"}, {0x1b, "sk"}, {0x1d, "sv"}, {0x1e, "th"}, {0x1f, "tr"}};

int32_t Letters(const char* code) {
    // The letters "de" are 0x64 and 0x65 and give 0x6465.
    return code[0] << 8 | code[1];
}

} // namespace

int32_t LanguageFromId(int id) {
    // The whole id is tried first: 0x80a gives "mx" here, while its low ten bits, 0x0a, would give
    // "es" below.
    for (const Language& variant : kVariants)
        if (variant.id == id)
            return Letters(variant.code);
    // The mask drops the variant, so 0xc07 becomes 0x07 and gives "de".
    for (const Language& language : kLanguages)
        if (language.id == (id & 0x3FF))
            return Letters(language.code);
    // English stands in neither table, so 0x409 ends here, as does an id that neither table knows.
    return kEnglish;
}

void Zel0SelectOSLang() {
    SetSetting(kSettingLanguage, LanguageFromId(GetUserDefaultUILanguage()));
}
