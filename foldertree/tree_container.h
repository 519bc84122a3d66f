// Private: the element `trev`, which gives a folder tree the scroll bars of the skin.
#pragma once

#include "foldertree/foldertree.h"

namespace foldertree {

class FolderTreeView : public ZelClass<FolderTreeView, kClassFolderTreeView, kClassContainer> {
public:
    FolderTreeView() = default;
    FolderTreeView(const FolderTreeView& other) : ZelClass(other) {}

    Word Handle(const Call& call);
    void OnCopy(ZelObject) { Bind(); }
    void OnDestroy() { Unbind(self); }

private:
    void Bind();
    // Forgets the parts that are this node or lie inside it.
    void Unbind(ZelObject node);
    void ShowBar(int bar, bool shows);
    ZelObject BarOf(intptr_t bar) const {
        return bar == SB_HORZ || bar == SB_VERT ? ZelObject(bars_[bar]) : nullptr;
    }
    static intptr_t HearBar(ZelObject bar, uint32_t code, intptr_t param, intptr_t container);

    ElementLink tree_;
    ElementLink bars_[2]; // by SB_HORZ and SB_VERT
    ElementLink verticalPlace_, corner_;
};

} // namespace foldertree
