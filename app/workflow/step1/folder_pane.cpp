/*
 * Shows the folder tree and reports to its owner through two callbacks, both delayed by timers. A
 * selection or click starts the timer of the pane, which then calls `onSelected_`; a change to
 * pictures in the selected folder starts that of the tree, which calls `onChanged_`. Either
 * callback may answer false, and is then called again after another delay. The timers are stopped
 * before the calls, so a slow callback is not called a second time meanwhile.
 */
#include "app/workflow/step1/folder_pane.h"

#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/strings.h"
#include "app/shell/windows/elements.h"
#include "foldertree/foldertree.h"
#include "platform/shell/special_folders.h"
#include "platform/system/text.h"
#include "skin/engine/element_calls.h"

namespace {

// In sixtieths of a second. Files come in bursts, as from a camera's card, and the folder is read once for
// all that came meanwhile.
constexpr int kChangeDelay = 15;

// Empty for a null list, and also for one that names nothing in the file system, since the buffer
// starts out zeroed.
std::u16string PathOfList(const ITEMIDLIST* list) {
    char16_t path[MAX_PATH] = {};
    if (list)
        SHGetPathFromIDListW(list, path);
    return path;
}

} // namespace

FolderPane::FolderPane(ZelObject pane, std::function<bool(bool)> onSelected, std::function<bool()> onChanged)
    : tree_(Send(FindIn<kClassFolderTreeView>(pane, "trev1"), kTreeViewGetTree)),
      onSelected_(std::move(onSelected)), onChanged_(std::move(onChanged)) {
    AttachRoot(pane);
    Send(tree_, kTreeSetStyle,
         Send(tree_, kTreeGetStyle) | TVS_HASBUTTONS | TVS_HASLINES | TVS_SHOWSELALWAYS | TVS_FULLROWSELECT);
    SetWatching(true);
    Send(tree_, kTreeSetHorizontalBar, ScrollPolicy::kWhenNeeded);
    Send(tree_, kTreeSetVerticalBar, ScrollPolicy::kWhenNeeded);
    Send(tree_, kTreeSetFollowsShell, 1);
    Send(tree_, kTreeSetOperations, kItemDrop);
    Send(tree_, kTreeSetViewFlags, Send(tree_, kTreeGetViewFlags) | kTreeNoControlPanel | kTreeNoRecycleBin);
    TVINSERTSTRUCTW top = {TVI_ROOT, TVI_LAST, {}};
    // The item has to be inserted first, because the binding refers to it by its handle.
    TreeBinding desktop = {Send(tree_, kTreeInsertItem, &top), nullptr};
    Send(tree_, kTreeBind, 0, &desktop);

    // Bound after the setup, so that what the steps above set off in the tree does not yet reach
    // OnTreeEvent().
    AddBinding(tree_, kAnyCode,
               [this](ZelObject, uint32_t code, Word param) { return OnTreeEvent(code, param); });
    AddBinding(pane, kNotifyTimer, [this](ZelObject element, uint32_t, Word) {
        Send(element, kTimerStop);
        // The mark of a click is cleared as it is handed over, so it counts for one call only.
        if (!onSelected_(std::exchange(isClicked_, false)))
            AnnounceSelection();
        return 0;
    });
}

// The bindings hold `this`, so neither timer may go off once the pane is gone.
FolderPane::~FolderPane() {
    Send(GetRootElement(), kTimerStop);
    Send(tree_, kTimerStop);
}

bool FolderPane::Select(const std::u16string& folder) {
    return Send(tree_, kTreeSelectPath, Send(tree_, kTreeGetRootItem), folder.c_str()) != 0;
}

std::u16string FolderPane::SelectedFolder() const {
    char16_t path[MAX_PATH] = {};
    Send(tree_, kTreeGetPath, Send(tree_, kTreeGetSelected), path);
    return path;
}

void FolderPane::Reload() {
    Send(tree_, kTreeReload, Send(tree_, kTreeGetRootItem));
}

void FolderPane::SetWatching(bool on) {
    Send(tree_, kTreeSetWatching, on);
}

void FolderPane::AnnounceSelection() {
    Send(GetRootElement(), kTimerStart, 1);
}

intptr_t FolderPane::OnTreeEvent(uint32_t code, Word param) {
    // Only with this code is `param` a header of the tree control; for the others it must not be
    // read as one.
    const UINT change = code == kTreeNotifyControl ? static_cast<const NMHDR*>(param)->code : 0;
    if (change == TVN_SELCHANGEDW || change == NM_CLICK) {
        // If a click and a new selection both come before the timer goes off, the later one
        // decides what `onSelected_` is told.
        isClicked_ = change == NM_CLICK;
        AnnounceSelection();
    } else if (code == kTreeNotifyShellChange) {
        // A quarter of a second, 15 of 60. Changes elsewhere or to files that are no pictures do
        // not start the timer.
        if (ConcernsSelectedFolder(*static_cast<const ShellChangeRecord*>(param)))
            Send(tree_, kTimerStart, kChangeDelay);
    } else if (code == kNotifyTimer) {
        Send(tree_, kTimerStop); // a disk that doesn't answer is waited for in a dialog
        if (!onChanged_())
            Send(tree_, kTimerStart, kChangeDelay);
    }
    return 0;
}

// Both sides are compared with a trailing backslash, so a folder whose name merely begins alike
// does not match. Pictures in subfolders do not count either, as their own folder is a different
// one.
bool FolderPane::ConcernsSelectedFolder(const ShellChangeRecord& change) const {
    const std::u16string folder = AddTrailingBackslash(SelectedFolder());
    const auto isPictureOfFolder = [&](const ITEMIDLIST* list) {
        const std::u16string path = PathOfList(list);
        return FolderOfPath(path) == folder && IsSupportedPictureExtension(FindExtension(path));
    };
    switch (change.event) {
    case SHCNE_RENAMEITEM:
        // Either name will do: a picture may leave the folder or lose its extension, or a file may
        // become a picture here by its new name.
        return isPictureOfFolder(change.first) || isPictureOfFolder(change.second);
    case SHCNE_CREATE:
    case SHCNE_DELETE:
    case SHCNE_UPDATEITEM:
        return isPictureOfFolder(change.first);
    case SHCNE_UPDATEDIR:
        return AddTrailingBackslash(PathOfList(change.first)) == folder;
    }
    return false;
}

std::u16string FolderDisplayText(const std::u16string& folder) {
    const std::u16string home = GetSpecialFolder(CSIDL_PROFILE, false);
    for (const int id : {CSIDL_PERSONAL, CSIDL_DESKTOP}) {
        const std::u16string special = GetSpecialFolder(id, false);
        if (!special.empty() && special != home && AddTrailingBackslash(folder).starts_with(special + u'/'))
            return OnOneLine(folder.substr(FolderOfPath(special).size()));
    }
    return OnOneLine(folder);
}
