#include "stitch/blend/line_up.h"

#include "platform/vector_code.h"
#include "stitch/blend/seam_shift.h"
#include "stitch/session/rows.h"

#include <array>
#include <cmath>
#include <cstring>
#include <utility>

#if defined(__x86_64__)
#include <immintrin.h>
#endif

namespace {

constexpr int kRestsAt = 128; // cells from the seam
constexpr int kBeside = 3;    // pixels that a place between them is read from

// A row of cells of one picture.
struct CellRow {
    std::vector<int> sums, pixels;

    explicit CellRow(int count) : sums(count), pixels(count) {}

    void Add(const Layer& layer, const RECT& overlap, int y, int cell) {
        const int place = layer.Place().left, left = overlap.left;
        const int end = left + cell * static_cast<int>(sums.size());
        ForEachRun(layer.mask.Row(y - layer.Place().top), left - place, end - place,
                   [&](int first, int last) {
                       const uint8_t* pixel = layer.Pixel(first + place, y);
                       for (int x = first + place - left; x < last + place - left;) {
                           const int at = x / cell, next = std::min((at + 1) * cell, last + place - left);
                           pixels[at] += next - x;
                           int sum = 0;
                           for (; x < next; x++, pixel += kChannels)
                               sum += pixel[0] + 2 * pixel[1] + pixel[2];
                           sums[at] += sum;
                       }
                   });
    }
};

// In pixels of the canvas, for every row of the seam.
struct Move {
    float x = 0, y = 0;
    bool IsNone() const { return x == 0 && y == 0; }
};

std::vector<Move> MovesAlong(const SeamCourse& seam, const std::vector<SeamShift>& shifts, int cell) {
    // What can't be seen: half a pixel, or a quarter of a cell in large pictures.
    const float least = std::max(0.5f, static_cast<float>(cell) / 4);
    std::vector<Move> moves(seam.columns.size());
    for (size_t row = 0; row < moves.size() && !shifts.empty(); row++) {
        const BetweenBlocks between(static_cast<int>(row), kRowsPerWindow * cell, shifts.size());
        const SeamShift &before = shifts[between.first], &after = shifts[between.next];
        const float across = std::lerp(before.column, after.column, between.share) * cell;
        const float along = std::lerp(before.row, after.row, between.share) * cell;
        const float seen = std::clamp(std::hypot(across, along) / least - 1, 0.0f, 1.0f);
        moves[row] = seam.sideBySide ? Move{seen * across, seen * along} : Move{seen * along, seen * across};
    }
    return moves;
}

RECT PartThatMoves(const SeamCourse& seam, const std::vector<Move>& moves, int reach) {
    RECT part{};
    for (int row = 0; row < static_cast<int>(moves.size()); row++)
        if (!moves[row].IsNone()) {
            const POINT from = seam.At(row, seam.columns[row] - reach),
                        to = seam.At(row, seam.columns[row] + reach);
            part = Unite(part, {from.x, from.y, to.x + 1, to.y + 1});
        }
    return part;
}

// From how far away pixels are read.
int FarthestRead(const std::vector<Move>& moves) {
    float farthest = 0;
    for (const Move& move : moves)
        farthest = std::max({farthest, std::abs(move.x), std::abs(move.y)});
    return static_cast<int>(farthest) + kBeside;
}

// The channels of a pixel side by side; the last lane is not used.
using Lanes = float __attribute__((vector_size(16)));
using Whole = int32_t __attribute__((vector_size(16)));
using Bytes = uint8_t __attribute__((vector_size(16)));

inline Lanes ToLanes(const uint8_t* pixel) {
    // The byte before a pixel can always be read: there is another pixel, or the picture's header.
    int32_t four;
    std::memcpy(&four, pixel - 1, sizeof four);
    const Bytes bytes = reinterpret_cast<Bytes>(Whole{four}), none{};
    return __builtin_convertvector(
        reinterpret_cast<Whole>(__builtin_shufflevector(bytes, none, 1, 16, 16, 16, 2, 16, 16, 16, 3, 16, 16,
                                                        16, 16, 16, 16, 16)),
        Lanes);
}

// The weights of four pixels for a place between the second and the third one.
struct Weights {
    float of[4];

    explicit Weights(float t)
        : of{((1 - t / 2) * t - 0.5f) * t, (1.5f * t - 2.5f) * t * t + 1, ((2 - 1.5f * t) * t + 0.5f) * t,
             (t - 1) * t * t / 2} {}
};

// A place between pixels: the first of four in each of four rows, and how far it lies beyond the second ones.
struct Between {
    const uint8_t* corner;
    float right, down;
    uint8_t* pixel; // that shows it
};

void Draw(const Between* places, size_t count, ptrdiff_t stride) {
    for (const Between* place = places; place != places + count; place++) {
        const Weights across(place->right), down(place->down);
        Lanes columns[4];
        for (int i = 0; i < 4; i++) {
            const uint8_t* pixel = place->corner + i * kChannels;
            columns[i] = down.of[0] * ToLanes(pixel) + down.of[1] * ToLanes(pixel + stride) +
                         down.of[2] * ToLanes(pixel + 2 * stride) + down.of[3] * ToLanes(pixel + 3 * stride);
        }
        Lanes value = across.of[0] * columns[0] + across.of[1] * columns[1] + across.of[2] * columns[2] +
                      across.of[3] * columns[3];
        value += 0.5f;
        value = value < 0 ? Lanes{} : value;
        const Whole levels = __builtin_convertvector(value > 255 ? Lanes{} + 255 : value, Whole);
        for (int c = 0; c < kChannels; c++)
            place->pixel[c] = static_cast<uint8_t>(levels[c]);
    }
}

#if defined(__x86_64__)
// The same to the bit, in half the time: a row of four pixels at once.
__attribute__((target("avx2"))) void DrawWide(const Between* places, size_t count, ptrdiff_t stride) {
    const __m128i spread = _mm_setr_epi8(4, 5, 6, -1, 7, 8, 9, -1, 10, 11, 12, -1, 13, 14, 15, -1);
    const __m128 half = _mm_set1_ps(0.5f), one = _mm_set1_ps(1), two = _mm_set1_ps(2);
    for (const Between* place = places; place != places + count; place++) {
        // How far to the right and down, side by side.
        const __m128 t = _mm_castsi128_ps(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(&place->right)));
        const __m128 more = 1.5f * t;
        const __m128 weights[4] = {((one - t * half) * t - half) * t, (more - 2.5f) * t * t + one,
                                   ((two - more) * t + half) * t, (t - one) * t * t * half};
        __m256 left{}, right{};
        const uint8_t* pixels = place->corner - 4; // there is another pixel, or the picture's header
        for (int i = 0; i < 4; i++, pixels += stride) {
            const __m128i four =
                _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels)), spread);
            const __m256 down = _mm256_broadcastss_ps(_mm_movehdup_ps(weights[i]));
            left += down * _mm256_cvtepi32_ps(_mm256_cvtepu8_epi32(four));
            right += down * _mm256_cvtepi32_ps(_mm256_cvtepu8_epi32(_mm_unpackhi_epi64(four, four)));
        }
        const __m128 value = _mm_broadcastss_ps(weights[0]) * _mm256_castps256_ps128(left) +
                             _mm_broadcastss_ps(weights[1]) * _mm256_extractf128_ps(left, 1) +
                             _mm_broadcastss_ps(weights[2]) * _mm256_castps256_ps128(right) +
                             _mm_broadcastss_ps(weights[3]) * _mm256_extractf128_ps(right, 1);
        const __m128i levels = _mm_cvttps_epi32(value + half);
        const int bytes = _mm_cvtsi128_si32(_mm_packus_epi16(_mm_packs_epi32(levels, levels), levels));
        std::memcpy(place->pixel, &bytes, 2);
        place->pixel[2] = static_cast<uint8_t>(bytes >> 16);
    }
}
const auto drawPlaces = HasAvx2() ? DrawWide : Draw;
#else
const auto drawPlaces = Draw;
#endif

// Places wait here until there are enough of them.
class Drawing {
public:
    explicit Drawing(ptrdiff_t stride) : stride_(stride) {}
    ~Drawing() { drawPlaces(places_.data(), count_, stride_); }

    void Add(const Between& place) {
        if (count_ == places_.size())
            drawPlaces(places_.data(), std::exchange(count_, 0), stride_);
        places_[count_++] = place;
    }

private:
    const ptrdiff_t stride_;
    size_t count_ = 0;
    std::array<Between, 256> places_;
};

// Much faster than std::floor, which is a call.
int WholeBelow(float value) {
    const int whole = static_cast<int>(value);
    return whole - (static_cast<float>(whole) > value);
}

// One of the pictures as it was.
struct Source {
    Layer layer;
    // The longest covered piece of each row, which answers most questions faster than the mask.
    struct Piece {
        int first = 0, last = 0;
    };
    std::vector<Piece> pieces;
    // What can be read from anywhere so many pixels around it.
    std::vector<Piece> inner;

    Source(const Layer& from, const RECT& part, int around) : layer(part, 0) {
        Paste(from, part, layer);
        pieces.resize(HeightOf(part));
        ForRows(part.top, part.bottom, [&](int y) {
            Piece& longest = pieces[y - part.top];
            ForEachRun(layer.mask.Row(y - part.top), 0, WidthOf(part), [&](int first, int last) {
                if (last - first > longest.last - longest.first)
                    longest = {part.left + first, part.left + last};
            });
        });
        inner.resize(pieces.size());
        for (int row = around; row < static_cast<int>(pieces.size()) - around; row++) {
            inner[row] = pieces[row];
            for (int i = row - around; i <= row + around; i++)
                inner[row] = {std::max(inner[row].first, pieces[i].first),
                              std::min(inner[row].last, pieces[i].last)};
            inner[row].first += around;
            inner[row].last -= around;
        }
    }
    bool IsInner(int x, int y) const {
        const Piece& piece = inner[y - layer.Place().top];
        return x >= piece.first && x < piece.last;
    }
    // Both ends of a piece.
    bool Covers(int left, int right, int y) const {
        const Piece& piece = pieces[y - layer.Place().top];
        return (left >= piece.first && right < piece.last) || (IsSet(left, y) && IsSet(right, y));
    }
    bool Covers(int x, int y) const { return Covers(x, x, y); }
    bool IsSet(int x, int y) const { return layer.mask.Get(x - layer.Place().left, y - layer.Place().top); }
    // False where the picture shows nothing.
    bool Read(float x, float y, uint8_t* pixel, Drawing& drawing) const {
        const RECT& held = layer.Place();
        const int left = WholeBelow(x) - 1, top = WholeBelow(y) - 1;
        const int right = left + 3, bottom = top + 3;
        if (left < held.left || top < held.top || right >= held.right || bottom >= held.bottom ||
            !Covers(left, right, top) || !Covers(left, right, bottom))
            return ReadNearest(x, y, pixel);
        ReadInner(x, y, pixel, drawing);
        return true;
    }
    void ReadInner(float x, float y, uint8_t* pixel, Drawing& drawing) const {
        const int left = WholeBelow(x), top = WholeBelow(y);
        drawing.Add({layer.Pixel(left - 1, top - 1), x - static_cast<float>(left),
                     y - static_cast<float>(top), pixel});
    }
    // At its edge.
    bool ReadNearest(float x, float y, uint8_t* pixel) const {
        const RECT& held = layer.Place();
        const int nearestX = static_cast<int>(std::lrint(x)), nearestY = static_cast<int>(std::lrint(y));
        if (nearestX < held.left || nearestY < held.top || nearestX >= held.right ||
            nearestY >= held.bottom || !Covers(nearestX, nearestY))
            return false;
        std::copy_n(layer.Pixel(nearestX, nearestY), kChannels, pixel);
        return true;
    }
};

} // namespace

int ShiftCell(int longerSide) {
    constexpr int kCells = 800;
    return std::max((longerSide + kCells / 2) / kCells, 1);
}

int FarthestFromSeam(int cell) {
    return kRestsAt * cell;
}

int FarthestMove(const std::vector<SeamShift>& shifts, int cell, const SeamRows& rows) {
    const int size = kRowsPerWindow * cell, around = (kFarthestShift + kFarthestGrowth) / kRowsPerWindow + 1;
    const int last = std::min<int>(rows.last / size + around, static_cast<int>(shifts.size()) - 1);
    float farthest = 0;
    for (int i = std::max(rows.first / size - around, 0); i <= last; i++)
        farthest = std::max({farthest, std::abs(shifts[i].column), std::abs(shifts[i].row)});
    return static_cast<int>(farthest * static_cast<float>(cell)) + kBeside;
}

// Where one picture has nothing, the other stands in for it.
GreyPair ReadCells(const SeamCourse& seam, int cell, const Layer& a, const Layer& b) {
    const RECT& overlap = seam.overlap;
    const int width = WidthOf(overlap) / cell, height = HeightOf(overlap) / cell, full = cell * cell;
    const SeamPlace place{{0, 0, width, height}, seam.sideBySide};
    GreyPair pair;
    pair.a = pair.b = pair.shared = Plane<uint8_t>(place.Columns(), place.Rows());
    ForRows(0, height, 1, nullptr, [&](int row) {
        CellRow rowA(width), rowB(width);
        for (int y = overlap.top + row * cell; y < overlap.top + (row + 1) * cell; y++) {
            rowA.Add(a, overlap, y, cell);
            rowB.Add(b, overlap, y, cell);
        }
        SeamWalk at = place.From(0, row);
        for (int column = 0; column < width; column++, at.Next()) {
            const bool inA = rowA.pixels[column] == full, inB = rowB.pixels[column] == full;
            const int grey[2] = {(inA ? rowA : rowB).sums[column] / (4 * full),
                                 (inB ? rowB : rowA).sums[column] / (4 * full)};
            pair.a.Row(at.row)[at.column] = static_cast<uint8_t>(inA || inB ? grey[0] : 0);
            pair.b.Row(at.row)[at.column] = static_cast<uint8_t>(inA || inB ? grey[1] : 0);
            pair.shared.Row(at.row)[at.column] = inA && inB;
        }
    });
    return pair;
}

std::vector<SeamShift> CompareLines(const SeamCourse& seam, int cell, const GreyPair& cells) {
    std::vector<int> columns;
    for (size_t row = cell / 2; row < seam.columns.size(); row += cell)
        columns.push_back(seam.columns[row] / cell);
    return FollowShifts(cells, columns);
}

void LineUp(const SeamCourse& seam, int cell, const std::vector<SeamShift>& shifts, int seen,
            const RECT& part, Layer& a, Layer& b) {
    const std::vector<Move> moves = MovesAlong(seam, shifts, cell);
    const RECT drawn = Intersect(part, PartThatMoves(seam, moves, kRestsAt * cell));
    if (IsEmpty(drawn))
        return;
    const int around = FarthestRead(moves);
    const RECT read = Intersect(part, Inflated(drawn, around, around));
    const Source fromA(a, read, around), fromB(b, read, around);
    ForRows(drawn.top, drawn.bottom, [&](int y) {
        Drawing drawing(fromA.layer.image.Stride());
        SeamWalk at = seam.From(drawn.left, y);
        for (int x = drawn.left; x < drawn.right; x++, at.Next()) {
            const int column = at.column, middle = seam.columns[at.row];
            const int first = std::max(middle - kRestsAt * cell, -1);
            const int last = std::min(middle + kRestsAt * cell, seam.Columns());
            const Move& move = moves[at.row];
            if (move.IsNone() || column <= first || column >= last)
                continue;
            const float share = static_cast<float>(column - first) / static_cast<float>(last - first);
            const float xA = x - share * move.x, yA = y - share * move.y;
            const float xB = x + (1 - share) * move.x, yB = y + (1 - share) * move.y;
            if (fromA.IsInner(x, y) && fromB.IsInner(x, y)) {
                if (column <= middle + seen)
                    fromA.ReadInner(xA, yA, a.Pixel(x, y), drawing);
                if (column >= middle - seen)
                    fromB.ReadInner(xB, yB, b.Pixel(x, y), drawing);
                continue;
            }
            const bool coversA = fromA.Covers(x, y), coversB = fromB.Covers(x, y);
            // Beyond the seam a picture is hidden by the other. Both show the same in a place, so that one
            // can stand in where the other ends.
            if (coversA && (column <= middle + seen || !coversB) &&
                !fromA.Read(xA, yA, a.Pixel(x, y), drawing) && coversB)
                fromB.Read(xB, yB, a.Pixel(x, y), drawing);
            if (coversB && (column >= middle - seen || !coversA) &&
                !fromB.Read(xB, yB, b.Pixel(x, y), drawing) && coversA)
                fromA.Read(xA, yA, b.Pixel(x, y), drawing);
        }
    });
}
