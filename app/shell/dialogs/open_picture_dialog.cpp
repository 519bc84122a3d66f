/*
 * Asks for one or several pictures with the common file dialog and returns their paths.
 * ChoosePictures does this for both public functions: it loads the last folder, fills the request,
 * takes the zero-separated result apart and saves the folder for the next time. The hook centres
 * the dialog and objects to paths that are too long. A cancelled or failed dialog gives an empty
 * result and leaves the saved folder alone.
 */
#include "app/shell/dialogs/open_picture_dialog.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/settings.h"
#include "app/shell/base/strings.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/centered_dialog.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/windows/application.h"
#include "platform/shell/common_dialogs.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"

namespace {

// Leaves room for what the program adds to a name.
constexpr int kLongestChosenPath = 239;
// In characters, not bytes: 4096 * 260 = 1064960, room for 4096 names of full length.
constexpr int kRoomForSeveral = 4096 * MAX_PATH;

uintptr_t OpenDialogHook(HWND hook, UINT message, WPARAM, LPARAM lParam) {
    if (message != WM_NOTIFY)
        return 0;
    // Only WM_NOTIFY carries this structure, so the message must be tested before the cast.
    const auto& notice = *reinterpret_cast<const OFNOTIFYW*>(lParam);
    // The hook gets a child window; the dialog to be centred is its parent.
    if (notice.hdr.code == CDN_INITDONE)
        CenterOverOwner(GetParent(hook), notice.lpOFN->hwndOwner);
    // A length of 239 still passes, 240 brings the message and a result that isn't zero.
    if (notice.hdr.code != CDN_FILEOK || lstrlenW(notice.lpOFN->lpstrFile) <= kLongestChosenPath)
        return 0;
    MessageBoxW(GetLastActivePopup(MainFrameWindow()), GetSkinString(kStringPathTooLong).c_str(),
                GetSkinString(kStringProductName).c_str(), MB_OK | MB_ICONEXCLAMATION);
    return static_cast<uintptr_t>(-1);
}

std::vector<std::u16string> ChoosePictures(StringId kinds, StringId titleId, bool takesSeveral) {
    // The filter needs real zeros between its parts, while the string table holds a backslash and
    // a 0. The length 1 is given because a zero alone would end the literal and make it empty.
    const std::u16string filter = ReplaceAllNoCase(GetSkinString(kinds), u"\\0", {u"\0", 1});
    const std::u16string title = GetSkinString(titleId);
    // The temporary LongWork lives to the end of this statement, so its patience, which points
    // back to it, stays valid during the loading.
    const std::u16string folder = LoadLastOpenFolder(LongWork(kStringLoading).ForErrand(kShortPatience));
    std::u16string names(takesSeveral ? kRoomForSeveral : MAX_PATH, u'\0');
    OPENFILENAMEW request;
    request.hwndOwner = MainFrameWindow();
    request.lpstrFilter = filter.c_str();
    request.lpstrFile = names.data();
    request.nMaxFile = static_cast<DWORD>(names.size());
    request.lpstrInitialDir = folder.c_str();
    request.lpstrTitle = title.c_str();
    request.lpstrDefExt = u".JPG";
    request.Flags = OFN_HIDEREADONLY | OFN_ENABLEHOOK | OFN_FILEMUSTEXIST | OFN_ENABLESIZING | OFN_EXPLORER |
                    (takesSeveral ? OFN_ALLOWMULTISELECT : 0);
    request.lpfnHook = OpenDialogHook;
    // Also false when the user cancels, which needs no message; only a full buffer is reported.
    if (!GetOpenFileNameW(&request)) {
        if (CommDlgExtendedError() == FNERR_BUFFERTOOSMALL)
            ShowMessageById(kStringNoMemory, kIconError);
        return {};
    }

    const std::u16string first = names.c_str(); // the only path, or the folder of the names that follow
    std::vector<std::u16string> paths;
    // Several names come as folder, zero, name, zero, name and two zeros. For a folder of 7
    // characters the first name starts at 8; if that has 5, the next starts at 14. After a single
    // path the buffer is still zero, so the loop doesn't run and the path is taken whole below.
    for (size_t at = first.size() + 1; takesSeveral && at < names.size() && names[at];
         at += lstrlenW(&names[at]) + 1)
        paths.push_back(JoinPath(first, &names[at]));
    if (paths.empty())
        paths.push_back(first);
    SaveLastOpenFolder(FolderOfPath(paths.front()));
    return paths;
}

} // namespace

std::u16string ShowOpenPictureDialog() {
    const std::vector<std::u16string> paths =
        ChoosePictures(kStringOpenablePictures, kStringOpenTitle, false);
    return paths.empty() ? u"" : paths.front();
}

std::vector<std::u16string> ShowAddPicturesDialog() {
    return ChoosePictures(kStringSupportedPictures, kStringAddTitle, true);
}
