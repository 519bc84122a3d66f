/*
 * Turns what a journey wants of the frame page into clicks and keys, with waits for what the
 * program shows or holds afterwards. Texts are looked up in the result document, whose items are
 * numbered from 0. Places go from picture pixels to the screen through ScreenPointOf, on which
 * MiddleOfText builds.
 */
#include "app/journeys/harness/frame_steps.h"

#include "app/journeys/harness/the_panorama.h"
#include "app/shell/frame/main_view.h"
#include "app/view/overlays/gdi_renderer.h"
#include "platform/rects.h"
#include "platform/system/text.h"
#include "viewpane/viewpane.h"

void OpenFramePage() {
    Click("butn_frame");
    WaitForPage(MainView().FramePage());
}

void ChooseFrameColor(int index) {
    Click("vcata4");
    Control("Thumbnail");
    Click(FindAllShown("Thumbnail").at(index));
    WaitFor("the colours to go", [] { return !IsShown("Thumbnail"); });
}

void WaitForTextDialog() {
    WaitFor("the keyboard in the text",
            [] { return IsShown("comb_fontx") && Zel0GetGValue(kSlotFocus) == FindShown("cedt_text"); });
}

void AddText(const std::string& text) {
    Click("butn_text");
    WaitForTextDialog();
    Type(text);
    Press("Return");
    WaitForPage(MainView().FramePage());
}

void AddCaption(const std::string& name) {
    Click("chck_border1");
    Type(name);
    // The new caption is looked for as the document's last item, and the name may be just a part
    // of its text.
    WaitFor("the name in the caption",
            [&] { return ToUtf8(ThePanorama().ResultDoc().Items().back().text).find(name) != name.npos; });
}

const TextItem& TextAt(int index) {
    return ThePanorama().ResultDoc().Items().at(index);
}

POINT ScreenPointOf(POINT pixel) {
    const auto control = Control<kClassImageControl>("imgc_imagcontrol");
    // The message rewrites pixel in place, from the picture to the control; the control's corner
    // is still to be added.
    Send(control, kImageControlPictureToView, 1, &pixel);
    return {PlaceOf(control).left + pixel.x, PlaceOf(control).top + pixel.y};
}

RECT BoxOfText(int index) {
    return RectAt({TextAt(index).x, TextAt(index).y}, CGdiRenderer::MeasureTextItem(TextAt(index), 1));
}

POINT MiddleOfText(int index) {
    return ScreenPointOf(MiddleOf(BoxOfText(index)));
}
