/*
 * Checks the titles of papers, first in English, then in German by way of LC_ALL, and last for a
 * borderless sheet.
 */
#include "platform/printing/media_names.h"

#include <gtest/gtest.h>

TEST(MediaNames, PapersAreNamedAsPeopleDo) {
    // One case for each way through the code: series, JIS prefix, plain name, measures in the
    // name, custom size, name with size, and a keyword that is no size. They expect a language
    // other than German.
    const std::pair<const char*, std::u16string> cases[] = {
        {"iso_a4_210x297mm", u"A4"},
        {"iso_dl_110x220mm", u"DL"},
        {"jis_b5_182x257mm", u"JIS B5"},
        {"na_letter_8.5x11in_borderless", u"Letter"},
        {"na_index-4x6_4x6in", u"4 x 6 in"},
        {"custom_wide_329x1200mm", u"329 x 1200 mm"},
        {"om_small-photo_100x150mm", u"Small photo (100 x 150 mm)"},
        {"roll-paper", u"Roll paper"}};
    for (const auto& [keyword, title] : cases) {
        EXPECT_EQ(PaperTitle(keyword, false), title) << keyword;
    }
    // The language has to follow the environment during the run, as titles were already made
    // before this.
    setenv("LC_ALL", "de_DE.UTF-8", 1);
    EXPECT_EQ(PaperTitle("om_small-photo_100x150mm", false), u"Kleines Foto (100 x 150 mm)");
    EXPECT_EQ(PaperTitle("custom_max_8.5x11in", false), u"8,5 x 11 in");
    EXPECT_EQ(PaperTitle("na_number-10_4.125x9.5in", false), u"Umschlag Nr. 10 (4,125 x 9,5 in)");
    unsetenv("LC_ALL");
    EXPECT_NE(PaperTitle("iso_a4_210x297mm", true), u"A4");
}
