/*
 * Derives the language of the interface and the system of measures from the environment variables
 * of the locale. Both start from LocaleFor, each with its own category, so a user may read one
 * language and measure by the rules of another region. The language may then be overruled by
 * LANGUAGE before it is looked up in a table of Windows ids. Nothing is cached: a change of the
 * variables shows at the next call.
 */
#include "platform/system/language.h"

#include "platform/errors.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstdlib>
#include <string>

namespace {

struct Language {
    std::string_view name; // "pt" or "pt_BR"
    LANGID id;
};

// A language with its region first when both are known; a language alone stands for all its other regions.
constexpr Language kLanguages[] = {
    {"ar", 0x0401},    {"cs", 0x0405},    {"da", 0x0406},    {"de_AT", 0x0C07}, {"de_CH", 0x0807},
    {"de", 0x0407},    {"el", 0x0408},    {"en_GB", 0x0809}, {"en", 0x0409},    {"es_ES", 0x0C0A},
    {"es_MX", 0x080A}, {"es_GT", 0x100A}, {"es_CR", 0x140A}, {"es_PA", 0x180A}, {"es_DO", 0x1C0A},
    {"es_VE", 0x200A}, {"es_CO", 0x240A}, {"es_PE", 0x280A}, {"es_AR", 0x2C0A}, {"es_EC", 0x300A},
    {"es_CL", 0x340A}, {"es_UY", 0x380A}, {"es_PY", 0x3C0A}, {"es_BO", 0x400A}, {"es_SV", 0x440A},
    {"es_HN", 0x480A}, {"es_NI", 0x4C0A}, {"es_PR", 0x500A}, {"es", 0x0C0A},    {"fi", 0x040B},
    {"fr_BE", 0x080C}, {"fr_CA", 0x0C0C}, {"fr_CH", 0x100C}, {"fr", 0x040C},    {"it_CH", 0x0810},
    {"it", 0x0410},    {"ja", 0x0411},    {"ko", 0x0412},    {"nl_BE", 0x0813}, {"nl", 0x0413},
    {"nn", 0x0814},    {"nb", 0x0414},    {"no", 0x0414},    {"pl", 0x0415},    {"pt_PT", 0x0816},
    {"pt", 0x0416},    {"ru", 0x0419},    {"sk", 0x041B},    {"sv_FI", 0x081D}, {"sv", 0x041D},
    {"th", 0x041E},    {"tr", 0x041F},    {"zh_TW", 0x0404}, {"zh_HK", 0x0C04}, {"zh", 0x0804},
};

// The name of the locale for one kind of question, without encoding and variant: "de_AT".
std::string LocaleFor(const char* category) {
    // LC_ALL overrules the category, and LANG is the fallback. An empty variable counts as unset.
    for (const char* name : {"LC_ALL", category, "LANG"})
        if (const char* value = std::getenv(name); value && *value) {
            const std::string_view text = value;
            return std::string(text.substr(0, text.find_first_of(".@")));
        }
    return "C";
}

std::string UserInterfaceLanguage() {
    const std::string locale = LocaleFor("LC_MESSAGES");
    // A list of wishes, best first; it has no say in the plain locale.
    const char* wishes = std::getenv("LANGUAGE");
    if (!wishes || !*wishes || locale == "C" || locale == "POSIX")
        return locale;
    const std::string_view text = wishes;
    // Only the first wish counts: "fr:en" gives "fr", even if the table lacks it.
    return std::string(text.substr(0, text.find_first_of(":.@")));
}

} // namespace

LANGID GetUserDefaultUILanguage() {
    const std::string wanted = UserInterfaceLanguage();
    const auto known =
        std::find_if(std::begin(kLanguages), std::end(kLanguages), [&](const Language& language) {
            // The first hit wins, which is why regions must stand before their language in the
            // table: "de_AT" meets its own entry, while "de_LU" passes it and matches "de".
            // Without an underscore the whole name is compared.
            return wanted == language.name || wanted.substr(0, wanted.find('_')) == language.name;
        });
    // "C" and languages outside the table come out as English.
    return known == std::end(kLanguages) ? LANGID{0x0409} : known->id;
}

int GetLocaleInfoA(DWORD, DWORD question, char* answer, int size) {
    // A size of 0 only asks for the length and needs no buffer; otherwise there must be room for
    // the digit and the final zero.
    if (question != LOCALE_IMEASURE || (size != 0 && (size < 2 || !answer))) {
        SetLastError(question == LOCALE_IMEASURE ? ERROR_INSUFFICIENT_BUFFER : ERROR_INVALID_PARAMETER);
        return 0;
    }
    if (size) {
        const std::string locale = LocaleFor("LC_MEASUREMENT");
        // Decided by the region alone: "en_US" gives '1', while "en_GB" and "C" give '0'.
        const bool inches = locale.ends_with("_US") || locale.ends_with("_LR") || locale.ends_with("_MM");
        answer[0] = inches ? '1' : '0';
        answer[1] = 0;
    }
    return 2;
}

int GetLocaleInfoW(DWORD locale, DWORD question, WCHAR* answer, int size) {
    char narrow[2];
    // The size is cut to what the narrow buffer holds. A size of 0 or 1 passes unchanged, so the
    // narrow function judges it and sets the error.
    const int result = GetLocaleInfoA(locale, question, narrow, size < 2 ? size : 2);
    // With a size of 0 the narrow buffer was never filled.
    if (result && size)
        lstrcpyW(answer, ToUtf16(narrow).c_str());
    return result;
}
