/*
 * Lets the user choose name, folder, type, quality and size for saving a picture, and checks the
 * choice before the dialog closes. Run() builds the window, OnCreated() fills the controls from
 * settings_ and binds them, and OnOK() closes it only when Validate() agrees. The lists and the
 * folder button write to settings_ at once, while name and size are read from their fields on OK.
 * Questions to the disk have three outcomes, yes, no and no answer, and the last must not be taken
 * for either of the others.
 */
#include "app/result/export/export_dialog.h"

#include "app/result/publish/web_export.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/pictures/file_rotation.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/windows/elements.h"
#include "platform/controls/edit.h"
#include "platform/shell/common_dialogs.h"
#include "platform/shell/item_lists.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/plus/fields.h"

#include <algorithm>

namespace {

constexpr ControlNameOf<kClassEditField> kNameField = "cedt_text", kFolderField = "cedt_text1",
                                         kWidthField = "cedt_text2", kHeightField = "cedt_text3";
constexpr ControlNameOf<kClassComboBox> kTypeList = "comb_size1", kQualityList = "comb_size11";
constexpr ControlName kQualityParts[] = {"quality_row", "view121", "hcata14"};

// Must follow the order of the entries in kStringQualities, as the position in the list picks the
// value here.
constexpr int32_t kExportQualities[] = {100, 90, 80, 75, 70};
// Indexed by export type, which is also the position in the type list.
constexpr const char16_t* kExportTypeExtensions[] = {u".JPG", u".TIF",  u".BMP", u".TGA",
                                                     u".MOV", u".HTML", u".HTML"};
constexpr size_t kLongestPath = 250;                   // without the ending
// The sizeof counts the closing zero too, so the limit is 255 - 7 = 248 bytes.
constexpr size_t kLongestName = 255 - sizeof "_files"; // in bytes; a web page has a folder of that ending

// An ending of that type is not added a second time.
std::u16string FileNameFor(const std::u16string& name, int32_t type) {
    const std::u16string ending = kExportTypeExtensions[type];
    const int32_t format = GetFormatIdForPath(name);
    // "Trip.jpg" keeps its ending although the case differs, and so does another ending of the
    // same picture format. "Trip 2.5" becomes "Trip 2.5.JPG". Without the test for kNoImageFormat,
    // two endings that are both no picture format would count as the same.
    const bool hasEnding = SameIgnoringCase(FindExtension(name), ending) ||
                           (format != kNoImageFormat && format == GetFormatIdForPath(name + ending));
    return hasEnding ? name : name + ending;
}

void FillComboFromString(const ControlOf<kClassComboBox>& combo, int stringId) {
    FillCombo(combo, SplitList(GetSkinString(stringId)), 0);
}

std::u16string PathOfItem(const ITEMIDLIST* item) {
    // Zeroed, so that an item without a path in the file system gives an empty string.
    char16_t path[MAX_PATH] = {};
    SHGetPathFromIDListW(item, path);
    return path;
}

// Called by the folder dialog, with the start folder as its last argument. It selects that folder
// once the dialog is ready, and after each change of selection allows OK only for a folder known
// to be writable.
int FollowFolderDialog(HWND dialog, UINT message, LPARAM item, LPARAM startFolder) {
    if (message == BFFM_INITIALIZED)
        SendMessageW(dialog, BFFM_SETSELECTIONW, TRUE, startFolder);
    if (message != BFFM_SELCHANGED)
        return 0;
    const auto isWritable = IsFolderWritable(PathOfItem(reinterpret_cast<const ITEMIDLIST*>(item)));
    SendMessageW(dialog, BFFM_ENABLEOK, 0, isWritable.value_or(false));
    // The empty text also removes the reason shown for the folder selected before.
    const std::u16string reason = isWritable == true ? u""
                                  : isWritable       ? GetSkinString(kStringFolderNotWritable)
                                                     : GetSkinString(kStringDiskIsSilent);
    SendMessageW(dialog, BFFM_SETSTATUSTEXTW, 0, reinterpret_cast<LPARAM>(reason.c_str()));
    return 0;
}

// Empty when the user cancels.
std::u16string ChooseFolder(HWND owner, const std::u16string& start) {
    const std::u16string title = GetSkinString(kStringProductName);
    // The request only points to the title and the start folder, so both must live until the
    // dialog has closed.
    BROWSEINFOW request = {owner, title.c_str(), BIF_RETURNONLYFSDIRS | BIF_NEWDIALOGSTYLE,
                           FollowFolderDialog, reinterpret_cast<LPARAM>(start.c_str())};
    ITEMIDLIST* chosen = SHBrowseForFolderW(&request);
    const std::u16string folder = chosen ? PathOfItem(chosen) : u"";
    // The list belongs to the caller and is freed only after its path has been copied out.
    ILFree(chosen);
    // A cancelled choice has to stay empty here, as Browse() recognises it by that.
    return AddTrailingBackslash(folder);
}

} // namespace

bool IsValidExportFileName(std::u16string_view name) {
    // Refusing both slashes keeps the name from leading into another folder, and refusing a dot in
    // front also rules out "." and "..".
    return !name.starts_with(u'.') && !IsBlank(name) && name.find_first_of(u"\t\"*/:<>?\\|") == name.npos;
}

bool IsOnlyForImageFiles(SIZE picture) {
    constexpr SIZE kLeast = {72, 64};
    // True for upright or very small pictures: 100 x 120 and 71 x 64 are, 72 x 64 is not.
    return picture.cx < picture.cy || picture.cx < kLeast.cx || picture.cy < kLeast.cy;
}

int CExportDialog::Run(HWND parent) {
    if (!CreateFromLayout(u"Export.vui", nullptr, parent))
        return kDialogClosed;
    Show(SW_SHOW);
    FocusName();
    return DoModal();
}

void CExportDialog::OnCreated() {
    CenteredDialog::OnCreated();
    BindByRole("cata_title", ControlRole::kCaption);
    InitLists();
    InitFields();
    BindClick("butn_Mopen", [this] { Browse(); });
}

void CExportDialog::InitLists() {
    const auto types = FindControl(kTypeList), qualities = FindControl(kQualityList);
    FillComboFromString(types, IsOnlyForImageFiles(picture_) ? kStringPictureKinds : kStringAllKinds);
    // A type remembered from another picture may lie beyond the end of this picture's list. It
    // then becomes JPEG.
    if (settings_.type < 0 || settings_.type >= Send(types, kComboCount))
        settings_.type = kExportJpeg;
    Send(types, kComboSelect, settings_.type);
    // The index is used as the type unchanged, so both type lists must begin with the same kinds
    // in the same order.
    BindList(kTypeList, settings_.type, [](int32_t index) { return index; });

    FillComboFromString(qualities, kStringQualities);
    // A quality outside the table, such as 85, selects no entry here and stays in settings_ until
    // the list reports a choice.
    if (const auto* known = std::ranges::find(kExportQualities, settings_.quality);
        known != std::end(kExportQualities))
        Send(qualities, kComboSelect, known - kExportQualities);
    BindList(kQualityList, settings_.quality, [](int32_t index) {
        // An entry beyond the table gets the last value, 70. Negative positions have already been
        // dropped in BindList().
        return kExportQualities[std::min<size_t>(index, std::size(kExportQualities) - 1)];
    });
    ShowQuality();
}

// The handler keeps a reference to the value and writes to it long after this returns, so only
// something that lives as long as the dialog's controls may be passed.
void CExportDialog::BindList(ControlNameOf<kClassComboBox> name, int32_t& value,
                             std::function<int32_t(int32_t)> valueAt) {
    BindControlHandler(name, [this, name, &value, valueAt](ZelObject list, uint32_t code, Word param) {
        const auto selected = static_cast<int32_t>(Send(FindControl(name), kComboGetSelected));
        if (code == kNotifyComboChanged && selected >= 0) {
            value = valueAt(selected);
            ShowQuality();
        }
        // Passed on in every case, so the list keeps its usual handling too.
        return KeepGroupValueHandler(list, code, param);
    });
}

void CExportDialog::ShowQuality() {
    for (ControlName name : kQualityParts)
        SetElementVisible(FindControl(name), settings_.type == kExportJpeg);
}

// Of a long path the end, which tells the folders apart.
void CExportDialog::ShowFolder() {
    const auto field = FindControl(kFolderField);
    SetElementText(field, settings_.folder);
    const auto end = static_cast<WPARAM>(settings_.folder.size());
    // Equal start and end move the caret behind the last character without selecting anything.
    SendMessageW(Send(field, kEditGetWindow), EM_SETSEL, end, static_cast<LPARAM>(end));
}

void CExportDialog::InitFields() {
    ShowFolder();
    SetElementText(FindControl(kWidthField), NumberText(picture_.cx));
    SetElementText(FindControl(kHeightField), NumberText(picture_.cy));
    for (ControlName name : {kWidthField, kHeightField})
        SetElementEnabled(FindControl(name), !settings_.sizeLocked);
    // The fields report Enter and Esc as notifications of their own, so they are bound here
    // besides the keys in OnMessage().
    for (ControlName name : {kNameField, kFolderField, kWidthField, kHeightField}) {
        BindAction(name, kNotifyEditEnter, [this] { OnOK(); });
        BindAction(name, kNotifyEditEscape, [this] { OnCancel(); });
    }
    Send(FindControl(kNameField), kEditSetSelectsOnFocus, 1);
    ProposeName();
}

void CExportDialog::ProposeName() {
    const std::u16string path =
        MakeUniqueOutputName(AddTrailingBackslash(settings_.folder), GetSkinString(kStringPanorama),
                             LongWork(kStringLoading).ForErrand(kShortPatience));
    SetElementText(FindControl(kNameField), FileNameOfPath(path));
}

void CExportDialog::Browse() {
    const std::u16string folder = ChooseFolder(Window(), settings_.folder);
    if (folder.empty())
        return;
    settings_.folder = folder;
    const std::u16string path = folder + FileNameFor(GetElementText(FindControl(kNameField)), settings_.type);
    // Only a file known to exist there replaces what the user typed. If it doesn't exist, or the
    // disk gives no answer, the name stays.
    if (PathsExist({path}, LongWork(kStringLoading).ForErrand(kShortPatience)) == true)
        ProposeName();
    ShowFolder();
    FocusName(); // which is typed next; on the button, its first blank would ask for the folder again
}

LRESULT CExportDialog::OnMessage(UINT message, WPARAM wParam, LPARAM, bool* handled) {
    const bool isListOpen =
        Send(FindControl(kTypeList), kComboIsOpen) || Send(FindControl(kQualityList), kComboIsOpen);
    // While a list is open, Enter and Esc belong to it and must not close the dialog.
    if (isListOpen)
        return 0;
    if ((message == WM_KEYDOWN || message == WM_SYSKEYDOWN) && (wParam == VK_RETURN || wParam == VK_ESCAPE)) {
        *handled = true;
        const bool isOnCancel = Zel0GetGValue(kSlotFocus) == FindControl("butn_Cancel");
        // Enter confirms unless the Cancel button has the focus; Esc cancels wherever the focus
        // is.
        wParam == VK_RETURN && !isOnCancel ? OnOK() : OnCancel();
    }
    return 0;
}

void CExportDialog::OnOK() {
    if (Validate())
        EndModal(kDialogOk);
}

// Checks the text first and asks the disk only about a name that could be used. Each refusal has
// already told the user why and put the focus back on the name.
bool CExportDialog::Validate() {
    const std::u16string name = GetElementText(FindControl(kNameField));
    if (IsBlank(name))
        return RefuseName(kStringNameMissing, kIconError);
    if (!IsValidExportFileName(name))
        return RefuseName(kStringBadName, kIconError);
    // The two limits use different units. The first counts UTF-16 units of folder and name
    // together, the second the bytes of the name as the host stores it: 100 characters of three
    // bytes each pass the first but, at 300 bytes, not the second.
    if (name.size() + settings_.folder.size() > kLongestPath ||
        ToHostPath(name).native().size() > kLongestName)
        return RefuseName(kStringPathTooLong, kIconWarning);
    const auto isWritable = IsFolderWritable(settings_.folder, LongWork(kStringSaving).ForErrand());
    if (isWritable != true)
        return RefuseName(isWritable ? kStringFolderNotWritable : kStringDiskIsSilent, kIconWarning);

    const SIZE size = {WStrToInt(GetElementText(FindControl(kWidthField))),
                       WStrToInt(GetElementText(FindControl(kHeightField)))};
    if (!settings_.sizeLocked) {
        // Zero, a negative number or the picture's own size means no resizing; one changed side is
        // enough for it. With a locked size all three settings stay as they were.
        settings_.resize = size.cx > 0 && size.cy > 0 && (size.cx != picture_.cx || size.cy != picture_.cy);
        settings_.width = size.cx;
        settings_.height = size.cy;
    }
    settings_.fileName = FileNameFor(name, settings_.type);
    // A page that was renamed since still shows the picture, or the movie, of its first name.
    const std::u16string path = JoinPath(settings_.folder, settings_.fileName);
    // Stops at the first file that is in the way, so the user gets one message at most. The last
    // two checks cover the companion file that these types write beside the page.
    return !RefuseExisting(path) &&
           !(settings_.type == kExportWebPage && RefuseExisting(WebPicturePath(path))) &&
           !(settings_.type == kExportSwf && RefuseExisting(WithoutExtension(path) + u".swf"));
}

// Returns false in every case, so that Validate() can refuse and leave in one statement.
bool CExportDialog::RefuseName(int stringId, uint32_t icon) {
    ShowMessageTextById(Window(), stringId, icon);
    FocusName();
    return false;
}

// True when the user had to be told.
bool CExportDialog::RefuseExisting(const std::u16string& path) {
    const auto exists = PathsExist({path}, LongWork(kStringSaving).ForErrand());
    // No answer counts as a refusal, since a file might be there and be overwritten. RefuseName()
    // returns false, hence the negation.
    if (!exists)
        return !RefuseName(kStringDiskIsSilent, kIconWarning);
    if (!*exists)
        return false;
    ShowMessageWithParent(Window(), WFormat(GetSkinString(kStringFileExists), {path}), kIconWarning);
    FocusName();
    return true;
}

void CExportDialog::FocusName() {
    // Taking the focus away first makes the next line a real change of focus even if the name
    // field already had it, so the field can select its text again.
    Zel0SetGValue(kSlotFocus, nullptr);
    Zel0SetGValue(kSlotFocus, FindControl(kNameField));
}
