// A small panel that lies on a page, below the control that opened it. The page around it stays usable. The
// page's layout holds a "popup-layer" for it.
#pragma once

#include "app/shell/windows/event_target.h"
#include "app/view/overlays/free_panel.h"

// Its controls are found and bound like those of a window.
class CPagePopup final : public CSkinEventTarget, private CFreePanel {
public:
    explicit CPagePopup(ZelObject layer) { TakePanel(ObjectRef::Keep(layer)); }
    ~CPagePopup() override { Close(); }

    // With the left edges in line, or the right ones where the page ends too soon for that.
    bool Open(const char16_t* layout, ZelObject anchor);
    void Close();
    bool IsOpen() const { return GetRootElement(); }

private:
    void PlaceChildren() override;
    std::optional<Word> OnPanelMessage(const Call& call) override;

    ObjectRef anchor_;
    std::u16string anchorTip_; // it would lie over the panel, and waits here meanwhile
};
