/*
 * Lets the user find a folder in the tree, choose pictures among its thumbnails, turn them, and go
 * on with an arrangement. A folder comes in two steps: SelectFolder moves the tree and the path
 * text at once, and a moment later the pane calls OnFolderSelected, where OpenFolder lists the
 * pictures. Files handed over from outside go the same way and wait in handedOver_ until their
 * folder is open. Work that lets messages through is enclosed in a Busy, whose flag isBusy_ holds
 * off folder changes, turning and going on until it ends.
 */
#include "app/workflow/step1/step1_page.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/settings.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/frame/main_frame.h"
#include "app/shell/frame/opening_pictures.h"
#include "app/shell/pictures/file_rotation.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/workflow/bridge/showing_results.h"
#include "app/workflow/bridge/stitch_bridge.h"
#include "app/workflow/step1/stitch_start.h"
#include "platform/kernel/paths.h"
#include "platform/rects.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "skin/controls/plus/plus.h"
#include "skin/engine/element_calls.h"

#include <algorithm>

namespace {

// Angles count against the clock, so a turn to the right is three turns to the left: 3 * 90 = 270.
constexpr int32_t kTurnLeft = 90, kTurnRight = 270;
constexpr int32_t kSmallerThumbs = 80, kMiddleThumbs = 160, kBiggerThumbs = 350;

constexpr ControlNameOf<kClassCheckBox> kHideTreeBox = "chck", kWholeSeriesBox = "chck_CropMarquee";
constexpr ControlName kNoPictures = "no_pictures";
constexpr ControlNameOf<kClassComboBox> kOutputSizeList = "comb_zoom";
constexpr ControlNameOf<kClassRadioGroup> kThumbSizes = "radg", kArrangementGroup = "radg_stitch";
constexpr ControlName kSmaller = "rado_smaller", kMiddle = "rado_middle";

struct Arrangement {
    ControlName radio;
    StitchMode mode;
};

// The first row is the one InitControls chooses at the start. ChosenMode falls back to kAutomatic
// when the group names a radio that isn't listed here.
constexpr Arrangement kArrangements[] = {{"rado_auto", StitchMode::kAutomatic},
                                         {"rado_hori", StitchMode::kHorizontal},
                                         {"rado_360", StitchMode::k360},
                                         {"rado_vert", StitchMode::kVertical},
                                         {"rado_tile", StitchMode::kTile}};

// The group writes the name into the buffer it is given. Since the buffer starts zeroed, a group
// that writes nothing yields an empty string, which matches no radio.
std::string ChosenRadio(const ControlOf<kClassRadioGroup>& group) {
    NameChange chosen{};
    Send(group, kRadioGroupGet, 0, chosen.names);
    return chosen.names;
}

// "/a/b.jpg" gives "/a/" and then "/a". A folder of one character is left alone, or the root "/"
// would become empty.
std::u16string FolderWithoutSeparator(const std::u16string& file) {
    std::u16string folder = FolderOfPath(file);
    if (folder.size() > 1)
        folder.pop_back();
    return folder;
}

// Those that could not be read.
PathList Unreadable(PathList files, const std::vector<ChosenPicture>& pictures) {
    // With the files a, b, c and entries for a and c, b is left. The comparison goes by the exact
    // path, so both lists must spell it alike.
    std::erase_if(files, [&](const std::u16string& file) {
        return std::ranges::any_of(pictures, [&](auto& picture) { return picture.entry.path == file; });
    });
    return files;
}

} // namespace

// For work during which messages are handled: the folder stays as it is, and its thumbnails rest.
class CStep1Page::Busy {
public:
    // Must not be nested: the destructor clears the flag instead of restoring an earlier value, so
    // an inner one would end the protection of the outer one.
    explicit Busy(CStep1Page& page) : page_(page) {
        page_.isBusy_ = true;
        page_.thumbnails_->SetLoaderPaused(true);
    }
    ~Busy() {
        page_.isBusy_ = false;
        // The work may have led to another page. The loader then stays paused instead of running
        // for thumbnails that nobody sees.
        page_.thumbnails_->SetLoaderPaused(!page_.IsLive());
    }

private:
    CStep1Page& page_;
};

CStep1Page::CStep1Page(Panorama& panorama, ZelObject parent)
    : CSubLayout(panorama, parent, kPageLayouts[kPageStep1]) {
    AttachRoot(Child());
    InitControls();
}

CStep1Page::~CStep1Page() {
    SaveLastTreeFolder(lastFolder_ ? lastFolder_->path : folder_);
}

void CStep1Page::BindDefaults() {
    BindClick("butn_next", [this] { OnNext(); });
    BindClick("butn_rotateleft", [this] { RotateSelected(kTurnLeft); });
    BindClick("butn_rotateright", [this] { RotateSelected(kTurnRight); });
    BindClick(kHideTreeBox, [this] { OnHideTreeCheck(); });
    // The box has its new state when the click arrives, so that state is read back and passed on
    // to the thumbnails. Switching it on also widens the choice to the series of the current
    // picture.
    BindClick(kWholeSeriesBox, [this] {
        SetGroupMode(IsGroupMode());
        if (IsGroupMode())
            thumbnails_->SelectCurrentGroup();
    });
    BindAction(kThumbSizes, kNotifyRadioChosen, [this] { OnSizeRadio(); });
    // The end of a drag is taken from the loss of the capture and not from the button going up,
    // since a drag can also be broken off. The tighter limit would otherwise remain.
    BindAction("splt_splt", kNotifyInput + uint32_t(Input::kLeftDown), [this] { OnSplitterHeld(true); });
    BindAction("splt_splt", kNotifyInput + uint32_t(Input::kCaptureLost), [this] { OnSplitterHeld(false); });
}

void CStep1Page::InitControls() {
    Send(FindControl<kClassSplitter>("splt_splt"), kSplitterSetNames, "cata_tree", "hcata_thumb");
    // Kept because OpenFolder overwrites this element with complaints and needs the layout's own
    // text back afterwards.
    noPicturesText_ = GetElementText(FindControl(kNoPictures));
    FitSmallScreen();
    Send(FindControl(kThumbSizes), kRadioGroupSet, 0, kMiddle.Text());
    Send(FindControl(kArrangementGroup), kRadioGroupSet, 0, kArrangements[0].radio.Text());
    FillOutputSizes();

    // The thumbnails come before the folder pane, whose callbacks use them, and both come before
    // SetGroupMode and ApplyHandedOverFiles, which call them without asking whether they exist.
    thumbnails_ = std::make_unique<CThumbnailView>(FindControl("cata_standard"),
                                                   [this](int32_t count) { OnSelectionChanged(count); });
    folders_ = std::make_unique<FolderPane>(
        FindControl("cata_tree"), [this](bool isClicked) { return OnFolderSelected(isClicked); },
        [this] { return OnFolderChanged(); });
    SetGroupMode(true);
    OnSelectionChanged(0);
    ApplyHandedOverFiles();
    if (!handedOver_.empty())
        return;
    // Only a glance is spent on the folder of the last time, so a sleeping disk doesn't hold up
    // the start. My Pictures is shown until it answers.
    const std::u16string last = LoadLastTreeFolder();
    const bool isSilent = !PathsExist({last}, {kGlance});
    SelectFolder(isSilent ? GetMyPicturesFolder() : last);
    if (isSilent)
        lastFolder_.emplace(last, folder_);
}

// What the layout asks for at least would reach over the edge of a narrow screen.
void CStep1Page::FitSmallScreen() {
    Send(FindControl("cata_step1"), kElementGetMinimumSize, 0, &leastPageSize_);
    Send(FindControl("hcata_thumb"), kElementGetMinimumSize, 0, &leastThumbPaneSize_);
    // If the page asks for 1000 and the work area is 800 wide, 200 are lacking: the page gets 800,
    // and a thumbnail pane of 600 goes down to 400. On a wider screen nothing is lacking and both
    // keep their sizes. The results stay in the fields, since OnSplitterHeld reckons with them.
    const LONG lacking = std::max(leastPageSize_.cx - WidthOf(DesktopWorkArea()), 0);
    leastPageSize_.cx -= lacking;
    leastThumbPaneSize_.cx = std::max(leastThumbPaneSize_.cx - lacking, 0);
    Send(FindControl("cata_step1"), kElementSetMinimumSize, 0, &leastPageSize_);
    Send(FindControl("hcata_thumb"), kElementSetMinimumSize, 0, &leastThumbPaneSize_);
}

void CStep1Page::FillOutputSizes() {
    const auto combo = FindControl(kOutputSizeList);
    Send(combo, kComboClear);
    // The order matters, because sizes are chosen by their position: ApplyHandedOverFiles selects
    // 0 for the full size, and the remembered choice is a position too.
    for (const std::u16string& share :
         {GetSkinString(kStringFull), std::u16string(u"1/4"), std::u16string(u"1/16")})
        Send(combo, kComboInsert, -1, (share + u' ' + GetSkinString(kStringSize)).c_str());
    Send(combo, kComboSelect, LoadLastOutputSize());
}

// ---- As a page

void CStep1Page::Show() {
    CSubLayout::Show();
    thumbnails_->Show();
    panorama_.StitchSession().Release();
    folders_->SetWatching(true);
    if (std::exchange(wasHidden_, false)) // nobody watched the folder meanwhile
        OnFolderChanged();
}

void CStep1Page::Hide() {
    CSubLayout::Hide();
    thumbnails_->Hide();
    folders_->SetWatching(false);
    // Only a Show that follows a Hide reads the folder again. At the first Show the selection
    // announced by InitControls does it, and the folder would be read twice.
    wasHidden_ = true;
}

LRESULT CStep1Page::OnMessage(UINT message, WPARAM wParam, LPARAM, bool* handled) {
    if (message == WM_SIZE)
        thumbnails_->KeepPlace();
    // Keys are left alone while something holds the capture. Otherwise Return is marked as handled
    // even when butn_next is disabled, so that it doesn't go on to the focused button.
    if ((message != WM_KEYDOWN && message != WM_SYSKEYDOWN) || Zel0GetGValue(kSlotCapture))
        return 0;
    if (wParam == VK_RETURN) { // at no time for the focused button, which may turn files
        *handled = true;
        if (Send(FindControl("butn_next"), kElementIsEnabled))
            OnNext();
    } else if (wParam == 'A' && GetKeyState(VK_CONTROL) < 0) {
        *handled = true;
    }
    return 0;
}

void CStep1Page::OnCommand(Command command) {
    if (isBusy_ || (command != kCommandOpen && command != kCommandFileProperties))
        return;
    // Taken before either command starts, so that no change of the folder is let in while the
    // command works on the current picture.
    const Busy busy(*this);
    command == kCommandOpen ? OpenPictureAsResult(panorama_) : ShowFileProperties();
}

void CStep1Page::LimitMenu(MenuState& menu) const {
    menu.Hide({kCommandExportImages, kCommandOpenVideo, kCommandNew, kCommandSave, kCommandExport,
               kCommandPrintSetup, kCommandPrint, kCommandZoomIn, kCommandZoomOut, kCommandFullScreen});
    if (!thumbnails_->FindCurrentEntry())
        menu.Disable({kCommandFileProperties});
}

void CStep1Page::ShowFileProperties() {
    // The entry belongs to the thumbnails, so they must not be filled anew while its path is in
    // use. The Busy in OnCommand sees to that.
    if (const PictureEntry* entry = thumbnails_->FindCurrentEntry())
        WarnIfFileIsGone(entry->path);
}

// ---- Controls

void CStep1Page::OnSelectionChanged(int32_t count) {
    // Two is the least for any arrangement. The circle and the grid need more, which StartStitch
    // checks, so the button can be enabled for a number that is then refused with a message.
    SetElementEnabled(FindControl("butn_next"), count > 1);
    SetElementEnabled(FindControl("butn_rotateleft"), count > 0);
    SetElementEnabled(FindControl("butn_rotateright"), count > 0);
}

void CStep1Page::OnSizeRadio() {
    const std::string radio = ChosenRadio(FindControl(kThumbSizes));
    // Whatever is neither the small nor the middle radio counts as the big one.
    thumbnails_->SetThumbSize(Scaled(kSmaller == radio  ? kSmallerThumbs
                                     : kMiddle == radio ? kMiddleThumbs
                                                        : kBiggerThumbs));
    // Another size moves the rows, and the current picture could end up out of sight.
    thumbnails_->ScrollToCurrent();
}

void CStep1Page::OnHideTreeCheck() {
    const bool showsTree = !Send(FindControl(kHideTreeBox), kCheckBoxGet);
    SetElementVisible(FindControl("cata_tree"), showsTree);
    SetElementVisible(FindControl("splt_splt"), showsTree);
}

// The tree can't be dragged so wide that the thumbnails would lack room in the smallest window.
void CStep1Page::OnSplitterHeld(bool held) {
    SIZE least = leastThumbPaneSize_;
    // Say the page needs at least 800, the pane 400, and the page is now 1000 wide. The pane then
    // keeps at least 600 during the drag, so that 400 are left when the window shrinks by 200.
    // After the drag the plain 400 holds again, or the window could not be made smaller.
    if (held)
        least.cx += std::max(SizeOf(FindControl("cata_step1")).cx - leastPageSize_.cx, 0);
    Send(FindControl("hcata_thumb"), kElementSetMinimumSize, 0, &least);
}

bool CStep1Page::IsGroupMode() {
    return Send(FindControl(kWholeSeriesBox), kCheckBoxGet);
}

void CStep1Page::SetGroupMode(bool on) {
    Send(FindControl(kWholeSeriesBox), kCheckBoxSet, on);
    thumbnails_->SetGroupMode(on);
}

void CStep1Page::UpdateGroupCheck() {
    // No file disables the box and two or more enable it. With exactly one it stays as it was.
    if (thumbnails_->GetFileCount() != 1)
        SetElementEnabled(FindControl(kWholeSeriesBox), thumbnails_->GetFileCount() > 0);
}

// ---- Folders

// It is read a moment later, when the window is there.
void CStep1Page::SelectFolder(const std::u16string& folder) {
    // When the tree lacks the folder, My Pictures takes its place. Hence folder_ is read back from
    // the tree and not taken from the argument: it has to name what is really selected.
    if (!folders_->Select(folder))
        folders_->Select(GetMyPicturesFolder());
    folder_ = folders_->SelectedFolder();
    SetElementText(FindControl("text_folderpath"), FolderDisplayText(folder_));
    folders_->AnnounceSelection();
}

// Runs inside the errand isThere, as the question can take long on a disk that has to wake up.
bool CStep1Page::LastFolder::IsFolder(const std::u16string& path) {
    return PathIsDirectoryW(path.c_str());
}

// Whether to ask again in a moment.
bool CStep1Page::WaitsForLastFolder() {
    constexpr std::chrono::minutes kPatience(1);
    if (lastFolder_ && folder_ != lastFolder_->standIn)
        lastFolder_.reset();
    // When patience ends, the asking stops but lastFolder_ stays set, so the destructor still
    // saves its path.
    if (!lastFolder_ || !IsLive() || std::chrono::steady_clock::now() - lastFolder_->begin > kPatience)
        return false;
    if (!lastFolder_->isThere.HasEnded())
        return true;
    const std::u16string folder = lastFolder_->isThere.Wait() == true ? lastFolder_->path : u"";
    lastFolder_.reset();
    if (!folder.empty())
        SelectFolder(folder);
    return false;
}

// A click asks once more for a folder that could not be listed.
bool CStep1Page::OnFolderSelected(bool isClicked) {
    // Pictures of the command line wait, or the rest of the start would come after their panorama.
    if (isBusy_ || (!handedOver_.empty() && !App().IsRunning()))
        return false;
    const std::u16string folder = folders_->SelectedFolder();
    if (folder != thumbnails_->GetFolderPath() || (isClicked && thumbnails_->FolderComplaint()))
        OpenFolder(folder);
    // The choice works on a copy. The list itself is cleared only afterwards, so HandedOverFiles
    // still names the files while messages are handled during the choice.
    if (!handedOver_.empty()) {
        ChooseHandedOverFiles(handedOver_);
        handedOver_.clear();
        PostMessageW(MainFrameWindow(), kMessageHandOver, 0, 0); // the next ones may wait
    }
    // False has the pane ask again later, which is how the folder of the last time gets polled.
    return !WaitsForLastFolder();
}

bool CStep1Page::OnFolderChanged() {
    // On a hidden page the change is dropped and still counts as dealt with, because Show reads
    // the folder again. Only during other work is the answer false, so that the change comes once
    // more.
    if (!isBusy_ && IsLive())
        OpenFolder(folders_->SelectedFolder());
    return !isBusy_;
}

void CStep1Page::OpenFolder(const std::u16string& folder) {
    folder_ = folder;
    SetElementText(FindControl("text_folderpath"), FolderDisplayText(folder));
    // What is no folder of the disk has a name in the place of its path.
    thumbnails_->OpenFolder(folder.starts_with(u'/') ? folder : u"", handedOver_);
    // A complaint is the number of a text, and 0 means none. The element is seen only when no file
    // is listed, whichever text it holds.
    const int complaint = thumbnails_->FolderComplaint();
    SetElementText(FindControl(kNoPictures), complaint ? GetSkinString(complaint) : noPicturesText_);
    SetElementVisible(FindControl(kNoPictures), thumbnails_->GetFileCount() == 0);
    UpdateGroupCheck();
    MainView().UpdateMenu();
}

// ---- The chosen pictures

void CStep1Page::RotateSelected(int32_t angle) {
    if (isBusy_)
        return;
    const Busy busy(*this);
    const auto pictures = thumbnails_->CollectSelected();
    if (!pictures)
        return;
    PathList turned;
    std::vector<RotateRefusal> refusals;
    {
        // The block ends the waiting before the thumbnails are read again and the refusals are
        // shown.
        LongWork work(kStringSaving);
        const auto rotate = [&](const std::u16string& path) {
            // Those behind one that its disk holds up are left as they are.
            if (!refusals.empty() && refusals.back().fault == RotateFault::DiskIsSilent)
                return RotateFault::DiskIsSilent;
            // No answer counts as a silent disk, and this is what the check above looks for: if
            // the second of five pictures gets none, the third to the fifth are refused without
            // being touched.
            return RunErrand(path, work.ForErrand(), RotatePictureFile, path, angle)
                .value_or(RotateFault::DiskIsSilent);
        };
        for (const auto& [entry, thumbnail] : *pictures) {
            const RotateFault fault = rotate(entry.path);
            if (fault == RotateFault::None)
                turned.push_back(entry.path);
            else
                refusals.push_back({entry.path, fault});
        }
        if (LongWork::WasCancelled()) // then their disk may well answer
            std::erase_if(refusals,
                          [](const auto& refusal) { return refusal.fault == RotateFault::DiskIsSilent; });
    }
    // Only the files that were really turned are read again, since their thumbnails are out of
    // date.
    if (!turned.empty())
        thumbnails_->Reload(turned);
    ShowRotateErrors(std::move(refusals));
}

void CStep1Page::ApplyHandedOverFiles() {
    HandOver handOver = TakeHandOver();
    if (handOver.files.empty())
        return;
    const Busy busy(*this); // folders on a slow disk are waited for in a dialog
    // Files that were still waiting give way to the new ones. Duplicates go and the order stays:
    // a, b, a becomes a, b. The first file decides which folder is shown.
    handedOver_.clear();
    for (const std::u16string& file : handOver.files)
        if (std::ranges::find(handedOver_, file) == handedOver_.end())
            handedOver_.push_back(file);
    // Only a row, a circle or a column is taken over. For other modes the radio stays as the user
    // left it.
    for (const auto& [radio, mode] : kArrangements)
        if (handOver.mode == int(mode) && mode != StitchMode::kAutomatic && mode != StitchMode::kTile)
            Send(FindControl(kArrangementGroup), kRadioGroupSet, 0, radio.Text());
    Send(FindControl(kOutputSizeList), kComboSelect, 0);
    // A second hand-over may come before the first was dealt with and finds the mode already off.
    // Without the "or" it would forget that the mode has to be switched on again.
    wasGroupMode_ = wasGroupMode_ || IsGroupMode();
    SetGroupMode(false); // these files and no others
    thumbnails_->Clear();
    folders_->Reload();
    SelectFolder(FolderWithoutSeparator(handedOver_.front()));
}

void CStep1Page::ChooseHandedOverFiles(PathList files) {
    const auto others = std::ranges::stable_partition(
        files, [](const std::u16string& file) { return IsSupportedPictureExtension(FindExtension(file)); });
    // `others` points into `files`, so the refused ones are copied out before the erase. Both
    // parts keep their order.
    PathList refused(others.begin(), others.end());
    files.erase(others.begin(), others.end());
    for (const std::u16string& file : files)
        thumbnails_->SelectByPath(file);
    const Busy busy(*this);
    auto pictures = thumbnails_->CollectSelected(files);
    // Restored before the early return, or giving up the collecting would leave the mode off for
    // good.
    SetGroupMode(std::exchange(wasGroupMode_, false));
    if (!pictures)
        return;
    std::ranges::copy(Unreadable(files, *pictures), std::back_inserter(refused));
    // Files that are gone get a message of their own. If the disk doesn't answer within the short
    // patience, none counts as gone and all are reported as impossible to open.
    const PathList gone =
        MissingFiles(refused, LongWork(kStringLoading).ForErrand(kShortPatience)).value_or(PathList());
    std::erase_if(refused, [&](auto& file) { return std::ranges::find(gone, file) != gone.end(); });
    if (!gone.empty())
        ShowMessageAboutFiles(gone, kStringFileGone, kIconWarning);
    if (!refused.empty())
        ShowMessageAboutFiles(refused, kStringCannotOpen, kIconWarning);
    if (pictures->empty())
        return;
    // The number handed over decides, not the number read. If one of two can't be read,
    // StartStitch is still called, and its check of the number tells the user.
    if (files.size() > 1)
        return StartStitch(panorama_, std::move(*pictures), ChosenMode());
    if (IsGroupMode()) // as if it had been clicked here
        thumbnails_->SelectCurrentGroup();
    thumbnails_->ScrollToCurrent();
}

StitchMode CStep1Page::ChosenMode() const {
    const std::string radio = ChosenRadio(FindControl(kArrangementGroup));
    const auto chosen =
        std::ranges::find_if(kArrangements, [&](const Arrangement& one) { return one.radio == radio; });
    return chosen == std::end(kArrangements) ? StitchMode::kAutomatic : chosen->mode;
}

void CStep1Page::OnNext() {
    if (isBusy_ || !IsLive())
        return;
    const Busy busy(*this);
    auto pictures = thumbnails_->CollectSelected();
    if (!pictures)
        return;
    // A single unreadable picture stops the way on, as the panorama would otherwise be begun
    // without a picture the user had chosen.
    const PathList unreadable = Unreadable(thumbnails_->SelectedPaths(), *pictures);
    if (!unreadable.empty()) {
        ShowMessageAboutFiles(unreadable, kStringUnreadablePicture, kIconError);
        thumbnails_->Reload(unreadable); // or those out of sight would stay chosen
    } else if (pictures->size() > 1)
        StartStitch(panorama_, std::move(*pictures), ChosenMode());
}
