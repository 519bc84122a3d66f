// Private: a tab shows its pages, elements anywhere in the window, while it is selected. Tabs with the same
// link name belong to one group, which the first of them makes.
#pragma once

#include "skin/controls/controls.h"
#include "skin/controls/faces/faces.h"

#include <string>

struct TabItem : FaceControl<TabItem, kClassTabItem> {
    enum Face {
        kNormal,
        kHovered,
        kDisabled,
        kSelected,
        kSelectedHovered,
        kFocused,
        kFocusedHovered,
        kSelectedFocused,
        kSelectedFocusedHovered,
        kUnused,
    };
    // In the order of Face.
    static constexpr FaceKind kFaces[] = {
        {Tag("norm"), kNormal, kNormal},
        {Tag("urol"), kHovered, kNormal},
        {Tag("disa"), kDisabled, kNormal},
        {Tag("push"), kSelected, kNormal},
        {Tag("crol"), kSelectedHovered, kSelected},
        {Tag("unrf"), kNormal, kNormal},
        {Tag("urlf"), kHovered, kFocused},
        {Tag("cnrf"), kSelected, kSelected},
        {Tag("crlf"), kSelectedHovered, kSelectedFocused},
        {0, kNormal, kNormal},
    };
    static constexpr uint32_t kStateBits = kStateFocus | kStateHovered | kStatePressed;

    std::string link;
    std::string pages; // names, with commas between
    ObjectRef group;
    bool isSelected = false;
    int32_t animation = 0;
    int32_t animationTime = 0; // milliseconds

    TabItem() = default;
    TabItem(const TabItem& other);
    void OnDestroy();

    int ChooseFace(uint32_t state) const;
    Word Handle(const Call& call);

private:
    Word TakeInput(const Call& call);
    Word LoadProperty(const Call& call);
    void Select(bool on);
    void FindGroup(ZelObject top);
    void Join();
    void JoinLoaded();
    void SetLink(const char* name);
    void SetPages(const char* names);
    void ShowPages(bool on);
    void PassAnimation();
};
