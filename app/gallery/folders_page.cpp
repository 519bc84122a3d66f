/*
 * Ties a folder tree to a text that shows the selected path and to two buttons that create and
 * rename folders. The handlers keep no state: each finds what it needs in its user word and asks
 * the tree for the selection at that moment.
 */
#include "app/gallery/folders_page.h"

#include "app/shell/windows/elements.h"
#include "foldertree/foldertree.h"
#include "platform/shell/special_folders.h"
#include "skin/engine/element_calls.h"

namespace {

intptr_t ShowSelectedPath(ZelObject element, uint32_t code, intptr_t param, intptr_t label) {
    const ControlOf<kClassFolderTree> tree(element);
    // The code is tested first, because the parameter is read as a notification header only under
    // this one.
    if (code == kTreeNotifyControl && reinterpret_cast<const NMHDR*>(param)->code == TVN_SELCHANGEDW) {
        WCHAR path[MAX_PATH] = {};
        Send(tree, kTreeGetPath, Send(tree, kTreeGetSelected), path);
        Send(reinterpret_cast<ZelObject>(label), kTextSet, 0, path);
    }
    return 0;
}

template <const auto& message>
intptr_t SendForSelected(ZelObject, uint32_t code, intptr_t, intptr_t user) {
    const ControlOf<kClassFolderTree> tree(reinterpret_cast<ZelObject>(user));
    if (code == kNotifyClick)
        Send(tree, message, Send(tree, kTreeGetSelected));
    return 0;
}

} // namespace

void SetUpFoldersPage(ZelObject root) {
    const ControlOf<kClassFolderTree> tree(
        Send(FindIn<kClassFolderTreeView>(root, "folder_tree"), kTreeViewGetTree));
    // Set before the tree is bound and a folder is selected, so that the selection made below can
    // reach the text too.
    Send(tree, kElementSetHandler, &ShowSelectedPath, FindIn(root, "folder_path"));
    Send(FindIn(root, "folder_new"), kElementSetHandler, &SendForSelected<kTreeNewFolder>, tree);
    Send(FindIn(root, "folder_rename"), kElementSetHandler, &SendForSelected<kTreeEditLabel>, tree);
    Send(tree, kTreeSetWatching, 1);
    Send(tree, kTreeSetOperations, ~ItemOps{0});
    const TreeBinding desktop = {TVI_ROOT, nullptr};
    Send(tree, kTreeBind, 0, &desktop);
    WCHAR home[MAX_PATH] = {};
    SHGetSpecialFolderPathW(nullptr, home, CSIDL_PROFILE, FALSE);
    Send(tree, kTreeSelectPath, TVI_ROOT, home);
    Send(tree, kTreeExpand, Send(tree, kTreeGetSelected), TVE_EXPAND);
}
