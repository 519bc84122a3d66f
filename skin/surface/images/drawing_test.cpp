// Canvases in image sets, image sets in a paint list, and texts that a surface measures and renders.
#include "skin/surface/images/image_set.h"
#include "skin/surface/images/test_images.h"
#include "skin/surface/images/test_pictures.h"
#include "skin/surface/images/text/string_object.h"
#include "skin/surface/images/text/text_block.h"

namespace {

using testing::ElementsAre;

// Stands for a window: it keeps what is handed to it, and its texts are ten pixels a letter.
struct FakeSurface : ZelClass<FakeSurface, Tag("surf")> {
    // Each character is the first colour byte of a pixel, so a plain canvas shows up as a letter.
    // A dot was never painted.
    std::vector<std::string> rows = std::vector<std::string>(40, std::string(60, '.'));
    int blits = 0;
    int measurements = 0;
    int renderings = 0;

    Word Handle(const Call& call) {
        switch (call.message) {
        case kSurfaceBlit: {
            const BlitRecord& blit = *call.B(kSurfaceBlit);
            blits++;
            SpanRows pixels(*blit.span, 3, blit.size->cx);
            for (int y = 0; y < blit.size->cy; y++)
                for (int x = 0; x < blit.size->cx; x++)
                    if (blit.origin->x + x < 60 && blit.origin->y + y < 40)
                        rows[blit.origin->y + y][blit.origin->x + x] =
                            static_cast<char>(pixels.Row(y)[3 * x]);
            return 1;
        }
        case kSurfaceSetTextStyle: {
            const TextStyleRequest* style = call.B(kSurfaceSetTextStyle);
            // The second number is the width of the whole text in one line: 120 for twelve
            // letters.
            if (style->widths)
                *style->widths = {10, 10 * Send(style->text, kTextGetLength)};
            return 1;
        }
        case kSurfaceMeasureText: {
            measurements++;
            SIZE& size = *call.A(kSurfaceMeasureText);
            const LONG length = 10 * Send(call.B(kSurfaceMeasureText), kTextGetLength);
            // On the way in cx is the width there is, and it must not be 0. The lines are rounded
            // up: 120 in 60 takes (120 + 59) / 60 = 2 lines, 24 high.
            size = {std::min(length, size.cx), 12 * ((length + size.cx - 1) / size.cx)};
            return 1;
        }
        case kSurfaceRenderText:
            renderings++;
            return 1;
        }
        return 0;
    }
};

// An element in that window.
struct FakeElement : ZelClass<FakeElement, Tag("fake")> {
    // Made together with the element, so the surface class has to be registered before an element
    // is created.
    ObjectRef surface = ObjectRef::New(Tag("surf"));
    int layoutChanges = 0;

    Word Handle(const Call& call) {
        switch (call.message) {
        case kElementGetRoot:
            // The element is its own root, so one object answers for the whole way from an element
            // to its surface.
            return self;
        case kRootGetSurface:
            return surface.Get();
        case kElementLayoutChanged:
            return ++layoutChanges;
        case kTextGetLineBreak:
            return 3;
        }
        return 0;
    }
};

class Drawing : public ImagesTest {
protected:
    Drawing() {
        FakeSurface::Register(0);
        FakeElement::Register(0);
        element = ObjectRef::New(Tag("fake"));
        // A plain pointer; the element holds the reference that keeps the surface alive.
        surface = FakeSurface::Of(FakeElement::Of(element)->surface);
    }
    ~Drawing() override {
        // The element goes first, and its surface with it, while both classes are still
        // registered.
        element.Reset();
        FakeSurface::Unregister();
        FakeElement::Unregister();
    }

    static ObjectRef SetAt(RECT r, const std::vector<ObjectRef>& canvases) {
        ObjectRef set = LookOf(canvases);
        Place(set, r);
        return set;
    }
    void Paint(std::initializer_list<ZelObject> sets, RECT area) {
        ObjectRef list = ObjectRef::New(kClassPaintList);
        for (ZelObject set : sets)
            Send(list, kPaintListAdd, 0, set);
        // No offset, so sets and area are in the coordinates of the window.
        PaintRecord record = {0, 0, area, nullptr, nullptr, nullptr};
        Send(list, kPaintListPaintAll, surface->self, &record);
    }
    std::string Row(int y) const { return surface->rows[y].substr(0, 12); }

    ObjectRef element;
    FakeSurface* surface;
};

TEST_F(Drawing, CanvasesTakeTheirPlaceInTheSet) {
    ObjectRef canvas = ObjectRef::New(kClassCanvas);
    std::vector<uint8_t> pixels(200);
    ASSERT_TRUE(SetPicture(canvas, kPlaneAlpha, kClassPixelImage, {4, 3}, pixels.data()));
    // There are two planes, 0 and 1, and a string is no picture.
    EXPECT_FALSE(SetPicture(canvas, 2, kClassPixelImage, {4, 3}, pixels.data()));
    EXPECT_FALSE(SetPicture(canvas, kPlaneAlpha, kClassString, {4, 3}, pixels.data()));
    const RECT insets = {4, 2, 5, 3};
    Send(canvas, kSetInsets, 0, &insets);
    ObjectRef set = SetAt({0, 0, 20, 20}, {canvas, canvas});
    const RECT ownInsets = {1, 1, 1, 1};
    Send(set, kSetInsets, 0, &ownInsets);
    // New insets alone do not resize the canvases; the set passes on its inner size, now 18 by 18,
    // when it gets a size itself.
    Place(set, {0, 0, 20, 20});
    SIZE preferred = {};
    // The height is the picture's 3 with the canvas insets 2 and 3 and the set's 1 and 1, so 10.
    // The two canvases lie over each other and do not add up. In the same way the width, held in
    // cy, is 4 + 4 + 5 + 2 = 15.
    EXPECT_EQ(Send(set, kMeasure, 99, &preferred), 3 + 2 + 3 + 2);
    EXPECT_EQ(preferred.cy, 4 + 4 + 5 + 2);

    const Canvas& placed = *Canvas::Of(Send(set, kLookGetCanvas, 0));
    // Both insets leave x from 5 to 14 and y from 3 to 16 for a picture of 4 by 3. Alignment 0
    // centres it at 7, 8; 1 puts it at the start, 5, 3; 2 at the end, 10, 13.
    const struct {
        int alignment, x, y;
    } cases[] = {{0, (5 + 14 - 4) / 2, (3 + 16 - 3) / 2}, {1, 5, 3}, {2, 14 - 4, 16 - 3}};
    for (const auto& each : cases) {
        Send(placed.self, kSetAlignment, 1, each.alignment);
        Send(placed.self, kSetAlignment, 0, each.alignment);
        const POINT at = placed.PlaceIn(*ImageSet::Of(set));
        EXPECT_EQ(at.x, each.x);
        EXPECT_EQ(at.y, each.y);
    }
    // The set's insets take 1 on each side, which leaves a width of 0.
    const SIZE small = {2, 9};
    Send(set, kSetSize, 0, &small);
    EXPECT_FALSE(Send(set, kLookIsDrawable));
    EXPECT_EQ(Send(set, kLookRemoveCanvas, 0, canvas.Get()), 0); // the set has copies
}

TEST_F(Drawing, SetsAreDrawnOverEachOther) {
    ObjectRef below = SetAt({0, 0, 60, 40}, {PlainCanvas('a', 255)});
    ObjectRef above = SetAt({2, 1, 6, 3}, {PlainCanvas('a' + 2, 255), PlainCanvas('a' + 20, 128)});
    Paint({below, above}, {0, 0, 12, 9});
    // Three canvases, yet one blit: they are composed before the window gets them.
    EXPECT_EQ(surface->blits, 1);
    EXPECT_EQ(Row(0), "aaaaaaaaaaaa");
    // c is 99 and u is 117, so alpha 128 adds 18 * 128 / 255 = 9, which makes 108, an l.
    EXPECT_EQ(Row(1), "aallllaaaaaa"); // half way from c to u
    EXPECT_EQ(Row(3), "aaaaaaaaaaaa");

    // Parts that are covered, hidden or switched off.
    const RECT visible = {1, 0, 9, 9};
    // The clip counts from the corner of the set, so its left edge of 1 is column 3 of the window.
    Send(above, kLookShow, 0, &visible);
    Send(Send(above, kLookGetCanvas, 1), kCanvasSetActive, 0);
    Paint({below, above}, {0, 0, 12, 9});
    EXPECT_EQ(Row(1), "aaacccaaaaaa");
    Send(above, kLookSetActive, 0);
    // The canvases of the inactive set still count, so this is composed as before, but LayersOf
    // returns nothing for them.
    Paint({below, above}, {0, 0, 12, 9});
    EXPECT_EQ(Row(1), "aaaaaaaaaaaa");
}

TEST_F(Drawing, OneCanvasAloneGoesToTheWindowDirectly) {
    Paint({SetAt({2, 0, 7, 9}, {PlainCanvas('w', 255)})}, {0, 0, 12, 9});
    // The dots stay because a lone canvas is blitted by itself, without a cleared box around it.
    EXPECT_EQ(Row(0), "..wwwww.....");
    // Along the borders of the tiles, which start at the origin.
    surface->blits = 0;
    Paint({SetAt({0, 0, 3000, 3000}, {PlainCanvas('w', 255)})}, {1000, 700, 1100, 900});
    // The area crosses x = 1024 and y = 768 once each, which makes two by two boxes.
    EXPECT_EQ(surface->blits, 4);
}

TEST_F(Drawing, AListIsFlattenedIntoACanvas) {
    ObjectRef list = ObjectRef::New(kClassPaintList);
    ZelObject canvas = nullptr;
    Send(list, kPaintListFlatten, &canvas);
    // With nothing to draw the slot stays empty, and no canvas is made.
    EXPECT_EQ(canvas, nullptr);
    Send(list, kPaintListAdd, 0, SetAt({5, 4, 9, 8}, {PlainCanvas('d', 128)}).Get());
    Send(list, kPaintListFlatten, &canvas);
    ObjectRef flat = ObjectRef::Take(canvas);
    ASSERT_TRUE(flat);
    // The new canvas keeps its place through its insets: the set began at 5 and is 4 wide.
    EXPECT_EQ(Canvas::Of(flat)->insets.left, 5);
    EXPECT_EQ(Canvas::Of(flat)->content.cx, 4);

    // Half of it again, over half of another one beside it. Colours hold their alpha.
    ObjectRef::Take(
        Send(list, kPaintListExchange, 0, SetAt({7, 4, 11, 8}, {PlainCanvas('x', 255)}).Release()));
    // With the old pointer still in the slot, the list would be drawn into the canvas that flat
    // holds.
    canvas = nullptr;
    Send(list, kPaintListFlatten, &canvas);
    ObjectRef other = ObjectRef::Take(canvas);
    ObjectRef fade = ObjectRef::Take(Send(flat, kCanvasCrossFade, 128, other.Get()));
    ASSERT_TRUE(fade);
    // The first covers columns 5 to 8, the other 7 to 10, so together they are 6 wide.
    EXPECT_EQ(Canvas::Of(fade)->content.cx, 6);
    ImageLock alpha(Canvas::Of(fade)->pictures[kPlaneAlpha], kReadPixels);
    const std::vector<int> row(alpha->pixels, alpha->pixels + 6);
    // The first keeps a share of 127: 128 * 127 / 255 = 63. The other, with alpha 255, adds 128.
    // Only the two middle columns have both.
    EXPECT_THAT(row, ElementsAre(63, 63, 63 + 128, 63 + 128, 128, 128));
    // A fade of 0 must not hand back the canvas it was asked of.
    EXPECT_NE(ObjectRef::Take(Send(flat, kCanvasCrossFade, 0, other.Get())), flat);
}

// ---- Texts

TEST_F(Drawing, TextsAreMeasuredOnlyWhenItMatters) {
    ObjectRef block = ObjectRef::New(kClassTextBlock);
    Send(block, kTextSet, 0, u"twelve chars");
    ObjectRef set = SetAt({}, {block});
    ZelObject text = Send(set, kLookGetCanvas, 0);
    const auto measure = [&](int width) {
        SIZE size = {};
        const int height = Send(set, kMeasure, width, &size);
        return std::pair(static_cast<int>(size.cy), height);
    };
    // Without an owner the text has no surface that could measure it.
    EXPECT_EQ(measure(200), std::pair(0, 0)); // not in a window yet
    Send(set, kLookSetOwner, 0, element.Get());
    EXPECT_EQ(measure(200), std::pair(120, 12));
    EXPECT_EQ(measure(300), std::pair(120, 12));
    // The text fits on one line in both widths, so the second answer takes no new measurement.
    EXPECT_EQ(surface->measurements, 1);
    EXPECT_EQ(measure(60), std::pair(60, 24));
    EXPECT_EQ(surface->measurements, 2);

    const uint32_t red = 0xFF0000;
    Send(set, kTextSetColor, 0, &red);
    // The set passes the colour on to its text, and the element hears of the change once. It also
    // makes the earlier measurement void, as the third one below shows.
    EXPECT_EQ(FakeElement::Of(element)->layoutChanges, 1);
    measure(60);
    EXPECT_EQ(surface->measurements, 3);
    Send(text, kPrepareDrawing);
    Send(text, kPrepareDrawing);
    // Nothing changed between the two calls, so the first rendering still serves.
    EXPECT_EQ(surface->renderings, 1);

    Send(set, kTextSetA, 0, "");
    EXPECT_EQ(measure(200).second, 0);
    ObjectRef string = NewString(u"new");
    EXPECT_TRUE(Send(set, kTextSetString, 0, string.Get()));
    char16_t buffer[10];
    EXPECT_EQ(Send(set, kTextGet, 10, buffer), 3);
    Send(set, kTextSet, 0, u"changed");
    // Setting another text must leave the string alone that was handed in before.
    EXPECT_EQ(std::u16string(TextOf(string)), u"new");
}

} // namespace
