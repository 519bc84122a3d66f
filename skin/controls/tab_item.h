// Private: a tab shows its pages, elements anywhere in the window, while it is selected. Tabs with the same
// link name belong to one group, which the first of them makes.
#pragma once

#include "skin/controls/faces.h"

#include <string>

struct TabItem : FaceControl<TabItem, kClassTabItem> {
    static constexpr FaceKind kFaces[] = {
        {Tag("norm"), 0, 0}, {Tag("urol"), 1, 0}, {Tag("disa"), 2, 0}, {Tag("push"), 3, 0},
        {Tag("crol"), 4, 3}, {Tag("unrf"), 0, 0}, {Tag("urlf"), 1, 5}, {Tag("cnrf"), 3, 3},
        {Tag("crlf"), 4, 7}, {0, 0, 0},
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
