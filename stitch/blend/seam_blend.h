// Private: joins a new picture to what is there already: finds the seam through their overlap and mixes a
// band around it.
//
// A is the canvas side, to the left of the seam or with the smaller rows. B is the new picture. It gets the
// mixed band and A's pixels on A's side, so that it can then be pasted over A as it is. It has to be: where
// it covers A, that has lost its own place and light.
#pragma once

#include "stitch/blend/seam_search.h"
#include "stitch/session/layer.h"
#include "stitch/session/session.h"

#include <functional>
#include <utility>

// The region that has to be there for a blend along a seam, so that another one comes out right. As far
// spreads what changes there.
RECT SpreadByBlend(const StitchSession& session, const RECT& region, const SeamTrace& seam);
// What can be seen of a part of the first or the second picture once both are joined.
RECT PartThatShows(const StitchSession& session, const RECT& part, const SeamTrace& seam, bool ofFirst);

// The layers on both sides of a seam, in a part of the canvas.
using LoadSides = std::function<std::pair<Layer, Layer>(const RECT& part)>;
// Measures along a seam that was led elsewhere.
void MeasureAgain(StitchSession& session, const SeamTrace& before, SeamTrace& now, const LoadSides& load);
// What changes with that, in small parts.
std::vector<RECT> PartsToBlend(const StitchSession& session, const SeamTrace& before, const SeamTrace& now);

class SeamBlender {
public:
    SeamBlender(StitchSession& session, Layer& a, Layer& b) : session_(session), a_(a), b_(b) {}

    // The overlap is given in canvas coordinates. The entry of the picture on A's side keeps the seam and its
    // map. Overlaps too small for a seam are left alone.
    void Blend(const RECT& overlap, ImageEntry& entry, bool sideBySide, ProgressBand band);

    // Blends a part of the overlap along a seam that is known. The layers hold all that this hangs on.
    void BlendAlong(const RECT& part, const SeamTrace& seam, ProgressBand band);

    // Measures along some rows of a seam, in the part where they may be mixed.
    void MeasureAlong(const RECT& part, const SeamRows& rows, SeamMeasures& measures);

private:
    struct Band;
    struct BandPart;

    void Enter(const SeamPlace& place, const RECT& part);
    SeamMap MeasureDifference() const;
    void GoOnWithLines(const SeamMeasures& measures);
    // Light and lines as they were measured: none where the pictures don't fit.
    void Adjust(const RECT& part, const SeamMeasures& measures);
    void MeasureAlike(const SeamRows& rows, SeamMeasures& measures) const;
    void BlendBand(const SeamMeasures& measures, ProgressBand band);
    void Mix(Band& band, ProgressBand progress) const;
    bool MixOnDevice(Band& band) const;
    BandPart ReadBand(const Band& band, int from, int to) const;
    void CopyFirst(const Band& band);
    void WriteBand(const Band& band);

    // Rows of a grid rather than two pictures.
    bool JoinsStrips() const { return !place_.sideBySide && session_.grid.mode == kLayoutTiles; }

    StitchSession& session_;
    Layer &a_, &b_;
    SeamPlace place_{};
    RECT part_{};          // of the overlap, which is blended
    RECT held_{}, rows_{}; // what both layers hold of it, on the canvas and by columns and rows
};
