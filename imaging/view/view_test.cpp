/*
 * Checks views through the exported calls: properties, conversion of points, the visibility kept
 * for each layer, and the brightness curves. Set and Get pass a value with the size of its type,
 * and Find reaches the object behind a handle where a test needs its inner state. The curves are
 * shared between views, so what one test sets there would reach the next unless it is put back.
 */
#include "imaging/view/view.h"

#include "imaging/test_objects.h"
#include "imaging/view/display_gamma.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

template <class Value>
int32_t Set(ZelView* view, int32_t id, const Value& value) {
    return zelSetViewProperty(view, id, &value, sizeof(value), 0);
}

template <class Value>
Value Get(ZelView* view, int32_t id) {
    Value value{};
    EXPECT_EQ(zelGetViewProperty(view, id, &value, sizeof(value), nullptr), int32_t{sizeof(value)}) << id;
    return value;
}

TEST(View, AnswersItsProperties) {
    HandleGuard view(zelCreateView(nullptr, nullptr));
    EXPECT_EQ(Get<ZoomFactor>(view, kViewZoom).numerator, 1);
    EXPECT_EQ(Get<POINT>(view, kViewScroll).x, 0);
    EXPECT_EQ(Get<int32_t>(view, kViewColorManaged), 1);
    EXPECT_EQ(zelGetViewProperty(view, kViewBackground, nullptr, 0, nullptr), 0);
    Set(view, kViewZoom, ZoomFactor{3, 2});
    // Both parts of a zoom have to be positive. The clone below still reads 3, so the refused
    // values left 3/2 in place.
    for (ZoomFactor bad : {ZoomFactor{0, 1}, {1, 0}, {-1, 1}})
        EXPECT_EQ(Set(view, kViewZoom, bad), 1);
    zelViewSetShowQualityGrade(view, 2);
    HandleGuard clone(zelCloneView(view, nullptr));
    EXPECT_EQ(Get<ZoomFactor>(clone, kViewZoom).numerator, 3);
    EXPECT_EQ(Find<CView>(clone)->quality, 2);
    EXPECT_EQ(zelViewSetShowQualityGrade(view, 3), kImagingArgument);
}

TEST(View, ConvertsPoints) {
    HandleGuard view(zelCreateView(nullptr, nullptr));
    HandleGuard layer(zelCreateLayer(100, 50, 120, 70, nullptr));
    struct {
        ZoomFactor zoom;
        POINT scroll, picture, view, back;
    } const cases[] = {
        {{2, 1}, {10, 0}, {5, 7}, {0, 14}, {5, 7}},
        {{1, 3}, {0, 0}, {-2, 0}, {0, 0}, {0, 0}},
        {{1, 2}, {0, 0}, {3, 3}, {1, 1}, {2, 2}},
        {{1000, 1}, {0, 0}, {50000, 1}, {50000000, 1000}, {50000, 1}},
    };
    // Going to the view multiplies by the zoom and then subtracts the scroll: 5 at 2:1 with scroll
    // 10 gives 0. Fractions are cut towards zero, so -2 at 1:3 gives 0 and not -1, and 3 at 1:2
    // gives 1, which comes back as 2.
    for (const auto& [zoom, scroll, inPicture, inView, back] : cases) {
        Set(view, kViewZoom, zoom);
        Set(view, kViewScroll, scroll);
        POINT point = inPicture;
        zelPPtoVP(view, &point, 1);
        EXPECT_THAT((std::vector{point.x, point.y}), ElementsAre(inView.x, inView.y));
        zelVPtoPP(view, &point, 1);
        EXPECT_THAT((std::vector{point.x, point.y}), ElementsAre(back.x, back.y));
    }
    Set(view, kViewZoom, ZoomFactor{1, 1});
    Set(view, kViewScroll, POINT{7, 8});
    POINT points[] = {{1, 2}, {3, 4}};
    // The layer's corner is added and the scroll taken off: 3 + 100 - 7 is 96, and 4 + 50 - 8 is
    // 46.
    zelLPtoVP(layer, view, points, 2);
    EXPECT_THAT((std::vector{points[1].x, points[1].y}), ElementsAre(96, 46));
    zelVPtoLP(view, layer, points, 2);
    EXPECT_THAT((std::vector{points[0].x, points[1].y}), ElementsAre(1, 4));
    // A negative count and a null array have to be harmless; returning at all is the whole test.
    zelPPtoVP(view, points, -3);
    zelPPtoVP(view, nullptr, 3);
}

TEST(View, KeepsTheVisibilityOfEachLayer) {
    HandleGuard view(zelCreateView(nullptr, nullptr));
    {
        auto picture = NewPicture();
        Set<ZelPicture*>(view, kViewPicture, picture);
        EXPECT_EQ(zelSetLayerVisibility(view, 1, 0), kImagingArgument);
        for (int32_t i = 0; i < 2; ++i)
            zelInsertLayer(picture, zelCreateLayer(0, 0, 5, 5, nullptr), 1);
        // The call answers with the visibility that was replaced, here the initial 2.
        EXPECT_EQ(zelSetLayerVisibility(view, 1, 0), 2);
        // A layer inserted in front shifts the entries along with their layers: {0, 2} becomes {2,
        // 0, 2}, and removing it brings the 0 back to place 1.
        zelInsertLayer(picture, zelCreateLayer(0, 0, 5, 5, nullptr), 1);
        EXPECT_EQ(Find<CView>(view)->visibility, (std::vector{2, 0, 2}));
        zelDestroyLayer(zelRemoveLayer(picture, 1, nullptr));
        EXPECT_EQ(zelGetLayerVisibility(view, 1), 0);
        EXPECT_EQ(zelGetLayerVisibility(view, 3), kImagingArgument);
        // Setting a picture, even the same one, starts every layer at 2 again.
        Set<ZelPicture*>(view, kViewPicture, picture);
        EXPECT_EQ(zelGetLayerVisibility(view, 1), 2);
        {
            HandleGuard other(zelCreateView(nullptr, nullptr));
            Set<ZelPicture*>(other, kViewPicture, picture);
        }
        int32_t count = 0;
        zelGetPictureProperty(picture, kPictureViewCount, &count, sizeof(count), nullptr);
        EXPECT_EQ(count, 1);
    }
    EXPECT_EQ(Get<ZelPicture*>(view, kViewPicture), nullptr);
}

TEST(View, SharesTheBrightnessCurves) {
    HandleGuard view(zelCreateView(nullptr, nullptr)), other(zelCreateView(nullptr, nullptr));
    EXPECT_FALSE(GammaFor(*Find<CView>(view)));
    // 1000 stands for a straight line, and 1001 is still too close to it to need a table.
    Set(view, kViewGammaBlue, 1001);
    EXPECT_FALSE(GammaFor(*Find<CView>(view)));
    for (int32_t id : {kViewGammaRed, kViewGammaGreen, kViewGammaBlue})
        Set(view, id, 2000);
    const GammaTables* tables = GammaFor(*Find<CView>(other));
    ASSERT_TRUE(tables);
    // A setting of 2000 is a gamma of 2: 255 times the square root of 128/255 is 180.7, rounded to
    // 181.
    EXPECT_EQ(tables->red[128], 181);
    // Switching off concerns this view alone, while the curve values reach the other view too.
    Set(view, kViewGammaOn, 0);
    EXPECT_FALSE(GammaFor(*Find<CView>(view)));
    EXPECT_TRUE(GammaFor(*Find<CView>(other)));
    for (int32_t id : {kViewGammaRed, kViewGammaGreen, kViewGammaBlue})
        Set(view, id, 1000);
    EXPECT_FALSE(GammaFor(*Find<CView>(other)));
}

} // namespace
