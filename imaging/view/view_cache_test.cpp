/*
 * Tests that a view's cache, which composes only what has changed, ends up with the same pixels as
 * a view drawn from nothing. The fixture holds a picture and a view of it; a twin with the same
 * zoom, scroll, visibilities and transparency is made for each comparison and has no earlier state
 * to go wrong. Other tests check which parts are pending, draw views and selections onto small
 * canvases whose pixels are read as letters, and run two threads side by side.
 */
#include "imaging/view/view_cache.h"

#include "imaging/test_files.h"
#include "platform/drawing/test_canvas.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace {

// The view is 400 by 300 and the picture 700 by 500, so at 1/1 there is room to scroll without
// leaving the picture.
class ViewCache : public testing::Test {
protected:
    ViewCache() : picture_(PictureOf(700, 500, Detail)), view_(NewView()) {}

    // Each channel changes with the position in its own way, so that pixels moved to a wrong place
    // are likely to show. The casts let the values wrap at 256.
    static std::array<uint8_t, 3> Detail(int32_t x, int32_t y) {
        return {static_cast<uint8_t>(x * 3 + y), static_cast<uint8_t>(x * y / 16),
                static_cast<uint8_t>(y * 5)};
    }

    HandleGuard<ZelView> NewView(ZoomFactor zoom = {1, 1}, POINT scroll = {}, RECT rect = {5, 6, 405, 306}) {
        HandleGuard view(zelCreateView(nullptr, nullptr));
        Set(view, kViewRect, rect);
        Set(view, kViewZoom, zoom);
        Set(view, kViewScroll, scroll);
        Set<ZelPicture*>(view, kViewPicture, picture_);
        return view;
    }

    template <class Value>
    static void Set(ZelView* view, int32_t id, const Value& value) {
        zelSetViewProperty(view, id, &value, sizeof(value), 0);
    }

    static std::vector<int32_t> Dirty(ZelView* view) {
        RECT dirty{};
        EXPECT_EQ(zelViewGetDirty(view, &dirty), 0);
        return {dirty.left, dirty.top, dirty.right, dirty.bottom};
    }

    // What the view would show if it had never shown anything before.
    HandleGuard<ZelView> Twin(ZelView* view) {
        // The visibilities and the transparency are written straight into the fields. No notice is
        // needed, as the twin has not composed anything yet. The background and the quality are
        // not taken over, so tests that compare with a twin have to leave them alone.
        const CView& source = *Find<CView>(view);
        auto twin = NewView(source.zoom, source.scroll, source.rect);
        Find<CView>(twin)->visibility = source.visibility;
        Find<CView>(twin)->isTransparent = source.isTransparent;
        return twin;
    }

    // Asking for the cache brings the tiles up to date first. The result holds three bytes for
    // each pixel and then a byte of coverage for each: 360000 and 120000 for 400 by 300.
    static std::vector<uint8_t> Shown(ZelView* view) {
        CLayer* tiles = Find<CLayer>(zelGetViewCache(view, 1));
        std::vector<uint8_t> pixels = LayerPixels(*tiles);
        // Without a mask everything counts as covered, so a view that needs no mask equals one
        // whose mask is full.
        std::vector<uint8_t> coverage(pixels.size() / 3, 255);
        if (tiles->Mask())
            coverage = LayerPixels(*tiles->Mask());
        // What cannot be seen may have any colour.
        for (size_t i = 0; i < coverage.size(); ++i)
            if (coverage[i] == 0)
                std::fill_n(pixels.begin() + static_cast<ptrdiff_t>(3 * i), 3, uint8_t{0});
        pixels.insert(pixels.end(), coverage.begin(), coverage.end());
        return pixels;
    }

    // The first pixel that differs, or none.
    static std::string Difference(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b, int32_t width,
                                  int32_t tolerance) {
        // Takes both ends, so lists of different length differ too; -1 then stands for the value
        // that is missing.
        const auto [x, y] =
            std::mismatch(a.begin(), a.end(), b.begin(), b.end(),
                          [&](uint8_t one, uint8_t other) { return std::abs(one - other) <= tolerance; });
        if (x == a.end() && y == b.end())
            return "";
        // Bytes of coverage come after the colours and are counted on in the same way. At 400 by
        // 300, a row of 300 or more therefore means that the coverage differs.
        const auto pixel = (x - a.begin()) / 3;
        return std::to_string(pixel % width) + ", " + std::to_string(pixel / width) + ": " +
               std::to_string(x == a.end() ? -1 : *x) + " and " + std::to_string(y == b.end() ? -1 : *y);
    }

    // Declared before the view, whose making needs it; the view is also destroyed first.
    HandleGuard<ZelPicture> picture_;
    HandleGuard<ZelView> view_;
};

TEST_F(ViewCache, OnlyChangesArePending) {
    // Nothing has been composed yet, so the whole view is dirty.
    EXPECT_EQ(Dirty(view_), (std::vector{0, 0, 400, 300}));
    zelGetViewCache(view_, 1);
    EXPECT_EQ(Dirty(view_), (std::vector{0, 0, 0, 0}));
    ZelLayer* layer = zelGetLayer(picture_, 1, nullptr);
    // A single pixel marks 10 to 12, as the right and bottom ends are rounded outwards by one
    // more.
    RECT changed{10, 10, 11, 11};
    Find<CLayer>(layer)->Notify(kNoticePixels, &changed);
    EXPECT_EQ(Dirty(view_), (std::vector{10, 10, 12, 12}));
    zelGetViewCache(view_, 1);

    // All of it looks different after scrolling, but only a strip is composed.
    ZelLayer* tiles = zelGetViewCache(view_, 1);
    Set(view_, kViewScroll, POINT{30, 0});
    EXPECT_EQ(Dirty(view_), (std::vector{0, 0, 400, 300}));
    const CDataLayer& data = *Find<CLayer>(tiles)->Data();
    EXPECT_TRUE(IsEmpty(data.Pending(0)));
    // 400 - 30 = 370: the strip that comes into sight at the right, which falls into the second
    // cell.
    EXPECT_EQ(data.Pending(1).left, 370);
    // Scrolling keeps the layer of the tiles; a new size, below, destroys it at once.
    EXPECT_EQ(zelGetViewCache(view_, 1), tiles);

    Set(view_, kViewRect, RECT{0, 0, 200, 100});
    EXPECT_EQ(Find<CLayer>(tiles), nullptr);
    RECT dirty{};
    // The cache is there but has no tiles. The answer says so, and the rectangle is still filled
    // in with the new size.
    EXPECT_EQ(zelViewGetDirty(view_, &dirty), kImagingLock);
    EXPECT_EQ(dirty.right, 200);
    EXPECT_EQ(zelGetViewCache(view_, 4), nullptr);
}

TEST_F(ViewCache, EveryChangeShowsAsIfDrawnAnew) {
    // Over the picture: one layer with a mask, one without pixels in places, one that sticks out.
    for (int32_t i = 0; i < 3; ++i) {
        // They start at 50, 250 and 450 and are 300 wide, so the last one ends at 750, beyond the
        // picture's 700. The middle one gets pixels only in its first 100 columns.
        ZelLayer* layer = zelCreateLayer(50 + 200 * i, 40, 350 + 200 * i, 340, nullptr);
        for (int32_t y = 0; y < 300; ++y)
            zelSetLayerBits(nullptr, layer, 0, y, i == 1 ? 100 : 300, y + 1, 0, y * 0x010402 + i * 0x500000);
        if (i == 0) {
            auto mask = NewLayer(300, 300, 8);
            // Rises from 0 in the first row to 299 * 255 / 300 = 254 in the last, so coverage is
            // partial nearly everywhere.
            for (int32_t y = 0; y < 300; ++y)
                zelSetLayerBits(nullptr, mask, 0, y, 300, y + 1, 0, y * 255 / 300);
            zelLayerAttachMask(layer, mask.Release());
        }
        zelInsertLayer(picture_, layer, 0);
    }
    // A fixed seed, so that a failing step comes up again in the next run.
    std::mt19937 random(7);
    const auto upTo = [&](int32_t limit) { return static_cast<int32_t>(random() % limit); };
    // Six zooms, two kinds of view and 25 steps make 300 steps. Changes to the layers carry over
    // from one round to the next; only the scroll starts at 0 again.
    for (ZoomFactor zoom : {ZoomFactor{1, 1}, {2, 1}, {7, 3}, {1, 2}, {2, 5}, {1, 7}})
        for (int32_t isTransparent : {0, 1}) {
            Set(view_, kViewZoom, zoom);
            Set(view_, kViewScroll, POINT{0, 0});
            Set(view_, kViewTransparent, isTransparent);
            for (int32_t step = 0; step < 25; ++step) {
                // The picture's own layer and the three new ones make positions 1 to 4. The
                // changes 5 and 6 both scroll, as does 2 at position 1, whose layer is never
                // moved.
                const int32_t position = 1 + upTo(4), what = upTo(7);
                CLayer* layer = Find<CPicture>(picture_)->Layer(position);
                const int32_t x = upTo(300), y = upTo(300);
                if (what == 0) {
                    zelSetLayerBits(nullptr, layer->Handle(), x, y, x + 1 + upTo(40), y + 1 + upTo(40), 0,
                                    upTo(0xFFFFFF));
                } else if (what == 1) {
                    const int32_t value = upTo(256);
                    zelSetLayerProperty(layer->Handle(), kLayerOpacity, &value, 4, 0);
                } else if (what == 2 && position > 1) {
                    const RECT rect = Moved(layer->rect, upTo(21) - 10, upTo(21) - 10);
                    zelSetLayerProperty(layer->Handle(), kLayerRect, &rect, sizeof(rect), 0);
                } else if (what == 3) {
                    zelSetLayerVisibility(view_, position, upTo(3));
                } else if (what == 4) {
                    zelSwapLayer(picture_, position, 1 + upTo(4));
                } else {
                    const POINT scroll = Find<CView>(view_)->scroll;
                    // From -25 to 35 in each direction, so the view drifts to the right and down
                    // over the steps.
                    Set(view_, kViewScroll, POINT{scroll.x + upTo(61) - 25, scroll.y + upTo(61) - 25});
                }
                // In about a third of the steps the change stays pending and meets the next ones,
                // such as a scroll over parts that were never composed.
                if (upTo(3) == 0)
                    continue; // several changes before anybody looks
                // Now and then only a part is composed, which leaves the rest pending for the
                // comparison. The area is never empty, as it starts at 199, 99 at most.
                if (upTo(3) == 0)
                    Find<CView>(view_)->EnsureCache().Update({upTo(200), upTo(100), 300, 200});
                // Colours are rounded otherwise where coverage is collected, which the twin may not need.
                const std::string difference =
                    Difference(Shown(view_), Shown(Twin(view_)), 400, isTransparent ? 3 : 0);
                // Ends the test at the first difference, since later steps would build on wrong
                // tiles.
                ASSERT_EQ(difference, "")
                    << "step " << step << ", change " << what << ", zoom " << zoom.numerator << "/"
                    << zoom.denominator << ", transparent " << isTransparent;
            }
        }
}

// Each thread has a picture and a view of its own, but the pattern behind them is the same.
TEST(Views, DrawBesideEachOther) {
    const auto draw = [] {
        const HandleGuard picture = NewPicture();
        const HandleGuard view(zelCreateView(nullptr, nullptr));
        const RECT rect{0, 0, 8, 8};
        // The property takes the address of a plain handle, which the guard does not offer itself.
        ZelPicture* const shown = picture;
        zelSetViewProperty(view, kViewRect, &rect, sizeof(rect), 0);
        zelSetViewProperty(view, kViewPicture, &shown, sizeof(shown), 0);
        std::vector<uint8_t> pixels;
        for (int32_t i = 0; i < 5000; ++i) {
            // Going back and forth between 1/1 and 2/1 marks everything, so the pattern is drawn
            // again on each pass.
            const ZoomFactor zoom{1 + i % 2, 1};
            zelSetViewProperty(view, kViewZoom, &zoom, sizeof(zoom), 0);
            pixels = LayerPixels(*Find<CLayer>(zelGetViewCache(view, 1)));
        }
        EXPECT_THAT(pixels, testing::Each(255)); // the pattern's first square
    };
    std::thread other(draw);
    draw();
    // A thread that is destroyed without being joined ends the program.
    other.join();
}

// Masks come, change and go. Their first pixels make a block of coverage, and extra masks reach beyond.
TEST_F(ViewCache, ChangesOfMasksShow) {
    ZelLayer* layer = zelCreateLayer(20, 20, 320, 280, nullptr);
    zelSetLayerBits(nullptr, layer, 0, 0, 300, 260, 0, 0x2060C0);
    zelInsertLayer(picture_, layer, 2);
    // The depth is set before any pixels are written to the mask.
    const auto newMask = [](const RECT& rect) {
        const int32_t eight = 8;
        ZelLayer* mask = zelCreateLayer(rect.left, rect.top, rect.right, rect.bottom, nullptr);
        zelSetLayerProperty(mask, kLayerBitsPerPixel, &eight, sizeof(eight), 0);
        return mask;
    };
    const HandleGuard mask(newMask({20, 20, 320, 280}));
    // The layer covers 20 to 320 across and 20 to 280 down. The extra mask sticks out on the left,
    // the right and at the bottom, while the smaller one lies within the layer.
    HandleGuard extra(newMask({0, 40, 390, 290})), smaller(newMask({30, 60, 200, 100}));
    for (ZelLayer* filled : {extra.Get(), smaller.Get()})
        zelSetLayerBits(nullptr, filled, 0, 0, 390, 290, 0, 200);
    const int32_t isOverlay = 1;
    // The order counts: each change starts from what the ones before have left, such as the extra
    // mask that is replaced and then comes back.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"a mask without pixels", [&] { zelLayerAttachMask(layer, mask); }},
        {"its first pixels", [&] { zelSetLayerBits(nullptr, mask, 10, 10, 20, 20, 0, 128); }},
        {"no mask", [&] { zelLayerAttachMask(layer, nullptr); }},
        {"an extra mask",
         [&] {
             zelSetLayerProperty(layer, kLayerOverlay, &isOverlay, sizeof(isOverlay), 0);
             zelInsertMaskEx(layer, extra);
         }},
        {"a smaller one", [&] { zelInsertMaskEx(layer, smaller); }},
        {"the larger one again", [&] { zelInsertMaskEx(layer, extra); }},
        {"hidden with its layer", [&] { zelSetLayerVisibility(view_, 2, 0); }},
        {"shown again", [&] { zelSetLayerVisibility(view_, 2, 1); }},
        {"below the picture", [&] { zelSwapLayer(picture_, 1, 2); }},
        {"above it", [&] { zelSwapLayer(picture_, 1, 2); }},
        {"no extra mask", [&] { zelRemoveMaskEx(layer); }},
    };
    for (const auto& [name, change] : changes) {
        // Also brings the cache up to date, so that the change alone is pending afterwards.
        const auto before = Shown(view_);
        change();
        const auto now = Shown(view_);
        EXPECT_EQ(Difference(now, Shown(Twin(view_)), 400, 0), "") << name;
        // Each change has to show, or the comparison with the twin would prove little. Only the
        // mask without pixels must leave everything as it was.
        EXPECT_NE(now == before, std::string_view(name) != "a mask without pixels") << name;
    }
}

TEST_F(ViewCache, DrawsIntoTheWindow) {
    // Ten by six pixels at 3, 2 of a canvas of 16 by 9, which leaves a border where nothing may be
    // drawn.
    Set(view_, kViewRect, RECT{3, 2, 13, 8});
    zelSetLayerBits(nullptr, zelGetLayer(picture_, 1, nullptr), 0, 0, 700, 500, 0, 0x0000FF);
    // Columns 2 to 4 and rows 1 to 2 of the picture, which become columns 5 to 7 and rows 3 to 4
    // of the canvas.
    zelSetLayerBits(nullptr, zelGetLayer(picture_, 1, nullptr), 2, 1, 5, 3, 0, 0x00FF00);
    Set(view_, kViewGammaGreen, 1500); // keeps full and empty channels
    const std::string whole = "................\n................\n...rrrrrrrrrr...\n...rrgggrrrrr...\n"
                              "...rrgggrrrrr...\n...rrrrrrrrrr...\n...rrrrrrrrrr...\n...rrrrrrrrrr...\n"
                              "................\n";
    // Drawing with and without the cache has to give the same pixels.
    for (int32_t useCache : {1, 0}) {
        TestCanvas canvas(16, 9, 24);
        EXPECT_EQ(zelDrawView(view_, canvas.context, nullptr, useCache), 0);
        EXPECT_EQ(canvas.Picture(), whole) << useCache;
        TestCanvas part(16, 9, 24);
        // The update counts from the view's corner: 4, 2 becomes 7, 4 on the canvas, the last
        // green pixel and the red one beside it. The other rectangle has no width and is refused.
        const RECT update{4, 2, 6, 3}, nothing{4, 4, 4, 9};
        EXPECT_EQ(zelDrawView(view_, part.context, &update, useCache), 0);
        EXPECT_EQ(part.Picture(), "................\n................\n................\n................\n"
                                  ".......gr.......\n................\n................\n................\n"
                                  "................\n");
        EXPECT_EQ(zelDrawView(view_, part.context, &nothing, useCache), kImagingArgument);
    }
    // A bitmap goes there directly.
    ZelLayer* bitmap = zelCreateDibLayer(0, 0, 700, 500, nullptr);
    // Copied before the source is destroyed on the next line.
    zelCopyLayer(bitmap, zelGetLayer(picture_, 1, nullptr), nullptr, nullptr);
    zelDestroyLayer(zelGetLayer(picture_, 1, nullptr));
    zelInsertLayer(picture_, bitmap, 1);
    const int32_t layout = 4;
    zelSetPictureProperty(picture_, kPictureBitmapLayout, &layout, 4, 0);
    zelViewSetShowQualityGrade(view_, 2);
    TestCanvas canvas(16, 9, 24);
    EXPECT_EQ(zelDrawView(view_, canvas.context, nullptr, 1), 0);
    EXPECT_EQ(canvas.Picture(), whole);

    // So does white that never had pixels.
    zelDestroyLayer(zelGetLayer(picture_, 1, nullptr));
    TestCanvas empty(16, 9, 24);
    // Only the answer is checked here, not the pixels.
    EXPECT_EQ(zelDrawView(view_, empty.context, nullptr, 0), 0);
    // The gammas are not kept in the view, so the changed one would outlive this test.
    Set(view_, kViewGammaGreen, 1000);
}

TEST_F(ViewCache, DashesAroundTheSelection) {
    // The selection of 12 by 5 lies well inside the view, so no edge of the view cuts it off.
    Set(view_, kViewRect, RECT{0, 0, 16, 9});
    ZelLayer* selection = zelCreateLayer(2, 2, 14, 7, nullptr);
    const int32_t eight = 8;
    zelSetLayerProperty(selection, kLayerBitsPerPixel, &eight, 4, 0);
    zelSetLayerBits(nullptr, selection, 0, 0, 12, 5, 0, 255);
    zelSetSelection(picture_, selection, nullptr);
    const auto draw = [&](int32_t mode) {
        TestCanvas canvas(16, 9, 24);
        // Blue keeps the untouched pixels apart from the black and white dashes that are counted
        // below.
        canvas.Clear(RGB(0, 0, 255));
        EXPECT_EQ(zelShowSelection(view_, canvas.context, nullptr, mode), 1);
        return canvas.Picture();
    };
    // Moves the phase from 0 to 1. At 0 the black dashes are left out, and the count below needs
    // both colours.
    draw(0);
    const std::string still = draw(2);
    EXPECT_EQ(still, draw(2));
    // Black and white together fill the whole outline: two rows of 12 and, between them, two
    // columns of 3, which makes 30 pixels.
    EXPECT_EQ(std::count(still.begin(), still.end(), '.') + std::count(still.begin(), still.end(), '#'),
              2 * 12 + 2 * 3);
    // The first drawing after standing still moves the white dashes on by one.
    EXPECT_NE(still, draw(0));
    EXPECT_EQ(zelShowSelection(nullptr, nullptr, nullptr, 0), kImagingNotMade);
}

} // namespace
