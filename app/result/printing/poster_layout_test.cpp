/*
 * Checks the layouts offered for a picture and the placing of its parts on the sheets. The first
 * test compares known layouts and resolutions, the second adds up the printed areas over many
 * pictures and two kinds of sheet.
 */
#include "app/result/printing/poster_layout.h"

#include "platform/rects.h"

#include <gmock/gmock.h>

namespace {

// Prints on 8 by 10.6 inches. The paper size stays zero, as the layout code does not read it.
constexpr SheetMetrics kSheet = {{600, 600}, {100, 120, 4900, 6480}};

TEST(PosterLayouts, GrowAlongTheLongerSide) {
    using Layouts = std::vector<PosterLayout>;
    const Layouts wide = ListPosterLayouts({6000, 2000}, kSheet);
    EXPECT_EQ(Layouts(wide.begin(), wide.begin() + 5), (Layouts{{1, 1}, {2, 1}, {3, 1}, {4, 1}, {4, 2}}));
    // A third row beside eight columns would make 24 sheets, more than kMostSheets.
    EXPECT_EQ(wide.back(), (PosterLayout{8, 2}));
    EXPECT_EQ(ListPosterLayouts({1000, 9000}, kSheet).at(2), (PosterLayout{1, 3}));
    // Even at the coarsest resolution, 50, this is 6 by 4 inches and fits one sheet.
    EXPECT_EQ(ListPosterLayouts({300, 200}, kSheet), Layouts(1));
    const ResolutionRange range = ResolutionsOf({1, 1}, {6000, 2000}, kSheet);
    EXPECT_EQ(std::pair(range.least, range.most), std::pair(750, 1500));
}

// The sheets of every offered print hold all of the picture, and each is covered as far as the picture
// reaches.
void ExpectWhole(const Poster& poster) {
    const RECT whole = RectAt({}, poster.picture), area = poster.sheet.printArea;
    int64_t printed = 0;
    for (int32_t i = 0; i < poster.SheetCount(); i++) {
        const RECT shown = Intersect(poster.PlaceOnSheet(poster.PartOnSheet(i), i), area);
        EXPECT_FALSE(IsEmpty(shown));
        printed += int64_t{WidthOf(shown)} * HeightOf(shown);
    }
    const RECT print = poster.PlaceOnSheet(whole, 0);
    // The clipped parts do not overlap on the poster, so their areas add up to the whole print
    // only if nothing is lost at a seam or an outer edge.
    EXPECT_EQ(printed, int64_t{WidthOf(print)} * HeightOf(print));
}

TEST(PosterLayouts, HoldTheWholePicture) {
    // The second sheet has different dots per inch across and down, which shows up any mix of the
    // two directions.
    for (const SheetMetrics& sheet : {kSheet, SheetMetrics{{300, 1200}, {60, 240, 3448, 9680}}}) {
        for (const SIZE picture : {SIZE{4410, 2520}, {59999, 2001}, {891, 1663}, {200, 1}, {40000, 39999}}) {
            for (const PosterLayout layout : ListPosterLayouts(picture, sheet)) {
                SCOPED_TRACE(testing::Message()
                             << picture.cx << " on " << layout.columns << " x " << layout.rows);
                EXPECT_LE(layout.columns * layout.rows, kMostSheets);
                const ResolutionRange range = ResolutionsOf(layout, picture, sheet);
                ExpectWhole({picture, sheet, layout, range.least});
                ExpectWhole({picture, sheet, layout, range.most});
            }
        }
    }
}

} // namespace
