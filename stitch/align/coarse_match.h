// Private: finds how two small pictures lie to each other without any idea beforehand: every offset is scored
// by how well edges and local contrast agree, and the best ones are tried again with the second picture
// turned a little.
#pragma once

#include "stitch/session/picture.h"

#include <vector>

// Edges and contrast of a small picture; or of one that was turned, which has pixels outside.
class ContrastMap {
public:
    explicit ContrastMap(const CImage& picture);

    int Width() const { return width_; }
    int Height() const { return height_; }

private:
    friend class CoarseMatcher;
    ContrastMap(int width, int height);
    // Turned about its centre; `left` and `top` are its corner as seen from there.
    ContrastMap Turned(double angle) const;

    int width_, height_;
    double angle_ = 0, left_ = 0, top_ = 0;
    std::vector<uint8_t> edges_;     // strength; not of a turned one
    std::vector<int32_t> kinds_;     // one of Kind
    std::vector<float> contrast_[3]; // each channel's distance from the mean around
};

struct CoarseMatch {
    int dx = 0, dy = 0; // where the neighbour's first pixel lies
    double angle = 0;   // radians
    double score = 0;   // -3 .. 3
};

// Planar originals are accepted only near the best score.
CoarseMatch MatchCoarsely(const ContrastMap& picture, const ContrastMap& neighbour, bool toRight,
                          bool planar);
