// Evenly spaced lines over an image control: where the sheets of a poster meet.
#pragma once

#include "app/view/image_controls.h"
#include "app/view/overlays/free_panel.h"

#include <vector>

class CGridOverlay final : private CFreePanel {
public:
    ~CGridOverlay() { Clear(); }

    // False when there are no lines to draw.
    bool Create(const ImageControl& target, int horizontalLines, int verticalLines);
    void Clear();

private:
    void PlaceChildren() override;

    ImageControl target_;
    std::vector<ZelObject> horizontal_, vertical_; // the mask holds them
};
