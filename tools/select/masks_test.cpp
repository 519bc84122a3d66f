// The masks of colours and of shapes, and the live wire, without a tool.
#include "tools/select/color_masks.h"
#include "tools/select/live_wire.h"
#include "tools/select/shape_masks.h"
#include "tools/select/test_selecting.h"

#include <random>

namespace {

using namespace tools;
using Masks = SelectingTest;

// Pixel by pixel.
std::vector<uint8_t> Reachable(SIZE size, POINT seed, const Inside& isOpen) {
    std::vector<uint8_t> reached(size.cx * size.cy);
    // A stack instead of recursion, which could go as deep as the area has pixels.
    for (std::vector<POINT> next = {seed}; !next.empty();) {
        const auto [x, y] = next.back();
        next.pop_back();
        // The bounds come first, because neighbours are pushed unchecked. The exchange lets a
        // pixel pass once, which ends the loop, and leaves the 255 of a selected pixel.
        if (Contains(RectAt({}, size), {x, y}) && isOpen(x, y) &&
            !std::exchange(reached[y * size.cx + x], 255))
            next.insert(next.end(), {{x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}});
    }
    return reached;
}

TEST_F(Masks, AFloodReachesWhatAWalkReaches) {
    std::mt19937 random(1);
    for (const SIZE size : {SIZE{530, 300}, SIZE{1, 40}, SIZE{40, 1}, SIZE{257, 257}}) {
        std::vector<uint8_t> levels(size.cx * size.cy);
        std::ranges::generate(levels, [&] { return random() % 100 < 63 ? 10 : 20; }); // a maze
        const auto level = [&](int x, int y) { return levels[y * size.cx + x]; };
        const RECT rect = RectAt({-7, 30}, size);
        const ObjectRef layer = NewTestLayer(rect, level, kPixel8);
        for (const POINT seed : {POINT{0, 0},
                                 {size.cx - 1, size.cy - 1},
                                 {size.cx / 2, size.cy / 2},
                                 {size.cx / 3, 0},
                                 {0, size.cy / 3}}) {
            // The levels 10 and 20 differ by 10, so a tolerance of 9 keeps the flood on the level
            // of the seed, whichever it is; 10 would let it fill the layer.
            const LooseLayer mask = FloodFillMask(
                {Send(layer, kLayerGetHandle), rect, {rect.left + seed.x, rect.top + seed.y}, {9, 9, 9}});
            EXPECT_TRUE(PixelsOf(mask, rect) == Reachable(size, seed, [&](int x, int y) {
                            return level(x, y) == level(seed.x, seed.y);
                        }));
        }
    }
}

TEST_F(Masks, ColoursAreComparedByChannelAndCoverage) {
    // Two pixels: the seed and its neighbour.
    const struct {
        int32_t depth;
        // By byte: three for a pixel of kPixel24, two for kPixel16, six for kPixel48. Where a
        // channel has two bytes, the first ones differ and still match at tolerance 0, so only the
        // second counts. Without coverage the layer gets no mask.
        std::vector<uint8_t> pixels, coverage;
        // The first belongs to the last channel of a kPixel24 pixel and the third to its first.
        // The limit itself still matches: a difference of 10 passes at 10 and fails at 9.
        Tolerances tolerances;
        // They part for the grey levels 5 and 15 with tolerances 0, 99 and 10, which only the
        // match accepts. In the last case 5 and 250 go together, because the seed has coverage 0
        // and only the difference of 10 in coverage counts.
        bool floods, matches;
    } cases[] = {
        {kPixel24, {5, 5, 5, 5, 5, 15}, {}, {10, 0, 0}, true, true},
        {kPixel24, {5, 5, 5, 5, 5, 15}, {}, {9, 99, 99}, false, false},
        {kPixel24, {5, 5, 5, 15, 5, 5}, {}, {0, 0, 10}, true, true},
        {kPixel8, {5, 15}, {}, {0, 99, 10}, false, true},
        {kPixel16, {0, 5, 255, 5}, {}, {0, 0, 0}, true, true},
        {kPixel48, {0, 5, 0, 5, 0, 5, 99, 5, 99, 15, 99, 5}, {}, {0, 10, 0}, true, true},
        {kPixel48, {0, 5, 0, 5, 0, 5, 99, 5, 99, 15, 99, 5}, {}, {99, 9, 99}, false, false},
        {kPixel8, {5, 5}, {200, 190}, {99, 9, 99}, false, false},
        {kPixel8, {5, 250}, {0, 10}, {10, 10, 10}, true, true},
    };
    const RECT rect = {0, 0, 2, 1};
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        const LooseLayer layer = NewFilledLayer(rect, each.depth, 0);
        SetPixelsOf(layer, rect, each.pixels);
        if (!each.coverage.empty())
            SetPixelsOf(AttachNewMask(layer, 0), rect, each.coverage);
        const ColorSearch search = {layer, rect, {0, 0}, each.tolerances};
        // The mask holds the seed alone or both pixels, so its width is 1 or 2.
        EXPECT_EQ(WidthOf(RectOf(FloodFillMask(search))), 1 + each.floods);
        EXPECT_EQ(WidthOf(RectOf(ColorMatchMask(search))), 1 + each.matches);
    }
}

TEST_F(Masks, LargeShapesHaveNoSeams) {
    const RECT box = {10, 20, 1210, 1220};
    const POINT triangle[] = {{10, 20}, {1210, 20}, {10, 1220}};
    const auto belowDiagonal = [](double x, double y) { return x + y - 1200; };
    const auto outsideCircle = [](double x, double y) { return std::hypot(x - 600, y - 600) - 600; };
    const auto expectShape = [&](const LooseLayer& mask, auto distance) {
        ASSERT_TRUE(AreEqual(RectOf(mask), box));
        const std::vector<uint8_t> values = PixelsOf(mask, box);
        // Pixels within 1 of the border are left out, since they may be partly covered. For the
        // triangle the first pixel gives 0.5 + 0.5 - 1200 = -1199, which is inside and must be
        // 255.
        int wrong = 0;
        for (int y = 0; y < 1200; y++)
            for (int x = 0; x < 1200; x++)
                if (const double outside = distance(x + 0.5, y + 0.5); std::abs(outside) > 1)
                    wrong += values[y * 1200 + x] != (outside < 0 ? 255 : 0);
        EXPECT_EQ(wrong, 0);
    };
    expectShape(PointsToMaskLayer(triangle), belowDiagonal);
    expectShape(OutlineToMaskLayer(triangle), belowDiagonal);
    expectShape(CreateFigureMask(box, {.isEllipse = true}), outsideCircle);
}

TEST_F(Masks, AreasThatAnOutlineGoesRoundTwiceAreOutside) {
    // The lines cross in this order of corners, so they go twice round the middle at (50, 50) and
    // once round the spike at (50, 20).
    const POINT star[] = {{50, 0}, {80, 90}, {0, 35}, {100, 35}, {20, 90}};
    for (const LooseLayer& mask : {PointsToMaskLayer(star), OutlineToMaskLayer(star)}) {
        EXPECT_EQ(PixelsOf(mask, RectAt({50, 50}, {1, 1}))[0], 0);
        EXPECT_EQ(PixelsOf(mask, RectAt({50, 20}, {1, 1}))[0], 255);
    }
}

TEST_F(Masks, TheWireClingsToAnEdgeAndIsStraightWithoutOne) {
    // Between 55 and 65, well within the 10 pixels that the wire may stray, and close to 60 at
    // both ends of the wire.
    const auto edgeAt = [](int x) { return 60 + 5 * std::sin(x / 12.0); };
    Start(NewTestPicture(300, 200, [&](int x, int y) { // only the green channel has it
        return 0x500050 | static_cast<int>(40 + 160 * std::clamp((y - edgeAt(x)) / 2 + 0.5, 0.0, 1.0)) << 8;
    }));
    EdgeMap edges(Site::OfControl(control));
    const Path wire = FindEdgePath(edges, {38, 60}, {264, 60});
    // From 38 to 264 there are 227 columns, and a step passes on by one at most.
    ASSERT_GE(wire.size(), 227u);
    for (const POINT& point : wire)
        EXPECT_NEAR(point.y, edgeAt(point.x), 2);

    // Backwards and far below the edge: 99 diagonal steps make 100 points.
    const Path straight = FindEdgePath(edges, {299, 199}, {200, 100});
    EXPECT_EQ(straight.size(), 100u);
    EXPECT_FALSE(ChooseAutoAnchor(edges, straight));
    EXPECT_TRUE(FindEdgePath(edges, {200, 100}, {200, 100}).empty());
    EXPECT_TRUE(FindEdgePath(edges, {200, 100}, {300, 100}).empty());
}

} // namespace
