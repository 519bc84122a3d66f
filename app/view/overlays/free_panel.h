// A panel that fills a stack and whose children stand where the program puts them, not in a row or a column.
#pragma once

#include "skin/engine/engine.h"

#include <array>
#include <optional>

class CFreePanel {
public:
    CFreePanel(const CFreePanel&) = delete;
    CFreePanel& operator=(const CFreePanel&) = delete;

protected:
    CFreePanel() = default;
    ~CFreePanel() { ReleasePanel(); }

    // `panel` is of the class "plcb".
    void TakePanel(ObjectRef panel);
    void ReleasePanel();

    // Makes the mask of "cropMask.vui" the panel, and lays it on top of the stack that `target` is in.
    bool LoadMask(ZelObject target);
    // Takes it out of there, with all that it holds.
    void RemoveMask();
    // Its dark panels: top, left, right, bottom.
    std::array<ZelObject, 4> MaskShades() const;
    // A new line in the panel, which holds it.
    ZelObject AddLine(bool isHorizontal);

    // With every layout and every repaint, after the elements below the panel have had theirs.
    virtual void PlaceChildren() = 0;
    // Nothing, for a message that is the panel's own business.
    virtual std::optional<Word> OnPanelMessage(const Call&) { return {}; }

    ObjectRef panel_;

private:
    static Word Route(const Call& call, void* user);
};
