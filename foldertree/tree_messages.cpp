// Where each message of the tree's own group goes.
#include "foldertree/tree_element.h"
#include "platform/system/text.h"

#include <cstring>

namespace foldertree {

namespace {

// Which word of the incoming message fills a parameter; kNothing sends 0.
enum class From { kNothing, kA, kB };

// A message that is one message to the tree view.
struct Relay {
    Message message;
    UINT viewMessage;
    From wParam = From::kNothing, lParam = From::kNothing;
    // Answers 0 without asking the view when the word for lParam is 0. TVM_DELETEITEM without an
    // item clears the whole tree, so a null item must not get that far.
    bool needsLParam = false;
};

using enum From;

// HandleForView searches this after its own cases. For kTreeExpand, B goes out as wParam and A,
// the item, as lParam. kTreeDeleteAllItems sends TVM_DELETEITEM with no item on purpose, hence
// without needsLParam.
constexpr Relay kRelays[] = {
    {kTreeCreateDragImage, TVM_CREATEDRAGIMAGE, kNothing, kA, true},
    {kTreeDeleteItem, TVM_DELETEITEM, kNothing, kA, true},
    {kTreeEditLabel, TVM_EDITLABELW, kNothing, kA, true},
    {kTreeEndEditLabel, TVM_ENDEDITLABELNOW, kA},
    {kTreeEnsureVisible, TVM_ENSUREVISIBLE, kNothing, kA},
    {kTreeExpand, TVM_EXPAND, kB, kA, true},
    {kTreeGetBackgroundColor, TVM_GETBKCOLOR},
    {kTreeCount, TVM_GETCOUNT},
    {kTreeGetEditControl, TVM_GETEDITCONTROL},
    {kTreeGetImageList, TVM_GETIMAGELIST, kA},
    {kTreeGetIndent, TVM_GETINDENT},
    {kTreeGetInsertMarkColor, TVM_GETINSERTMARKCOLOR},
    {kTreeGetSearchText, TVM_GETISEARCHSTRINGW, kNothing, kA, true},
    {kTreeGetItem, TVM_GETITEMW, kNothing, kA},
    {kTreeGetItemHeight, TVM_GETITEMHEIGHT},
    {kTreeGetLineColor, TVM_GETLINECOLOR},
    {kTreeGetNextItem, TVM_GETNEXTITEM, kB, kA},
    {kTreeGetScrollTime, TVM_GETSCROLLTIME},
    {kTreeGetTextColor, TVM_GETTEXTCOLOR},
    {kTreeGetTooltips, TVM_GETTOOLTIPS},
    {kTreeGetUnicodeFormat, CCM_GETUNICODEFORMAT},
    {kTreeGetVisibleCount, TVM_GETVISIBLECOUNT},
    {kTreeHitTest, TVM_HITTEST, kNothing, kA, true},
    {kTreeInsertItem, TVM_INSERTITEMW, kNothing, kA, true},
    {kTreeSetBackgroundColor, TVM_SETBKCOLOR, kNothing, kA},
    {kTreeSetImageList, TVM_SETIMAGELIST, kB, kA},
    {kTreeSetInsertMark, TVM_SETINSERTMARK, kB, kA},
    {kTreeSetInsertMarkColor, TVM_SETINSERTMARKCOLOR, kNothing, kA},
    {kTreeSetItem, TVM_SETITEMW, kNothing, kA, true},
    {kTreeSetItemHeight, TVM_SETITEMHEIGHT, kA},
    {kTreeSetLineColor, TVM_SETLINECOLOR, kNothing, kA},
    {kTreeSetScrollTime, TVM_SETSCROLLTIME, kA},
    {kTreeSetTextColor, TVM_SETTEXTCOLOR, kNothing, kA},
    {kTreeSetTooltips, TVM_SETTOOLTIPS, kA},
    {kTreeSetUnicodeFormat, CCM_SETUNICODEFORMAT, kA},
    {kTreeSortChildren, TVM_SORTCHILDREN, kNothing, kA},
    {kTreeSortChildrenBy, TVM_SORTCHILDRENCB, kA, kB, true},
    {kTreeDeleteAllItems, TVM_DELETEITEM},
};

bool GetItemRect(const TreeViewWindow& view, const TreeRectRequest* request, RECT* rect) {
    if (!request || !rect)
        return false;
    // TVM_GETITEMRECT reads the item's handle from the first bytes of the rectangle that it then
    // overwrites with its answer, so the handle has to be copied in first.
    std::memcpy(rect, &request->item, sizeof request->item);
    return view.Send(TVM_GETITEMRECT, request->textOnly, rect);
}

// Handles what needs more than a plain relay, then tries kRelays. An empty answer means that the
// message is unknown here, which is not the same as an answer of 0.
std::optional<Word> HandleForView(const TreeViewWindow& view, const Call& call) {
    switch (call.message) {
    case kTreeGetItemRect:
        return GetItemRect(view, call.A(kTreeGetItemRect), call.B(kTreeGetItemRect));
    case kTreeGetItemState:
        return view.State(call.A(kTreeGetItemState), call.B(kTreeGetItemState));
    case kTreeSelectItem:
        return view.Send(TVM_SELECTITEM, TVGN_CARET, call.A(kTreeSelectItem));
    case kTreeSetIndent:
        view.Send(TVM_SETINDENT, call.A(kTreeSetIndent));
        // TVM_SETINDENT has no answer of its own, so callers get 1.
        return 1;
    case kTreeGetRootItem:
        return call.Answer(kTreeGetRootItem, view.Related(nullptr, TVGN_ROOT));
    case kTreeGetWindow:
        return call.Answer(kTreeGetWindow, view.Window());
    case kTreeGetSelected:
        return call.Answer(kTreeGetSelected, view.Selected());
    case kTreeGetItemData:
        return view.Get(call.A(kTreeGetItemData), TVIF_PARAM).lParam;
    case kTreeSetItemData:
        view.SetData(call.A(kTreeSetItemData), call.B(kTreeSetItemData));
        return 0;
    }
    const auto word = [&](From from) { return from == kA ? call.a : from == kB ? call.b : Word(); };
    // A row that needs its lParam ends the search even when the word is missing:
    // kTreeSortChildrenBy without B answers 0 and does not fall through to Base.
    for (const Relay& relay : kRelays)
        if (relay.message == call.message)
            return relay.needsLParam && !word(relay.lParam)
                       ? Word()
                       : view.Send(relay.viewMessage, word(relay.wParam), word(relay.lParam));
    return std::nullopt;
}

// A path that is too long is refused, since its beginning might be that of another folder.
bool GetPath(const FolderTreeWindow& window, HTREEITEM item, WCHAR* text) {
    // Items that the model does not know have no path, and then `text` stays untouched.
    const auto* record = window.model.Find(item);
    if (!record || !text)
        return false;
    // An item without a path, and the trash, give their label in place of a path.
    if (record->path.empty() || window.operations.IsTrash(item)) {
        TVITEMW fields = TreeViewWindow::Fields(item, TVIF_TEXT);
        fields.pszText = text;
        // `text` must have room for MAX_PATH characters, here and for the copy below.
        fields.cchTextMax = MAX_PATH;
        return window.view.Send(TVM_GETITEMW, 0, &fields);
    }
    // For a path of 300 characters the caller finds an empty text and the answer false.
    if (!CopyText(text, MAX_PATH, record->path))
        *text = 0;
    return *text != 0;
}

// The list is a clone that the caller owns and frees with ILFree. Whenever `list` is given it is
// written, with null on failure, so the caller never reads an old value.
bool ParsePath(const WCHAR* path, ITEMIDLIST** list) {
    const auto item = path && list ? ShellItem::Parse(path) : std::nullopt;
    if (list)
        *list = item ? ILClone(item->List()) : nullptr;
    // `item` is set only when `list` was given, so the dereference has a target. The clone can
    // still be null when memory runs out.
    return item && *list;
}

// Unlike ParsePath, this hands out the list inside the model's record. The caller must not free it
// or keep it longer than the record.
bool GetItemList(const ShellTreeModel& model, HTREEITEM item, const ITEMIDLIST** list) {
    const auto* record = model.Find(item);
    if (list)
        *list = record ? record->item.List() : nullptr;
    return record && list;
}

// A string_view must not be made from a null pointer, so null becomes the empty text.
std::u16string_view TextOf(const WCHAR* text) {
    return text ? text : u"";
}

// An empty answer passes the message on to the next group in HandleTreeMessage.
std::optional<Word> HandleForModel(FolderTreeWindow& window, const Call& call) {
    ShellTreeModel& model = window.model;
    switch (call.message) {
    case kTreeBind:
        // A null binding leaves the root as it is and answers false.
        if (const TreeBinding* binding = call.B(kTreeBind))
            model.SetRoot(binding->item, ShellItem(binding->list));
        return call.B(kTreeBind) != nullptr;
    case kTreeGetPath:
        return GetPath(window, call.A(kTreeGetPath), call.B(kTreeGetPath));
    case kTreeSelectPath:
        return model.SelectPath(call.A(kTreeSelectPath), TextOf(call.B(kTreeSelectPath)));
    case kTreeFindPath:
        return call.Answer(kTreeFindPath,
                           model.FindItem(call.A(kTreeFindPath), TextOf(call.B(kTreeFindPath))));
    case kTreeReload:
        model.Reload(call.A(kTreeReload));
        return 0;
    case kTreeSetWatching:
        // Watching is switched through the tracker, but asked of the model below.
        window.tracker.SetWatching(call.A(kTreeSetWatching));
        return 0;
    case kTreeIsWatching:
        return model.IsWatching();
    case kTreeParsePath:
        // The order is reversed here: A says where the list goes and B is the path.
        return ParsePath(call.B(kTreeParsePath), call.A(kTreeParsePath));
    case kTreeGetItemList:
        return GetItemList(model, call.A(kTreeGetItemList), call.B(kTreeGetItemList));
    case kTreeSetViewFlags:
        return model.SetFlags(call.A(kTreeSetViewFlags));
    case kTreeGetViewFlags:
        return model.Flags();
    case kTreeSetFollowsShell:
        return model.SetFollowsShell(call.A(kTreeSetFollowsShell));
    }
    return std::nullopt;
}

std::optional<Word> HandleForOperations(FolderTreeWindow& window, const Call& call) {
    FolderOperations& operations = window.operations;
    switch (call.message) {
    case kTreeGetOperations:
        return operations.allowed;
    case kTreeSetOperations:
        // Goes through the window, although the value is read straight from `operations` above.
        return window.SetOperations(call.A(kTreeSetOperations));
    case kTreeGetItemOperations:
        return operations.OperationsOf(call.A(kTreeGetItemOperations));
    case kTreeNewFolder:
        return operations.NewFolder(call.A(kTreeNewFolder), call.B(kTreeNewFolder));
    case kTreeDeleteFolder:
        return operations.Delete(call.A(kTreeDeleteFolder));
    case kTreeRename:
        // A null name is refused here; an empty one is left to Rename to judge.
        return call.B(kTreeRename) && operations.Rename(call.A(kTreeRename), TextOf(call.B(kTreeRename)));
    case kTreeCut:
        return operations.Cut(call.A(kTreeCut));
    case kTreeCopy:
        return operations.Copy(call.A(kTreeCopy));
    case kTreePaste:
        return operations.Paste(call.A(kTreePaste));
    case kTreeSetFileOpHook:
        // The hook and its user value belong together, so both are replaced at once.
        operations.hook = call.A(kTreeSetFileOpHook);
        operations.hookUser = call.B(kTreeSetFileOpHook);
        return 1;
    }
    return std::nullopt;
}

} // namespace

// Asks the element's own cases first, then model, operations and view; the first answer counts,
// and Base gets what nobody knows. Handle holds `window` during the call. That matters for
// SetStyle, after which `window` is no longer the element's window.
Word FolderTree::HandleTreeMessage(FolderTreeWindow& window, const Call& call) {
    switch (call.message) {
    case kTreeSetStyle:
        return SetStyle(call.A(kTreeSetStyle));
    case kTreeGetStyle:
        return style_;
    case kTreeSetHorizontalBar:
        return SetPolicy(SB_HORZ, call.A(kTreeSetHorizontalBar));
    case kTreeSetVerticalBar:
        return SetPolicy(SB_VERT, call.A(kTreeSetVerticalBar));
    case kTreeGetHorizontalBar:
        return policies_[SB_HORZ];
    case kTreeGetVerticalBar:
        return policies_[SB_VERT];
    case kTreeSetBarsWhenNeeded:
        // Both policies are set before the bars are synchronised, so the container never hears of
        // a mix of old and new.
        policies_[SB_HORZ] = policies_[SB_VERT] =
            call.A(kTreeSetBarsWhenNeeded) ? ScrollPolicy::kWhenNeeded : ScrollPolicy::kAlways;
        SynchroniseBars();
        return 0;
    case kTreeGetScrollInfo:
        return GetScroll(call.A(kTreeGetScrollInfo), call.B(kTreeGetScrollInfo));
    case kTreeSetScrollInfo:
        return SetScroll(call.A(kTreeSetScrollInfo), call.B(kTreeSetScrollInfo));
    }
    if (const auto answer = HandleForModel(window, call))
        return *answer;
    if (const auto answer = HandleForOperations(window, call))
        return *answer;
    const auto answer = HandleForView(window.view, call);
    return answer ? *answer : call.Base();
}

} // namespace foldertree
