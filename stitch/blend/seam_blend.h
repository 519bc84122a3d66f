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

// The region that has to be there for a blend, so that another one comes out right.
RECT SpreadByBlend(const StitchSession& session, const RECT& region, const RECT& overlap, bool sideBySide);

class SeamBlender {
public:
    SeamBlender(StitchSession& session, Layer& a, Layer& b) : session_(session), a_(a), b_(b) {}

    // The overlap is given in canvas coordinates. The entry of the picture on A's side keeps the seam and its
    // map. Overlaps too small for a seam are left alone: 0.
    int Blend(const RECT& overlap, ImageEntry& entry, bool sideBySide, ProgressBand band);

    // Blends along a seam that is known; no words: the overlap had none. When nothing was measured along it
    // yet, that is done first, and the layers have to hold the whole overlap.
    int BlendAlong(const RECT& overlap, SeamTrace& seam, bool linesGoOn, bool sideBySide, ProgressBand band);

private:
    struct Band;
    struct BandPart;
    struct Range {
        int first, last;
    };

    SeamMap MeasureDifference() const;
    int BlendBand(const SeamMap& map, SeamTrace& seam, bool linesGoOn, ProgressBand band);
    bool Mix(Band& band, ProgressBand progress) const;
    bool MixOnDevice(Band& band) const;
    BandPart ReadBand(const Band& band, int from, int to) const;
    void WriteBand(const Band& band);
    void CopyBeside(const Band& band);

    // Rows of a grid rather than two pictures.
    bool JoinsStrips() const { return !sideBySide_ && session_.grid.mode == kLayoutTiles; }
    // Seams run through the rows of their map: the overlap's rows, or its columns for pictures above each
    // other.
    int MapRows() const { return sideBySide_ ? HeightOf(overlap_) : WidthOf(overlap_); }
    int MapColumns() const { return sideBySide_ ? WidthOf(overlap_) : HeightOf(overlap_); }
    // Of the map, and of a row of the band, what lies in the held part.
    Range HeldRows() const;
    Range HeldCells(const Band& band, int row) const;

    StitchSession& session_;
    Layer &a_, &b_;
    RECT overlap_{}, held_{}; // the second is the part of it that both layers hold
    bool sideBySide_ = true;
};
