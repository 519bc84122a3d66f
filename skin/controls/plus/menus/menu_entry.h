// Private: one entry of a menu: a command, a check entry, a separator, or the way to a submenu. Its behaviour
// lies in three files: its data and messages, its pictures, and what it does with the mouse and the keys.
#pragma once

#include "skin/controls/plus/menus/menu_calls.h"

#include <string>

struct MenuEntry : ZelClass<MenuEntry, kClassMenuCell, kClassElement> {
    void OnCopy(ZelObject source);
    void OnDestroy();
    Word Handle(const Call& call);

private:
    // ---- Data (menu_entry.cpp)

    MenuEntryKind Kind() const;
    void AddKind(intptr_t kind, bool on = true);
    bool SetChecked(bool isChecked);
    void SetText(std::u16string_view text);
    void SetHelp(std::u16string_view help);
    void SetAccelerator(uint16_t key, uint16_t modifiers);
    uint16_t GetAccelerator(uint16_t* modifiers, char* text) const;
    void SetSubmenu(ZelObject submenu);
    Word SetVisible(const Call& call);
    void ShowHelp(bool shows) const;
    ZelObject Made(OwnObject& images);

    Word LoadProperty(uint32_t tag, ZelObject file);
    Word LoadNumber(uint32_t tag, ZelObject file);
    Word LoadSubmenu(uint32_t submenuClass, ZelObject file);

    // ---- Pictures (entry_pictures.cpp)

    void MarkStale();
    bool BuildPictures();
    ObjectRef Compose(ZelObject list, int32_t state) const;
    int32_t AddAcceleratorText(ZelObject picture, ZelObject text, ZelObject list, int32_t state) const;
    int32_t Measure(intptr_t limit, SIZE* content) const;
    SIZE MeasurePictures(intptr_t limit) const;
    int32_t ChooseState() const;
    void ShowState() const;

    // ---- Mouse and keys (entry_input.cpp)

    void OpenSubmenu(bool highlightsFirst);
    void CloseSubmenu();
    Word TakeInput(const Call& call);
    void FollowPointer();
    void Press();
    void Choose();
    void Fire();
    bool TakeKey(KeyRecord& key);
    bool TakeAccelerator(KeyRecord& key);
    bool TakeMnemonic(uint16_t key);
    bool HasMnemonic(uint16_t key) const;

    OwnObject pictures_; // state images, both
    OwnObject icons_;
    OwnObject submenu_;

    std::u16string text_, help_;
    std::string acceleratorText_;
    bool textHasAccelerator_ = false;
    uint16_t key_ = 0, modifiers_ = 0;
    uint32_t kinds_ = 1 << kEntryPlain; // a bit for each
    bool isChecked_ = false;
    int32_t textFileId_ = 0; // of the linked layout that has the text

    bool isLoadingSubmenu_ = false;
    bool wasOpenedByClick_ = false;
    bool isBuilt_ = false;
    SIZE builtSize_ = {};
};
