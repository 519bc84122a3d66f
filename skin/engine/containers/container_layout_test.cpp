/*
 * Checks how containers lay out their children by building small trees, laying them out in a given
 * room and comparing the resulting places with worked numbers. A fixture supplies the root
 * container, and small helpers build the rules for the children's lengths. Children and properties
 * have to be set before LayOut, and a change that should move something needs another LayOut
 * before places are read again.
 */
#include "skin/engine/test_tree.h"

#include <vector>

namespace {

using Span = std::pair<int, int>;

class Layout : public EngineTest {
protected:
    ObjectRef box = ObjectRef::New(kClassContainer);
    // Points into the object that box holds, so a test that replaces box has to fetch it again.
    Container* container = Container::Of(box);

    // The start and the end of every child along a line.
    std::vector<Span> Spans() {
        std::vector<Span> spans;
        for (int i = 0; ZelObject child = Send(box, kContainerGetChild, i); i++)
            if (Element::Of(child)) {
                RECT place = PlaceOf(child);
                if (container->isHorizontal)
                    spans.emplace_back(place.left, place.right);
                else
                    spans.emplace_back(place.top, place.bottom);
            }
        return spans;
    }
};

constexpr Rule kHigh = {kSizeFixed, 10};

Rule Fixed(int length) {
    return {kSizeFixed, length};
}

// In a weighted rule the second value is a share, not a length; the minimum is a length.
Rule Weight(int weight, int minimum = 0) {
    return {kSizeWeighted, weight, minimum};
}

} // namespace

TEST_F(Layout, LengthsAlongTheFlow) {
    struct Case {
        const char* what;
        int room, spacing;
        std::vector<Rule> children;
        std::vector<Span> expected;
    } cases[] = {
        {"what is left goes to the weights", 300, 10, {Fixed(100), Weight(1, 50)}, {{0, 100}, {110, 300}}},
        {"shares add up", 100, 0, {Weight(1), Weight(2)}, {{0, 33}, {33, 100}}},
        {"nobody gets less than its minimum", 100, 0, {Weight(1, 80), Weight(1)}, {{0, 80}, {80, 100}}},
        {"minimums may overflow", 100, 0, {Weight(1, 70), Weight(3, 50)}, {{0, 70}, {70, 120}}},
    };
    for (const Case& c : cases)
        for (bool horizontal : {true, false}) {
            box = ObjectRef::New(kClassContainer);
            container = Container::Of(box);
            container->isHorizontal = horizontal;
            container->spacing = c.spacing;
            // The same rules run along the row and then along the column, with kHigh across. In
            // the first case 300 - 100 - 10 leaves 190 for the weight, from 110 to 300.
            for (const Rule& rule : c.children)
                horizontal ? AddElement(box, rule, kHigh) : AddElement(box, kHigh, rule);
            LayOut(box, c.room, c.room);
            EXPECT_EQ(Spans(), c.expected) << c.what << (horizontal ? ", in a row" : ", in a column");
        }
}

TEST_F(Layout, GroupsAtTheStartInTheCentreAndAtTheEnd) {
    struct Case {
        AlignmentSplit split;
        std::vector<Span> expected;
    } cases[] = {
        {{0, 0}, {{0, 20}, {20, 40}, {40, 60}}},        {{1, 0}, {{70, 90}, {90, 110}, {110, 130}}},
        {{0, 1}, {{140, 160}, {160, 180}, {180, 200}}}, {{2, 3}, {{0, 20}, {90, 110}, {180, 200}}},
        {{0, 3}, {{0, 20}, {20, 40}, {180, 200}}},
    };
    container->isHorizontal = true;
    Add(box, kClassFocusGroup); // takes no place and is not counted
    for (int i = 0; i < 3; i++)
        AddElement(box, Fixed(20), kHigh);
    // The three children take 60 of 200. Split 1, 0 centres them all by (200 - 60) / 2 = 70, and
    // 0, 1 moves them by 140. With 2, 3 each is a group of its own, and the middle one starts at
    // (200 - 20) / 2 = 90.
    for (const Case& c : cases) {
        Send(box, kContainerSetAlignmentSplit, 0, &c.split);
        LayOut(box, 200, 50);
        std::vector<Span> spans = Spans();
        spans.erase(spans.begin());
        EXPECT_EQ(spans, c.expected) << c.split.centre << ", " << c.split.end;
    }
}

TEST_F(Layout, LinesWrap) {
    container->isHorizontal = container->wraps = true;
    container->lineSpacing = 5;
    // The second child is longer than a whole line and gets its own; the last two share the third,
    // as 30 + 60 fits in 100. With heights of 10 and a line spacing of 5, the lines start at 0, 15
    // and 30.
    ZelObject a = AddElement(box, Fixed(60), kHigh);
    ZelObject b = AddElement(box, Fixed(150), kHigh);
    ZelObject c = AddElement(box, Fixed(30), Fixed(20));
    ZelObject d = AddElement(box, Fixed(60), kHigh);
    Element::Of(d)->alignment = 0;
    LayOut(box, 100, 100);
    EXPECT_EQ(PlaceOf(a), (RECT{0, 0, 60, 10}));
    EXPECT_EQ(PlaceOf(b), (RECT{0, 15, 150, 25}));
    EXPECT_EQ(PlaceOf(c), (RECT{0, 30, 30, 50}));
    EXPECT_EQ(PlaceOf(d), (RECT{30, 35, 90, 45})) << "centred across its line";
}

TEST_F(Layout, SpacersTakeThePlaceOfGaps) {
    container->spacing = 4;
    AddElement(box, kHigh, Fixed(10));
    // This spacer replaces the gap of 4 and the next one is ignored, so the second element starts
    // at 10 + 30 = 40.
    Send(Add(box, kClassSpacer), kSpacerSetLength, 30);
    Send(Add(box, kClassSpacer), kSpacerSetLength, 500);
    ZelObject second = AddElement(box, kHigh, Fixed(10));
    ZelObject third = AddElement(box, kHigh, Fixed(10));
    LayOut(box, 100, 200);
    EXPECT_EQ(PlaceOf(second).top, 40);
    EXPECT_EQ(PlaceOf(third).top, 54);
}

TEST_F(Layout, ContainersFitTheirContentAndNest) {
    container->isHorizontal = true;
    container->insets = {3, 4, 5, 6};
    // A column by default, so its width is the widest child plus insets, 50 + 2 = 52, and its
    // height 12 + 13 + 2 = 27. The weighted child takes the rest of the row, 200 - 8 - 52 = 140.
    ZelObject inner = Add(box, kClassContainer);
    Element::Of(inner)->widthMode = Element::Of(inner)->heightMode = kSizeFit;
    Container::Of(inner)->insets = {1, 1, 1, 1};
    AddElement(inner, Fixed(40), Fixed(12));
    AddElement(inner, Fixed(50), Fixed(13));
    ZelObject rest = AddElement(box, Weight(1), {kSizeWeighted, 1});
    LayOut(box, 200, 100);
    EXPECT_EQ(PlaceOf(inner), (RECT{3, 4, 55, 31}));
    EXPECT_EQ(PlaceOf(rest), (RECT{55, 4, 195, 94}));
    Container::Of(inner)->isFrozen = true;
    Send(Send(inner, kContainerGetChild, 0), kElementSetVisible, 0);
    LayOut(box, 200, 100);
    EXPECT_EQ(PlaceOf(inner), (RECT{3, 4, 55, 31})) << "a frozen container stays as it is";
}

TEST_F(Layout, HiddenChildrenTakeNoRoom) {
    container->spacing = 10;
    ZelObject first = AddElement(box, kHigh, Fixed(20));
    ZelObject second = AddElement(box, kHigh, Fixed(20));
    LayOut(box, 100, 100);
    EXPECT_EQ(PlaceOf(second).top, 30);
    Send(first, kElementSetVisible, 0);
    LayOut(box, 100, 100);
    EXPECT_EQ(PlaceOf(second).top, 0);
}

TEST_F(Layout, CellsStackTheirChildren) {
    container->isHorizontal = true;
    ZelObject cell = Add(box, kClassOverlayCell);
    Send(cell, kSetAlignment, 1, 2);
    // The cell becomes as large as its largest child, and the small one is placed within that: 100
    // - 40 = 60 from the left and (60 - 20) / 2 = 20 from the top.
    ZelObject large = AddElement(cell, Fixed(100), Fixed(60));
    ZelObject small = AddElement(cell, Fixed(40), Fixed(20));
    ZelObject next = AddElement(box, Fixed(10), kHigh);
    LayOut(box, 300, 60);
    EXPECT_EQ(PlaceOf(cell), (RECT{0, 0, 100, 60}));
    EXPECT_EQ(PlaceOf(large), (RECT{0, 0, 100, 60}));
    EXPECT_EQ(PlaceOf(small), (RECT{60, 20, 100, 40}));
    EXPECT_EQ(PlaceOf(next).left, 100);
    POINT inside = {70, 30};
    EXPECT_EQ(Send(box, kElementHitTest, 0, &inside), small);
    Send(large, kElementSetVisible, 0);
    POINT beside = {10, 10};
    EXPECT_EQ(Send(box, kElementHitTest, 0, &beside), box.Get()) << "the cell itself is never hit";
}
