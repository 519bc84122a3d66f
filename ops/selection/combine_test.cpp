/*
 * Checks how two selections combine and how one is cut down to its selected part, with exact
 * samples and edges on small flat layers. Flat builds the operands, and the tests compare the
 * samples, the edges or the returned pointer itself. CombinationRow also hands three of the
 * combinations to the shared EveryOperation suite, with one layer as both operands.
 */
#include "ops/selection/selection.h"
#include "ops/test_operations.h"

namespace {

OwnedLayer Flat(const RECT& rect, int32_t value) {
    OwnedLayer selection = BlankLayer(rect, kPixel8);
    Expect(FillPixels(selection, BoundsOf(selection), value));
    return selection;
}

OperationRow CombinationRow(std::string name, int32_t combination) {
    // The operation takes neither a progress record nor an error pointer, so the lambda drops both
    // and the row is marked accordingly.
    return RowOf(std::move(name), kGrey8 | kPalette8,
                 [=](ZelLayer* layer, FilterProgress*, int32_t*) {
                     return zopSelectOperation(layer, layer, combination);
                 })
        .With(&OperationRow::hasErrorPointer, false)
        .With(&OperationRow::cancels, false)
        .With(&OperationRow::needsContrast, combination == kMasksSubtract);
}

} // namespace

TEST(SelectOperation, CombinesGradedValuesAtTheirPlaces) {
    const OwnedLayer current = Flat({-10, 5, 290, 7}, 128), other = Flat({280, 6, 300, 9}, 100);
    const OwnedLayer sum = Made(zopSelectOperation(current, other, kMasksAdd));
    EXPECT_THAT(EdgesOf(RectOf(sum)), ElementsAre(-10, 5, 300, 9));
    const Image added(sum);
    // Column 289 is 279 in the picture, where only current lies. Column 290 lies in both: 128 +
    // 100 - 128 * 100 / 255 = 178. Column 300 lies in other alone, and one row higher in neither.
    EXPECT_THAT((Samples{added(289, 1), added(290, 1), added(300, 1), added(300, 0)}),
                ElementsAre(128, 178, 100, 0));

    const OwnedLayer shared = Made(zopSelectOperation(current, other, kMasksIntersect));
    EXPECT_THAT(EdgesOf(RectOf(shared)), ElementsAre(280, 6, 290, 7));
    EXPECT_EQ(Image(shared).samples, Samples(10, 50));

    const Image rest = ImageOf(zopSelectOperation(current, other, kMasksSubtract));
    // In the overlap 128 * (255 - 100) / 255 leaves 77, rounded down.
    EXPECT_THAT((Samples{rest(289, 1), rest(290, 1), rest(290, 0)}), ElementsAre(128, 77, 128));
    const OwnedLayer cut = Made(zopSelectOperation(current, Flat({-50, 0, 30, 50}, 255), kMasksSubtract));
    EXPECT_THAT(EdgesOf(RectOf(cut)), ElementsAre(30, 5, 290, 7));
}

TEST(SelectOperation, BearsMissingAndDistantSelections) {
    const OwnedLayer one = Flat({0, 0, 5, 5}, 255), distant = Flat({9, 9, 12, 12}, 255);
    // These two calls answer the operand itself, so the pointer is compared and not given a second
    // owner, which would destroy the layer twice.
    EXPECT_EQ(zopSelectOperation(one, distant, kMasksReplace), distant);
    EXPECT_EQ(zopSelectOperation(nullptr, distant, kMasksAdd), distant);
    EXPECT_EQ(ImageOf(zopSelectOperation(one, nullptr, kMasksAdd)), Image(one));
    EXPECT_EQ(ImageOf(zopSelectOperation(one, nullptr, kMasksSubtract)), Image(one));
    EXPECT_EQ(ImageOf(zopSelectOperation(one, distant, kMasksSubtract)), Image(one));
    EXPECT_EQ(zopSelectOperation(nullptr, one, kMasksSubtract), nullptr);
    EXPECT_EQ(zopSelectOperation(one, one, kMasksSubtract), nullptr);
    EXPECT_EQ(zopSelectOperation(one, distant, kMasksIntersect), nullptr);
    EXPECT_EQ(zopSelectOperation(one, one, 4), nullptr);
}

TEST(SelectBounding, CutsDownToWhatIsSelected) {
    const OwnedLayer selection = Flat({100, 200, 160, 240}, 0);
    EXPECT_EQ(zopSelectBounding(selection), nullptr);
    Expect(FillPixels(selection, RectAt({41, 3}, {1, 1}), 7));
    EXPECT_THAT(SamplesOf(zopSelectBounding(selection)), ElementsAre(7));
    Expect(FillPixels(selection, RectAt({5, 30}, {2, 2}), 255));
    // The pixel of value 7 sets the top, 200 + 3, and the right edge, 100 + 42. The new square
    // sets the left, 100 + 5, and the bottom, 200 + 32.
    EXPECT_THAT(EdgesOf(RectOf(Made(zopSelectBounding(selection)))), ElementsAre(105, 203, 142, 232));
}

INSTANTIATE_TEST_SUITE_P(Combinations, EveryOperation,
                         testing::Values(CombinationRow("SelectAdd", kMasksAdd),
                                         CombinationRow("SelectSubtract", kMasksSubtract),
                                         CombinationRow("SelectIntersect", kMasksIntersect)),
                         NameOfRow);
