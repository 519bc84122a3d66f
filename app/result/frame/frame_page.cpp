/*
 * Runs the two pages on which a panorama gets a frame, a caption and texts. The user's actions
 * change the shared `choices` and the result's document; NoteChange then records that there is
 * something to lose, and UpdateControls brings buttons and keyboard in line. A switched frame also
 * needs ShowPicture, because the picture has to be measured again. Before the texts are used or
 * the page is left, the caption's field is flushed, so that the last typed words are in the
 * document. OnDone empties the document again.
 */
#include "app/result/frame/frame_page.h"

#include "app/result/export/export_result.h"
#include "app/result/frame/framing.h"
#include "app/result/frame/text_dialog.h"
#include "app/result/full_screen/full_screen_window.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/view/overlays/gdi_renderer.h"
#include "app/view/overlays/output_pictures.h"
#include "platform/numbers.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

#include <algorithm>

namespace {

constexpr ControlNameOf<kClassCheckBox> kFrameBox = "chck_border", kCaptionBox = "chck_border1";
constexpr ControlName kFrameColor = "vcata4";
constexpr ControlName kAddText = "butn_text", kDeleteText = "butn_text1";

// Compared with the count of all items, so the placeholder and the caption count too.
constexpr int32_t kMostTexts = 10;

// For the next visit, also to the other of the two pages.
struct {
    bool hasFrame = true;
    bool hasCaption = false;
    int32_t colorIndex = 0;
} choices;

// The index is not checked here; whatever sets it must keep within kFrameColorTable.
const FrameColors& ChosenColors() {
    return kFrameColorTable[choices.colorIndex];
}

constexpr uint32_t NotificationOf(Input input) {
    return kNotifyInput + static_cast<uint32_t>(input);
}

} // namespace

// The overlays take the view's control, so `view_` must be built before them.
CFramePage::CFramePage(Panorama& panorama, ZelObject parent, PageSlot slot)
    : CSubLayout(panorama, parent, kPageLayouts[slot]), isVertical_(slot == kPageFrameVertical),
      document_(panorama.ResultDoc()), view_(Child()),
      overlays_(view_.Control(), FindIn<kClassImageControl>(Child(), "imgc_border"),
                FindIn<kClassImageControl>(Child(), "imgc_text")),
      colors_([this](int32_t index) { SetColorIndex(index); }) {
    AttachRoot(Child());
    // The base's Hide, since the page's own would also detach a document and overlays that were
    // not attached yet.
    CSubLayout::Hide();
    caption_.emplace(
        *this, [this](const std::u16string& words) { OnCaptionTyped(words); }, [this] { ChooseCaption(); });
    overlays_.Texts().SetEditable(true);
    view_.onZoomed = [] { MainView().UpdateMenu(); };
    view_.onResized = [this] { overlays_.Refresh(); };
    view_.onNotify = std::bind_front(&CFramePage::OnViewNotify, this);
}

CFramePage::~CFramePage() {
    // Keeps the view from calling into a page whose members are already going.
    view_.onNotify = nullptr;
    AttachRoot(nullptr);
}

void CFramePage::BindDefaults() {
    // The new state comes from `choices`, not from the check box; UpdateControls then sets the box
    // to match.
    BindClick(kFrameBox, [this] { SwitchFrame(!choices.hasFrame); });
    BindAction(kFrameColor, NotificationOf(Input::kLeftDown), [this] { OpenColorPanel(); });
    BindAction(kFrameColor, NotificationOf(Input::kPopupClosed), [this] { CloseColorPanel(); });
    BindClick(kAddText, [this] { RunTextDialog(true); });
    BindClick(kDeleteText, [this] { OnDeleteText(); });
    BindClick(kCaptionBox, [this] { SwitchCaption(!choices.hasCaption); });
    BindClick("butn_done", [this] { OnDone(); });
    BindClick("butn_fullscreen", [this] { OnFullScreen(); });
    BindClick("butn_print", [this] { OnPrint(); });
    BindClick("butn_save1", [this] { OnSave(); });
}

void CFramePage::BeginVisit(ZelObject picture) {
    panorama_.BeginTrial();
    document_.SetFrameColor(ChosenColors().frame);
    // A frame chosen on an earlier visit may not fit this picture. The choice is then switched
    // off, also for later visits, but the message waits until the page is complete.
    const bool isRefused = choices.hasFrame && !HasRoomForFrame(PictureSize(picture));
    choices.hasFrame = choices.hasFrame && !isRefused;
    SetFrame(picture, document_, choices.hasFrame);
    ShowPicture(picture);
    // The placeholder belongs to the frame; without one the visit begins with no text but the
    // caption.
    if (choices.hasFrame)
        document_.AddItem(MakeDefaultItem(PictureSize(picture), ChosenColors().text));
    SwitchCaption(choices.hasCaption);
    // Has to follow SwitchCaption, which sets the flag through NoteChange even when the choice is
    // the old one.
    isChanged_ = false; // so far, frame and texts are those that every visit begins with
    if (isRefused)
        RefuseFrame();
}

// The controls measure a picture when they are given it.
void CFramePage::ShowPicture(ZelObject picture) {
    // The argument can be `picture_` itself, as in SwitchFrame, so a new reference is taken before
    // the old one goes.
    picture_ = ObjectRef::Keep(picture);
    overlays_.SetPicture(picture);
    // Given nothing first, so that the same object with a new size counts as a new picture.
    view_.SetPicture(nullptr);
    view_.SetPicture(picture);
    document_.Notify();
    overlays_.Refresh();
}

void CFramePage::Show() {
    CSubLayout::Show();
    FillElementImage(FindControl(kFrameColor), ChosenColors().frame);
    // The overlays need the size that the page has now.
    Send(parent_, kElementRedraw);
    view_.SetZoomPosition(view_.ZoomBar().Level());
    view_.Navigator().AttachDocument(&document_);
    overlays_.Attach(&document_, true);
    UpdateControls();
}

void CFramePage::Hide() {
    // The panel hangs on a control of this page, so it is closed before the page disappears.
    colors_.Close();
    CSubLayout::Hide();
    view_.Navigator().DetachDocument();
    overlays_.Detach();
}

// ---- State

bool CFramePage::HasFrameOrText() const {
    // A placeholder is not the user's work: without a frame, and with nothing but placeholders,
    // this is false.
    return document_.FrameStyle() != 0 || !std::ranges::all_of(document_.Items(), IsPlaceholder);
}

bool CFramePage::IsCaptionCurrent() const {
    const TextItem* item = document_.GetItem(document_.CurrentItem());
    return item && item->isCaption;
}

// The keyboard belongs to the caption's field while the caption is chosen, else to the page.
void CFramePage::UpdateControls() {
    Send(FindControl(kFrameBox), kCheckBoxSet, choices.hasFrame);
    Send(FindControl(kCaptionBox), kCheckBoxSet, choices.hasCaption);
    SetElementEnabled(FindControl(kFrameColor), choices.hasFrame);
    SetElementEnabled(FindControl(kAddText), document_.ItemCount() < kMostTexts);
    SetElementEnabled(FindControl(kDeleteText), document_.CurrentItem() != kNoItem && !IsCaptionCurrent());
    // OpenColorPanel locks the bar. Choosing a colour, closing the panel and saving all come
    // through here and free it.
    view_.ZoomBar().SetLocked(false);
    // The page takes the keyboard before the field is disabled, so the focus does not stay in a
    // field that can't be used.
    if (!IsCaptionCurrent())
        view_.FocusPage();
    caption_->Activate(IsCaptionCurrent());
    MainView().UpdateMenu();
}

void CFramePage::NoteChange() {
    isChanged_ = true;
    // Taking the last text and the frame away again leaves nothing on trial, although `isChanged_`
    // stays set.
    panorama_.NoteTrial(HasFrameOrText());
}

// ---- Frame

// Now, and not when all the texts are set and the picture can't be saved.
void CFramePage::RefuseFrame() {
    ShowMessageById(kStringPanoramaTooLarge, kIconError);
    // Sets the check box back to the choice that still holds.
    UpdateControls();
}

void CFramePage::SwitchFrame(bool on) {
    // Only switching on needs room; a frame can be taken away at any size.
    if (on && !HasRoomForFrame(PictureSize(picture_)))
        return RefuseFrame();
    choices.hasFrame = on;
    SetFrame(picture_, document_, on);
    ShowPicture(picture_);
    NoteChange();
    UpdateControls();
}

void CFramePage::OpenColorPanel() {
    colors_.Open(FindControl(kFrameColor), isVertical_, choices.colorIndex);
    // Asks the panel instead of assuming success: if its layout could not be inserted, the bar
    // stays free.
    view_.ZoomBar().SetLocked(colors_.IsOpen());
}

void CFramePage::CloseColorPanel() {
    // The notice that a popup has closed can come when the panel is already shut.
    if (!colors_.IsOpen())
        return;
    colors_.Close();
    UpdateControls();
}

void CFramePage::SetColorIndex(int32_t index) {
    // Must be read before the index changes, because RecolorTexts compares with the old colour.
    // Choosing the same colour again is no change, but the rest still runs and frees the zoom bar.
    const COLORREF textBefore = ChosenColors().text;
    if (std::exchange(choices.colorIndex, index) != index)
        NoteChange();
    FillElementImage(FindControl(kFrameColor), ChosenColors().frame);
    document_.SetFrameColor(ChosenColors().frame);
    RecolorTexts(textBefore);
    document_.Notify();
    UpdateControls();
}

// The placeholder must be read on any frame, and so must a text on the frame that still has the colour with
// which it came.
void CFramePage::RecolorTexts(COLORREF before) {
    // Remembered and set again at the end, so that replacing items does not alter what the user
    // had chosen.
    const int32_t current = document_.CurrentItem();
    for (int32_t i = 0; i < document_.ItemCount(); i++) {
        TextItem item = *document_.GetItem(i);
        // If the old text colour was white, a white text on the frame takes the new one; a red
        // text, or a white one beside the frame, keeps its own.
        if (IsPlaceholder(item) ||
            (item.color == before && IsOnFrame(item, PictureSize(picture_), document_))) {
            item.color = ChosenColors().text;
            document_.ReplaceItem(item, i);
        }
    }
    document_.SetCurrentItem(current);
}

// ---- Texts

void CFramePage::SwitchCaption(bool on) {
    // Comes first, so that waiting words reach the old caption and the new one is made from the
    // full text.
    caption_->Flush();
    choices.hasCaption = on;
    if (on)
        document_.AddItem(MakeCaption(GetElementText(caption_->Element()), ChosenColors().text,
                                      PictureSize(picture_), document_));
    else
        document_.RemoveItem(FindCaption(document_));
    NoteChange();
    UpdateControls();
}

// Whoever clicks into the field wants to type there; else the keys, and Delete with them, would go to the
// page.
void CFramePage::ChooseCaption() {
    // A click into the unused field switches the caption on, just as the check box does.
    if (!choices.hasCaption)
        return SwitchCaption(true);
    document_.SetCurrentItem(FindCaption(document_));
    document_.Notify();
    UpdateControls();
}

void CFramePage::OnCaptionTyped(const std::u16string& words) {
    const int32_t index = FindCaption(document_);
    // Without a caption in the document, typed words stay in the field; SwitchCaption reads them
    // from there later.
    if (index == kNoItem)
        return;
    TextItem item = *document_.GetItem(index);
    // The document's text has a prefix that the field does not show. `before` still has it, so it
    // is cut off when the old words go back into the field.
    const std::u16string before = std::exchange(item.text, std::u16string(kCaptionPrefix) + words);
    // Tested on the copy, so that words refused as too large never reach the document.
    // UpdateControls then returns the keyboard to the field after the message.
    if (IsTextTooLarge(ToInt(item.pointSize), item.text.size())) {
        ShowMessageById(kStringTextTooLarge, kIconWarning);
        caption_->SetText(before.substr(kCaptionPrefix.size()));
        return UpdateControls();
    }
    ReplaceAnchored(document_, index, item, PictureSize(picture_));
    NoteChange();
}

void CFramePage::RunTextDialog(bool adds) {
    caption_->Flush();
    CTextDialog dialog(document_, view_.Control(), *caption_);
    const HWND parent = MainFrameWindow();
    // A cancelled dialog is no change, yet the controls are updated either way.
    if ((adds ? dialog.AddText(parent, ChosenColors().text) : dialog.EditCurrentText(parent)) == kDialogOk)
        NoteChange();
    UpdateControls();
}

void CFramePage::OnDeleteText() {
    // The caption goes by its check box alone; deleting it here would leave `choices.hasCaption`
    // wrong.
    if (IsCaptionCurrent() || !document_.RemoveItem(document_.CurrentItem()))
        return;
    NoteChange();
    UpdateControls();
}

// ---- The pointer over the picture

bool CFramePage::OnViewNotify(uint32_t code, intptr_t a, intptr_t b) {
    CTextOverlay& texts = overlays_.Texts();
    // Valid only for the pointer codes, so it must not be read in the other branches.
    const auto* point = reinterpret_cast<const POINT*>(b);
    if (code == kNotifyViewRedrawn) {
        overlays_.FollowView();
    } else if (code == kNotifyInputEvent && a == kToolPointerDown.code) {
        OnPress(*point);
    } else if (code == kToolPointerDown.code) {
        return texts.IsDragging();
    } else if (code == kToolPointerMove.code) {
        return texts.OnMouseMove(0, *point);
    } else if (code == kToolPointerUp.code) {
        return OnRelease(*point);
    } else if (code == static_cast<uint32_t>(Input::kCaptureLost)) {
        texts.GiveUpDrag();
    }
    return false;
}

// While a text is dragged, the picture stays where it is.
void CFramePage::OnPress(POINT point) {
    caption_->Flush();
    const bool isOnText = overlays_.Texts().OnButtonDown(0, point);
    // On a text no tool is selected; anywhere else the pan tool moves the picture.
    Send(view_.Control(), kImageControlSelectTool, 0, isOnText ? 0 : kClassPanTool);
}

bool CFramePage::OnRelease(POINT point) {
    // Asked before OnButtonUp, which ends the drag; HasMovedText has to come before it for the
    // same reason.
    const bool wasOnText = overlays_.Texts().IsDragging();
    if (overlays_.Texts().HasMovedText())
        NoteChange();
    overlays_.Texts().OnButtonUp(0, point);
    UpdateControls();
    // The flag comes from the last press seen in OnMessage. The dialog opens at the release, when
    // the drag is over.
    if (wasOnText && isDoubleClick_)
        RunTextDialog(false);
    return wasOnText;
}

// ---- Keys and menu

LRESULT CFramePage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) {
    // A plain press clears the flag, so an old double click can't open the dialog at a later
    // release.
    if (message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK)
        isDoubleClick_ = message == WM_LBUTTONDBLCLK;
    if (message == WM_LBUTTONDOWN && caption_->Covers({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)})) {
        ChooseCaption();
        *handled = true;
        return 0;
    }
    *handled = view_.OnMessage(message, wParam) ||
               (IsKeyDown(message) && !Zel0GetGValue(kSlotCapture) && OnKey(wParam));
    return 0;
}

bool CFramePage::OnKey(WPARAM key) {
    // Enter takes the framed colour while the panel is open, else it shows the full screen. Esc
    // without a panel, and Delete with one, are left unhandled.
    if (key == VK_RETURN)
        colors_.IsOpen() ? colors_.OnSelect() : OnFullScreen();
    else if (key == VK_ESCAPE && colors_.IsOpen())
        CloseColorPanel();
    else if (key == VK_DELETE && !colors_.IsOpen())
        OnDeleteText();
    else
        return false;
    return true;
}

void CFramePage::OnCommand(Command command) {
    // Commands wait for no one: while the mouse is captured, as in a drag, they are dropped.
    if (view_.OnCommand(command) || Zel0GetGValue(kSlotCapture))
        return;
    if (command == kCommandSave)
        OnSave();
    else if (command == kCommandFullScreen)
        OnFullScreen();
}

void CFramePage::LimitMenu(MenuState& menu) const {
    menu.Hide({kCommandExportImages, kCommandOpenVideo, kCommandNew, kCommandOpen, kCommandExport,
               kCommandPrintSetup, kCommandPrint, kCommandFileProperties, kCommandReserved});
    view_.LimitMenu(menu);
}

// ---- Ways on and back

bool CFramePage::OnSave() {
    // A panel left open would keep the zoom bar locked; UpdateControls below frees it, whether the
    // file was written or not.
    colors_.Close();
    caption_->Flush();
    const bool isWritten = ExportResult(panorama_, picture_);
    UpdateControls();
    return isWritten;
}

void CFramePage::OnFullScreen() {
    caption_->Flush();
    view_.RestDuring([&] {
        // Ends with the lambda, so the layers are off the picture before the view goes on.
        const DocumentLayers layers(picture_, document_);
        ShowFullScreen(panorama_, picture_);
    });
    UpdateControls();
}

void CFramePage::OnPrint() {
    caption_->Flush();
    // After a success the print page is showing, so there is nothing to update here.
    if (!PrintResult(picture_))
        UpdateControls();
}

bool CFramePage::MayBeLeft() {
    // Leaving is never refused; the call is used to bring in the last typed words.
    caption_->Flush();
    return true;
}

void CFramePage::OnDone() {
    caption_->Flush();
    // Asks only when something was changed on this visit, something is there to lose and the
    // panorama is not given up. Any answer but yes stays on the page.
    if (isChanged_ && HasFrameOrText() && !panorama_.isGivenUp &&
        ShowMessageById(kStringLeaveFrame, kButtonsYesNo | kIconQuestion) != kAnswerYes)
        return UpdateControls();
    document_.SetFrameStyle(0);
    // The first item is removed until none is left: with three items, the fourth call returns
    // false and ends the loop.
    while (document_.RemoveItem(0)) {
    }
    // Lets go of the picture before the result page is shown.
    ShowPicture(nullptr);
    MainView().ShowPage(MainView().ResultPage());
    panorama_.NoteTrial(false);
}
