// One overlap of the panorama with its seam, and the points through which the user has led that seam. All in
// pixels of the panorama, with rows counted from the top.
#pragma once

#include "app/workflow/bridge/stitch_bridge.h"

constexpr size_t kMostEditPoints = 31;

class SeamLine {
public:
    // Between pictures side by side the seam runs downwards, else to the right.
    SeamLine(const RECT& overlap, bool runsDown) : overlap_(overlap), runsDown_(runsDown) {}

    const RECT& Overlap() const { return overlap_; }
    const std::vector<POINT>& Course() const { return course_; }
    bool RunsThrough(POINT point) const;
    // From the engine's seam, which may be null.
    void SetPath(const uint16_t* path);

    // The points stand in the order in which the seam runs.
    const FineTuneLine& Edits() const { return edits_; }
    void SetEdits(FineTuneLine edits) { edits_ = std::move(edits); }
    void Select(int32_t index) { edits_.selected = index; }

    // Where the points of this overlap before a new stitch are now: they have moved with it.
    std::vector<POINT> PointsFrom(const SeamLine& before) const;

    // A point keeps off the edge of the overlap, and between two of them the seam advances more than it
    // swerves.
    bool CanInsert(POINT point) const;
    bool CanMoveSelected(POINT point) const;

    // These answer what the engine has to do to follow. The new point becomes the selected one.
    SeamEdit Insert(POINT point);
    SeamEdit MoveSelected(POINT point);
    SeamEdit RemoveSelected();
    // Back to the engine's own seam.
    SeamEdit RemoveAll();

private:
    int32_t Along(POINT point) const { return runsDown_ ? point.y : point.x; }
    int32_t Across(POINT point) const { return runsDown_ ? point.x : point.y; }
    int32_t PlaceFor(POINT point) const;
    // Null for an index beyond either end.
    const POINT* PointAt(int32_t index) const;
    bool Fits(const POINT* before, POINT point, const POINT* after) const;
    SeamEdit EditThrough(int32_t before, int32_t through, int32_t after) const;

    RECT overlap_;
    bool runsDown_;
    std::vector<POINT> course_;
    FineTuneLine edits_;
};
