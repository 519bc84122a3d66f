#include "stitch/compose/composition.h"

#include "stitch/compose/compositor.h"
#include "stitch/compose/crop.h"
#include "stitch/warp/placement.h"

#include <utility>

namespace {

constexpr int kSmallestCanvas = 32;

// All that a composition replaces. Unless it is told otherwise, everything comes back as it was.
class Snapshot {
public:
    explicit Snapshot(StitchSession& session)
        : session_(session), camera_(session.camera), canvas_(session.canvas),
          dropped_(session.grid.Dropped()) {
        std::vector<ImageEntry>& entries = session.grid.entries;
        for (const ImageEntry& entry : entries)
            pictures_.emplace_back(entry, ComposedPicture());
        // Only when there was memory for all.
        for (size_t i = 0; i < entries.size(); i++)
            std::swap(entries[i].composed, pictures_[i].second);
    }
    Snapshot(const Snapshot&) = delete;
    ~Snapshot() {
        if (isDiscarded_)
            return;
        session_.camera = camera_;
        session_.canvas = canvas_;
        session_.grid.TakeDroppedBack(dropped_);
        for (size_t i = 0; i < pictures_.size(); i++) {
            ImageEntry& entry = session_.grid.entries[i];
            std::tie(static_cast<PictureFit&>(entry), entry.composed) = std::move(pictures_[i]);
        }
    }
    void Discard() { isDiscarded_ = true; }

private:
    StitchSession& session_;
    const CameraModel camera_;
    const RECT canvas_;
    const size_t dropped_;
    std::vector<std::pair<PictureFit, ComposedPicture>> pictures_;
    bool isDiscarded_ = false;
};

} // namespace

void ComposePanorama(StitchSession& session, const std::function<void()>& change) {
    const int level = session.finestLevel;
    Snapshot before(session);
    change();
    const CanvasLayout layout = LayOutCanvas(session, level, PlacePictures(session, level));
    if (WidthOf(layout.canvas) < kSmallestCanvas || HeightOf(layout.canvas) < kSmallestCanvas)
        throw CodedError(kStitchFailed);
    session.canvas = layout.canvas;

    // Before the canvas takes its memory: a host may give up pictures when it hears that this pass begins.
    ReportProgress(0);
    Layer canvas = DrawPanorama(session, layout);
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
    session.result = BlockOwner(canvas.image.Detach());
    session.circumference = layout.circumference;
    before.Discard();
    const bool planar = session.projection == kProjectionPlanar;
    for (int k = planar ? level : level + 1; k <= session.coarsestLevel - (planar ? 0 : 1); k++)
        session.FreeLevelOfAll(k);
}
