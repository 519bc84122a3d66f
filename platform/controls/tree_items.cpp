// The items of a tree view: their family, their fields, opening and selecting them.
#include "platform/controls/tree_control.h"
#include "platform/system/text.h"

#include <cstring>

namespace {

// A null item gives a null handle, so Qt lookups that find nothing, such as child() with a row out
// of range, can be passed straight in. The cast relies on the tree holding nothing but TreeItems
// below its invisible root.
HTREEITEM HandleOf(const QTreeWidgetItem* item) {
    return item ? static_cast<const TreeItem*>(item)->handle : nullptr;
}

// Climbs the parents, so an item is not below itself. A null item or a null ancestor gives false,
// because the climb ends at an item without a parent.
bool IsBelow(const TreeItem* item, const TreeItem* ancestor) {
    return item && item->Parent() && (item->Parent() == ancestor || IsBelow(item->Parent(), ancestor));
}

// The list is a copy, so callers can sort it, or take its handles and delete, without upsetting
// the walk over the parent.
std::vector<TreeItem*> ChildrenOf(const QTreeWidgetItem& parent) {
    std::vector<TreeItem*> children;
    for (int i = 0; i < parent.childCount(); i++)
        children.push_back(static_cast<TreeItem*>(parent.child(i)));
    return children;
}

// Only numbers the children; the rows move later, in Sort. With a callback that orders by
// parameter, children holding 30, 10 and 20 get the ranks 2, 0 and 1. The sort is stable, so
// children that compare equal keep their present order.
void Rank(const QTreeWidgetItem& parent, bool deep, const TVSORTCB* order) {
    std::vector<TreeItem*> children = ChildrenOf(parent);
    std::ranges::stable_sort(children, [order](const TreeItem* a, const TreeItem* b) {
        return (order ? order->lpfnCompare(a->parameter, b->parameter, order->lParam)
                      : CompareIgnoringCase(a->label, b->label)) < 0;
    });
    int rank = 0;
    for (TreeItem* child : children) {
        child->rank = rank++;
        if (deep)
            Rank(*child, deep, order);
    }
}

// Qt sorts at every depth, so what is to stay as it is gets the ranks that it has.
void KeepRanks(const QTreeWidgetItem& parent) {
    // The rank becomes the present row, so three children get 0, 1 and 2 and a sort by rank leaves
    // them where they are.
    int rank = 0;
    for (TreeItem* child : ChildrenOf(parent)) {
        child->rank = rank++;
        KeepRanks(*child);
    }
}

} // namespace

// An empty optional means that the message is not about items, and Handle then asks the next
// group. A 0 is an answer like any other and ends the search.
std::optional<LRESULT> TreeControl::HandleItems(UINT message, WPARAM wParam, LPARAM lParam) {
    // For some messages lParam is a pointer to a record instead. That does no harm here, as the
    // handle is only looked up, and only in the cases that take one.
    const auto item = reinterpret_cast<HTREEITEM>(lParam);
    const auto answer = [](HTREEITEM handle) { return reinterpret_cast<LRESULT>(handle); };
    switch (message) {
    case TVM_INSERTITEMW:
        return lParam ? answer(Insert(*reinterpret_cast<const TVINSERTSTRUCTW*>(lParam))) : 0;
    case TVM_DELETEITEM:
        return Delete(item);
    case TVM_GETITEMW:
        return lParam && GetItem(*reinterpret_cast<TVITEMW*>(lParam));
    case TVM_SETITEMW:
        return lParam && SetItem(*reinterpret_cast<const TVITEMW*>(lParam));
    case TVM_GETCOUNT:
        return items_.size();
    case TVM_GETNEXTITEM:
        return answer(Related(item, wParam));
    case TVM_EXPAND:
        // The mask keeps the two low bits, which hold collapse, expand or toggle, and drops
        // further flags: 0x8001 becomes 1, a collapse.
        return Expand(item, static_cast<UINT>(wParam) & TVE_TOGGLE);
    case TVM_SELECTITEM:
        if (wParam != TVGN_DROPHILITE)
            return wParam == TVGN_CARET ? Select(item, TVC_UNKNOWN) : Reveal(item, TreeWidget::PositionAtTop);
        MoveState(TVIS_DROPHILITED, dropTarget_, item);
        return TRUE;
    case TVM_ENSUREVISIBLE:
        return Reveal(item, TreeWidget::EnsureVisible);
    case TVM_SORTCHILDREN:
        return Sort(item, wParam, nullptr);
    case TVM_SORTCHILDRENCB: {
        const auto* order = reinterpret_cast<const TVSORTCB*>(lParam);
        return order && order->lpfnCompare && Sort(order->hParent, wParam, order);
    }
    case TVM_GETITEMRECT:
        return lParam && GetItemRect(*reinterpret_cast<RECT*>(lParam), wParam);
    case TVM_HITTEST:
        return lParam ? answer(HitTest(*reinterpret_cast<TVHITTESTINFO*>(lParam))) : 0;
    }
    return std::nullopt;
}

// Handles from outside are looked up here and not cast to pointers, so one whose item is gone
// gives null. This holds as long as an item leaves items_ before it is deleted.
TreeItem* TreeControl::Find(HTREEITEM handle) const {
    const auto found = items_.find(handle);
    return found == items_.end() ? nullptr : found->second;
}

// Both null and TVI_ROOT stand for the invisible root, which is no TreeItem and has no handle in
// items_. An unknown handle gives null.
QTreeWidgetItem* TreeControl::FindParent(HTREEITEM handle) const {
    return !handle || handle == TVI_ROOT ? tree_->invisibleRootItem() : Find(handle);
}

HTREEITEM TreeControl::Insert(const TVINSERTSTRUCTW& request) {
    // Shared by all tree controls and only counted up, so a handle is neither null nor given out
    // twice, not even between two trees.
    static uintptr_t lastHandle = 0;
    QTreeWidgetItem* parent = FindParent(request.hParent);
    // A parent that is being deleted has already had its children listed, so a new child would go
    // without its own TVN_DELETEITEMW.
    if (!parent || (Find(request.hParent) && Find(request.hParent)->isEnding))
        return nullptr;
    // TVI_LAST, null and unknown handles find nothing here and put the item at the end. A sibling
    // named from another parent may have too high a row, hence the limit: row 5 there and 2
    // children here give min(6, 2) = 2.
    const TreeItem* before = Find(request.hInsertAfter);
    const int row = request.hInsertAfter == TVI_FIRST ? 0
                    : before ? std::min(tree_->RowAmongSiblings(*before) + 1, parent->childCount())
                             : parent->childCount();
    auto* item = new TreeItem;
    item->handle = reinterpret_cast<HTREEITEM>(++lastHandle);
    item->state = Style() & TVS_CHECKBOXES ? kTreeItemUnchecked : 0;
    // The item must be registered before SetItem, which finds it by its handle. The unchecked
    // state is set earlier still, so a state in the request can replace it.
    items_[item->handle] = item;
    parent->insertChild(row, item);
    TVITEMW fields = request.item;
    fields.hItem = item->handle;
    SetItem(fields);
    return item->handle;
}

// Null and TVI_ROOT empty the whole tree. Otherwise the item goes with everything below it, and a
// selection inside that part first moves to the item's parent.
bool TreeControl::Delete(HTREEITEM handle) {
    if (!handle || handle == TVI_ROOT) {
        // The parent window may refuse this, but the deletion goes on. selected_ then keeps a
        // handle that Find no longer knows, and TVGN_CARET answers null.
        Select(nullptr, TVC_UNKNOWN);
        // Handles are kept and not pointers, because the parent window can delete further items
        // while it is being notified.
        std::vector<HTREEITEM> top;
        std::ranges::transform(ChildrenOf(*tree_->invisibleRootItem()), std::back_inserter(top), HandleOf);
        for (HTREEITEM each : top)
            DeleteWithChildren(each);
        return true;
    }
    const TreeItem* item = Find(handle);
    if (!item)
        return false;
    // Select notifies the parent window, which may delete the item, so the pointer is not used
    // after this and DeleteWithChildren looks the handle up again.
    if (selected_ == handle || IsBelow(Find(selected_), item))
        Select(HandleOf(item->Parent()), TVC_UNKNOWN);
    DeleteWithChildren(handle);
    return true;
}

// Works from the leaves upwards: for A with a child B, B is notified and deleted before A is. Each
// item is still in the tree during its own notification.
void TreeControl::DeleteWithChildren(HTREEITEM handle) {
    TreeItem* item = Find(handle);
    // Marks the item on the first visit. If the parent window deletes the same item again from
    // within a notification, that inner call returns here and the outer one finishes the work.
    if (!item || std::exchange(item->isEnding, true))
        return;
    std::vector<HTREEITEM> children;
    std::ranges::transform(ChildrenOf(*item), std::back_inserter(children), HandleOf);
    for (HTREEITEM child : children)
        DeleteWithChildren(child);
    if (editing_.item == handle)
        EndEditing(true);
    NotifyOf(TVN_DELETEITEMW, 0, handle, nullptr);
    // During the notification the parent window may have deleted an item further up. That inner
    // call skips this item as already ending, but then removes it together with its ancestor, so
    // the old pointer must not be used.
    if (!(item = Find(handle)))
        return;
    // Children are left when their deleting was under way further out.
    const auto forget = [this](const TreeItem& gone, const auto& again) -> void {
        items_.erase(gone.handle);
        for (const TreeItem* child : ChildrenOf(gone))
            again(*child, again);
    };
    // Deleting a QTreeWidgetItem also deletes its children, without touching items_. Their handles
    // must therefore go first, or Find would return dangling pointers.
    forget(*item, forget);
    delete item;
    RowsChanged();
}

// Only the fields named in the mask are written. With an unknown handle the record stays
// untouched, which NotifyOf relies on to get an empty record for a null handle.
bool TreeControl::GetItem(TVITEMW& record) const {
    const TreeItem* item = Find(record.hItem);
    if (!item)
        return false;
    if (record.mask & TVIF_TEXT && record.pszText && record.cchTextMax > 0)
        CopyText(record.pszText, record.cchTextMax, item->label);
    if (record.mask & TVIF_IMAGE)
        record.iImage = item->image;
    if (record.mask & TVIF_SELECTEDIMAGE)
        record.iSelectedImage = item->selectedImage;
    if (record.mask & TVIF_PARAM)
        record.lParam = item->parameter;
    // Only the bits asked for are returned: a state of 0x1022 with the mask 0xF000 gives 0x1000.
    if (record.mask & TVIF_STATE)
        record.state = item->state & record.stateMask;
    if (record.mask & TVIF_CHILDREN)
        record.cChildren = item->HasButton();
    return true;
}

bool TreeControl::SetItem(const TVITEMW& record) {
    TreeItem* item = Find(record.hItem);
    if (!item)
        return false;
    // The stored width belonged to the old text, so it is reset together with it. A null text
    // empties the label.
    if (record.mask & TVIF_TEXT) {
        item->label = record.pszText ? record.pszText : u"";
        item->labelWidth = 0;
    }
    if (record.mask & TVIF_IMAGE)
        item->image = record.iImage;
    if (record.mask & TVIF_SELECTEDIMAGE)
        item->selectedImage = record.iSelectedImage;
    if (record.mask & TVIF_PARAM)
        item->parameter = record.lParam;
    if (record.mask & TVIF_CHILDREN)
        item->promisesChildren = record.cChildren != 0;
    if (record.mask & TVIF_STATE) {
        // Bits outside stateMask survive: 0x1020 with the mask 0xF000 and the new state 0x2000
        // becomes 0x2020, so the item is now checked and still expanded. Qt is then brought into
        // line, without the notifications that Expand sends.
        item->state = (item->state & ~record.stateMask) | (record.state & record.stateMask);
        item->setExpanded(item->IsOpen());
    }
    RowsChanged();
    return true;
}

// The first group of relations needs no existing item, and TVGN_CHILD also takes the root. The
// second group starts from a known item and answers null without one.
HTREEITEM TreeControl::Related(HTREEITEM handle, WPARAM relation) {
    switch (relation) {
    case TVGN_ROOT:
        return HandleOf(tree_->topLevelItem(0));
    case TVGN_CHILD:
        return FindParent(handle) ? HandleOf(FindParent(handle)->child(0)) : nullptr;
    case TVGN_FIRSTVISIBLE:
        return HandleOf(tree_->ItemAtHeight(0));
    case TVGN_DROPHILITE:
        return HandleOf(Find(dropTarget_));
    case TVGN_CARET:
        return HandleOf(Find(selected_));
    }
    const TreeItem* item = Find(handle);
    if (!item)
        return nullptr;
    switch (relation) {
    case TVGN_PARENT:
        return HandleOf(item->Parent());
    case TVGN_NEXT:
    case TVGN_PREVIOUS:
        // A top item has a null parent handle, which FindParent turns into the invisible root.
        // Before the first and after the last sibling the row is out of range, as with child(-1),
        // and the answer is null.
        return HandleOf(FindParent(HandleOf(item->Parent()))
                            ->child(tree_->RowAmongSiblings(*item) + (relation == TVGN_NEXT ? 1 : -1)));
    case TVGN_NEXTVISIBLE:
        return HandleOf(tree_->itemBelow(item));
    case TVGN_PREVIOUSVISIBLE:
        return HandleOf(tree_->itemAbove(item));
    }
    return nullptr;
}

// Answers true when the item ends up, or already was, as asked. It answers false when there is no
// button, the parent window refuses, the item vanishes or it has no children.
bool TreeControl::Expand(HTREEITEM handle, UINT action) {
    TreeItem* item = Find(handle);
    if (!item || !item->HasButton())
        return false;
    const bool opens = action == TVE_TOGGLE ? !item->IsOpen() : action == TVE_EXPAND;
    if (opens == item->IsOpen())
        return true;
    // The notifications name the real direction, never a toggle.
    action = opens ? TVE_EXPAND : TVE_COLLAPSE;
    // An item may show a button before it has children, and the parent window can insert them
    // during this notification. So the children are counted only afterwards, on an item that has
    // been looked up again.
    if (NotifyOf(TVN_ITEMEXPANDINGW, action, nullptr, handle) || !(item = Find(handle)) ||
        !item->childCount())
        return false;
    item->state = opens ? item->state | TVIS_EXPANDED : item->state & ~TVIS_EXPANDED;
    item->setExpanded(opens);
    RowsChanged();
    // The selection must not stay on a row hidden by closing, so it moves up to the closed item.
    if (!opens && IsBelow(Find(selected_), item))
        Select(handle, TVC_UNKNOWN);
    NotifyOf(TVN_ITEMEXPANDEDW, action, nullptr, handle);
    return true;
}

// The holder is changed together with the two items' bits, so the state moves from one item to the
// next. A null or unknown handle on either side is skipped.
void TreeControl::MoveState(UINT state, HTREEITEM& holder, HTREEITEM next) {
    if (holder == next)
        return;
    if (TreeItem* item = Find(std::exchange(holder, next)))
        item->state &= ~state;
    if (TreeItem* item = Find(next))
        item->state |= state;
    Changed();
}

// A null handle clears the selection and counts as present. Selecting what is already selected
// succeeds without notifying anyone.
bool TreeControl::Select(HTREEITEM handle, UINT cause) {
    const auto isThere = [&] { return !handle || Find(handle); };
    if (handle == selected_ || !isThere())
        return isThere();
    // The parent window may refuse, or delete the item while being asked, so its presence is
    // checked again. The old selection is read only afterwards, since it too may have changed by
    // then.
    if (NotifyOf(TVN_SELCHANGINGW, cause, selected_, handle) || !isThere())
        return false;
    const HTREEITEM before = selected_;
    MoveState(TVIS_SELECTED, selected_, handle);
    if (Style() & TVS_SINGLEEXPAND && cause != TVC_UNKNOWN) {
        // Only mouse and keyboard get here, not a program's TVM_SELECTITEM. Going from a folder to
        // an item inside it leaves the folder open; otherwise the one before closes. selected_ has
        // already moved, so closing does not pull the selection back.
        if (!IsBelow(Find(handle), Find(before)))
            Expand(before, TVE_COLLAPSE);
        Expand(handle, TVE_EXPAND);
    }
    if (cause != TVC_BYMOUSE)
        Reveal(handle, TreeWidget::EnsureVisible);
    NotifyOf(TVN_SELCHANGEDW, cause, before, handle);
    return true;
}

// Opens the ancestors from the nearest outwards and scrolls only once all are open; a refusal ends
// it. It goes by handles, as each opening notifies the parent window and items may disappear.
bool TreeControl::Reveal(HTREEITEM handle, TreeWidget::ScrollHint how) {
    for (HTREEITEM above = Related(handle, TVGN_PARENT); above; above = Related(above, TVGN_PARENT))
        if (!Expand(above, TVE_EXPAND))
            return false;
    if (const TreeItem* item = Find(handle))
        tree_->Reveal(*item, how);
    return Find(handle);
}

bool TreeControl::Sort(HTREEITEM handle, bool deep, const TVSORTCB* order) {
    QTreeWidgetItem* parent = FindParent(handle);
    if (!parent)
        return false;
    // The order matters: first every depth gets its present rows as ranks, then Rank overwrites
    // those to be sorted, then Qt moves the rows. The other way round, the new ranks would be
    // lost.
    KeepRanks(*parent);
    Rank(*parent, deep, order);
    parent->sortChildren(0, Qt::AscendingOrder);
    RowsChanged();
    return true;
}

bool TreeControl::GetItemRect(RECT& rect, bool labelOnly) {
    HTREEITEM handle;
    // The caller puts the item's handle into the first bytes of the rectangle that receives the
    // answer, so it must be read before the rectangle is written.
    std::memcpy(&handle, &rect, sizeof handle);
    tree_->Settle();
    const TreeItem* item = Find(handle);
    const TreeWidget::RowParts parts = item ? tree_->PartsOf(*item) : TreeWidget::RowParts();
    const QRect& part = labelOnly ? parts.label : parts.row;
    // QRect's right() and bottom() are the last pixels inside, while a RECT ends one further: left
    // 10 and width 5 give right() 14 and a RECT right of 15.
    rect = {part.left(), part.top(), part.right() + 1, part.bottom() + 1};
    return part.height() > 0;
}

HTREEITEM TreeControl::HitTest(TVHITTESTINFO& hit) {
    const TreeItem* item =
        tree_->rect().contains(hit.pt.x, hit.pt.y) ? tree_->ItemAtHeight(hit.pt.y) : nullptr;
    hit.hItem = HandleOf(item);
    hit.flags = TVHT_NOWHERE;
    if (item) {
        const TreeWidget::RowParts parts = tree_->PartsOf(*item);
        const int x = hit.pt.x;
        const bool hasButton = item->HasButton() && !parts.button.isEmpty();
        // Tested from right to left, so a gap counts to the part on its left. With a label from 60
        // to 99 and an icon from 40, x = 100 is right of the item, 99 the label and 59 the icon.
        // The button reaches half its width further left: at left 20 and width 9 it starts at 16.
        hit.flags = x > parts.label.right()                                            ? TVHT_ONITEMRIGHT
                    : x >= parts.label.left()                                          ? TVHT_ONITEMLABEL
                    : x >= parts.icon.left()                                           ? TVHT_ONITEMICON
                    : x >= parts.box.left()                                            ? TVHT_ONITEMSTATEICON
                    : hasButton && x >= parts.button.left() - parts.button.width() / 2 ? TVHT_ONITEMBUTTON
                                                                                       : TVHT_ONITEMINDENT;
    }
    return hit.hItem;
}
