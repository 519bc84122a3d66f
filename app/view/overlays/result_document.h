// What the user lays over the panorama before it is saved or printed: texts and a frame. The pixels are not
// part of it. Views do not ask again and again: they observe the document and hear what has changed.
#pragma once

#include "platform/drawing/text_drawing.h"

#include <string>
#include <vector>

enum TextAlignment : int32_t { kTextCentred = 0, kTextLeft = 1, kTextRight = 2 };

constexpr size_t kLongestItemText = 255; // units

struct TextItem {
    // Weight, italic and the face count. A face that begins with "@" writes from top to bottom.
    LOGFONTW font = {};
    std::u16string text;
    COLORREF color = 0;
    double pointSize = 0; // at a zoom of 1, with 96 pixels an inch
    double shrinkage = 1; // what of that size is shown, where the text would be wider than the picture
    int32_t alignment = kTextCentred;
    int32_t x = 0, y = 0;   // the upper left corner, in pixels of the picture
    POINT overhang = {};    // how much farther out it belongs, once the picture reaches there
    bool isCaption = false; // the line that the frame page keeps in step with its field
};

// What has changed since the last notification.
enum DocChangeFlags : uint32_t {
    kDocPictureChanged = 0x1,
    kDocItemAdded = 0x2,
    kDocItemRemoved = 0x4,
    kDocItemReplaced = 0x8,
    kDocItemMoved = 0x10,
    kDocCurrentItemChanged = 0x20,
    kDocFrameStyleChanged = 0x1000,
    kDocFrameColorChanged = 0x2000,
    kDocFrameMarginsChanged = 0x4000, // has no handler: the margins are read with style and colour
};

constexpr int32_t kNoItem = -1;

class CResultDoc;

// A view of the document. It detaches before it or the document goes.
class CDocObserver {
public:
    virtual ~CDocObserver() = default;

    // Both bear null. A view knows its document from Attach on.
    void Attach(CResultDoc* subject);
    void Detach(CResultDoc* subject);
    // Calls the handlers below, in their order, for what has changed.
    void OnNotify(CResultDoc* subject);

protected:
    virtual void OnPictureChanged() {}
    virtual void OnItemAdded() {}
    virtual void OnItemRemoved() {} // the current item is still the index that it had
    virtual void OnItemReplaced() {}
    virtual void OnItemMoved() {}
    virtual void OnCurrentItemChanged() {}
    virtual void OnFrameStyleChanged() {}
    virtual void OnFrameColorChanged() {}

    CResultDoc* document_ = nullptr; // the one last heard from
};

class CResultDoc {
public:
    void AddObserver(CDocObserver* observer);
    void RemoveObserver(CDocObserver* observer);
    // Tells the observers and forgets the changes.
    void Notify();
    uint32_t Changes() const { return changes_; }

    // ---- Texts. These notify, and make the item the current one. False, with nothing changed, for a bad
    // index, a text longer than kLongestItemText, or a move to where the item is.

    bool AddItem(const TextItem& item);
    bool RemoveItem(int32_t index);
    bool ReplaceItem(const TextItem& item, int32_t index);
    bool MoveItem(int32_t index, int32_t x, int32_t y, POINT overhang = {});

    // Null for a bad index. It may be changed in place, and stays until an item is added or removed.
    TextItem* GetItem(int32_t index);
    int32_t ItemCount() const { return static_cast<int32_t>(items_.size()); }
    const std::vector<TextItem>& Items() const { return items_; }
    int32_t CurrentItem() const { return currentItem_; }

    // ---- These do not notify: their caller does, after the last of them.

    void SetCurrentItem(int32_t index);
    void SetFrameStyle(int32_t style);
    void SetFrameColor(COLORREF color);
    void SetFrameMargins(RECT margins);

    int32_t FrameStyle() const { return frameStyle_; } // 0: no frame
    COLORREF FrameColor() const { return frameColor_; }
    // How wide the frame is on each side, in pixels of the picture.
    RECT FrameMargins() const { return frameMargins_; }

private:
    void NotifyOfItem(int32_t index, DocChangeFlags change);

    std::vector<CDocObserver*> observers_;
    std::vector<TextItem> items_;
    uint32_t changes_ = 0;
    int32_t currentItem_ = kNoItem;
    int32_t frameStyle_ = 0;
    COLORREF frameColor_ = 0;
    RECT frameMargins_ = {};
};
