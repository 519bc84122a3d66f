// Private: a list of entries: a bar when they stand side by side, else a popup. It sizes its entries and
// keeps the templates of their pictures. Its behaviour lies in three files: its data, messages and layout;
// its popup window; and its keys.
#pragma once

#include "skin/controls/controls.h"
#include "skin/controls/plus/menus/menu_placement.h"
#include "skin/controls/plus/menus/menu_scroller.h"

#include <memory>
#include <optional>

struct MenuList : ZelClass<MenuList, kClassMenuBar, kClassFocusStrip> {
    MenuList() = default;
    MenuList(const MenuList& other);
    void OnCreate();
    void OnCopy(ZelObject source);
    void OnDestroy();
    Word Handle(const Call& call);

    // An entry has changed.
    void MarkStale();
    // Of the entries' accelerators, when it is not that of their texts.
    std::optional<uint32_t> KeyColor() const { return keyColor_; }
    // After its entries have changed while it is open.
    void FitPopup();

private:
    // ---- Data and layout (menu_list.cpp)

    bool IsTop() const { return IsBar(self) || isContextMenu_; }
    ZelObject Holder() const { return ListOf(owner_); }
    ZelObject RootList() const;
    ZelObject Find(bool inSubmenus, const char* name) const;
    ZelObject DeepestEntry() const;
    void SetHot(ZelObject entry);

    ZelObject MadeTemplates();
    ZelObject Template(int32_t state) const;
    ZelObject Arrow(bool wantsText, bool isHighlighted) const;
    int32_t PartCount() const;
    ZelObject GetPart(bool isShown, intptr_t slot) const;
    bool SetPart(intptr_t slot, ZelObject image);
    Word LoadProperty(const Call& call);

    void LayOut();
    SIZE SizeEntries();
    void SizeSelf(SIZE content);

    // ---- The popup (list_popup.cpp)

    ZelObject Show(const MenuPopupRequest* request);
    MenuPlace FindPlace(const MenuPopupRequest& request) const;
    void Hide();
    ZelObject OpenContext(const MenuPopupRequest* request);
    ZelObject OpenWithCallback(const MenuContextRecord* context, const MenuPopupRequest* request);

    // ---- Keys (list_keys.cpp)

    bool TakeKey(KeyRecord& key);
    bool TakeKeyWhileClosed(KeyRecord& key);
    bool OfferToEntries(KeyRecord& key);
    void TakeEnter(KeyRecord& key);
    void TakeArrowOnBar(uint16_t key);
    void TakeArrowInPopup(const KeyRecord& key);
    void MoveAlongBar(bool isForward, bool opens);
    void MoveHighlight(bool isForward);
    ZelObject NextSelectable(bool isForward) const;

    OwnObject templates_; // state images
    int32_t textSpacing_ = 10;
    std::optional<uint32_t> keyColor_;
    uint32_t placement_ = 0;
    bool isLaidOut_ = false;

    ElementLink owner_, hot_, openChild_, statusText_;
    bool hasMouseHighlight_ = false;
    bool isInMenuMode_ = false;
    bool isContextMenu_ = false;
    bool isScrolling_ = false;
    ObjectRef popup_; // surface
    std::unique_ptr<MenuScroller> scroller_;
};
