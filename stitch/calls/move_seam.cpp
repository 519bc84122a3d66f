// The exported function that leads a seam through a point and blends the finished picture again around it.
#include "stitch/blend/seam_blend.h"
#include "stitch/compose/kept_tiles.h"

#include <numeric>
#include <optional>
#include <utility>

namespace {

// The finished picture, from the host when it was given away.
CImage TakeResult(StitchSession& session) {
    CImage result;
    if (!session.result) {
        result.Create(WidthOf(session.canvas), HeightOf(session.canvas));
        FetchHostResult(result.Block());
        session.result = BlockOwner(result.Detach());
    }
    result.Attach(session.result.get());
    return result;
}

bool IsOnEdge(const SeamEdit& edit, const RECT& overlap) {
    return edit.x == 0 || edit.y == 0 || edit.x == WidthOf(overlap) - 1 || edit.y == HeightOf(overlap) - 1;
}

// The seam led through a point, by the map in which it was found. None when that changes nothing.
std::optional<SeamLine> Reroute(StitchSession& session, const RECT& overlap, int map,
                                const std::vector<uint16_t>& old, const SeamEdit& edit, bool sideBySide) {
    SIZE size{WidthOf(overlap), HeightOf(overlap)};
    SeamPull pull{
        {edit.x, edit.y}, {edit.firstAnchorX, edit.firstAnchorY}, {edit.lastAnchorX, edit.lastAnchorY}};
    if (!sideBySide) {
        std::swap(size.cx, size.cy);
        for (POINT* point : {&pull.through, &pull.upper, &pull.lower})
            std::swap(point->x, point->y);
    }
    SeamMap differences;
    differences.cells = session.files.LoadWords(map, differences.width, differences.height);
    if (differences.width != size.cx || differences.height != size.cy)
        throw CodedError(kStitchNoPicture);
    return RerouteSeam(differences, old.empty() ? SeamLine() : SeamLine(old.data()), pull);
}

// A seam in the place of another, which comes back unless this is told otherwise.
class SeamChange {
public:
    SeamChange(KeptSeam& kept, const SeamLine& seam) : kept_(kept), before_(kept.now) { Lead(seam.Words()); }
    SeamChange(const SeamChange&) = delete;
    ~SeamChange() {
        if (stays_)
            return;
        Lead(before_.words);
        kept_.now.measures = before_.measures;
    }
    const SeamTrace& Before() const { return before_; }
    void Stay() { stays_ = true; }

private:
    // The host may hold the words.
    void Lead(const std::vector<uint16_t>& words) { std::ranges::copy(words, kept_.now.words.begin()); }

    KeptSeam& kept_;
    const SeamTrace before_;
    bool stays_ = false;
};

// Two pictures of a row, a column or a ring: nothing else lies where they overlap.
void RejoinPair(StitchSession& session, ComposedPicture& composed, bool closesRing,
                const ComposedPicture& next, const SeamTrace& before, CImage& picture) {
    const RECT& from = closesRing ? composed.wrapped : composed.placed;
    KeptSeam& seam = composed.seam;
    const BlockRecycling recycling;
    const auto load = [&](const RECT& part) {
        return std::pair(LoadTile(session, closesRing ? composed.wrappedTile : composed.tile, from, part),
                         LoadTile(session, next.tile, next.placed, part));
    };
    MeasureAgain(session, before, seam.now, load);
    const std::vector<RECT> parts = PartsToBlend(session, before, seam.now);
    const RECT changed = std::accumulate(parts.begin(), parts.end(), RECT{}, Unite);
    if (IsEmpty(changed))
        return;
    const RECT needed = SpreadByBlend(session, changed, seam.now);
    auto [a, b] = load(needed);
    SeamBlender(session, a, b).BlendAlong(changed, seam.now, {});
    // The seam decides how far the second picture covers the first. Beside it the first one shows, but for
    // the end of a ring, which only comes round as far as that goes.
    if (closesRing)
        a.image.FillColor(session.background);
    Paste(a, changed, picture, session.canvas);
    Paste(b, changed, picture, session.canvas);
}

// Whether there was anything to change.
bool MoveSeam(StitchSession& session, GridCell cell, bool toRight, const SeamEdit& edit, bool preview,
              uint16_t* path, void** result) {
    const ImageGrid& grid = session.grid;
    const GridPair pair = session.grid.PairAt(cell.column, cell.row, toRight);
    ComposedPicture &composed = pair.picture->composed, &next = pair.neighbour->composed;
    const bool isInGrid = grid.mode == kLayoutTiles, joinsRows = isInGrid && !toRight;
    const bool closesRing = grid.mode == kLayoutRing && cell.column == grid.columns - 1;
    const RECT& place = closesRing ? composed.wrapped : composed.placed;
    const RECT overlap = isInGrid ? OverlapInGrid(session, cell, toRight) : Intersect(place, next.placed);
    if (IsOnEdge(edit, overlap))
        return false;

    KeptSeam& kept = joinsRows ? composed.stripSeam : composed.seam;
    const std::optional<SeamLine> seam = Reroute(session, overlap, kept.map, kept.now.words, edit, toRight);
    if (!seam || preview)
        return seam.has_value();
    CImage picture = TakeResult(session);
    SeamChange change(kept, *seam);
    isInGrid ? RejoinTiles(session, cell, toRight, change.Before(), picture)
             : RejoinPair(session, composed, closesRing, next, change.Before(), picture);
    change.Stay();
    // The host's path is mostly the kept seam itself.
    std::copy(seam->Words().begin(), seam->Words().end(), path);
    if (result)
        *result = session.result.get();
    return true;
}

} // namespace

int32_t MosAdjustPath(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                      const SeamEdit* edit, int32_t preview, int32_t* changed, uint16_t** path,
                      void** result) {
    if (!stitch || !edit || !changed || !path)
        return kStitchNoMemory;
    *changed = 0;
    if (!*path)
        return kStitchDone;
    return Guarded([&] {
        *changed = MoveSeam(*stitch, {column, row}, toRight != 0, *edit, preview != 0, *path, result);
    });
}
