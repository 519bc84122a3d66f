/*
 * Keeps the texts and the frame, and passes changes to the observers as bits of one mask. The item
 * methods change the list, make their index the current one and notify at once through
 * NotifyOfItem. The setters add a bit when the value differs, and that bit waits for the next
 * notification of either kind. OnNotify turns the mask into calls of the observer's handlers,
 * which read the details back from the document.
 */
#include "app/view/overlays/result_document.h"

#include "platform/rects.h"

#include <algorithm>
#include <utility>

void CDocObserver::Attach(CResultDoc* subject) {
    if (subject)
        subject->AddObserver(this);
}

void CDocObserver::Detach(CResultDoc* subject) {
    if (subject)
        subject->RemoveObserver(this);
}

void CDocObserver::OnNotify(CResultDoc* subject) {
    static constexpr std::pair<DocChangeFlags, void (CDocObserver::*)()> kHandlers[] = {
        {kDocPictureChanged, &CDocObserver::OnPictureChanged},
        {kDocItemAdded, &CDocObserver::OnItemAdded},
        {kDocItemRemoved, &CDocObserver::OnItemRemoved},
        {kDocItemReplaced, &CDocObserver::OnItemReplaced},
        {kDocItemMoved, &CDocObserver::OnItemMoved},
        {kDocCurrentItemChanged, &CDocObserver::OnCurrentItemChanged},
        {kDocFrameStyleChanged, &CDocObserver::OnFrameStyleChanged},
        {kDocFrameColorChanged, &CDocObserver::OnFrameColorChanged},
    };
    // Set before the handlers run, since they reach the document through it.
    document_ = subject;
    const uint32_t changes = subject->Changes();
    for (const auto& [change, handler] : kHandlers) {
        if (changes & change)
            (this->*handler)();
    }
}

void CResultDoc::AddObserver(CDocObserver* observer) {
    if (std::ranges::find(observers_, observer) == observers_.end())
        observers_.push_back(observer);
    // With no bits set this calls no handler, but the observer still learns its document from it.
    observer->OnNotify(this);
}

void CResultDoc::RemoveObserver(CDocObserver* observer) {
    std::erase(observers_, observer);
}

void CResultDoc::Notify() {
    // By index: a handler may attach or detach a view.
    for (size_t i = 0; i < observers_.size(); i++)
        observers_[i]->OnNotify(this);
    // Cleared after the loop, because each observer reads the mask in its own OnNotify.
    changes_ = 0;
}

void CResultDoc::NotifyOfItem(int32_t index, DocChangeFlags change) {
    currentItem_ = index;
    changes_ |= change;
    Notify();
}

TextItem* CResultDoc::GetItem(int32_t index) {
    return index >= 0 && index < ItemCount() ? &items_[index] : nullptr;
}

bool CResultDoc::AddItem(const TextItem& item) {
    if (item.text.size() > kLongestItemText)
        return false;
    items_.push_back(item);
    NotifyOfItem(ItemCount() - 1, kDocItemAdded);
    return true;
}

bool CResultDoc::RemoveItem(int32_t index) {
    if (!GetItem(index))
        return false;
    items_.erase(items_.begin() + index);
    NotifyOfItem(index, kDocItemRemoved);
    // The first notification still carries the old index, so that a view can drop what it holds
    // for it. Then the next item moves up into the place: removing 1 of three leaves 1 current,
    // removing 1 of two gives min(1, 0) = 0, and removing the last one gives -1, which is kNoItem.
    NotifyOfItem(std::min(index, ItemCount() - 1), kDocCurrentItemChanged);
    return true;
}

bool CResultDoc::ReplaceItem(const TextItem& item, int32_t index) {
    TextItem* stored = GetItem(index);
    if (!stored || item.text.size() > kLongestItemText)
        return false;
    *stored = item;
    NotifyOfItem(index, kDocItemReplaced);
    return true;
}

bool CResultDoc::MoveItem(int32_t index, int32_t x, int32_t y, POINT overhang) {
    TextItem* item = GetItem(index);
    if (!item || (item->x == x && item->y == y))
        return false;
    item->x = x;
    item->y = y;
    item->overhang = overhang;
    NotifyOfItem(index, kDocItemMoved);
    return true;
}

void CResultDoc::SetCurrentItem(int32_t index) {
    // The index is stored unchecked; GetItem answers null for a bad one.
    if (std::exchange(currentItem_, index) != index)
        changes_ |= kDocCurrentItemChanged;
}

void CResultDoc::SetFrameStyle(int32_t style) {
    if (std::exchange(frameStyle_, style) != style)
        changes_ |= kDocFrameStyleChanged;
}

void CResultDoc::SetFrameColor(COLORREF color) {
    if (std::exchange(frameColor_, color) != color)
        changes_ |= kDocFrameColorChanged;
}

void CResultDoc::SetFrameMargins(RECT margins) {
    if (!AreEqual(std::exchange(frameMargins_, margins), margins))
        changes_ |= kDocFrameMarginsChanged;
}
