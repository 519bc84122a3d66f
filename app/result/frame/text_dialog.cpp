/*
 * Runs the modal dialog for one text, which is either just added or already in the document. Run
 * notes the text's index and takes a working copy, from which OnCreated fills the controls. Their
 * handlers change the copy and call Apply, which puts it into the document through
 * ReplaceAnchored. AddText and EditCurrentText undo this when the dialog ends without OK: the one
 * removes the text, the other puts the saved one back. While the caption is edited, its words also
 * go to the page's field.
 */
#include "app/result/frame/text_dialog.h"

#include "app/result/frame/framing.h"
#include "app/shell/base/display_scale.h"
#include "app/shell/base/settings.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/help.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/view/image_controls.h"
#include "app/view/overlays/gdi_renderer.h"
#include "app/view/zoom_bar.h"
#include "platform/controls/edit.h"
#include "platform/drawing/font_families.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "platform/shell/common_dialogs.h"
#include "platform/system/text.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/plus/fields.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

namespace {

constexpr ControlNameOf<kClassEditField> kTextField = "cedt_text";
constexpr ControlNameOf<kClassComboBox> kFontList = "comb_fontx";
constexpr ControlNameOf<kClassScrollBar> kSizeSlider = "hscrl_fontsize";
constexpr ControlNameOf<kClassCheckBox> kBoldBox = "chck_bold", kItalicBox = "chck_italic";
// By TextAlignment.
constexpr ControlName kAlignmentButtons[] = {"rado_aligncenter", "rado_alignleft", "rado_alignright"};

// By the alphabet; those that write from top to bottom come last.
std::vector<std::u16string> ScalableFaces() {
    std::vector<std::u16string> faces;
    const FONTENUMPROCW add = [](const LOGFONTW* font, const TEXTMETRICW*, DWORD type, LPARAM list) {
        // The callback has to be a plain function pointer and can't capture anything, so the list
        // travels in the LPARAM. Returning 1 goes on to the next font.
        if (type & TRUETYPE_FONTTYPE)
            reinterpret_cast<std::vector<std::u16string>*>(list)->emplace_back(font->lfFaceName);
        return 1;
    };
    EnumFontFamiliesExW(nullptr, nullptr, add, reinterpret_cast<LPARAM>(&faces), 0);
    std::ranges::sort(faces, {}, [](const std::u16string& face) {
        return std::pair(face.starts_with(u'@'), AsciiToLower(face));
    });
    return faces;
}

// With WM_INITDIALOG the chooser passes its own CHOOSECOLORW, which names the owner. The answer 0
// leaves every message to the chooser's own handling.
uintptr_t CenterColorChooser(HWND chooser, UINT message, WPARAM, LPARAM request) {
    if (message == WM_INITDIALOG)
        CenterOverOwner(chooser, reinterpret_cast<const CHOOSECOLORW*>(request)->hwndOwner);
    return 0;
}

} // namespace

CTextDialog::CTextDialog(CResultDoc& document, const ImageControl& control, TypingField& captionField)
    : document_(document), control_(control), picture_(PictureSize(ShownPictureOf(control))),
      captionField_(captionField) {}

int CTextDialog::AddText(HWND parent, COLORREF color) {
    // Kept for the way back. Run works on whichever text is current, so this relies on AddItem
    // making the new one current.
    const int32_t currentBefore = document_.CurrentItem();
    TextItem item = MakeDefaultItem(picture_, color);
    MoveAboveTexts(item, document_);
    if (!document_.AddItem(item))
        return kDialogClosed;
    const int result = Run(parent);
    if (result != kDialogOk) {
        // Run sets the index before it creates the window, so this is the right text even if the
        // window couldn't be created.
        document_.RemoveItem(index_);
        document_.SetCurrentItem(currentBefore);
        document_.Notify();
    }
    return result;
}

int CTextDialog::EditCurrentText(HWND parent) {
    if (!document_.GetItem(document_.CurrentItem()))
        return kDialogClosed;
    // A copy, since Apply replaces the document's item with every change.
    const TextItem saved = *document_.GetItem(document_.CurrentItem());
    const int result = Run(parent);
    if (result != kDialogOk) {
        // The saved item goes back directly and not through Apply, which would anchor it to its
        // changed place. The working copy is reset first because Words reads from it.
        item_ = saved;
        document_.ReplaceItem(saved, index_);
        if (saved.isCaption)
            captionField_.SetText(Words());
    }
    return result;
}

int CTextDialog::Run(HWND parent) {
    // Both must be set before the window is created: OnCreated and the controls it fills read
    // them.
    index_ = document_.CurrentItem();
    item_ = *document_.GetItem(index_);
    if (!CreateFromLayout(u"TextDlg.vui", nullptr, parent))
        return kDialogClosed;
    Show(SW_SHOW);
    FocusField();
    return DoModal();
}

std::u16string_view CTextDialog::Prefix() const {
    return item_.isCaption ? kCaptionPrefix : u"";
}

// ---- The controls

void CTextDialog::OnCreated() {
    // The row has to go first, because UncoverText works with the final height of the window.
    if (item_.isCaption)
        HideAlignment();
    CenteredDialog::OnCreated();
    UncoverText();
    BindByRole("titlebar", ControlRole::kCaption);
    BindByRole("butn_close", ControlRole::kCancel);
    BindByRole("Button_cancel", ControlRole::kCancel);
    BindByRole("Button_OK", ControlRole::kOk);
    InitField();
    InitFonts();
    InitSize();
    InitStyle();
}

void CTextDialog::OnClosed() {
    // The filters sit on the field's window and on its parent, so they go before the field does.
    boxFilter_.reset();
    hostFilter_.reset();
    field_.reset();
    CenteredDialog::OnClosed();
}

void CTextDialog::HideAlignment() {
    const ZelObject row = FindControl("cata_cedt1");
    RECT window = {};
    GetWindowRect(Window(), &window);
    // The window and the root element both get the new size: a dialog 400 high with a row of 40
    // ends up with 360. The width stays.
    const SIZE size = {WidthOf(window), HeightOf(window) - SpecOf(row).cy};
    SetElementVisible(row, false);
    Send(GetRootElement(), kElementSetSpec, 0, &size);
    SetWindowPos(Window(), nullptr, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// The lower edge of a wide panorama, where texts stand, lies near the middle of the screen. The dialog then
// goes above the text's line, or below it where there is more room.
void CTextDialog::UncoverText() {
    constexpr int kGap = 16;
    const RECT view = GetElementRect(control_);
    // The upper and lower edge of the text. They are turned from picture to view coordinates in
    // place, and the view's corner then brings them to the screen. Only the heights matter, so x
    // stays 0.
    POINT line[] = {{0, item_.y}, {0, item_.y + CGdiRenderer::MeasureTextItem(item_, 1).cy}};
    Send(control_, kImageControlPictureToView, std::size(line), line);
    POINT corner = {view.left, view.top};
    ClientToScreen(Parent(), &corner);
    const int32_t top = corner.y + line[0].y - Scaled(kGap), bottom = corner.y + line[1].y + Scaled(kGap);
    RECT own = {}, room = {};
    GetWindowRect(Window(), &own);
    GetWindowRect(Parent(), &room);
    // A dialog that leaves the text's line free stays where it is.
    if (own.bottom <= top || own.top >= bottom)
        return;
    // With a parent from 0 to 900 and a text from 500 to 560, gaps included, there are 500 above
    // and 340 below, so a dialog 300 high goes to 200.
    const int32_t wanted = top - room.top >= room.bottom - bottom ? top - HeightOf(own) : bottom;
    // The upper limit is applied last: a dialog higher than its parent keeps its title bar within
    // it and reaches out below.
    const int32_t y = std::max(std::min(wanted, room.bottom - HeightOf(own)), room.top);
    MoveWindow(Window(), own.left, y, WidthOf(own), HeightOf(own), FALSE);
}

void CTextDialog::InitField() {
    // The field holds only the words, but the limit is for the whole text. For the caption, the
    // two characters of the prefix come off.
    const size_t limit = kLongestItemText - Prefix().size();
    field_.emplace(*this, kTextField, [this](const std::u16string& words) { OnTyped(words); });
    Send(field_->Element(), kEditSetLimit, limit);
    // After a message the next key goes where the last one did.
    Send(field_->Element(), kEditSetSelectsOnFocus, 0);
    field_->SetText(Words());
    BindAction(kTextField, kNotifyEditEnter, [this] { OnOK(); });
    BindAction(kTextField, kNotifyEditEscape, [this] { OnCancel(); });
    boxFilter_.emplace(field_->Box(), [](UINT message, WPARAM key, LPARAM details) {
        // Repeats are left out, so that holding the key opens the link once.
        if (IsKeyDown(message) && key == VK_F1 && !IsRepeatedKey(details))
            OpenTutorialLink();
        return std::nullopt;
    });
    // An edit control reports EN_MAXTEXT to its parent window, so this filter sits there and not
    // on the box.
    hostFilter_.emplace(GetParent(field_->Box()), [this, limit](UINT message, WPARAM notice, LPARAM) {
        if (message == WM_COMMAND && HIWORD(notice) == EN_MAXTEXT)
            ShowMessageWithParent(Window(), WFormat(GetSkinString(kStringTextTooLong), {limit}),
                                  kIconWarning);
        return std::nullopt;
    });
}

// Of the caption only the name is chosen, as in the page's field.
void CTextDialog::FocusField() {
    DWORD start = 0, end = static_cast<DWORD>(item_.text.size());
    // Takes over the selection of the page's field, which shows the same words without the prefix.
    // Any other text is selected as a whole.
    if (item_.isCaption)
        SendMessageW(captionField_.Box(), EM_GETSEL, Word(&start), Word(&end));
    field_->Focus();
    SendMessageW(field_->Box(), EM_SETSEL, start, end);
}

void CTextDialog::InitFonts() {
    const auto list = FindControl(kFontList);
    faces_ = ScalableFaces();
    // A text may use a font that isn't installed. Nothing is found then, and the text keeps its
    // font name until another one is chosen.
    const auto own = std::ranges::find_if(
        faces_, [&](const std::u16string& face) { return SameIgnoringCase(face, item_.font.lfFaceName); });
    FillCombo(list, faces_, own == faces_.end() ? -1 : own - faces_.begin());
    BindControlHandler(kFontList, [this](ZelObject combo, uint32_t code, Word param) {
        KeepGroupValueHandler(combo, code, param);
        if (code == kNotifyComboChanged)
            OnFontChosen();
        return 0;
    });
}

void CTextDialog::InitSize() {
    constexpr double kLeastPoints = 4, kMostPoints = 72;
    constexpr int32_t kLargestSize = 400;
    const auto slider = FindControl(kSizeSlider);
    // The range grows with the picture: a shorter side of 960 gives 8 to 144, while one of 3200
    // would give 480 and is held at 400.
    const int32_t least = std::max(ToInt(PointSizeFor(picture_, kLeastPoints)), 1);
    const int32_t most = std::min(ToInt(PointSizeFor(picture_, kMostPoints)), kLargestSize);
    // The text's present size always fits the range, even above the usual limit, so that opening
    // the dialog doesn't change it.
    SetSliderRange(slider, least, std::max({most, least, ToInt(item_.pointSize)}));
    Send(slider, kScrollSetPageClickSteps, 0);
    Send(slider, kScrollSetPosition, ToInt(item_.pointSize));
    BindControlHandler(kSizeSlider, [this](ZelObject, uint32_t code, Word param) {
        // Until the end is reported the mouse still holds the slider, and OnSizeMoved treats such
        // sizes more leniently.
        if (IsSliderMove(code))
            OnSizeMoved(static_cast<const ScrollMoved*>(param)->position, code != kNotifyScrollEnded);
        return 0;
    });
}

void CTextDialog::InitStyle() {
    Send(FindControl(kBoldBox), kCheckBoxSet, item_.font.lfWeight == FW_BOLD);
    BindClick(kBoldBox, [this] {
        item_.font.lfWeight = Send(FindControl(kBoldBox), kCheckBoxGet) ? FW_BOLD : FW_NORMAL;
        Apply();
    });
    Send(FindControl(kItalicBox), kCheckBoxSet, item_.font.lfItalic != 0);
    BindClick(kItalicBox, [this] {
        item_.font.lfItalic = Send(FindControl(kItalicBox), kCheckBoxGet) != 0;
        Apply();
    });
    // The alignment is the index into the table here, and OnAlignmentChosen goes the other way.
    // The table must therefore keep the order of TextAlignment.
    Send(FindControl<kClassRadioGroup>("radg"), kRadioGroupSet, 0, kAlignmentButtons[item_.alignment].Text());
    BindControlEventHandler("radg", kNotifyRadioChosen, [this](ZelObject, Word change) {
        OnAlignmentChosen(static_cast<const NameChange*>(change)->names);
        return 0;
    });
    BindClick("butn_color", [this] { ChooseColor(); });
}

// ---- Changes

void CTextDialog::Apply() {
    // The working copy's position isn't kept up to date. ReplaceAnchored takes the place from the
    // document's item and works out the new one from there.
    ReplaceAnchored(document_, index_, item_, picture_);
}

// True means that the message was shown and the change must not be made. The caller then sets its
// control back.
bool CTextDialog::RefuseIfTooLarge(int32_t size, size_t length) {
    if (!IsTextTooLarge(size, length))
        return false;
    ShowMessageTextById(Window(), kStringTextTooLarge, kIconWarning);
    return true;
}

void CTextDialog::OnTyped(const std::u16string& words) {
    const std::u16string text = std::u16string(Prefix()) + words;
    // Also ends the matter when the field reports words that were just put into it from the item.
    if (text == item_.text)
        return;
    // Checked before the item changes, so it still has the last accepted words to put back into
    // the field.
    if (RefuseIfTooLarge(ToInt(item_.pointSize), text.size()))
        return field_->SetText(Words());
    item_.text = text;
    SetElementEnabled(FindControl("Button_OK"), !IsBlank(text));
    Apply();
    if (item_.isCaption)
        captionField_.SetText(words);
}

void CTextDialog::OnFontChosen() {
    const size_t index = Send(FindControl(kFontList), kComboGetSelected);
    // No selection, reported as -1, becomes a huge unsigned number and is caught here as well.
    if (index >= faces_.size())
        return;
    CopyText(item_.font.lfFaceName, LF_FACESIZE, faces_[index]);
    Apply();
}

// A size that is too large is only refused when the mouse is let go there: a message that opens while it is
// held would come again and again. Letters count at once, though the text has the last ones a moment later.
void CTextDialog::OnSizeMoved(int32_t size, bool isHeld) {
    const size_t length = Prefix().size() + GetElementText(field_->Element()).size();
    // A held slider may pass through sizes that are too large; the text then keeps the last one
    // that fitted.
    if (size == ToInt(item_.pointSize) || (isHeld && IsTextTooLarge(size, length)))
        return;
    if (RefuseIfTooLarge(size, length)) {
        // Back to the size the text still has, so that slider and text agree again.
        Send(FindControl(kSizeSlider), kScrollSetPosition, ToInt(item_.pointSize));
        return;
    }
    item_.pointSize = size;
    Apply();
}

void CTextDialog::OnAlignmentChosen(std::string_view name) {
    const auto* chosen =
        std::ranges::find_if(kAlignmentButtons, [&](ControlName one) { return one == name; });
    if (chosen == std::end(kAlignmentButtons))
        return;
    item_.alignment = static_cast<int32_t>(chosen - kAlignmentButtons);
    Apply();
}

void CTextDialog::ChooseColor() {
    // ChooseColorW reads and writes 16 custom colours, so the loaded list must have that many.
    const std::vector<COLORREF> before = LoadCustomColors();
    std::vector<COLORREF> customColors = before;
    CHOOSECOLORW request = {.hwndOwner = Window(),
                            .rgbResult = item_.color,
                            .lpCustColors = customColors.data(),
                            .Flags = CC_RGBINIT | CC_ENABLEHOOK,
                            .lpfnHook = CenterColorChooser};
    MainView().ShowDisabledOverlay(true); // colours are taken from the screen as they are
    const bool isChosen = ChooseColorW(&request);
    MainView().ShowDisabledOverlay(false);
    if (customColors != before) {
        // The chooser puts new ones to the beginning each time. At the end they are the last to give way.
        const auto rest = std::ranges::mismatch(customColors, before, std::not_equal_to()).in1;
        std::ranges::rotate(customColors, rest);
        // Custom colours are kept even if the chooser is then cancelled; only the text's colour
        // depends on its answer.
        SaveCustomColors(customColors);
    }
    if (!isChosen)
        return;
    item_.color = request.rgbResult;
    Apply();
}

// ---- Leaving

LRESULT CTextDialog::OnMessage(UINT message, WPARAM key, LPARAM, bool* handled) {
    *handled = IsKeyDown(message) && (key == VK_RETURN || key == VK_ESCAPE) &&
               !Send(FindControl(kFontList), kComboIsOpen);
    // Enter confirms from anywhere but the Cancel button, where it cancels. While the font list is
    // open, neither key is handled here.
    const bool isOnCancel = Zel0GetGValue(kSlotFocus) == FindControl("Button_cancel");
    if (*handled)
        key == VK_RETURN && !isOnCancel ? OnOK() : OnCancel();
    return 0;
}

void CTextDialog::OnOK() {
    // The last letters may not have reached the item yet, and they must be in it before it is
    // tested and accepted.
    field_->Flush();
    // Enter gets here even while the OK button is disabled, so a blank text has to be held back
    // once more. The dialog then stays open.
    if (!IsBlank(item_.text))
        EndModal(kDialogOk);
}
