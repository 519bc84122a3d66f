// The popup with the colours that a frame can have.
#pragma once

#include "app/shell/windows/elements.h"
#include "app/shell/windows/event_target.h"
#include "skin/controls/controls.h"

class CColorPanel final : private CSkinEventTarget {
public:
    // Hears the index in kFrameColorTable, after the panel has closed.
    explicit CColorPanel(std::function<void(int32_t index)> chosen) : chosen_(std::move(chosen)) {}
    ~CColorPanel() override { Close(); }

    // From the middle of the anchor, to the right or to the left. The anchor hears when a click beside the
    // panel closes it, and then calls Close.
    void Open(ZelObject anchor, bool toTheLeft, int32_t selected);
    void Close();
    bool IsOpen() const { return popup_.root; }
    // Takes the framed colour.
    void OnSelect();

private:
    void InitAlbum();
    intptr_t OnAlbumEvent(uint32_t code, Word param);
    ZelObject PartOfCell(int32_t index, ControlName name) const;

    std::function<void(int32_t)> chosen_;
    ChildLayout popup_;
    ControlOf<kClassAlbum> album_;
};
