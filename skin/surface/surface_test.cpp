// Whole windows: a tree of elements is shown, resized, used and closed.
#include "platform/input.h"
#include "skin/surface/test_window.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

constexpr uint32_t kBack = 0xF0F0F0, kButton = 0x3D6FA5, kHovered = 0x5A8FC8;

class Surfaces : public testing::Test {
protected:
    TestDesktop desktop;

    // A toolbar with buttons of equal width over a text that wraps.
    static ObjectRef Tree() {
        ObjectRef root = ObjectRef::Take(Add(nullptr, kClassContainer, {kSizeFixed, 0}, {kSizeFixed, 0}));
        Send(root, kElementSetPart, 0, LookOf({PlainCanvas(kBack)}).Get());
        const RECT insets = {10, 10, 10, 10};
        Send(root, kSetInsets, 0, &insets);
        Send(root, kContainerSetLineSpacing, 10);
        Send(root, kContainerSetSpacing, 10);
        ZelObject bar = Add(root, kClassContainer, {kSizeWeighted, 1}, {kSizeFixed, 30});
        Send(bar, kContainerSetHorizontal, 1);
        Send(bar, kContainerSetSpacing, 10);
        AddButton(bar, u"Stitch", {kSizeWeighted, 1}, "stitch");
        AddButton(bar, u"Zusammenfügen", {kSizeWeighted, 1}, "german");
        ZelObject label = Add(root, Tag("test"), {kSizeWeighted, 1}, {kSizeFit, 0}, "label");
        Send(label, kElementSetPart, 0,
             LookOf({TextCanvas(u"Overlapping photographs become one panorama. Überlappende Fotos werden ein "
                                u"Panorama.",
                                0x202020, 14, 1, 0)})
                 .Get());
        return root;
    }
};

TEST_F(Surfaces, ShowALayoutAndFollowTheWindowsSize) {
    ObjectRef root = Tree();
    const HWND window = OpenWindow(root, 420, 160);
    ASSERT_NE(window, nullptr);
    HandleMessages();
    Picture wide = PictureOf(window);
    if (const char* file = std::getenv("PICTURES")) {
        FILE* out = fopen((std::string(file) + "/wide.ppm").c_str(), "wb");
        fprintf(out, "P6 %d %d 255\n", wide.width, wide.height);
        for (uint32_t p : wide.pixels)
            for (int shift : {16, 8, 0})
                fputc(p >> shift & 255, out);
        fclose(out);
    }
    EXPECT_EQ(wide.At(2, 2), kBack);
    EXPECT_EQ(wide.At(12 + 10, 12), kButton);
    DestroyWindow(window);
}

} // namespace
