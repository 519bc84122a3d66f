/*
 * Checks what the user asks for against what the tree and the item allow, lets the shell do the
 * work and then brings the tree in line with the disk. Deleting, pasting and dropping meet in Run,
 * which makes one shell file operation of them; new folders and renames take their own way and
 * hand the tracker the change themselves. Cutting and copying touch no files: they put a data
 * object on the clipboard and remember which item is marked as cut. Items are looked up in the
 * model, and one that it doesn't know allows nothing.
 */
#include "foldertree/folder_operations.h"

#include "foldertree/folder_data.h"
#include "platform/errors.h"
#include "platform/kernel/folders.h"
#include "platform/kernel/paths.h"
#include "platform/shell/special_folders.h"
#include "platform/system/text.h"
#include "platform/transfer/clipboard.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"

#include <algorithm>

namespace foldertree {

namespace {

using Kind = ShellItem::Kind;

// The shell's message boxes take the keyboard; this gives it back.
class FocusKeeper {
public:
    // The active window comes first, because activating a window can move the focus; set the other
    // way round, the focus could be lost again.
    ~FocusKeeper() {
        if (active_ && GetActiveWindow() != active_)
            SetActiveWindow(active_);
        if (focus_ && GetFocus() != focus_)
            SetFocus(focus_);
    }

private:
    // Read when the keeper is built, so it has to be declared before the call that may show a
    // message box.
    const HWND active_ = GetActiveWindow(), focus_ = GetFocus();
};

struct ClipboardFiles {
    ClipboardFiles() {
        if (SUCCEEDED(OleGetClipboard(data.Receive())) && data) {
            paths = FilesOf(data);
            areCut = !paths.empty() && EffectOf(data, CFSTR_PREFERREDDROPEFFECT) & DROPEFFECT_MOVE;
        }
    }
    // The data object learns that its files have moved; a FolderDataObject then tells its tree
    // view. The clipboard is emptied because its paths no longer lead to the files.
    void ReportMove() const {
        SetEffect(data, CFSTR_PERFORMEDDROPEFFECT, DROPEFFECT_MOVE);
        OleSetClipboard(nullptr);
    }

    InterfaceRef<IDataObject> data;
    Paths paths;
    bool areCut = false;
};

bool Exists(const std::u16string& path) {
    return ShellItem::Parse(path).has_value();
}

// The root already ends with a separator: "/" and "p" give "/p", while "/a" and "p" give "/a/p".
std::u16string Inside(const std::u16string& folder, std::u16string_view name) {
    return folder + (folder.ends_with(u'/') ? u"" : u"/") + std::u16string(name);
}

std::u16string Trimmed(std::u16string name) {
    // StrTrimW shortens the text in place but the string keeps its old size, so the result is
    // built anew up to the terminator.
    StrTrimW(name.data(), u" ");
    return name.c_str();
}

// Answers the name, which is empty when none could be made. Without a wish it gets a free one.
std::u16string MakeFolder(const std::u16string& folder, const std::u16string& wanted) {
    std::u16string name = wanted.empty() ? NewFolderName() : wanted;
    // A wanted name gets one try. Otherwise numbers follow while the name is taken: with "New
    // folder" and "New folder (1)" there, the third try makes "New folder (2)". Any other error
    // ends the loop, which could not succeed then.
    for (int number = 1; !CreateDirectoryW(Inside(folder, name).c_str(), nullptr); number++) {
        if (!wanted.empty() || GetLastError() != ERROR_ALREADY_EXISTS || IsGivenUp())
            return u"";
        name = NewFolderName() + u" (" + ToUtf16(std::to_string(number)) + u")";
    }
    return name;
}

bool IsDocumentsFolder(const std::u16string& path) {
    WCHAR documents[MAX_PATH];
    return SHGetSpecialFolderPathW(nullptr, documents, CSIDL_PERSONAL, FALSE) && path == documents;
}

// Without FOF_ALLOWUNDO the shell deletes for good instead of using the trash.
WORD UndoUnlessShiftIsHeld() {
    return GetKeyState(VK_SHIFT) < 0 ? 0 : FOF_ALLOWUNDO;
}

} // namespace

ItemOps OperationsOfAttributes(DWORD attributes) {
    return (attributes & SFGAO_CANCOPY ? kItemCopy : 0) | (attributes & SFGAO_CANDELETE ? kItemDelete : 0) |
           (attributes & SFGAO_CANMOVE ? kItemDrag | kItemCut : 0) |
           (attributes & SFGAO_CANRENAME ? kItemRename : 0);
}

bool FolderOperations::IsTrash(HTREEITEM item) const {
    const auto* record = model_.Find(item);
    return record && (record->item.GetKind() == Kind::kTrash || PathIsTrashW(record->path.c_str()));
}

ItemOps FolderOperations::OperationsOf(HTREEITEM item, ItemOps wanted) const {
    const auto* record = model_.Find(item);
    if (!record)
        return 0;
    const DWORD attributes = record->item.Attributes(~SFGAO_HASSUBFOLDER);
    ItemOps operations = OperationsOfAttributes(attributes);
    if (attributes & SFGAO_FOLDER && !record->path.empty())
        operations |= kItemDrop | kItemNewFolder | kItemPaste;
    // The folder's place is looked up only when deleting is in question.
    if (wanted & kItemDelete && IsDocumentsFolder(record->path))
        operations &= ~kItemDelete;
    const bool isTrash = IsTrash(item);
    if (isTrash)
        operations = (operations | kItemDrop) & ~(kItemRename | kItemNewFolder | kItemCut | kItemCopy);
    if (operations & wanted & kItemPaste) { // only then: the clipboard's owner may be slow to answer
        const ClipboardFiles files;
        // What is put into the trash is deleted, so only files that were cut may be pasted there;
        // a copy would lose its originals.
        if (isTrash ? !files.areCut : files.paths.empty())
            operations &= ~kItemPaste;
    }
    return operations & wanted;
}

bool FolderOperations::NewFolder(HTREEITEM item, const char16_t* wanted) {
    if (!Allows(item, kItemNewFolder))
        return false;
    const std::u16string folder = model_.PathOf(item);
    const std::u16string wish = wanted ? Trimmed(wanted) : u"";
    if (wanted && !PathIsFileSpecW(wish.c_str()))
        return false;
    const std::u16string name = RunErrand(folder, {}, MakeFolder, folder, wish).value_or(u"");
    const auto made = name.empty() ? std::nullopt : ShellItem::Parse(Inside(folder, name));
    if (!made)
        return false;
    // Other programs hear of the folder through the shell; the tracker gets the same change
    // directly, so the tree doesn't depend on watching.
    SHChangeNotify(SHCNE_MKDIR, SHCNF_IDLIST, made->List(), nullptr);
    tracker_.Apply({SHCNE_MKDIR, made, {}});
    view_.Expand(item);
    if (const HTREEITEM child = model_.AddChild(item, name)) {
        view_.Select(child);
        view_.Send(TVM_EDITLABELW, 0, child);
        view_.EnsureVisible(child);
    }
    return true;
}

bool FolderOperations::Delete(HTREEITEM item) {
    return Allows(item, kItemDelete) && Run(FO_DELETE, {model_.PathOf(item)}, {}, UndoUnlessShiftIsHeld());
}

bool FolderOperations::Rename(HTREEITEM item, std::u16string_view name) {
    if (!Allows(item, kItemRename) || name.size() >= MAX_PATH)
        return false;
    // A copy, because the tracker needs the item as it was before the rename. Find can't answer
    // null here, since Allows refuses unknown items.
    const ShellItem before = model_.Find(item)->item;
    if (SameIgnoringCase(before.Name(), name))
        return false;
    const FocusKeeper focus;
    const auto now = before.Rename(owner_(), name);
    if (now)
        tracker_.Apply({SHCNE_RENAMEFOLDER, before, now});
    return now.has_value();
}

bool FolderOperations::PutOnClipboard(HTREEITEM item, DWORD effect) {
    const auto data = FolderDataObject::Make(view_.Window(), model_.PathOf(item));
    if (!SetEffect(data, CFSTR_PREFERREDDROPEFFECT, effect) || FAILED(OleSetClipboard(data)))
        return false;
    usedClipboard_ = true;
    // The old mark goes before the new one is set. After a copy no item is remembered, and when
    // the clipboard refuses the data the old mark stays.
    view_.SetState(markedAsCut_, TVIS_CUT, false);
    markedAsCut_ = effect == DROPEFFECT_MOVE ? item : nullptr;
    view_.SetState(markedAsCut_, TVIS_CUT, true);
    return true;
}

void FolderOperations::LeaveClipboard() {
    if (std::exchange(usedClipboard_, false))
        OleFlushClipboard();
}

bool FolderOperations::Cut(HTREEITEM item) {
    return Allows(item, kItemCut) && PutOnClipboard(item, DROPEFFECT_MOVE);
}

bool FolderOperations::Copy(HTREEITEM item) {
    return Allows(item, kItemCopy) && PutOnClipboard(item, DROPEFFECT_COPY);
}

// Reads the clipboard only once: some file managers empty it when files that were cut have been asked for.
bool FolderOperations::Paste(HTREEITEM item) {
    // Asks about dropping rather than pasting, because OperationsOf would read the clipboard to
    // answer for kItemPaste.
    if (!(allowed & kItemPaste) || !OperationsOf(item, kItemDrop) || model_.PathOf(item).empty())
        return false;
    const ClipboardFiles files;
    const WORD flags = UndoUnlessShiftIsHeld() | (files.areCut ? 0 : FOF_RENAMEONCOLLISION);
    if (!Transfer(item, files.paths, files.areCut, flags))
        return false;
    if (files.areCut)
        files.ReportMove();
    return true;
}

bool FolderOperations::Transfer(HTREEITEM item, const Paths& files, bool moves, WORD flags) {
    Paths sources; // other programs end a folder's path with a separator
    for (const std::u16string& file : files) {
        const auto source = ShellItem::FromPath(file, Kind::kFile); // whatever it is
        if (!source)
            return false;
        sources.push_back(source->Path());
    }
    if (sources.empty() || !model_.Find(item))
        return false;
    const std::u16string target = model_.PathOf(item);
    // Moving to the trash is deleting, and FOF_ALLOWUNDO is added even if Shift left it out. A
    // trash that has a path of its own is not asked about.
    if (IsTrash(item))
        return moves &&
               Run(FO_DELETE, sources, {}, flags | FOF_ALLOWUNDO | (target.empty() ? 0 : FOF_NOCONFIRMATION));
    // A copy gets a new name only beside its original: "p/a" copied into "p" becomes "a (2)", but
    // copied into "q" it meets the shell's question if "a" is there. The last source decides for
    // all.
    if (!moves && FolderOf(sources.back()) != target)
        flags &= ~FOF_RENAMEONCOLLISION;
    return !target.empty() && Run(moves ? FO_MOVE : FO_COPY, sources, target, flags);
}

// Also one that failed may have done part of its work, so the tree looks in any case.
bool FolderOperations::Run(UINT function, const Paths& sources, const std::u16string& target, WORD flags) {
    std::u16string list;
    // The shell wants a null after each path and one more at the end: "/a" and "/b" become
    // "/a\0/b\0", and c_str() adds the last.
    for (const std::u16string& source : sources)
        list += source + u'\0';
    const std::u16string targets = target + u'\0';
    SHFILEOPSTRUCTW operation = {owner_(), function, list.c_str(), target.empty() ? nullptr : targets.c_str(),
                                 flags,    FALSE,    nullptr,      nullptr};
    const FocusKeeper focus;
    const int error = hook ? hook(&operation, hookUser) : SHFileOperationW(&operation);
    for (const std::u16string& source : sources) {
        tracker_.ItemRemoved(source);
        tracker_.Refresh(source);
    }
    if (function == FO_DELETE)
        for (HTREEITEM trash : model_.ItemsShowing(ShellItem::Trash()))
            model_.Refresh(trash);
    for (HTREEITEM item : model_.ItemsShowing(target)) {
        model_.Refresh(item);
        tracker_.Refresh(item, true); // folders may have been merged
    }
    // The shell may report no error and yet leave something behind, so a move or delete succeeds
    // only when no source exists any more.
    return !error && !operation.fAnyOperationsAborted &&
           (function == FO_COPY || std::ranges::none_of(sources, Exists));
}

} // namespace foldertree
