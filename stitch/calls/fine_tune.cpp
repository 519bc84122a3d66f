// The exported functions that correct how two pictures lie to each other: by points that the user puts right.
#include "stitch/align/alignment.h"
#include "stitch/calls/stitch_calls.h"
#include "stitch/compose/composition.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int kFewestPoints = 3;
constexpr int kFarthestOff = 300, kRoomToCorrect = 200; // pixels of the alignment level

// What is known of all pairs, and the camera: both come back when the correction can't be carried out.
class LinksBefore {
public:
    explicit LinksBefore(StitchSession& session) : session_(session), camera_(session.camera) {
        for (const ImageEntry& entry : session.grid.entries)
            links_.emplace_back(entry.right, entry.lower);
    }
    LinksBefore(const LinksBefore&) = delete;
    ~LinksBefore() {
        if (kept_)
            return;
        session_.camera = camera_;
        for (size_t i = 0; i < links_.size(); i++)
            std::tie(session_.grid.entries[i].right, session_.grid.entries[i].lower) = links_[i];
    }
    void Discard() { kept_ = true; }

private:
    StitchSession& session_;
    const CameraModel camera_;
    std::vector<std::pair<NeighbourLink, NeighbourLink>> links_;
    bool kept_ = false;
};

int Distance(int x1, int y1, int x2, int y2) {
    return static_cast<int>(std::hypot(double(x1) - x2, double(y1) - y2));
}

// The most by which two of the first points lie farther apart in one picture than in the other.
int StretchOf(const LinkPointList& points, int count) {
    int most = 0;
    for (int i = 0; i < count; i++) {
        for (int k = 0; k < i; k++) {
            const LinkPoint &a = points.points[i], &b = points.points[k];
            const int here = Distance(a.x, a.y, b.x, b.y);
            const int there = Distance(a.neighbourX, a.neighbourY, b.neighbourX, b.neighbourY);
            most = std::max(most, std::abs(here - there));
        }
    }
    return most;
}

// The three points must span about the same triangle in both pictures. In large pictures perspective alone
// stretches it by hundreds of pixels, as the points that the pair already has show.
bool AreConsistent(const LinkPointList& points, const LinkPointList& known) {
    return StretchOf(points, kFewestPoints) <=
           std::max(kFarthestOff, StretchOf(known, known.count) + kRoomToCorrect);
}

void FineTune(StitchSession& session, const LinkPointList& points, GridCell cell, bool toRight,
              const StitchOutputs& outputs) {
    ImageEntry* entry = session.grid.GetItem(cell.column, cell.row);
    if (!entry || !session.grid.Neighbour(cell.column, cell.row, toRight))
        throw CodedError(kStitchNoPicture);
    if (!AreConsistent(points, entry->Link(toRight).points))
        throw CodedError(kStitchFailed);

    LinksBefore before(session);
    NeighbourLink& link = entry->Link(toRight);
    link.points = points;
    link.fits = link.sharesLight = true; // says the user
    const int level = session.finestLevel;
    if (session.camera.model == kModelRotationEstimated)
        session.camera.focalLength = EstimateFocalLength(session, level);
    FitLinkTransforms(session, level);
    ComposePanorama(session, true);
    before.Discard();
    GiveResults(session, outputs, true);
}

} // namespace

int32_t MosFineTuneEx(StitchSession* stitch, POINT* pairs, int32_t count, int32_t column, int32_t row,
                      int32_t toRight, void** result, RECT** overlaps, int32_t* overlapCount,
                      uint16_t*** seams, int32_t* seamCount, RECT* crop) {
    if (!stitch || !pairs || !result)
        return kStitchNoMemory;
    if (count < kFewestPoints || count > kMaximumLinkPoints)
        return kStitchFailed;
    if (stitch->grid.entries.empty())
        return kStitchNoPicture;
    return Guarded([&] {
        LinkPointList points;
        for (int i = 0; i < count; i++) {
            for (POINT* point : {&pairs[2 * i], &pairs[2 * i + 1]}) {
                point->x >>= stitch->finestLevel;
                point->y >>= stitch->finestLevel;
            }
            points.Add({pairs[2 * i].x, pairs[2 * i].y, pairs[2 * i + 1].x, pairs[2 * i + 1].y});
        }
        FineTune(*stitch, points, {column, row}, toRight != 0,
                 {result, overlaps, overlapCount, seams, seamCount, crop});
    });
}

int32_t MosFineTune(StitchSession* stitch, MatchPointSet* points, int32_t column, int32_t row,
                    int32_t toRight, void** result, RECT** overlaps, int32_t* overlapCount, uint16_t*** seams,
                    int32_t* seamCount, RECT* crop) {
    if (!stitch || !points)
        return kStitchNoMemory;
    POINT pairs[2 * kFewestPoints];
    for (int i = 0; i < 2 * kFewestPoints; i++)
        pairs[i] = {points->values[2 * i], points->values[2 * i + 1]};
    const int32_t error = MosFineTuneEx(stitch, pairs, kFewestPoints, column, row, toRight, result, overlaps,
                                        overlapCount, seams, seamCount, crop);
    for (int i = 0; i < 2 * kFewestPoints; i++) {
        points->values[2 * i] = pairs[i].x;
        points->values[2 * i + 1] = pairs[i].y;
    }
    return error;
}
