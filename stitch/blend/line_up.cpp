#include "stitch/blend/line_up.h"

#include "platform/vector_code.h"
#include "stitch/blend/seam_shift.h"
#include "stitch/session/rows.h"

#include <array>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

constexpr int kBeside = 3; // pixels that a place between them is read from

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

// The channels of a pixel side by side, and those of two neighbours; each last lane is not used.
using Lanes = float __attribute__((vector_size(16)));
using Whole = int32_t __attribute__((vector_size(16)));
using TwoLanes = float __attribute__((vector_size(32)));

inline void Add(const uint8_t* pixels, float weight, TwoLanes& sum) {
    using Words = uint32_t __attribute__((vector_size(32)));
    using TwoWhole = int32_t __attribute__((vector_size(32)));
    // The byte before a pixel can always be read: there is another pixel, or the picture's header.
    uint32_t a, b;
    std::memcpy(&a, pixels - 1, sizeof a);
    std::memcpy(&b, pixels - 1 + kChannels, sizeof b);
    constexpr int kGreen = 1 << 8, kRed = 1 << 16; // a channel stays where it is, and its weight is less
    const Words channels = (Words{a, a, a, a, b, b, b, b} >> 8) &
                           Words{255, 255 * kGreen, 255 * kRed, 0, 255, 255 * kGreen, 255 * kRed, 0};
    constexpr TwoLanes kOne{1, 1.0f / kGreen, 1.0f / kRed, 0, 1, 1.0f / kGreen, 1.0f / kRed, 0};
    sum += weight * kOne * __builtin_convertvector(reinterpret_cast<TwoWhole>(channels), TwoLanes);
}

// Of four pixels for a place between the second and the third one.
inline Lanes Weigh(float t) {
    return ((Lanes{-0.5f, 1.5f, -1.5f, 0.5f} * t + Lanes{1, -2.5f, 2, -0.5f}) * t +
            Lanes{-0.5f, 0, 0.5f, 0}) *
               t +
           Lanes{0, 1, 0, 0};
}

// A place between pixels: the first of four in each of four rows, and how far it lies beyond the second ones.
struct Between {
    const uint8_t* corner;
    float right, down;
    uint8_t* pixel; // that shows it
};

VECTOR_CODE void Draw(const Between* places, size_t count, ptrdiff_t stride) {
    for (const Between* place = places; place != places + count; place++) {
        const Lanes across = Weigh(place->right), down = Weigh(place->down);
        TwoLanes columns[2]{};
        for (int i = 0; i < 2; i++)
            for (int row = 0; row < 4; row++)
                Add(place->corner + 2 * i * kChannels + row * stride, down[row], columns[i]);
        const auto column = [&](int i) {
            const TwoLanes& two = columns[i / 2];
            return i % 2 ? __builtin_shufflevector(two, two, 4, 5, 6, 7)
                         : __builtin_shufflevector(two, two, 0, 1, 2, 3);
        };
        Lanes value =
            across[0] * column(0) + across[1] * column(1) + across[2] * column(2) + across[3] * column(3);
        value += 0.5f;
        value = value < 0 ? Lanes{} : value;
        const Whole levels = __builtin_convertvector(value > 255 ? Lanes{} + 255 : value, Whole);
        for (int c = 0; c < kChannels; c++)
            place->pixel[c] = static_cast<uint8_t>(levels[c]);
    }
}

// Places wait here until there are enough of them.
class Drawing {
public:
    explicit Drawing(ptrdiff_t stride) : stride_(stride) {}
    ~Drawing() { Draw(places_.data(), count_, stride_); }

    void Add(const Between& place) {
        if (count_ == places_.size())
            Draw(places_.data(), std::exchange(count_, 0), stride_);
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
    CoverageMask corners; // of four by four pixels that it covers

    Source(const Layer& from, const RECT& part) : layer(part, 0), corners(WidthOf(part), HeightOf(part)) {
        Paste(from, part, layer);
        ForRows(0, HeightOf(part) - kBeside, [&](int y) {
            for (int byte = 0; byte < corners.Stride(); byte++) {
                const auto pairs = [&](const uint8_t* row) {
                    const int bits = row[byte] | (byte + 1 < corners.Stride() ? row[byte + 1] << 8 : 0);
                    return bits & bits >> kBeside;
                };
                corners.Row(y)[byte] =
                    static_cast<uint8_t>(pairs(layer.mask.Row(y)) & pairs(layer.mask.Row(y + kBeside)));
            }
        });
    }
    bool Covers(int x, int y) const { return layer.mask.Get(x - layer.Place().left, y - layer.Place().top); }
    // False where the picture shows nothing.
    bool Read(float x, float y, uint8_t* pixel, Drawing& drawing) const {
        const int wholeX = WholeBelow(x), wholeY = WholeBelow(y);
        const int left = wholeX - 1 - layer.Place().left, top = wholeY - 1 - layer.Place().top;
        if (static_cast<unsigned>(left) >= static_cast<unsigned>(corners.Width()) ||
            static_cast<unsigned>(top) >= static_cast<unsigned>(corners.Height()) || !corners.Get(left, top))
            return ReadNearest(x, y, pixel);
        drawing.Add({layer.image.Row(top) + kChannels * left, x - static_cast<float>(wholeX),
                     y - static_cast<float>(wholeY), pixel});
        return true;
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

int FarthestMove(const std::vector<SeamShift>& shifts, int cell, const SeamRows& rows) {
    const int size = kRowsPerWindow * cell;
    int farthest = kBeside;
    for (int i = 0; i < static_cast<int>(shifts.size()); i++) {
        const float shift = std::max(std::abs(shifts[i].column), std::abs(shifts[i].row));
        const int move = static_cast<int>(shift * static_cast<float>(cell)) + kBeside;
        // A window counts up to the middles of those beside it.
        if (SeamRows{(i - 1) * size, (i + 2) * size}.Around(move).Meets(rows))
            farthest = std::max(farthest, move);
    }
    return farthest;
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
    const RECT read = Intersect(seam.overlap, Inflated(drawn, around, around));
    const Source fromA(a, read), fromB(b, read);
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
