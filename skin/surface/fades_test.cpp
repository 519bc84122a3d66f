/*
 * Tests fades by reading pixels from a real window. A red and a black area stand side by side, the
 * black one with a second, green look. First the two looks of one area are mixed half and half,
 * then the two areas, and finally the picture must return to plain black. Each fade is rendered,
 * refreshed, checked and ended before the next step.
 */
#include "skin/surface/test_window.h"

#include <gtest/gtest.h>

namespace {

ZelObject AddArea(ZelObject parent, const char* name, uint32_t color) {
    ZelObject area = Add(parent, kClassContainer, {kSizeFixed, 20}, {kSizeFixed, 20}, name);
    Send(area, kElementSetPart, 0, LookOf({PlainCanvas(color)}).Get());
    return area;
}

// How much of each colour, in 16ths.
uint32_t Coarse(uint32_t color) {
    // Adding 8 rounds to the nearest 16th, so a half mixed as 0x7F or as 0x80 gives 8 both times.
    // Channels above 0xF7 would carry into their neighbour; the halves compared here stay far
    // below.
    return (color + 0x080808) >> 4 & 0x0F0F0F;
}

// As animations do after every step.
void Refresh(ZelObject element, HWND window) {
    // The parts are renewed before the layout and the redraw, and UpdateWindow paints at once, so
    // the picture can be read right after this returns.
    Send(Send(element, kElementGetRoot), kRootRequest, kRequestParts);
    Send(element, kElementLayoutChanged);
    Send(Send(element, kElementGetParent), kElementRedraw);
    UpdateWindow(window);
}

TEST(Fades, MixTwoElementsAndTwoLooks) {
    TestDesktop desktop;
    ZelObject root = Add(nullptr, kClassContainer, {kSizeFixed, 60}, {kSizeFixed, 40});
    Send(root, kElementSetPart, 0, LookOf({PlainCanvas(0xFFFFFF)}).Get());
    // Side by side, "red" covers x from 0 to 19 and "two" from 20 to 39. The checks at x = 30
    // therefore look at "two", the one at x = 10 at "red".
    Send(root, kContainerSetHorizontal, 1);
    AddArea(root, "red", 0xFF0000);
    ZelObject two = AddArea(root, "two", 0x000000);
    Send(two, kElementSetPart, 1, LookOf({PlainCanvas(0x00FF00)}).Get());
    ZelObject elements = Add(root, kClassElementSet, {kSizeFixed, 0}, {kSizeFixed, 0}, "elements");
    ZelObject looks = Add(root, kClassStateSet, {kSizeFixed, 0}, {kSizeFixed, 0}, "looks");
    HWND window = OpenWindow(root, 60, 40);
    HandleMessages();
    UpdateWindow(window);
    ASSERT_EQ(PictureOf(window).At(10, 10), 0xFF0000u);

    // The ratio is passed by address, so it needs a variable.
    const float half = 0.5f;
    Send(looks, kStateSetSetElement, "two");
    Send(looks, kStateSetSetLast, 1);
    Send(looks, kStateSetSetRatio, &half);
    Send(looks, kFadeRender);
    Refresh(two, window);
    // Half black and half green: about 0x80 in the green channel, which is 8 in 16ths.
    EXPECT_EQ(Coarse(PictureOf(window).At(30, 10)), 0x000800u);
    Send(looks, kFadeEnd);

    Send(elements, kElementSetSetSource, "red");
    Send(elements, kElementSetSetTarget, "two");
    Send(elements, kElementSetSetRatio, &half);
    Send(elements, kFadeRender);
    Refresh(two, window);
    EXPECT_EQ(Coarse(PictureOf(window).At(30, 10)), 0x080000u);
    Send(elements, kFadeEnd);
    Refresh(two, window);
    // Compared exactly, without Coarse: after the end nothing of the mixture may be left.
    EXPECT_EQ(PictureOf(window).At(30, 10), 0x000000u);
    DestroyWindow(window);
}

} // namespace
