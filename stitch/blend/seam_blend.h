// Private: joins a new picture to what is there already: finds the seam through their overlap and mixes a
// band around it.
//
// A is the canvas side, to the left of the seam or with the smaller rows; it is only read. B is the new
// picture. It gets the mixed band and A's pixels on A's side, so that it can then be pasted over A as it is.
#pragma once

#include "stitch/blend/seam_search.h"
#include "stitch/session/layer.h"
#include "stitch/session/session.h"

class SeamBlender {
public:
    SeamBlender(StitchSession& session, const Layer& a, Layer& b) : session_(session), a_(a), b_(b) {}

    // The overlap is given in canvas coordinates. The entry of the picture on A's side keeps the seam and its
    // map. Overlaps too small for a seam are left alone: 0.
    int Blend(const RECT& overlap, ImageEntry& entry, bool sideBySide, ProgressBand band);

    // Leads the kept seam through a point of the overlap and blends again; the host's `path` gets the new
    // seam too. `changed` becomes false when there was nothing to do; a preview only finds that out.
    int Reblend(const RECT& overlap, ImageEntry& entry, bool sideBySide, SeamPull pull, bool preview,
                bool& changed, uint16_t* path);

private:
    struct Band;
    struct BandPart;

    void SetOverlap(const RECT& overlap, bool sideBySide);
    SeamMap MeasureDifference() const;
    bool JoinsStrips() const { return !sideBySide_ && session_.grid.mode == kLayoutTiles; }
    int KeepSeam(ImageEntry& entry, const SeamMap& map, const SeamLine& seam);
    int BlendBand(const SeamMap& map, const SeamLine& seam, bool onDevice, ProgressBand band);
    bool Mix(const SeamMap& map, Band& band, ProgressBand progress) const;
    bool MixOnDevice(const SeamMap& map, Band& band) const;
    BandPart ReadBand(const SeamMap& map, const Band& band, int from, int to) const;
    void WriteBand(const Band& band);
    void CopyBeside(const Band& band);

    // Seams run through the rows of their map: the overlap's rows, or its columns for pictures above each
    // other.
    int MapRows() const { return sideBySide_ ? HeightOf(overlap_) : WidthOf(overlap_); }
    int MapColumns() const { return sideBySide_ ? WidthOf(overlap_) : HeightOf(overlap_); }

    StitchSession& session_;
    const Layer& a_;
    Layer& b_;
    RECT overlap_{};
    bool sideBySide_ = true;
};
