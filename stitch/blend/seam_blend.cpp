#include "stitch/blend/seam_blend.h"

#include "platform/system/memory.h"
#include "stitch/blend/line_up.h"
#include "stitch/blend/pyramid_blend.h"
#include "stitch/blend/seam_light.h"
#include "stitch/gpu/cuda_blend.h"
#include "stitch/session/rows.h"

#include <cstdlib>

namespace {

constexpr int kSmallestOverlap = 8;
constexpr int kAlike = 45; // the largest difference, over three channels, that a band runs across
constexpr int kChannels = 3;

bool Has(const Layer& layer, int x, int y) {
    return layer.mask.Get(x - layer.Place().left, y - layer.Place().top);
}

uint16_t Difference(const uint8_t* p, const uint8_t* q) {
    return static_cast<uint16_t>(std::abs(p[0] - q[0]) + std::abs(p[1] - q[1]) + std::abs(p[2] - q[2]));
}

int CellOf(const StitchSession& session) {
    return ShiftCell(std::max(session.largestWidth, session.largestHeight) >> session.finestLevel);
}

} // namespace

RECT SpreadByBlend(const StitchSession& session, const RECT& region, const RECT& overlap, bool sideBySide) {
    if (IsEmpty(Intersect(region, overlap)))
        return region;
    const int reach = kBlendReach + FarthestMove(CellOf(session));
    const RECT reached = Inflated(region, reach, reach);
    return Unite(region,
                 sideBySide ? Intersect(overlap, {overlap.left, reached.top, overlap.right, reached.bottom})
                            : Intersect(overlap, {reached.left, overlap.top, reached.right, overlap.bottom}));
}

// The cells around a seam, a row of them for each row of the map; the seam runs through cell `half`.
struct SeamBlender::Band {
    int half, width, rows;
    std::vector<int> columns;    // the seam, with gaps taken from the nearest row that has a column
    std::vector<uint8_t> broken; // rows without a column inside the seam: nothing is drawn there
    std::array<Plane<uint8_t>, kChannels> mixed;

    // Beyond its ends the seam runs straight on: the pictures meet there too, if only in a corner.
    Band(const SeamLine& seam, int half, int width, int rows)
        : half(half), width(width), rows(rows), columns(rows), broken(rows) {
        ParallelFor(kChannels, [&](int c) { mixed[c] = Plane<uint8_t>(width, rows); });
        int known = -1;
        for (int row = 0; row < rows; row++) {
            const uint16_t column = seam.Holds(row) ? seam.Column(row) : SeamLine::kNoColumn;
            broken[row] = seam.Holds(row) && column == SeamLine::kNoColumn;
            if (column == SeamLine::kNoColumn)
                continue;
            // The rows of a gap go to the nearer end of it.
            for (int gap = known + 1; gap < row; gap++)
                columns[gap] = known >= 0 && gap - known <= row - gap ? columns[known] : column;
            columns[row] = column;
            known = row;
        }
        for (int gap = known + 1; gap < rows; gap++)
            columns[gap] = known >= 0 ? columns[known] : 0;
    }

    // The map column under a cell, which may lie outside the map.
    int MapColumn(int row, int cell) const { return columns[row] - half + cell; }

    // A's share in each cell of a row: it falls evenly across the cells where the pictures are alike, and at
    // once where they are not.
    void Weigh(const std::vector<uint16_t>& difference, int row, float* weights) const {
        std::fill(weights, weights + half, 1.0f);
        std::fill(weights + half, weights + width, 0.0f);
        if (broken[row] || difference[half] > kAlike)
            return;
        int left = 0, right = 0;
        while (left < half && difference[half - left - 1] <= kAlike)
            left++;
        while (half + right + 1 < width && difference[half + right + 1] <= kAlike)
            right++;
        weights[half] = 0.5f;
        for (int k = 1; k <= left; k++)
            weights[half - k] = 0.5f + static_cast<float>(k) / static_cast<float>(2 * left + 1);
        for (int k = 1; k <= right; k++)
            weights[half + k] = 0.5f - static_cast<float>(k) / static_cast<float>(2 * right + 1);
    }
};

// Both pictures over some rows of the band, and A's shares in them.
struct SeamBlender::BandPart {
    std::array<Plane<int16_t>, kChannels> a, b;
    Plane<float> shares;
};

int SeamBlender::Blend(const RECT& overlap, ImageEntry& entry, bool sideBySide, ProgressBand band) {
    if (!ReportProgress(band.start))
        return kStitchCancelled;
    overlap_ = held_ = Intersect(Intersect(overlap, a_.Place()), b_.Place());
    sideBySide_ = sideBySide;
    if (WidthOf(overlap_) < kSmallestOverlap || HeightOf(overlap_) < kSmallestOverlap)
        return 0;
    const ProgressBand search{band.start, band.start + (band.end - band.start) / 10};
    SeamMap map = MeasureDifference();
    PreferDetail({overlap_, sideBySide_, {}}, a_, b_, map);
    if (!ReportProgress(search.At(1, 2)))
        return kStitchCancelled;
    const SeamLine seam = FindSeam(map);
    if (seam.Rows() < kShortestSeam)
        return 0;
    // For the day when somebody moves the seam by hand. One led elsewhere may grow up to this length.
    KeptSeam& kept = JoinsStrips() ? entry.composed.stripSeam : entry.composed.seam;
    kept.fits = JoinsStrips() || entry.Link(sideBySide).fits;
    kept.found = {std::vector<uint16_t>(map.height + 2), {}};
    std::copy(seam.Words().begin(), seam.Words().end(), kept.found.words.begin());
    if (!ReportProgress(search.end))
        return kStitchCancelled;
    if (const int error = BlendBand(map, kept.found, kept.fits, {search.end, band.end}))
        return error;
    kept.now = kept.found;
    return session_.files.ParkWords(kept.map, std::move(map.cells), map.width, map.height);
}

int SeamBlender::BlendAlong(const RECT& overlap, SeamTrace& seam, bool linesGoOn, bool sideBySide,
                            ProgressBand band) {
    overlap_ = overlap;
    held_ = Intersect(Intersect(overlap, a_.Place()), b_.Place());
    sideBySide_ = sideBySide;
    if (seam.words.empty() || IsEmpty(held_))
        return 0;
    return BlendBand(MeasureDifference(), seam, linesGoOn, band);
}

SeamBlender::Range SeamBlender::HeldRows() const {
    return sideBySide_ ? Range{held_.top - overlap_.top, held_.bottom - overlap_.top}
                       : Range{held_.left - overlap_.left, held_.right - overlap_.left};
}

SeamBlender::Range SeamBlender::HeldCells(const Band& band, int row) const {
    const Range columns = sideBySide_ ? Range{held_.left - overlap_.left, held_.right - overlap_.left}
                                      : Range{held_.top - overlap_.top, held_.bottom - overlap_.top};
    const int first = band.MapColumn(row, 0);
    return {std::max(columns.first - first, 0), std::min(columns.last - first, band.width)};
}

SeamMap SeamBlender::MeasureDifference() const {
    SeamMap map{MapColumns(), MapRows(), {}};
    ReserveInLargePages(map.cells, size_t(map.width) * map.height);
    map.cells.assign(size_t(map.width) * map.height, SeamMap::kUncovered);
    const size_t step = sideBySide_ ? 1 : map.width;
    const RECT &a = a_.Place(), &b = b_.Place();
    ForRows(held_.top, held_.bottom, [&](int y) {
        const int row = y - overlap_.top;
        uint16_t* cells = map.cells.data() + (sideBySide_ ? size_t(row) * map.width : row);
        ForEachRun(a_.mask.Row(y - a.top), held_.left - a.left, held_.right - a.left,
                   [&](int first, int last) {
                       const int shift = a.left - b.left;
                       ForEachRun(b_.mask.Row(y - b.top), first + shift, last + shift, [&](int from, int to) {
                           const uint8_t* p = a_.Pixel(from + b.left, y);
                           const uint8_t* q = b_.Pixel(from + b.left, y);
                           uint16_t* cell = cells + (from + b.left - overlap_.left) * step;
                           for (int x = from; x < to; x++, p += 3, q += 3, cell += step)
                               *cell = Difference(p, q);
                       });
                   });
    });
    return map;
}

int SeamBlender::BlendBand(const SeamMap& map, SeamTrace& seam, bool linesGoOn, ProgressBand progress) {
    const int widest = std::max(128 >> session_.finestLevel, map.width >> 3);
    const int half = std::min(widest, (map.width - 1) >> 1);
    const auto makeBand = [&](int width) {
        return Band(SeamLine(seam.words.data()), half, width, map.height);
    };
    bool onDevice = SelectCudaDevice();
    // A graphics card takes an even number of cells.
    Band band = makeBand(onDevice ? 2 * half : 2 * half + 1);
    const SeamCourse course{overlap_, sideBySide_, band.columns};
    SeamMeasures& measures = seam.measures;
    const bool isMeasured = !measures.light.empty();
    if (!isMeasured)
        measures.light = CompareLight(course, map, a_, b_);
    ShareLight(course, map, 2 * widest, measures.light, a_, b_);
    if (linesGoOn) {
        const int cell = CellOf(session_);
        if (!isMeasured)
            measures.shifts = CompareLines(course, cell, a_, b_);
        if (const int error = LineUp(course, cell, measures.shifts, half, a_, b_))
            return error;
    }
    if (onDevice && !MixOnDevice(band)) {
        onDevice = false;
        band = makeBand(2 * half + 1);
    }
    if (!onDevice && !Mix(band, progress))
        return kStitchCancelled;
    WriteBand(band);
    CopyBeside(band);
    return ReportProgress(progress.end) ? 0 : kStitchCancelled;
}

bool SeamBlender::Mix(Band& band, ProgressBand progress) const {
    constexpr int kRows = 128;
    const Range held = HeldRows();
    return ForPieces(held.first / kRows * kRows, held.last, kRows, &progress, [&](int first, int last) {
        const int from = std::max(first - kBlendReach, 0), to = std::min(last + kBlendReach, band.rows);
        BandPart part = ReadBand(band, from, to);
        Plane<int32_t> weights(band.width, to - from);
        std::transform(part.shares.cells.begin(), part.shares.cells.end(), weights.cells.begin(),
                       [](float share) { return static_cast<int32_t>(share * kFullWeight); });
        const WeightPyramid pyramid = MakeWeightPyramid(std::move(weights));
        for (int c = 0; c < kChannels; c++) {
            const Plane<uint8_t> mixed = BlendPyramids(std::move(part.a[c]), std::move(part.b[c]), pyramid);
            std::copy_n(mixed.Row(first - from), size_t(last - first) * band.width, band.mixed[c].Row(first));
        }
    });
}

// False when the device fails.
bool SeamBlender::MixOnDevice(Band& band) const {
    const BandPart part = ReadBand(band, 0, band.rows);
    const size_t cells = part.shares.cells.size();
    std::vector<float> a(kChannels * cells), b(kChannels * cells);
    for (size_t i = 0; i < cells; i++)
        for (int c = 0; c < kChannels; c++) {
            a[kChannels * i + c] = part.a[c].cells[i];
            b[kChannels * i + c] = part.b[c].cells[i];
        }
    if (!CudaBlend(a.data(), b.data(), part.shares.cells.data(), band.width, band.rows))
        return false;
    for (size_t i = 0; i < cells; i++)
        for (int c = 0; c < kChannels; c++)
            band.mixed[c].cells[i] =
                static_cast<uint8_t>(std::clamp(a[kChannels * i + c] + 0.5f, 0.0f, 255.0f));
    return true;
}

// Where one picture has nothing, the other stands in for it; where both have nothing, the background.
SeamBlender::BandPart SeamBlender::ReadBand(const Band& band, int from, int to) const {
    BandPart part;
    part.a.fill(Plane<int16_t>(band.width, to - from));
    part.b = part.a;
    part.shares = Plane<float>(band.width, to - from);
    const COLORREF colour = session_.background;
    const uint8_t background[kChannels] = {uint8_t(colour >> 16), uint8_t(colour >> 8), uint8_t(colour)};
    const Range held = HeldRows();
    std::vector<uint16_t> difference(band.width);
    for (int row = std::max(from, held.first); row < std::min(to, held.last); row++) {
        std::ranges::fill(difference, SeamMap::kUncovered);
        std::array<int16_t*, kChannels> rowA, rowB;
        for (int c = 0; c < kChannels; c++) {
            rowA[c] = part.a[c].Row(row - from);
            rowB[c] = part.b[c].Row(row - from);
        }
        const Range cells = HeldCells(band, row);
        for (int cell = cells.first; cell < cells.last; cell++) {
            const int column = band.MapColumn(row, cell);
            const int x = overlap_.left + (sideBySide_ ? column : row);
            const int y = overlap_.top + (sideBySide_ ? row : column);
            const bool inA = Has(a_, x, y), inB = Has(b_, x, y);
            const uint8_t* b = inB ? b_.Pixel(x, y) : inA ? a_.Pixel(x, y) : background;
            const uint8_t* a = inA ? a_.Pixel(x, y) : b;
            if (inA && inB)
                difference[cell] = Difference(a, b);
            for (int c = 0; c < kChannels; c++) {
                rowA[c][cell] = a[c];
                rowB[c][cell] = b[c];
            }
        }
        band.Weigh(difference, row, part.shares.Row(row - from));
    }
    return part;
}

void SeamBlender::WriteBand(const Band& band) {
    const Range held = HeldRows();
    ForRows(held.first, held.last, [&](int row) {
        if (band.broken[row])
            return;
        const Range cells = HeldCells(band, row);
        for (int cell = cells.first; cell < cells.last; cell++) {
            const int column = band.MapColumn(row, cell);
            uint8_t* pixel = sideBySide_ ? b_.Pixel(overlap_.left + column, overlap_.top + row)
                                         : b_.Pixel(overlap_.left + row, overlap_.top + column);
            for (int c = 0; c < kChannels; c++)
                pixel[c] = band.mixed[c].Row(row)[cell];
        }
    });
}

// A's side of the band goes over to B, and with it and the band A's coverage.
void SeamBlender::CopyBeside(const Band& band) {
    // Up to where each row of the map takes A's pixels, and up to where its coverage.
    struct Limits {
        int pixels = 0, coverage = 0;
    };
    std::vector<Limits> limits(MapRows());
    for (int row = 0; row < MapRows(); row++)
        if (!band.broken[row])
            limits[row] = {std::max(band.MapColumn(row, 0), 0),
                           std::min(band.MapColumn(row, band.width), MapColumns())};
    const RECT &a = a_.Place(), &b = b_.Place();
    ForRows(held_.top, held_.bottom, [&](int y) {
        const int row = y - overlap_.top;
        uint8_t* covered = b_.mask.Row(y - b.top);
        auto take = [&](int from, int to, bool pixels) {
            from = std::max<int>(from, held_.left);
            to = std::min<int>(to, held_.right);
            ForEachRun(a_.mask.Row(y - a.top), from - a.left, to - a.left, [&](int first, int last) {
                const int x = first + a.left;
                if (pixels)
                    std::copy_n(a_.Pixel(x, y), 3 * (last - first), b_.Pixel(x, y));
                SetRun(covered, x - b.left, x - b.left + last - first);
            });
        };
        if (sideBySide_) {
            take(overlap_.left, overlap_.left + limits[row].pixels, true);
            take(overlap_.left + limits[row].pixels, overlap_.left + limits[row].coverage, false);
            return;
        }
        const auto part = [&](int x) {
            const Limits& limit = limits[x - overlap_.left];
            return row < limit.pixels ? 2 : row < limit.coverage ? 1 : 0;
        };
        for (int x = held_.left; x < held_.right;) {
            const int from = x, kind = part(x);
            while (x < held_.right && part(x) == kind)
                x++;
            if (kind)
                take(from, x, kind == 2);
        }
    });
}
