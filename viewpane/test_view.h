// For tests: a window that an image control fills, used by mouse as a person would (Press, Drag, Release and
// Click of ControlTest). Link viewpane, skin_controls, skin_surface and skin_images.
//
//     OpenView(400, 300);
//     Show(NewTestPicture(800, 600));
//     UseTool(kClassPanTool);
//     Press(200, 200), Drag(150, 180), Release(150, 180);
//     EXPECT_EQ(Screen().At(0, 0), PlaceColor(50, 20));
#pragma once

#include "skin/controls/test_controls.h"
#include "skin/engine/element_calls.h"
#include "viewpane/test_pictures.h"

// Without a window: the module's classes are there.
class PictureTest : public ControlTest {
protected:
    PictureTest() { ImageCtrlInit(); }
    ~PictureTest() override {
        Zel0SetGValue(kSlotCapture, nullptr);
        Zel0SetGValue(kSlotHover, nullptr);
        picture.Reset();
        root.Reset();
        if (IsWindow(window))
            DestroyWindow(window);
        ImageCtrlUninit();
    }

    ObjectRef picture;
};

class ViewTest : public PictureTest {
protected:
    enum class Drawn { kBySkin, kInWindow };      // only the second has a context for the outlines of tools
    static constexpr uint32_t kGround = 0xF0F0F0; // what shows around the picture when the skin draws
    static constexpr int kBarWidth = 12;

    struct Heard {
        uint32_t code;
        intptr_t a;
        bool operator==(const Heard&) const = default;
    };

    ~ViewTest() override { Send(control, kImageControlSetCallback); }

    // The tool list holds the zoom operation.
    void OpenView(int width, int height, Drawn drawn = Drawn::kBySkin,
                  ScrollBarMode bars = ScrollBarMode::kNever) {
        root = NewRoot();
        control = AddControl(root);
        Send(control, kImageControlSetDrawnBySkin, drawn == Drawn::kBySkin);
        Send(control, kImageControlSetScrollBarMode, bars);
        Send(control, kImageControlSetCallback, this, Hear);
        const ObjectRef list = ObjectRef::New(kClassToolList);
        Send(control, kImageControlSetToolList, tools = list);
        AddTool(kClassZoomOper);
        Open(width, height);
        Settle();
    }

    // At 1 : 1, with its corner in that of the view.
    void Show(ObjectRef shown) {
        picture = std::move(shown);
        const POINT corner = {};
        Send(control, kImageControlSetPicture, picture);
        Send(control, kImageControlSetOrigin, 0, &corner);
        Send(control, kImageControlRedraw);
        Settle();
        heard.clear();
    }

    // A tool or an operation.
    ZelObject AddTool(uint32_t toolClass) {
        const ObjectRef tool = ObjectRef::New(toolClass);
        Send(tool, kElementMove, tools, kLastChild);
        return tool;
    }
    ZelObject UseTool(uint32_t toolClass) {
        const ZelObject present = Send(tools, kToolListFind, 0, toolClass);
        const ZelObject tool = present ? present : AddTool(toolClass);
        Send(control, kImageControlSelectTool, 0, toolClass);
        return tool;
    }

    // Lays out and paints what waits for it.
    void Settle() {
        Send(Send(root, kElementGetRoot), kRootRepaintChanged);
        HandleMessages();
    }
    // The window of the skin, without child windows.
    Picture Screen() {
        Settle();
        return PictureOf(window);
    }
    int TimesHeard(uint32_t code) const {
        return static_cast<int>(std::ranges::count(heard, code, &Heard::code));
    }

    static ZelObject AddControl(ZelObject parent) {
        constexpr Measure kFill = {kSizeWeighted, 1}, kBar = {kSizeFixed, kBarWidth};
        const ZelObject added = Add(parent, kClassImageControl, kFill, kFill);
        const ZelObject upper = Add(added, kClassContainer, kFill, kFill);
        const ZelObject lower = Add(added, kClassContainer, kFill, {kSizeFit, 0});
        Send(upper, kContainerSetHorizontal, 1);
        Send(lower, kContainerSetHorizontal, 1);
        Add(upper, kClassContainer, kFill, kFill, "Imgc_Preview");
        Add(Add(upper, kClassContainer, kBar, kFill, "Imgc_cataVert"), kClassScrollBar, kBar, kFill,
            "Imgc_Internal_VertScroll");
        Add(Add(lower, kClassContainer, kFill, kBar, "Imgc_cataHori"), kClassScrollBar, kFill, kBar,
            "Imgc_Internal_HoriScroll");
        Add(lower, kClassContainer, kBar, kBar, "Imgc_Internal_cataCorner");
        return added;
    }

    ZelObject control = nullptr;
    ZelObject tools = nullptr;
    std::vector<Heard> heard; // by the control's callback, in order
    // What the callback answers; 0 without it.
    std::function<int(uint32_t code, intptr_t a, intptr_t b)> answer;

private:
    static int Hear(ZelObject, uint32_t code, intptr_t a, intptr_t b, intptr_t user) {
        ViewTest& test = *reinterpret_cast<ViewTest*>(user);
        test.heard.push_back({code, a});
        return test.answer ? test.answer(code, a, b) : 0;
    }
};
