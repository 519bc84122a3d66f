// The three numbered marks over one picture, which the user drags. A mark's tip is its upper left corner.
#pragma once

#include "app/view/overlays/image_overlay.h"
#include "app/workflow/seams/marks.h"

#include <optional>

class CMarkOverlay final : public CImageOverlay {
public:
    const Marks& GetMarks() const { return marks_; }
    void SetMarks(const Marks& marks);
    // The one that was pressed last, counted from 0.
    int Selected() const { return selected_; }

    // Keeps the marks on their pixels when the view underneath has moved or has another size.
    void Refresh();

    bool OnButtonDown(uint32_t keys, POINT point) override;
    bool OnMouseMove(uint32_t keys, POINT point) override;
    bool OnButtonUp(uint32_t keys, POINT point) override;
    // The control underneath has lost the mouse.
    void GiveUpDrag();

private:
    struct Drag {
        POINT mark, pointer; // at its start, in pixels of the picture
    };

    // -1 for none.
    int MarkAt(POINT point) const;
    bool IsDragging() const;
    void LoadMarkLayers();
    void PlaceMarkLayers();

    Marks marks_ = {};
    int selected_ = 0;
    std::optional<Drag> drag_;
};
