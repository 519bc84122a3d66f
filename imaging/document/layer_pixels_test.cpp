/*
 * Checks how the pixels of layers are written, read, shared and cloned, mostly through the zel
 * functions. zelSetLayerBits and zelGetLayerBits take rectangles relative to the layer's corner,
 * and a null buffer turns a write into a fill with the last argument. The pixels lie in a grid of
 * cells; a cell may have no block, a block of one value or a block with rows, and several tests
 * write one way and read another to show which of these a call leaves behind.
 */
#include "imaging/test_objects.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

namespace {

// The same pixels in one piece.
struct Plane {
    int32_t width, height, pixelSize;
    std::vector<uint8_t> bytes = std::vector<uint8_t>(size_t(width) * height * pixelSize);

    uint8_t* At(int32_t x, int32_t y) { return &bytes[(size_t(y) * width + x) * pixelSize]; }
    int32_t Stride() const { return width * pixelSize; }
};

// The buffer starts as zeros and cells without a block leave it so, which matches the zeros in the
// parts of a Plane that no step wrote.
std::vector<uint8_t> AllPixels(ZelLayer* layer, const Plane& like) {
    std::vector<uint8_t> bytes(like.bytes.size());
    zelGetLayerBits(bytes.data(), layer, 0, 0, like.width, like.height, like.Stride());
    return bytes;
}

// Random writes, fills, copies and reads that cross the edges of blocks and of the layer.
TEST(LayerPixels, AgreeWithOnePlane) {
    // The fixed seed gives the same steps in each run, so a failure can be repeated.
    std::mt19937 random(5);
    auto below = [&](int limit) { return static_cast<int32_t>(random() % limit); };
    for (int32_t bits : {8, 16, 24, 32, 48})
        for (int32_t contentKind : {kContentRaster, kContentText}) {
            SCOPED_TRACE(testing::Message() << bits << " bits, kind " << contentKind);
            Plane plane{300, 130, bits / 8};
            auto layer = NewLayer(plane.width, plane.height, bits);
            zelSetLayerProperty(layer, kLayerContentKind, &contentKind, sizeof(contentKind), 0);
            // Blocks of 64 lay 5 by 3 cells over 300 by 130 pixels. The last column is 44 wide and
            // the last row 2 high, so the steps meet cut cells as well as whole ones.
            for (int32_t id : {kLayerBlockWidth, kLayerBlockHeight}) {
                int32_t side = 64;
                zelSetLayerProperty(layer, id, &side, sizeof(side), 0);
            }
            if (contentKind != kContentRaster)
                Find<CLayer>(layer)->EnsureBlocks({0, 0, 200, 100}, 0);

            for (int step = 0; step < 60; ++step) {
                // Left runs from -20 to 319 and top from -10 to 139, and either side may be 0
                // long. A part can therefore hang over an edge, miss the layer or be empty.
                RECT part{below(340) - 20, below(150) - 10, 0, 0};
                part.right = part.left + below(160);
                part.bottom = part.top + below(100);
                RECT inside = Intersect(part, {0, 0, plane.width, plane.height});
                if (step % 3 == 0) {
                    uint32_t value = random() & 0xFFFFFFFF;
                    EXPECT_EQ(zelSetLayerBits(nullptr, layer, part.left, part.top, part.right, part.bottom, 0,
                                              static_cast<int32_t>(value)),
                              0);
                    FillRows(plane.bytes.data() +
                                 (size_t(inside.top) * plane.width + inside.left) * plane.pixelSize,
                             plane.Stride(), WidthOf(inside), HeightOf(inside), bits, value);
                } else {
                    int32_t stride = WidthOf(part) * plane.pixelSize + below(5);
                    // The extra byte keeps data() from being null when the part is empty; a null
                    // buffer would ask for a fill instead of a copy.
                    std::vector<uint8_t> source(size_t(stride) * HeightOf(part) + 1);
                    for (uint8_t& byte : source)
                        byte = static_cast<uint8_t>(random());
                    EXPECT_EQ(zelSetLayerBits(source.data(), layer, part.left, part.top, part.right,
                                              part.bottom, stride, -1),
                              0);
                    // Rows and columns outside the layer are skipped in the source: with part.left
                    // at -20 and 24 bits, each row starts 60 bytes in.
                    for (int32_t y = inside.top; y < inside.bottom; ++y)
                        std::copy_n(source.data() + size_t(y - part.top) * stride +
                                        (inside.left - part.left) * plane.pixelSize,
                                    WidthOf(inside) * plane.pixelSize, plane.At(inside.left, y));
                }
            }
            EXPECT_EQ(AllPixels(layer, plane), plane.bytes);

            // A clone is a layer apart, however either is written.
            HandleGuard clone(zelCloneLayer(layer, 1, nullptr)), second(zelCloneLayer(layer, 1, nullptr));
            zelSetLayerBits(nullptr, layer, 10, 10, 290, 120, 0, 1);
            // At y 70 this visits the second row of cells, at x 0, 64, 128, 192 and 256. Flipping
            // all bits of a byte changes it whatever it was, so one block found is enough for the
            // inequality below.
            for (int32_t x = 0; x < plane.width; x += 64)
                if (BlockRecord* block = zelLockBlock(second, x, 70, nullptr)) {
                    block->data[0] ^= 255;
                    zelUnlockBlock(block, 1);
                }
            EXPECT_EQ(AllPixels(clone, plane), plane.bytes);
            EXPECT_NE(AllPixels(second, plane), plane.bytes);

            // The target is not given blocks of 64 as the first layer was, so the copy cannot rely
            // on both having been set up with the same grid.
            auto copy = NewLayer(plane.width, plane.height, bits);
            EXPECT_EQ(zelCopyLayer(copy, clone, nullptr, nullptr), 0);
            EXPECT_EQ(AllPixels(copy, plane), plane.bytes);
        }
}

TEST(LayerPixels, AFillOfWholeCellsTakesNoPixelMemory) {
    auto layer = NewLayer(600, 300);
    EXPECT_EQ(zelSetLayerBits(nullptr, layer, 0, 0, 600, 300, 0, 0x00FFFFFF), 0);
    const CDataLayer& data = *Find<CLayer>(layer)->Data();
    // 600 by 300 pixels in blocks of 256 make 3 columns and 2 rows.
    ASSERT_EQ(data.CellCount(), 6);
    for (int32_t cell = 0; cell < 6; ++cell)
        EXPECT_TRUE(data.BlockAt(cell)->IsUniform());
    EXPECT_TRUE(AreEqual(data.CellRect(5), {512, 256, 600, 300}));
    // Cells are numbered row by row: column 2 of row 1 is 1 * 3 + 2 = 5. Column 600 is the first
    // one past the edge.
    EXPECT_EQ(data.CellAt(599, 299), 5);
    EXPECT_EQ(data.CellAt(600, 0), kNoCell);
    uint8_t pixel[3] = {};
    // This pixel lies in cell 1 (300 / 256 is 1, 200 / 256 is 0), the cell that is checked again
    // afterwards.
    zelGetLayerBits(pixel, layer, 300, 200, 301, 201, 3);
    EXPECT_THAT(pixel, testing::Each(255));
    EXPECT_TRUE(data.BlockAt(1)->IsUniform()) << "reading makes none either";
}

TEST(LayerPixels, CellsWithoutABlockLeaveTheBufferAlone) {
    auto layer = NewLayer(600, 300, 8);
    std::vector<uint8_t> bytes(600 * 300, 9);
    // Only cell 0 gets a block. The buffer is then set to 1, so that a 9 can only come from the
    // layer and a 1 shows a byte that the read did not touch.
    zelSetLayerBits(bytes.data(), layer, 0, 0, 256, 256, 600, 0);
    std::fill(bytes.begin(), bytes.end(), uint8_t{1});
    zelGetLayerBits(bytes.data(), layer, 0, 0, 600, 300, 600);
    EXPECT_EQ(bytes[0], 9);
    EXPECT_EQ(bytes[256], 1);
    int32_t error = 0;
    // A cell without a block is no error: the answer is null and the error stays 0.
    EXPECT_EQ(zelLockBlock(layer, 256, 0, &error), nullptr);
    EXPECT_EQ(error, 0);
}

TEST(LayerPixels, RowsOfABitmapLayerAreWrittenInPlace) {
    int32_t error = 0;
    HandleGuard layer(zelCreateDibLayer(5, 5, 15, 9, &error));
    auto rows = static_cast<uint8_t*>(zelLockDibLayer(layer));
    ASSERT_TRUE(rows);
    // The layer is 10 by 4 pixels; a row has 30 bytes of pixels and is padded to 32. Pixel 9 of
    // row 3, read below, holds that row's last three bytes, which are 4.
    for (int y = 0; y < 4; ++y)
        std::fill_n(rows + y * 32, 30, static_cast<uint8_t>(y + 1));
    zelUnlockDibLayer(layer);
    uint8_t pixel[3] = {};
    zelGetLayerBits(pixel, layer, 9, 3, 10, 4, 3);
    EXPECT_THAT(pixel, testing::Each(4));
    EXPECT_EQ(zelLockDibLayer(NewLayer(3, 3)), nullptr);
}

TEST(LayerPixels, ABitmapBecomesALayer) {
    std::vector<uint8_t> rows(12 * 3);
    for (size_t i = 0; i < rows.size(); ++i)
        rows[i] = static_cast<uint8_t>(i);
    BitmapLayerRecord bitmap{};
    bitmap.left = 7;
    bitmap.width = bitmap.height = 3;
    bitmap.bitsPerPixel = kPixel24;
    bitmap.visible = 1;
    bitmap.rows = rows.data();
    HandleGuard layer(zelDib2Layer(&bitmap, nullptr));
    uint8_t last[3] = {};
    // Rows of 9 bytes are padded to 12, so the last pixel starts at 2 * 12 + 2 * 3 = 30. The left
    // of 7 plays no part in the coordinates.
    zelGetLayerBits(last, layer, 2, 2, 3, 3, 3);
    EXPECT_THAT(last, testing::ElementsAre(30, 31, 32));
}

// ---- Blocks of callers

BlockRecord* BlockFor(const RECT& rect) {
    // Rows follow each other without padding, so 100 by 100 pixels take 30000 bytes. The caller
    // destroys the block unless a layer takes it.
    BlockRecord* block = zelCreateBlock(int64_t{3} * WidthOf(rect) * HeightOf(rect), kBlockTopDown, nullptr);
    block->rect = rect;
    block->bitsPerPixel = kPixel24;
    block->stride = 3 * WidthOf(rect);
    return block;
}

TEST(InsertBlock, TheFirstOneSetsTheSizeOfAll) {
    auto layer = NewLayer(250, 100);
    int32_t error = 0, width = 0;
    BlockRecord* block = BlockFor({0, 0, 100, 100});
    // Null here means that the cell had no block before. A refusal answers null too, so only the
    // error tells the two apart.
    EXPECT_EQ(zelInsertBlock(block, layer, &error), nullptr);
    zelUnlockBlock(block, 1);
    zelGetLayerProperty(layer, kLayerBlockWidth, &width, sizeof(width), nullptr);
    EXPECT_EQ(width, 100);
    EXPECT_EQ(zelDestroyBlock(block), 0);
    EXPECT_EQ(zelLockBlock(layer, 99, 99, nullptr), block) << "a layer's block was destroyed";
    zelUnlockBlock(block, 0);

    // With cells 100 wide, a block from 50 to 150 would lie across two of them. A refused block is
    // still the caller's to destroy.
    BlockRecord* unfit = BlockFor({50, 0, 150, 100});
    EXPECT_EQ(zelInsertBlock(unfit, layer, &error), nullptr);
    EXPECT_EQ(error, kImagingArgument);
    zelDestroyBlock(unfit);

    // A block for a cell that has one takes its place, and the old one comes back to the caller
    // with its pixels.
    BlockRecord* next = BlockFor({0, 0, 100, 100});
    EXPECT_EQ(zelInsertBlock(next, layer, nullptr), block);
    zelUnlockBlock(next, 1);
    EXPECT_NE(block->data, nullptr);
    zelUnlockBlock(block, 1); // announces to nobody
    zelDestroyBlock(block);
}

TEST(InsertBlock, RefusesRowsThatAreTooShort) {
    auto layer = NewLayer(100, 100, 48);
    // A row of 100 pixels needs 600 bytes at 48 bits, but the block brings rows of 300.
    BlockRecord* block = BlockFor({0, 0, 100, 100});
    int32_t error = 0;
    EXPECT_EQ(zelInsertBlock(block, layer, &error), nullptr);
    EXPECT_EQ(error, kImagingArgument);
    zelDestroyBlock(block);
}

TEST(EnumBlocks, StopsWhenItIsTold) {
    auto layer = NewLayer(600, 300);
    // The fill reaches the first row of cells only, so three of the six cells have a block.
    zelSetLayerBits(nullptr, layer, 0, 0, 600, 256, 0, 0);
    int32_t calls = 0;
    auto visit = [](BlockRecord* block, void* user) {
        EXPECT_NE(block->data, nullptr);
        // Zero ends the walk, which happens when the count becomes 2. The second walk counts on
        // through 3, 4 and 5 and is never stopped.
        return int32_t{++*static_cast<int32_t*>(user) != 2};
    };
    EXPECT_EQ(zelEnumBlocks(layer, visit, &calls), kImagingFailed);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(zelEnumBlocks(layer, visit, &calls), 0);
    EXPECT_EQ(calls, 5);
}

TEST(DataLayer, TellsAllLayersThatShareIt) {
    auto picture = NewPicture();
    auto view = MakeObject<NoticeLog>();
    ZelLayer *first = zelCreateLayer(0, 0, 100, 100, nullptr),
             *second = zelCreateLayer(50, 0, 150, 100, nullptr);
    zelInsertLayer(picture, first, 0);
    zelInsertLayer(picture, second, 0);
    // Written before the view is attached, so this fill is not in the log.
    zelSetLayerBits(nullptr, first, 0, 0, 100, 100, 0, 7);
    Find<CPicture>(picture)->AttachView(view->Handle());
    EXPECT_EQ(zelAttachDataLayer(second, zelGetDataLayer(first), nullptr), 1);
    EXPECT_EQ(zelAttachDataLayer(second, zelGetDataLayer(first), nullptr), 1);

    zelSetLayerBits(nullptr, first, 0, 0, 1, 1, 0, 8);
    // The changed pixel is announced once for each layer, moved by that layer's corner: x 0
    // becomes 50 for the second.
    EXPECT_EQ(view->Take(), "1001(0,0,1,1) 1001(50,0,51,1) ");
    zelDestroyLayer(first);
    uint8_t pixel[3] = {};
    zelGetLayerBits(pixel, second, 0, 0, 1, 1, 3);
    // The low byte of a fill value is the third byte of a 24-bit pixel.
    EXPECT_EQ(pixel[2], 8);
    // The view is declared after the picture and is destroyed before it, so the picture must let
    // go of its handle first.
    Find<CPicture>(picture)->DetachView(view->Handle());
}

TEST(DataLayer, StaysWithTheOthersWhenALayerGetsAnotherSize) {
    auto first = NewLayer(10, 10), second = NewLayer(10, 10);
    zelSetLayerBits(nullptr, first, 0, 0, 10, 10, 0, 7);
    zelAttachDataLayer(second, zelGetDataLayer(first), nullptr);
    const RECT larger{0, 0, 20, 20};
    // The second layer needs a grid of its own now; the 7 in the first must survive the fill with
    // 8.
    zelSetLayerProperty(second, kLayerRect, &larger, sizeof(larger), 0);
    zelSetLayerBits(nullptr, second, 0, 0, 20, 20, 0, 8);
    uint8_t pixels[2][3] = {};
    zelGetLayerBits(pixels[0], first, 9, 9, 10, 10, 3);
    zelGetLayerBits(pixels[1], second, 19, 19, 20, 20, 3);
    EXPECT_EQ(pixels[0][2], 7);
    EXPECT_EQ(pixels[1][2], 8);
}

TEST(DataLayer, JoinsWhatIsPendingInACell) {
    CDataLayer data({600, 300, 256, 256, 24, false, false});
    data.ClearPendingIn({0, 0, 600, 300});
    data.MarkPending({10, 10, 20, 20});
    // The mark is cut at x 256. Cell 0 joins {100, 5, 256, 12} with the mark before it into {10,
    // 5, 256, 20}; cell 1 keeps the rest, still in coordinates of the whole layer.
    data.MarkPending({100, 5, 300, 12});
    EXPECT_TRUE(AreEqual(data.Pending(0), {10, 5, 256, 20}));
    EXPECT_TRUE(AreEqual(data.Pending(1), {256, 5, 300, 12}));
    EXPECT_TRUE(IsEmpty(data.Pending(2)));
    data.ClearPending(0);
    EXPECT_TRUE(IsEmpty(data.Pending(0)));
}

} // namespace
