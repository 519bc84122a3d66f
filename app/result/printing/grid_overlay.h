// Evenly spaced lines over an image control: where the sheets of a poster meet.
#pragma once

#include "app/view/overlays/free_panel.h"

#include <vector>

class CGridOverlay final : private CFreePanel {
public:
    ~CGridOverlay() { Clear(); }

    // False when there are no lines to draw.
    bool Create(ZelObject target, int horizontalLines, int verticalLines);
    void Clear();

private:
    void PlaceChildren() override;

    ZelObject target_ = nullptr;
    std::vector<ZelObject> horizontal_, vertical_; // the mask holds them
};
