/*
 * Joins the controls, keys and menu to the panorama. Clicks and keys change the panorama; its
 * onPictureChanged leads back to FollowPanorama, which sets the view, the crop frame and the
 * controls from the panorama's state and from mode_. Show sets that callback and Hide drops it, so
 * a hidden page does not follow and catches up when it is shown. While a mode is open, its panel
 * takes Return and Escape, and the page's own commands wait.
 */
#include "app/result/page/result_page.h"

#include "app/shell/base/settings.h"
#include "app/shell/base/strings.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"
#include "tools/tools.h"

namespace {

constexpr ControlNameOf<kClassCheckBox> kCropBox = "chck_CropMarquee";
constexpr ControlNameOf<kClassCheckBox> kStraightenBox = "chck", kBrightnessBox = "chck1";
// They wait while one of the two is open.
constexpr ControlName kWaitingControls[] = {kCropBox,         "butn_fullscreen", "butn_save",
                                            "butn_startover", "butn_print",      "butn_frame"};

} // namespace

CResultPage::CResultPage(Panorama& panorama, ZelObject parent, PageSlot slot)
    : CSubLayout(panorama, parent, kPageLayouts[slot]), slot_(slot),
      view_(Child(), {kClassBriAndContOper, kClassSharpenOper}), popup_(FindIn(Child(), "popup_layer")) {
    AttachRoot(Child());
    // Named with its class, because the Hide of this page would also drop the panorama's callback.
    CSubLayout::Hide();
    view_.onZoomed = [] { MainView().UpdateMenu(); };
    // The straightening preview is built for the size of the view, so a new size needs a new one.
    view_.onResized = [this] {
        if (mode_ == Mode::kStraighten)
            BuildStraightenPreview();
    };
    // The panorama keeps the frame; FollowPanorama reads it back from there when it attaches the
    // marquee again.
    marquee_.SetDropCallback([this](const RECT&) { panorama_.MoveCropFrame(marquee_.GetRect()); });
    view_.onNotify = [this](uint32_t code, intptr_t percent, intptr_t) {
        // The frame is redrawn after the view below it. Progress counts only while ApplyOperation
        // has set operationWork_.
        if (code == kNotifyViewRedrawn)
            marquee_.Redraw();
        else if (code == kNotifyProgress && operationWork_)
            operationWork_->Report(static_cast<int>(percent));
        return false;
    };
    SetElementVisible(FindControl("butn_frame"), IsManualFrameSupported());
    SetElementVisible(FindControl("butn_finetune"), IsManualFrameSupported());
}

CResultPage::~CResultPage() {
    view_.onZoomed = nullptr;
    view_.onNotify = nullptr;
    // The panorama is only referred to and can outlive the page, so it must not keep a callback
    // that holds `this`. An empty lambda, unlike a null, can still be called.
    panorama_.onPictureChanged = [] {};
}

void CResultPage::BindDefaults() {
    // Turns the panorama's state round, not the box's; FollowPanorama sets the box from it.
    BindClick(kCropBox, [this] { panorama_.SetCropped(!panorama_.IsCropped()); });
    BindClick(kStraightenBox, [this] { OnModeBox(Mode::kStraighten, FindControl(kStraightenBox)); });
    BindClick(kBrightnessBox, [this] { OnModeBox(Mode::kBrightness, FindControl(kBrightnessBox)); });
    BindClick("butn_restore", [this] { panorama_.Restore(); });
    BindClick("butn_finetune", [this] { OnFineTune(); });
    BindClick("butn_frame", [this] { OnFrame(); });
    BindClick("butn_back", [this] { OnBack(); });
    BindClick("butn_startover", [this] { OnStartOver(); });
    BindClick("butn_fullscreen", [this] { OnFullScreen(); });
    BindClick("butn_print", [this] { OnPrint(); });
    BindClick("butn_save", [this] { ExportResult(); });
}

void CResultPage::Show() {
    panorama_.onPictureChanged = [this] { FollowPanorama(); };
    // Catches up on what changed while the page was hidden and did not listen.
    FollowPanorama();
    CSubLayout::Show();
    SetElementVisible(FindControl("butn_back"), !panorama_.isAutomaticLayout);
    // The percentage needs the size that the page has now.
    Send(parent_, kElementRedraw);
    view_.SetZoomPosition(view_.ZoomBar().Level());
    view_.FocusPage();
}

void CResultPage::Hide() {
    CSubLayout::Hide();
    panorama_.onPictureChanged = [] {};
}

// A picture of the other form is for the other page.
void CResultPage::FollowPanorama() {
    // Null on the page that is not in charge of this picture: its view is emptied and it shows no
    // crop frame.
    const ZelObject picture = MainView().ResultPage() == slot_ ? panorama_.Picture() : nullptr;
    const bool isFree = mode_ == Mode::kNone, isCropShown = picture && isFree && panorama_.IsCropped();
    // A frame that has to go is detached before the picture changes, and one that shows is
    // attached after it, so that it is placed on the new picture.
    if (!isCropShown)
        marquee_.Detach();
    // Calls that only concern the controls leave the view as it is.
    if (picture != view_.Picture())
        view_.SetPicture(picture);
    if (isCropShown)
        marquee_.Attach(view_.Control(), panorama_.CropFrame());
    Send(FindControl(kCropBox), kCheckBoxSet, isCropShown);
    for (ControlName name : kWaitingControls)
        SetElementEnabled(FindControl(name), isFree);
    // An opened picture was not stitched here, so it has no album and no seams to go back to.
    SetElementEnabled(FindControl("butn_back"), isFree && !panorama_.IsOpenedPicture());
    SetElementEnabled(FindControl("butn_finetune"), isFree && !panorama_.IsOpenedPicture());
    SetElementEnabled(FindControl("butn_restore"), isFree && panorama_.CanRestore());
    for (const auto& [name, mode] :
         {std::pair{kStraightenBox, Mode::kStraighten}, {kBrightnessBox, Mode::kBrightness}}) {
        // The box of the open mode stays enabled, since a click on it closes the mode.
        SetElementEnabled(FindControl(name), isFree || mode_ == mode);
        Send(FindControl(name), kCheckBoxSet, mode_ == mode);
    }
    view_.ZoomBar().SetLocked(!isFree);
    if (IsLive())
        MainView().UpdateMenu();
}

// ---- Keys and menu

LRESULT CResultPage::OnMessage(UINT message, WPARAM wParam, LPARAM, bool* handled) {
    // The view is asked first, and a message that it takes never gets to OnKey. Keys are also left
    // alone while an element holds the capture, as during a drag.
    const bool isKey = (message == WM_KEYDOWN || message == WM_SYSKEYDOWN) && !Zel0GetGValue(kSlotCapture);
    *handled = view_.OnMessage(message, wParam) || (isKey && OnKey(wParam));
    return 0;
}

// With a mode open, Return applies it, unless the focus is on the cancel button, and Escape drops
// it. With none open, Return leads to the full screen, and Escape is not taken.
bool CResultPage::OnKey(WPARAM key) {
    const bool isFree = mode_ == Mode::kNone;
    if (key == VK_RETURN && isFree)
        OnFullScreen();
    else if ((key == VK_RETURN || key == VK_ESCAPE) && !isFree)
        LeaveMode(key == VK_RETURN && Zel0GetGValue(kSlotFocus) != popup_.FindControl(kCancelButton));
    else if (key == 'P' && isFree && GetKeyState(VK_CONTROL) >= 0 && GetKeyState(VK_MENU) >= 0)
        ApplyQuickSharpen();
    else
        return false;
    return true;
}

void CResultPage::OnCommand(Command command) {
    // The view's commands work during a mode too; those below wait until it is left.
    if (view_.OnCommand(command) || mode_ != Mode::kNone || Zel0GetGValue(kSlotCapture))
        return;
    switch (command) {
    case kCommandNew:
        OnStartOver();
        break;
    case kCommandOpen:
        OnOpenPicture();
        break;
    case kCommandSave:
        ExportResult();
        break;
    case kCommandFullScreen:
        OnFullScreen();
        break;
    default:
        break;
    }
}

void CResultPage::LimitMenu(MenuState& menu) const {
    menu.Hide({kCommandExportImages, kCommandOpenVideo, kCommandExport, kCommandPrintSetup, kCommandPrint,
               kCommandFileProperties, kCommandReserved});
    // The same four commands that OnCommand ignores during a mode. A command added there belongs
    // here too.
    if (mode_ != Mode::kNone)
        menu.Disable({kCommandNew, kCommandOpen, kCommandSave, kCommandFullScreen});
    view_.LimitMenu(menu);
}
