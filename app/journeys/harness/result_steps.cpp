/*
 * Works the result page as a person would, with keys, clicks and drags, and reads from its
 * elements what they show. Steps that open a picture, a dialog or a list wait until it is there,
 * so the next step can use it. Sizes and pixels come from the picture that an image control holds,
 * not from the screen.
 */
#include "app/journeys/harness/result_steps.h"

#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/view/image_controls.h"
#include "platform/rects.h"
#include "skin/controls/plus/fields.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

void OpenPicture(const std::string& path, PageSlot page) {
    WillChooseFiles({path});
    Press("Ctrl+O");
    WaitForPage(page);
}

SIZE ShownSize(const char* control) {
    return PictureSize(ShownPictureOf(Control<kClassImageControl>(control)));
}

std::string ShownPixels(const char* control) {
    const SIZE size = ShownSize(control);
    std::string pixels(size_t{3} * size.cx * size.cy, 0);
    // The rows follow each other without padding: 480 x 360 pixels take 1440 bytes a row and
    // 518400 in all.
    const LayerBitsRecord rows = {.data = pixels.data(), .rect = RectAt({}, size), .stride = 3 * size.cx};
    Send(ShownPictureOf(Control<kClassImageControl>(control)), kPictureReadBits, 0, &rows);
    return pixels;
}

RECT PartInView() {
    return VisiblePartOf(Control<kClassImageControl>("imgc_imagcontrol"));
}

RECT FrameOver(const char* control) {
    constexpr int kShades = 4; // the lines come behind them
    RECT frame = {};
    // The mask is looked for below the control's parent. Its children 0 to 3 are skipped and the
    // places of the rest united, so with four or fewer the frame stays empty.
    ForEachChild(FindBelow(Send(Control(control), kElementGetParent), "cata_mask"),
                 [&](ZelObject child, int index) {
                     if (index >= kShades)
                         frame = Unite(frame, PlaceOf(child));
                 });
    return frame;
}

void DragSlider(const char* slider, int distance) {
    const POINT thumb = MiddleOf(PlaceOf(FindAllShown("thumb", Control(slider)).at(0)));
    Drag(thumb, {thumb.x + distance, thumb.y});
}

void OpenSaveDialog() {
    Press("Ctrl+S");
    WaitFor("the keyboard in the name",
            [] { return IsShown("cedt_text") && Zel0GetGValue(kSlotFocus) == FindShown("cedt_text"); });
}

SIZE SizeToSave() {
    OpenSaveDialog();
    const SIZE size = {std::stoi(TextOf("cedt_text2")), std::stoi(TextOf("cedt_text3"))};
    Press("Esc");
    WaitForPage(MainView().CurrentPage());
    return size;
}

void ChooseLine(const char* combo, int line) {
    Click(combo);
    WaitFor("the list", [&] { return Send(Control<kClassComboBox>(combo), kComboIsOpen) != 0; });
    const intptr_t distance = line - Send(Control<kClassComboBox>(combo), kComboGetSelected);
    for (intptr_t i = 0; i < std::abs(distance); i++)
        Press(distance > 0 ? "Down" : "Up");
    Press("Return");
    WaitFor("the line", [&] {
        return !Send(Control<kClassComboBox>(combo), kComboIsOpen) &&
               Send(Control<kClassComboBox>(combo), kComboGetSelected) == line;
    });
}
