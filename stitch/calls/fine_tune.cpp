// The exported functions that correct how two pictures lie to each other: by points that the user puts right.
#include "stitch/align/alignment.h"
#include "stitch/calls/stitch_calls.h"
#include "stitch/compose/composition.h"
#include "stitch/exposure/exposure.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <span>

namespace {

constexpr int kFewestPoints = 3;
constexpr int kFarthestOff = 300, kRoomToCorrect = 200; // pixels of the alignment level

int Distance(int x1, int y1, int x2, int y2) {
    return static_cast<int>(std::hypot(double(x1) - x2, double(y1) - y2));
}

// The most by which two points lie farther apart in one picture than in the other.
int StretchOf(std::span<const LinkPoint> points) {
    int most = 0;
    for (const LinkPoint& a : points)
        for (const LinkPoint& b : points)
            most = std::max(most, std::abs(Distance(a.x, a.y, b.x, b.y) -
                                           Distance(a.neighbourX, a.neighbourY, b.neighbourX, b.neighbourY)));
    return most;
}

void FineTune(StitchSession& session, const std::vector<LinkPoint>& points, NeighbourLink& link) {
    // The first three points must span about the same triangle in both pictures. In large pictures
    // perspective alone stretches it by hundreds of pixels, as the points that the pair already has show.
    if (StretchOf(std::span(points).first(kFewestPoints)) >
        std::max(kFarthestOff, StretchOf(link.points) + kRoomToCorrect))
        throw CodedError(kStitchFailed);
    ComposePanorama(session, [&] {
        link.points = points;
        link.fits = true; // says the user
        const int level = session.finestLevel;
        EstimateFocalLength(session, level);
        FitLinkTransforms(session, level);
        EqualizeExposure(session, true);
        // The host has the picture and can give it back.
        if (HostKeepsResult())
            session.result.reset();
    });
}

} // namespace

int32_t MosFineTuneEx(StitchSession* stitch, POINT* pairs, int32_t count, int32_t column, int32_t row,
                      int32_t toRight, void** result, RECT** overlaps, int32_t* overlapCount,
                      uint16_t*** seams, int32_t* seamCount, RECT* crop) {
    if (!stitch || !pairs || !result)
        return kStitchNoMemory;
    if (count < kFewestPoints || count > kMaximumLinkPoints)
        return kStitchFailed;
    return Guarded([&] {
        if (stitch->finestLevel < 0) // no picture was ever loaded
            throw CodedError(kStitchNoPicture);
        std::vector<LinkPoint> points;
        for (int i = 0; i < count; i++) {
            for (POINT* point : {&pairs[2 * i], &pairs[2 * i + 1]}) {
                point->x >>= stitch->finestLevel;
                point->y >>= stitch->finestLevel;
            }
            points.push_back({pairs[2 * i].x, pairs[2 * i].y, pairs[2 * i + 1].x, pairs[2 * i + 1].y});
        }
        FineTune(*stitch, points, stitch->grid.PairAt(column, row, toRight != 0).Link());
        GiveResults(*stitch, {result, overlaps, overlapCount, seams, seamCount, crop}, true);
    });
}

int32_t MosFineTune(StitchSession* stitch, MatchPointSet* points, int32_t column, int32_t row,
                    int32_t toRight, void** result, RECT** overlaps, int32_t* overlapCount, uint16_t*** seams,
                    int32_t* seamCount, RECT* crop) {
    if (!stitch || !points)
        return kStitchNoMemory;
    auto pairs = std::bit_cast<std::array<POINT, 2 * kFewestPoints>>(*points);
    const int32_t error = MosFineTuneEx(stitch, pairs.data(), kFewestPoints, column, row, toRight, result,
                                        overlaps, overlapCount, seams, seamCount, crop);
    *points = std::bit_cast<MatchPointSet>(pairs);
    return error;
}
