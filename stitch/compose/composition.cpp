#include "stitch/compose/composition.h"

#include "stitch/compose/compositor.h"
#include "stitch/compose/crop.h"
#include "stitch/exposure/exposure.h"
#include "stitch/warp/placement.h"

#include <array>
#include <cstring>
#include <utility>

namespace {

constexpr int kSmallestCanvas = 32;

// All that a composition replaces. Unless it is told otherwise, everything comes back as it was.
class Snapshot {
public:
    explicit Snapshot(StitchSession& session) : session_(session), canvas_(session.canvas) {
        pictures_.reserve(session.grid.entries.size());
        for (ImageEntry& entry : session.grid.entries) {
            Picture& picture = pictures_.emplace_back();
            picture.placement = entry.placement;
            std::memcpy(picture.exposure, entry.exposure, sizeof picture.exposure);
            picture.composed = std::exchange(entry.composed, {});
        }
    }
    Snapshot(const Snapshot&) = delete;

    ~Snapshot() {
        if (kept_)
            return;
        session_.canvas = canvas_;
        for (size_t i = 0; i < pictures_.size(); i++) {
            ImageEntry& entry = session_.grid.entries[i];
            Picture& picture = pictures_[i];
            session_.DeleteFiles(entry.composed);
            entry.placement = picture.placement;
            std::memcpy(entry.exposure, picture.exposure, sizeof picture.exposure);
            entry.composed = std::move(picture.composed);
        }
    }

    // The new composition stands; what the old one left is deleted.
    void Discard() {
        kept_ = true;
        for (Picture& picture : pictures_)
            session_.DeleteFiles(picture.composed);
    }

private:
    struct Picture {
        Matrix3d placement;
        uint8_t exposure[3][256];
        ComposedPicture composed;
    };

    StitchSession& session_;
    const RECT canvas_;
    std::vector<Picture> pictures_;
    bool kept_ = false;
};

void RunVariant(Compositor& compositor, int projection) {
    const BlockRecycling recycling;
    switch (projection) {
    case kProjectionPlanar:
        return compositor.Planar();
    case kProjectionSphere:
        return compositor.Sphere();
    default:
        return compositor.Cylinder();
    }
}

} // namespace

void ComposePanorama(StitchSession& session, bool fineTuning) {
    const int level = session.finestLevel;
    Snapshot before(session);
    if (fineTuning) {
        EqualizeExposure(session, true);
        // The host has the picture and can give it back.
        if (HostKeepsResult())
            session.FreeResult();
    }
    const CanvasLayout layout = LayOutCanvas(session, level, PlacePictures(session, level));
    if (WidthOf(layout.canvas) < kSmallestCanvas || HeightOf(layout.canvas) < kSmallestCanvas)
        throw CodedError(kStitchFailed);
    session.canvas = layout.canvas;

    // Before the canvas takes its memory: a host may give up pictures when it hears that this pass begins.
    ReportProgress(0);
    Compositor compositor(session, layout);
    RunVariant(compositor, session.projection);
    Layer& canvas = compositor.Canvas();
    const RECT crop = FindCrop(canvas.mask, session.grid.mode);
    const size_t mostPairs = 2 * session.grid.entries.size();
    std::vector<RECT> overlaps;
    overlaps.reserve(mostPairs);
    std::vector<uint16_t*> seams;
    seams.reserve(mostPairs);
    TellHost(100);
    // From here on nothing fails: the host may hold what is replaced, and learns of the new only at the end.
    session.crop = crop;
    session.overlaps = std::move(overlaps);
    session.seams = std::move(seams);
    session.FreeResult();
    session.result = canvas.image.Detach();
    session.circumference = layout.circumference;
    before.Discard();
    const bool planar = session.projection == kProjectionPlanar;
    for (int k = planar ? level : level + 1; k <= session.coarsestLevel - (planar ? 0 : 1); k++)
        session.FreeLevelOfAll(k);
}
