/*
 * Checks the drawn overlays by their pixels. A layer is put over a black picture, and the box
 * around whatever is not black is compared with the place where the shape belongs. Printed texts
 * and filled rectangles are painted on a test canvas instead, which also serves as the source for
 * turning bitmaps into layers and masks. The last tests cut a part out of a picture and put a
 * document's frame and texts on it and take them off again. Boxes around glyphs get a few pixels
 * of tolerance, while those of plain shapes must match exactly.
 */
#include "app/view/overlays/gdi_renderer.h"

#include "app/shell/pictures/layers.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/pictures/test_pictures.h"
#include "app/view/overlays/bitmap_layers.h"
#include "app/view/overlays/output_pictures.h"
#include "imaging/layers.h"
#include "platform/drawing/test_canvas.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

namespace {

// A COLORREF keeps red in its lowest byte, so 0xFF is red and 0xFF0000 is blue.
constexpr COLORREF kBlack = 0, kRed = 0xFF, kBlue = 0xFF0000, kWhite = 0xFFFFFF;

class Overlays : public PictureTest {
protected:
    static ObjectRef Black(SIZE size) { return WrapImageInPicture(MakeFilledLayer(size, kPixel24, kBlack)); }

    // A layer that cannot be inserted fails the test, but the black picture still comes back and
    // the later checks run on it.
    static ObjectRef OverBlack(SIZE size, ObjectRef layer) {
        ObjectRef picture = Black(size);
        EXPECT_TRUE(InsertLayer(picture, std::move(layer)));
        return picture;
    }

    static COLORREF ColorAt(ZelObject picture, int x, int y) {
        uint8_t pixel[4] = {};
        // The rectangle is one pixel wide and high, since its right and bottom edges are
        // exclusive.
        const LayerBitsRecord bits = {.data = pixel, .rect = {x, y, x + 1, y + 1}, .stride = sizeof pixel};
        Send(picture, kPictureReadBits, 0, &bits);
        // The bytes arrive as blue, green, red and are put together in the order of a COLORREF, so
        // that the result compares directly with the constants above.
        return pixel[0] << 16 | pixel[1] << 8 | pixel[2];
    }

    // Of what is not black in these rows.
    static RECT InkOf(ZelObject picture, int top = 0, int bottom = INT32_MAX) {
        const SIZE size = PictureSize(picture);
        const std::string pixels = PixelsOf(picture);
        RECT ink = {};
        for (size_t i = 0; i < pixels.size(); i++) {
            // Three bytes make a pixel and the rows follow each other without padding. In a
            // picture 40 wide, byte 125 belongs to pixel 41, which is x 1, y 1.
            const POINT at = {static_cast<int>(i / 3 % size.cx), static_cast<int>(i / 3 / size.cx)};
            if (pixels[i] != 0 && at.y >= top && at.y < bottom)
                ink = Unite(ink, RectAt(at, {1, 1}));
        }
        return ink;
    }

    static TextItem Text(std::u16string text, double pointSize, std::u16string_view face = u"Inter") {
        TextItem item;
        item.text = std::move(text);
        item.pointSize = pointSize;
        item.color = kRed;
        // copy() writes no terminator, so it stops one short of the array's end and leaves the
        // last element alone.
        face.copy(item.font.lfFaceName, LF_FACESIZE - 1);
        return item;
    }
};

TEST_F(Overlays, TheBoxOfATextStaysWhileItsLinesAreAligned) {
    TextItem item = Text(u"HHHHHHHH\nH", 30);
    const SIZE box = CGdiRenderer::MeasureTextItem(item, 1);
    // The second line is one of eight equal letters wide. Its middle therefore lies at 1/16 of the
    // box when set left, at 8/16 when centred and at 15/16 when set right.
    for (const auto& [alignment, middle] : {std::pair{kTextLeft, 1}, {kTextCentred, 8}, {kTextRight, 15}}) {
        item.alignment = alignment;
        const ObjectRef picture = OverBlack({400, 200}, CGdiRenderer::RenderTextItem(item, 1));
        const RECT first = InkOf(picture, 0, box.cy / 2), second = InkOf(picture, box.cy / 2);
        // The long first line fills the box, so its ink must reach both edges whatever the
        // alignment.
        EXPECT_NEAR(first.left, 0, 5);
        EXPECT_NEAR(first.right, box.cx, 5);
        EXPECT_NEAR((second.left + second.right) / 2, box.cx * middle / 16, 2) << alignment;
        EXPECT_EQ(ColorAt(picture, second.left + 2, second.top + 5), kRed);
    }
}

TEST_F(Overlays, ATextGrowsWithTheZoomAndRunsDownWithAnAt) {
    const SIZE box = CGdiRenderer::MeasureTextItem(Text(u"Hills and a lake", 100), 1);
    EXPECT_NEAR(CGdiRenderer::MeasureTextItem(Text(u"Hills and a lake", 100), 0.035).cx, box.cx * 0.035, 1);

    const TextItem upright = Text(u"Hills and a lake", 100, u"@Inter");
    // A face name with a leading @ turns the line downwards, so the height of the box equals the
    // width of the same text set across.
    EXPECT_EQ(CGdiRenderer::MeasureTextItem(upright, 1).cy, box.cx);
    const RECT ink = InkOf(OverBlack({200, 1200}, CGdiRenderer::RenderTextItem(upright, 1)));
    EXPECT_NEAR(HeightOf(ink), box.cx, 30);
    EXPECT_GT(WidthOf(ink), box.cy / 2);
}

TEST_F(Overlays, AClippedTextIsThatPartOfTheWholeOneAcrossTheBands) {
    const TextItem item = Text(u"MWMWMWMWMWMW", 500);
    // The clip begins far from the text's origin. This shows that the part is placed by its offset
    // in the whole text and comes back starting at (0, 0).
    const RECT clip = {6000, 400, 6400, 640};
    const ObjectRef whole =
        OverBlack(CGdiRenderer::MeasureTextItem(item, 1), CGdiRenderer::RenderTextItem(item, 1));
    const ObjectRef part = OverBlack({400, 240}, CGdiRenderer::RenderTextItem(item, 1, &clip));
    // Without this, two pictures that are both black would pass the comparison below.
    EXPECT_FALSE(IsEmpty(InkOf(part)));
    EXPECT_LT(MeanDifference(PixelsOf(SharePicture(whole, clip)), PixelsOf(part)), 0.1);
}

TEST_F(Overlays, APrintedTextMovesWithTheOffsetsAndEndsAtItsClip) {
    const TestCanvas page(100, -100, 32);
    // Only the font and the format are taken from this item; the text to print is given in the
    // spec, so an empty one will do.
    const TextItemStyle style(Text(u"", 45), 1);
    GpSolidFill* black = nullptr;
    GdipCreateSolidFill(0xFF000000, &black);
    // A quarter of an inch is 20 pixels: the clip comes to lie from 30, 10 to 50, 60.
    const PrintTextSpec spec = {page.context,
                                {1000, 1000, 1100, 1100},
                                {80, 80},
                                {16, 0},
                                {1010, 1010, 1030, 1060},
                                u"██",
                                style.font,
                                1000,
                                1000,
                                style.format,
                                black};
    EXPECT_EQ(CGdiRenderer::DrawTextItem(spec), Ok);
    // Columns 29 and 50 lie just outside the moved clip, 30 and 49 just inside. The solid blocks
    // of the text leave no gaps there that could be taken for a clipped edge.
    for (const auto& [x, color] : {std::pair{29, kWhite}, {30, kBlack}, {49, kBlack}, {50, kWhite}})
        EXPECT_EQ(GetPixel(page.context, x, 40), color) << x;
    EXPECT_EQ(CGdiRenderer::DrawTextItem({}), InvalidParameter);
    GdipDeleteBrush(black);
}

TEST_F(Overlays, SeamsOutlinesAndHolesLieWhereTheyAreAskedFor) {
    // The output begins at (100, 100), so the seam comes to x 20 over all 40 rows and the control
    // point to (20, 20).
    const POINT seam[] = {{120, 100}, {120, 140}}, points[] = {{120, 120}};
    SeamMaskSpec spec = {{110, 105, 130, 135}, {100, 100, 140, 140}, kRed, seam, {}, points, true};
    const ObjectRef seams = OverBlack({40, 40}, CGdiRenderer::RenderSeamMask(spec));
    // The width of the ink comes from the square, 17 to 23 around x 20, and its height from the
    // seam. The outline of the area would begin at x 10, so it must be missing here.
    EXPECT_TRUE(AreEqual(InkOf(seams), {17, 0, 23, 40}));
    EXPECT_EQ(ColorAt(seams, 17, 20), kRed);
    // One pixel further in, the square is white: only its border has the colour of the spec.
    EXPECT_EQ(ColorAt(seams, 18, 20), kWhite);

    spec.showsSeams = false;
    const ObjectRef outline = OverBlack({40, 40}, CGdiRenderer::RenderSeamMask(spec));
    EXPECT_TRUE(AreEqual(InkOf(outline), {10, 5, 30, 35}));
    // The seam and the point are still in the spec, yet the middle stays black, as only the
    // outline is drawn.
    EXPECT_EQ(ColorAt(outline, 20, 20), kBlack);

    // Holes count from the layer's own corner, and `output` gives only the size. The part left of
    // 0 falls away, and columns 0 to 9 are cut out.
    const RECT holes[] = {{-5, 0, 10, 40}};
    EXPECT_TRUE(AreEqual(InkOf(OverBlack({40, 40}, CGdiRenderer::RenderRectMask(holes, spec.output))),
                         {10, 0, 40, 40}));
}

TEST_F(Overlays, FilledRectanglesBecomeLayersAndMasksTheRightWayUp) {
    constexpr SIZE kSize = {5, 4};
    TestCanvas canvas(kSize.cx, kSize.cy, 24);
    canvas.Clear(kBlack);
    GpSolidFill* white = nullptr;
    GdipCreateSolidFill(0xFFFFFFFF, &white);
    // The last rectangle has its edges reversed and must paint nothing. The other two form a
    // lopsided shape, so a picture turned upside down or mirrored would not match.
    const RECT rectangles[] = {{1, 0, 3, 1}, {3, 1, 4, 2}, {5, 4, 0, 0}}, ink = {1, 0, 4, 2};
    EXPECT_EQ(CGdiRenderer::FillRectangles(canvas.context, rectangles, white), Ok);
    GdipDeleteBrush(white);
    EXPECT_EQ(canvas.Picture(), "#..##\n###.#\n#####\n#####\n");

    // A DIB in one block, with the rows right behind the header. Five pixels of three bytes are
    // 15, which rounds up to 16 because rows end on a multiple of four.
    struct {
        BITMAPINFOHEADER header;
        uint8_t rows[kSize.cy][16];
    } dib = {};
    // Starting at the last row with a negative stride stores the picture from the bottom up.
    ASSERT_TRUE(CopyBitmapBits(canvas.context, canvas.bitmap, dib.rows[kSize.cy - 1], &dib.header, -16));
    // The sign of the height tells the order of the rows, so it has to be turned to fit the way
    // they were just stored.
    dib.header.biHeight = -dib.header.biHeight;
    // A mask has no colour of its own. Laid on a white layer it shows white where it lets through,
    // so masks and plain layers can share the same expectations.
    const auto whiteThrough = [&](ObjectRef mask) {
        return WithMask(MakeFilledLayer(kSize, kPixel24, kWhite), std::move(mask));
    };
    ObjectRef layers[] = {LayerFromBitmap(canvas.context, canvas.bitmap, kPixel24), LayerFromDib(&dib.header),
                          whiteThrough(LayerFromBitmap(canvas.context, canvas.bitmap, kPixel8)),
                          whiteThrough(MaskLayerFromBitmap(canvas.context, canvas.bitmap)),
                          whiteThrough(MaskLayerFromDib(&dib.header))};
    for (ObjectRef& layer : layers) {
        const ObjectRef picture = OverBlack(kSize, std::move(layer));
        EXPECT_TRUE(AreEqual(InkOf(picture), ink)) << &layer - layers;
        // Grey down to 251 passes, as a mask need not reach full white. The index printed tells
        // which of the conversions failed.
        EXPECT_GE(ColorAt(picture, 3, 1), 0xFBFBFBu) << &layer - layers;
    }
    EXPECT_FALSE(MaskLayerFromBitmap(canvas.context, nullptr));
}

TEST_F(Overlays, NothingFromBeyondAPartShowsInAReducedView) {
    // The part is 55 pixels each way, which gives exactly 22 at a scale of 2 to 5.
    constexpr RECT kPart = {21, 21, 76, 76};
    ObjectRef layer = MakeFilledLayer({100, 100}, kPixel24, kBlack);
    FillLayer(layer, kPart, kWhite);
    const ObjectRef part = SharePicture(WrapImageInPicture(std::move(layer)), kPart);
    const OwnedLayer reduced(
        zelMergeLayers(Send(part, kPictureGetHandle), 2, 5, nullptr, nullptr, 1, nullptr));
    std::vector<uint8_t> pixels(size_t{3} * 22 * 22);
    EXPECT_TRUE(ReadPixels(reduced, {0, 0, 22, 22}, pixels.data(), 3 * 22));
    // The black around the part is still in the shared data, so a single value below 255 means
    // that it was mixed into an edge.
    EXPECT_EQ(std::ranges::min(pixels), 255);
}

TEST_F(Overlays, FrameAndTextsComeOntoAPictureAndGoAgain) {
    CResultDoc document;
    document.SetFrameStyle(1);
    document.SetFrameColor(kBlue);
    document.SetFrameMargins({10, 20, 30, 40});
    // An item with the placeholder text gets no layer, which leaves three: the picture, the frame
    // and the H.
    document.AddItem(Text(GetSkinString(kStringPlaceholderText), 20));
    TextItem text = Text(u"H", 100);
    text.x = text.y = 300;
    document.AddItem(text);

    const ObjectRef original = Black({1000, 1000});
    const ObjectRef picture = SharePicture(original, {50, 50, 950, 950});
    AddFrameLayer(picture, document);
    AddTextLayers(picture, document);
    EXPECT_EQ(Send(picture, kPictureGetLayerCount), 3);
    // What the margins leave of 900 by 900: 900 - 30 = 870 on the right and 900 - 40 = 860 at the
    // bottom.
    const ObjectRef inside = SharePicture(picture, {10, 20, 870, 860});
    const RECT ink = InkOf(inside);
    // Inside the frame the text moves from 300, 300 to 290, 280, and its ink must not leave the
    // measured box.
    EXPECT_TRUE(AreEqual(Intersect(ink, RectAt({290, 280}, CGdiRenderer::MeasureTextItem(text, 1))), ink));
    EXPECT_FALSE(IsEmpty(ink));
    // The pixels of each band that lie next to the inside.
    for (const POINT at : {POINT{9, 450}, {450, 19}, {870, 450}, {450, 860}})
        EXPECT_EQ(ColorAt(picture, at.x, at.y), kBlue);

    RemoveUpperLayers(picture);
    EXPECT_TRUE(IsEmpty(InkOf(picture)));
    // The part shares the pixels of the original, so this shows that the layers never painted into
    // them.
    EXPECT_TRUE(IsEmpty(InkOf(original)));
}

} // namespace
