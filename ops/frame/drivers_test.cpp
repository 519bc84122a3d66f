/*
 * Checks the drivers that walk layers: the order of their reports and questions, empty cells and
 * masks, the margins of tiles, and the exported drivers that take plain callbacks. The callbacks
 * at the top copy or invert pixels, so the expected result is the source or its negative, and they
 * note in Calls what they were given. The drivers are run by tests that check results and notes
 * and, as rows of a table, by the shared EveryOperation suite.
 */
#include "ops/adjust/adjust.h"
#include "ops/frame/tile_walk.h"
#include "ops/test_operations.h"

namespace {

Pixels ViewOf(const BlockRecord* block) {
    return {block->data, block->rect, PixelSizeOf(block->bitsPerPixel), block->stride};
}

// What callbacks were given.
struct Calls {
    int32_t margin = 2;
    std::vector<Samples> rects;
    Samples strides;
};

// The source's rectangle may be larger than the destination's. The vectors grow without a lock, so
// the driver must not let calls overlap.
int32_t CopyBlock(BlockRecord* destination, BlockRecord* source, int32_t, void* user) {
    ViewOf(destination).CopyFrom(ViewOf(source));
    static_cast<Calls*>(user)->rects.push_back(EdgesOf(source->rect));
    static_cast<Calls*>(user)->strides.push_back(destination->stride);
    return 1;
}

int32_t ReadBlock(BlockRecord* destination, ZelLayer* source, int32_t, void* user) {
    ReadPixels(source, ViewOf(destination));
    static_cast<Calls*>(user)->strides.push_back(destination->stride);
    return 1;
}

// Says only once where its results are.
int32_t InvertTile(uint8_t* source, uint8_t* destination, const RECT* fetched, const RECT*, int32_t bits,
                   int32_t* resultInSource, void* user) {
    // Takes the tile as one run of bytes, so it holds only for rows without padding.
    std::transform(source, source + WidthOf(*fetched) * HeightOf(*fetched) * bits / 8, destination,
                   std::bit_not());
    auto& rects = static_cast<Calls*>(user)->rects;
    // `rects` is empty only in the first call, so the push has to come after this test.
    if (rects.empty())
        *resultInSource = 0;
    rects.push_back(EdgesOf(*fetched));
    return 1;
}

template <class Driver, class Callback>
OperationRow DriverRow(std::string name, Driver driver, Callback callback) {
    return RowOf(name, kAnyFormat,
                 [=](ZelLayer* layer, FilterProgress* progress, int32_t*) {
                     // Each run gets its own notes and context, so its count of blocks starts from
                     // 0 again.
                     Calls calls;
                     FilterProcContext context{progress, 0, 1000, &calls};
                     return driver(layer, callback, &context, 1);
                 })
        .With(&OperationRow::hasErrorPointer, false);
}

ZelLayer* InvertByTiles(ZelLayer* layer, FilterProgress* progress, int32_t*) {
    Calls calls;
    const NeighbourhoodParams params{progress, 0, 1, 2, InvertTile, &calls};
    return ZopProc_PixelCorrelation_Layer(layer, &params);
}

ZelLayer* CopyByLargeTiles(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        CheckLayer(layer);
        return FilterTiles(layer, progress, {3, 3}, Masking::kFilter, [](const Tile& tile) {
            tile.progress.CheckCancel();
            return tile.source;
        });
    });
}

} // namespace

TEST(BlockWalk, CallsBackAsIfBlocksWereDoneOneByOne) {
    const OwnedLayer layer = NoiseLayer({0, 0, 40, 10}, kPixel24, 1, {2, 2});
    for (Order order : {Order::kAnyCore, Order::kInTurn}) {
        Listener listener(100, 300);
        EXPECT_EQ(Image(MapPixels(layer, {&listener, order}, [](const Pixels&) {})), Image(layer));
        // Blocks of 2 by 2 make 20 columns and 5 rows, and each row asks at columns 0 and 15.
        EXPECT_EQ(listener.questions, 2 * 5);
        ASSERT_EQ(listener.positions.size(), 100u);
        // Of 200 steps from 100 on, block 1 of 100 ends at 102, block 71 at 242 and the last at
        // 300. Block 71 lies in the second batch of 64.
        EXPECT_THAT((Samples{listener.positions[0], listener.positions[70], listener.positions[99]}),
                    ElementsAre(102, 242, 300));
    }
}

TEST(BlockWalk, ACancelFromTheStartLetsNoWorkRun) {
    Listener listener;
    listener.cancelsAt = 1;
    EXPECT_THROW(MapPixels(NoiseLayer({0, 0, 40, 40}, 8), {&listener}, [](const Pixels&) { FAIL(); }),
                 CodedError);
}

TEST(BlockWalk, EmptyCellsStayEmptyAndTheirMaskCoversOnlyWherePixelsAre) {
    const OwnedLayer layer = BlankLayer({0, 0, 4, 1}, kPixel8, {2, 1});
    Expect(FillPixels(layer, {0, 0, 2, 1}, 0x55));
    AttachEmptyMask(layer);
    const OwnedLayer negative = Made(zopNegative(layer, nullptr, nullptr));
    // Had the empty cell been inverted as black, the last two would be 0xFF.
    EXPECT_THAT(Image(negative).samples, ElementsAre(0xAA, 0xAA, 0, 0));
    // The zeros above could also come from a block of zeros, so this makes sure that there is
    // none.
    EXPECT_FALSE(HasBlockAt(negative, {2, 0}));
    EXPECT_THAT(Image(CoverageOf(layer)).samples, ElementsAre(255, 255, 0, 0));
}

TEST(BlockWalk, DrawsFromAnywhereInLayerAndMask) {
    const OwnedLayer layer = WithNoiseMask(NoiseLayer({3, 3, 53, 43}, kPixel48));
    const auto shift = [](const Pixels& block, const LayerReader& source) {
        // The pixel at x, y comes from x + 7, y - 5. The margin of 7 just suffices: moved by -7,
        // the right edge of what was fetched meets the block's.
        block.CopyFrom(source.FetchPadded(Inflated(block.rect, 7, 7)).MovedBy(-7, 5));
    };
    const auto shifted = [](const Image& image) {
        return Image(50, 40, image.bits,
                     [&](int32_t x, int32_t y, int32_t c) { return image(x + 7, y - 5, c); });
    };
    const OwnedLayer result = DrawBlocks(layer, {}, shift, Masking::kFilter);
    EXPECT_EQ(Image(result), shifted(Image(layer)));
    EXPECT_EQ(Image(MaskOf(result)), shifted(Image(MaskOf(layer))));
}

TEST(TileWalk, GivesEachTileItsMarginsAndItsShareOfTheProgress) {
    const OwnedLayer layer = WithNoiseMask(NoiseLayer({0, 0, 3200, 3}, kPixel24, 1, {256, 256}));
    Listener listener;
    std::vector<Samples> seen;
    const OwnedLayer result = FilterTiles(layer, &listener, {1, 2}, Masking::kFilter, [&](const Tile& tile) {
        seen.push_back({tile.source.rect.left, tile.source.rect.right, tile.source.pixelSize,
                        tile.progress.Start(), tile.progress.End()});
        tile.destination.CopyFrom(tile.source);
        return tile.destination;
    });
    // Tiles meet at 1600, and their sources reach 1 before and 2 after, though not past the layer.
    // Each tile has half of the progress, shared equally by its pixels and its mask.
    EXPECT_THAT(seen, ElementsAre(Samples{0, 1602, 3, 0, 25}, Samples{0, 1602, 1, 25, 50},
                                  Samples{1599, 3200, 3, 50, 75}, Samples{1599, 3200, 1, 75, 100}));
    EXPECT_TRUE(Image(result) == Image(layer) && Image(MaskOf(result)) == Image(MaskOf(layer)));
}

TEST(ExportedDrivers, GiveTheirSourcesAndStridesAndCountOn) {
    const OwnedLayer layer = WithNoiseMask(NoiseLayer({9, 9, 34, 19}, kPixel24));
    Listener listener;
    Calls calls;
    FilterProcContext context{&listener, 0, 6, &calls};
    // The braces evaluate from left to right, so the notes come driver by driver.
    for (ZelLayer* made : {ZopProc_PixelUnCorrelation_Layer(layer, CopyBlock, &context, 0),
                           ZopProc_VelyPixelUnCorrelation_Layer(layer, CopyBlock, &context, 0),
                           ZopProc_BlockProcess_Layer(layer, ReadBlock, &context, 1)}) {
        const OwnedLayer result = Made(made);
        EXPECT_EQ(Image(result), Image(layer));
        EXPECT_EQ(Image(MaskOf(result)), Image(MaskOf(layer)));
    }
    EXPECT_THAT(calls.rects, ElementsAre(Samples{0, 0, 19, 10}, Samples{19, 0, 25, 10}, Samples{0, 0, 21, 10},
                                         Samples{17, 0, 25, 10}));
    // Rows of 57 and 18 bytes are padded to 60 and 20 for CopyBlock. ReadBlock gets them without
    // padding, and each block's mask, of 19 and 6 bytes, right after its pixels.
    EXPECT_THAT(calls.strides, ElementsAre(60, 20, 60, 20, 57, 19, 18, 6));
    // The drivers share the context, so their two blocks each count on to 6: 1 of 6 is 16, 2 of 6
    // is 33.
    EXPECT_THAT(listener.positions, ElementsAre(16, 33, 50, 66, 83, 100));
}

TEST(ExportedDrivers, TheNeighbourhoodDriverRemembersWhereResultsAre) {
    const OwnedLayer layer = WithNoiseMask(NoiseLayer({0, 0, 25, 10}, kPixel24));
    // InvertTile clears its flag just once, so later calls come out right only if the driver keeps
    // the answer.
    const OwnedLayer result = Made(InvertByTiles(layer, nullptr, nullptr));
    EXPECT_EQ(Image(result), ImageOf(zopNegative(layer, nullptr, nullptr)));
    EXPECT_EQ(Image(MaskOf(result)), ImageOf(zopNegative(MaskOf(layer), nullptr, nullptr)));
}

TEST(ExportedDrivers, ACallbackThatFailsOrThrowsGivesNoLayer) {
    const OwnedLayer layer = NoiseLayer({0, 0, 25, 10}, kPixel24);
    // There is no user data, so neither callback may use its last argument.
    FilterProcContext context{};
    const LayerBlockCallback fails = [](BlockRecord*, ZelLayer*, int32_t, void*) { return 0; };
    const LayerBlockCallback throws = [](BlockRecord*, ZelLayer*, int32_t, void*) -> int32_t {
        throw CodedError(2);
    };
    EXPECT_EQ(ZopProc_PixelProcess_Layer(layer, fails, &context, 0), nullptr);
    EXPECT_EQ(ZopProc_PixelProcess_Layer(layer, throws, &context, 0), nullptr);
}

INSTANTIATE_TEST_SUITE_P(
    Drivers, EveryOperation,
    testing::ValuesIn(std::vector<OperationRow>{
        DriverRow("OwnBlocks", ZopProc_PixelUnCorrelation_Layer, CopyBlock),
        DriverRow("GrownBlocks", ZopProc_VelyPixelUnCorrelation_Layer, CopyBlock),
        DriverRow("WholeLayer", ZopProc_PixelProcess_Layer, ReadBlock),
        RowOf("Neighbourhoods", kAnyFormat, InvertByTiles).With(&OperationRow::hasErrorPointer, false),
        RowOf("LargeTiles", kAnyFormat, CopyByLargeTiles),
    }),
    NameOfRow);
