// What the page for corrections draws over the panorama: the outlines of the overlaps with a veil over the
// rest, or the seams with their points. It takes no input; the page asks it what lies where.
#pragma once

#include "app/view/overlays/image_overlay.h"
#include "app/workflow/seams/seam_line.h"

class CSeamOverlay final : public CImageOverlay {
public:
    enum class Look { kNothing, kOverlaps, kSeams };

    // One for each overlap. Changes show after Refresh.
    std::vector<SeamLine> lines;
    Look look = Look::kOverlaps;

    // Follows the view underneath. Without `force` it draws anew only when that has moved.
    void Refresh(bool force);

    // The first point of the line that is shown within reach of a pixel of the panorama, but for the one at
    // `skipped`; -1 when there is none.
    int32_t HitEditPoint(POINT point, const SeamLine& line, int32_t skipped = -1) const;
    // These also keep a point out of the reach of the others.
    bool TestInsertPoint(POINT point, const SeamLine& line) const;
    bool TestMovePoint(POINT point, const SeamLine& line) const;

    bool HasEditPoints() const;
    std::vector<FineTuneLine> GetEditLines() const;
    // Lines beyond the list keep their points.
    void SetEditLines(const std::vector<FineTuneLine>& edits);

private:
    RECT ToView(const RECT& rect) const;
    void AddOverlapLayer(const SeamLine& line, const RECT& shown);
    void AddVeil(const RECT& shown);
};
