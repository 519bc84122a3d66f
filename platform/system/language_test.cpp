/*
 * Checks language and measures together for a table of locales, set through the environment of the
 * test process.
 */
#include "platform/system/language.h"

#include "platform/system/text.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

// Sets the locale's variables for one test.
struct Locale {
    explicit Locale(const char* lang, const char* wishes = "") {
        // These would overrule LANG if the machine that runs the test has them set.
        for (const char* name : {"LC_ALL", "LC_MESSAGES", "LC_MEASUREMENT"})
            unsetenv(name);
        setenv("LANG", lang, 1);
        setenv("LANGUAGE", wishes, 1);
    }
    ~Locale() {
        unsetenv("LANG");
        unsetenv("LANGUAGE");
    }
};

} // namespace

TEST(Language, ComesFromTheLocale) {
    // Among the cases: "zh_SG" has no entry and falls back to "zh"; LANGUAGE turns "en_US" into
    // French but leaves its inches; in the locale "C" the wish for French is ignored.
    const struct {
        const char *lang, *wishes;
        LANGID id;
        const char16_t* measure;
    } cases[] = {
        {"de_DE.UTF-8", "", 0x0407, u"0"},
        {"es_MX.UTF-8", "", 0x080A, u"0"},
        {"es_ES@euro", "", 0x0C0A, u"0"},
        {"zh_TW.UTF-8", "", 0x0404, u"0"},
        {"zh_SG", "", 0x0804, u"0"},
        {"en_US.UTF-8", "fr:en", 0x040C, u"1"},
        {"C", "fr", 0x0409, u"0"},
        {"", "", 0x0409, u"0"},
        {"pt_BR.UTF-8", "pt_BR:pt", 0x0416, u"0"},
    };
    for (const auto& c : cases) {
        // Lives for one round, so each case sets its variables anew.
        const Locale locale(c.lang, c.wishes);
        EXPECT_EQ(GetUserDefaultUILanguage(), c.id) << c.lang;
        char16_t measure[2];
        EXPECT_EQ(GetLocaleInfoW(LOCALE_USER_DEFAULT, LOCALE_IMEASURE, measure, 2), 2);
        EXPECT_EQ(std::u16string(measure), c.measure) << c.lang;
    }
    char16_t small;
    // One unit has no room for the final zero.
    EXPECT_EQ(GetLocaleInfoW(LOCALE_USER_DEFAULT, LOCALE_IMEASURE, &small, 1), 0);
}
