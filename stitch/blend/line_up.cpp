/*
 * Bends two overlapping pictures towards each other beside their seam, so that what crosses it
 * meets. ReadCells shrinks the overlap to grey cells, CompareLines finds from them how far the
 * pictures are apart along the seam, and LineUp turns these shifts into a move for every row and
 * redraws both layers in place. All three must be given the same seam and cell size. The moves
 * fade out to the sides, the pixels are read from copies made beforehand, and the masks stay as
 * they are.
 */
#include "stitch/blend/line_up.h"

#include "platform/vector_code.h"
#include "stitch/blend/seam_shift.h"
#include "stitch/session/rows.h"

#include <cmath>

namespace {

constexpr int kBeside = 3; // pixels that a place between them is read from

// A row of cells of one picture.
struct CellRow {
    // The sums hold four times the grey, as green counts twice; the pixels tell how many of a
    // cell's pixels the picture covers.
    std::vector<int> sums, pixels;

    explicit CellRow(int count) : sums(count), pixels(count) {}

    void Add(const Layer& layer, const RECT& overlap, int y, int cell) {
        const int place = layer.Place().left, left = overlap.left;
        // Columns beyond the last whole cell are left out, which also keeps the index below within
        // the vectors.
        const int end = left + cell * static_cast<int>(sums.size());
        ForEachRun(layer.mask.Row(y - layer.Place().top), left - place, end - place,
                   [&](int first, int last) {
                       const uint8_t* pixel = layer.Pixel(first + place, y);
                       // Cuts a covered run at the borders of the cells: with cells of 4, a run
                       // from 2 up to 9 adds 2, 4 and 1 pixels to the first three.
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
        // Fades small shifts out instead of cutting them off, so that neighbouring rows don't
        // jump. With a least of 0.5, a shift of 0.5 gives no move, 0.75 half of it and 1 the
        // whole.
        const float seen = std::clamp(std::hypot(across, along) / least - 1, 0.0f, 1.0f);
        moves[row] = seam.sideBySide ? Move{seen * across, seen * along} : Move{seen * along, seen * across};
    }
    return moves;
}

RECT PartThatMoves(const SeamCourse& seam, const std::vector<Move>& moves, int reach) {
    // Stays empty when no row moves, and LineUp then has nothing to draw.
    RECT part{};
    for (int row = 0; row < static_cast<int>(moves.size()); row++)
        if (!moves[row].IsNone()) {
            const SeamRows columns{seam.columns[row], seam.columns[row] + 1};
            part = Unite(part, seam.PartOf({row, row + 1}, columns.Around(reach)));
        }
    return part;
}

// How far places lie beside each other, in parts of a pixel.
constexpr int kPartBits = 14, kWholePixel = 1 << kPartBits;

int WholePixels(int parts) {
    // Rounds down below zero too: -1 part is pixel -1 and, by the mask in Draw, 16383 parts beyond
    // it.
    return parts >> kPartBits;
}

// A row of the seam: the share of its move that the first picture takes grows from column to column.
struct Slide {
    // The share is that at column 0 of the overlap and may be negative there; Measure adds
    // perColumn for each column further on.
    float share, perColumn;
    Move move; // in parts of a pixel
};

std::vector<Slide> SlidesAlong(const SeamCourse& seam, const std::vector<Move>& moves, int rest) {
    std::vector<Slide> slides(moves.size());
    for (size_t row = 0; row < moves.size(); row++) {
        const int middle = seam.columns[row];
        // The ramp ends one column outside the overlap at most, so the outermost columns still
        // have a share between 0 and 1. With the seam at 90 and a rest of 40 it runs from 50 to
        // 130 and is a half at the seam; with the seam at 10 it runs from -1 to 50 and is 11/51
        // there.
        const int first = std::max(middle - rest, -1), last = std::min(middle + rest, seam.Columns());
        const float perColumn = 1 / static_cast<float>(last - first);
        slides[row] = {-static_cast<float>(first) * perColumn,
                       perColumn,
                       {kWholePixel * moves[row].x, kWholePixel * moves[row].y}};
    }
    return slides;
}

// How far away some pixels of a canvas row are read.
constexpr int kAtOnce = 32;
struct Distances {
    int right[kAtOnce], down[kAtOnce];
};

// By the slide of one row of the seam, or of as many as there are pixels.
template <int kNextRow>
VECTOR_CODE void Measure(const Slide* slides, int column, float whole, Distances& distances) {
    for (int i = 0; i < kAtOnce; i++) {
        // With kNextRow 0 the pixels run across the seam, on one slide and from column to column.
        // With 1 they run along it, so the column stays and each pixel needs the next slide.
        const Slide& slide = slides[kNextRow * i];
        const float share = slide.share + slide.perColumn * static_cast<float>(column + (1 - kNextRow) * i);
        // The first picture has a whole of 0, the second of 1, so together they make up the full
        // move: with a move of 8 and a share of 0.25, the first reads at -2 and the second at +6.
        // Each comes to rest smoothly on its own side of the seam; the jump to no move lies on the
        // other's side.
        const float moved = (whole - share) * static_cast<float>((share > 0) & (share < 1));
        distances.right[i] = static_cast<int>(moved * slide.move.x);
        distances.down[i] = static_cast<int>(moved * slide.move.y);
    }
}

// Half the product of two numbers, one of them in parts of a pixel.
inline int16_t Times(int16_t a, int16_t b) {
    // The halving keeps sums of several products within 16 bits: a level of 255 << 7 = 32640 times
    // a whole pixel gives 16320.
    return static_cast<int16_t>(((a * b >> kPartBits) + 1) >> 1);
}

// Of four pixels for a place between the second and the third one.
struct Weights {
    int16_t first, second, third, fourth;
};

inline Weights Weigh(int16_t beyondSecond) {
    // Cubic weights that pass through the pixels themselves: at 0 only the second one counts.
    // Halfway, both is 2048, p and q are 1024, and the weights are -1024, 9216, 9216 and -1024.
    // They add up to a whole pixel however p and q are rounded, so even areas keep their level.
    const int16_t beforeThird = kWholePixel - beyondSecond, both = Times(beyondSecond, beforeThird);
    const int16_t p = 2 * Times(both, beforeThird), q = 2 * Times(both, beyondSecond);
    return {int16_t(-p), int16_t(beforeThird + 2 * p - q), int16_t(beyondSecond + 2 * q - p), int16_t(-q)};
}

// The first pixel comes from four by four that begin at a corner, each next one from those beside them.
VECTOR_CODE void Draw(const uint8_t* corner, ptrdiff_t stride, const Distances& distances, uint8_t* pixels) {
    constexpr int kBytes = kChannels * kAtOnce, kFineBits = 7;
    // Always reads kAtOnce + kBeside pixels from each of four rows, however few are wanted, so the
    // image behind the corner must be that much wider.
    int16_t levels[4][kBytes + kChannels * kBeside], right[kBytes], down[kBytes];
    for (int row = 0; row < 4; row++)
        for (int i = 0; i < kBytes + kChannels * kBeside; i++)
            levels[row][i] = static_cast<int16_t>(corner[row * stride + i] << kFineBits);
    for (int i = 0; i < kAtOnce; i++)
        for (int c = 0; c < kChannels; c++) {
            // Only the part of a pixel is used here; the caller has put the whole pixels into the
            // corner. Every channel of a pixel gets the same one.
            right[kChannels * i + c] = static_cast<int16_t>(distances.right[i] & (kWholePixel - 1));
            down[kChannels * i + c] = static_cast<int16_t>(distances.down[i] & (kWholePixel - 1));
        }
    for (int i = 0; i < kBytes; i++) {
        const Weights across = Weigh(right[i]), along = Weigh(down[i]);
        const auto read = [&](int row, int16_t weight) {
            const int16_t* level = &levels[row][i];
            const int16_t sum = Times(level[0], across.first) + Times(level[kChannels], across.second) +
                                Times(level[2 * kChannels], across.third) +
                                Times(level[3 * kChannels], across.fourth);
            return Times(sum, weight);
        };
        // White runs from 32640 to 16320 across and to 8160 down; adding 16 and shifting by 5
        // gives 255 again.
        const int level =
            read(0, along.first) + read(1, along.second) + read(2, along.third) + read(3, along.fourth);
        // Two products have halved it twice.
        const int rounded = (level + (1 << (kFineBits - 3))) >> (kFineBits - 2);
        // The negative weights can overshoot beside a sharp edge, so the result has to be clamped.
        pixels[i] = static_cast<uint8_t>(rounded < 0 ? 0 : rounded > 255 ? 255 : rounded);
    }
}

// One of the pictures as it was.
class Source {
public:
    Source(const Layer& from, const RECT& part)
        : mask_(from.mask), part_(Intersect(part, from.Place())), corners_(WidthOf(part_), HeightOf(part_)) {
        // What is drawn at once may end beyond a row.
        image_.Create(WidthOf(part_) + kAtOnce + kBeside, HeightOf(part_));
        // The same part in the layer's own coordinates, which its mask is read by.
        const RECT held = Moved(part_, -from.Place().left, -from.Place().top);
        ForRows(0, HeightOf(part_), [&](int y) {
            std::copy_n(from.Pixel(part_.left, part_.top + y), kChannels * WidthOf(part_), image_.Row(y));
            if (y + kBeside >= HeightOf(part_))
                return;
            const uint8_t* row = mask_.Row(held.top + y);
            ForEachRun(row, held.left, held.right, [&](int above, int aboveEnd) {
                ForEachRun(row + kBeside * mask_.Stride(), above, aboveEnd, [&](int first, int last) {
                    // A corner needs three more pixels to its right: a run from 10 up to 20 has
                    // corners from 10 up to 17, the last of which reads 16 to 19.
                    SetRun(corners_.Row(y), first - held.left, last - kBeside - held.left);
                });
            });
        });
    }

    // All pixels of a row from one on up to another.
    bool Covers(int first, int last, int y) const {
        const RECT& held = mask_.place;
        // The bounds come first, since the mask may have no such row and the copy holds nothing
        // outside the part.
        return first >= part_.left && last <= part_.right && y >= part_.top && y < part_.bottom &&
               FindPixel(mask_.Row(y - held.top), first - held.left, last - held.left, false) ==
                   last - held.left;
    }
    // Draws as many pixels of a row as can be at once. Gives how many: none where the picture shows nothing.
    int Read(int x, int y, int most, const Distances& distances, uint8_t* pixels) const {
        const int right = WholePixels(distances.right[0]), down = WholePixels(distances.down[0]);
        // The four pixels begin one before the pixel that the place lies beyond. From x = 10 with
        // a distance of 2.3, they are 11 to 14, and the place lies 0.3 beyond 12.
        const int left = x + right - 1 - part_.left, top = y + down - 1 - part_.top;
        if (left < 0 || left >= corners_.Width() || top < 0 || top >= corners_.Height() ||
            !corners_.Get(left, top))
            return ReadNearest(x, y, distances, pixels);
        int count = 1;
        // Draw steps one source pixel for each pixel drawn, so a run has to end where the whole
        // pixels of the distance change.
        while (count < most && WholePixels(distances.right[count]) == right &&
               WholePixels(distances.down[count]) == down)
            count++;
        // Ends the run at the first corner that isn't covered. The one at the start is, so at
        // least one pixel remains.
        count = FindPixel(corners_.Row(top), left, std::min(left + count, corners_.Width()), false) - left;
        // Draw fills all kAtOnce pixels, and those past count may belong to another run or lie
        // outside the layer.
        uint8_t drawn[kChannels * kAtOnce];
        Draw(image_.Row(top) + kChannels * left, image_.Stride(), distances, drawn);
        std::copy_n(drawn, kChannels * count, pixels);
        return count;
    }

private:
    // At its edge.
    int ReadNearest(int x, int y, const Distances& distances, uint8_t* pixel) const {
        // Adding half a pixel before rounding down finds the nearest one: -0.6 becomes -1. Where
        // that isn't covered, the pixel is left alone and 0 tells the caller.
        x += WholePixels(distances.right[0] + kWholePixel / 2);
        y += WholePixels(distances.down[0] + kWholePixel / 2);
        if (!Covers(x, x + 1, y))
            return 0;
        std::copy_n(image_.Row(y - part_.top) + kChannels * (x - part_.left), kChannels, pixel);
        return 1;
    }

    const CoverageMask& mask_;
    const RECT part_;
    CImage image_;
    CoverageMask corners_; // of four by four pixels that it covers
};

} // namespace

int ShiftCell(int longerSide) {
    constexpr int kCells = 800;
    // Rounds to the nearest: 1199 gives 1, 1200 gives 2 and 2000 gives 3. Below 400 it would be 0,
    // which ReadCells would divide by.
    return std::max((longerSide + kCells / 2) / kCells, 1);
}

int FarthestMove(const std::vector<SeamShift>& shifts, int cell, const SeamRows& rows) {
    const int size = kRowsPerWindow * cell;
    int farthest = kBeside;
    for (int i = 0; i < static_cast<int>(shifts.size()); i++) {
        const float shift = std::max(std::abs(shifts[i].column), std::abs(shifts[i].row));
        // In pixels, with room for those a place is read from: 2.5 cells of 4 pixels give 10 + 3 =
        // 13.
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
            // A cell counts for a picture only when all its pixels are covered. If just one
            // picture has it, both planes get the same grey and show no difference; if neither
            // has, both get 0.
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
    // Takes the seam at the middle row of each cell: with cells of 4, rows 2, 6, 10 and so on, and
    // column 90 becomes cell 22.
    for (size_t row = cell / 2; row < seam.columns.size(); row += cell)
        columns.push_back(seam.columns[row] / cell);
    return FollowShifts(cells, columns);
}

// Redraws only what lies in the part and near enough to the seam to move. A larger seen keeps more
// pixels beyond the seam up to date.
void LineUp(const SeamCourse& seam, int cell, const std::vector<SeamShift>& shifts, int seen,
            const RECT& part, Layer& a, Layer& b) {
    const std::vector<Move> moves = MovesAlong(seam, shifts, cell);
    const RECT drawn = Intersect(part, PartThatMoves(seam, moves, kRestsAt * cell));
    if (IsEmpty(drawn))
        return;
    const RECT rows = seam.Turn(drawn);
    const int around = FarthestMove(shifts, cell, {rows.top, rows.bottom});
    // Pixels just outside what is drawn are read too, as far as the largest move of these rows
    // reaches.
    const RECT read = Intersect(seam.overlap, Inflated(drawn, around, around));
    // Both copies must be made before the first pixel is drawn, as either picture may be read for
    // the other.
    const Source fromA(a, read), fromB(b, read);
    std::vector<Slide> slides = SlidesAlong(seam, moves, kRestsAt * cell);
    // Measure looks at kAtOnce slides even near the last row. The added ones are zero and give no
    // move.
    slides.resize(slides.size() + kAtOnce);
    const auto measure = [&](int x, int y, bool ofSecond) {
        const SeamWalk at = seam.From(x, y);
        Distances distances;
        (seam.sideBySide ? Measure<0> : Measure<1>)(&slides[at.row], at.column, ofSecond, distances);
        return distances;
    };
    // Beyond the seam a picture is hidden by the other.
    const auto isHidden = [&](const Source& other, bool isSecond, int x, int last, int y) {
        const SeamWalk from = seam.From(x, y), to = seam.From(last - 1, y);
        // Checks the pixel nearest the seam in every row of the run. With the seam at 90 and seen
        // at 20, the first picture is hidden from column 111 on, provided that the other covers
        // the whole run.
        for (int row = from.row; row <= to.row; row++)
            if ((isSecond ? seam.columns[row] - to.column : from.column - seam.columns[row]) <= seen)
                return false;
        return other.Covers(x, last, y);
    };
    const auto draw = [&](const Source& own, const Source& other, bool isSecond, int y, Layer& layer) {
        const RECT& held = layer.Place();
        if (y < held.top || y >= held.bottom)
            return;
        ForEachRun(layer.mask.Row(y - held.top), std::max(drawn.left, held.left) - held.left,
                   std::min(drawn.right, held.right) - held.left, [&](int first, int last) {
                       for (int x = first + held.left; x < last + held.left;) {
                           int count = std::min(last + held.left - x, kAtOnce);
                           if (!isHidden(other, isSecond, x, x + count, y)) {
                               uint8_t* pixel = layer.Pixel(x, y);
                               // May draw fewer pixels than asked for; the loop then goes on from
                               // there with distances measured anew.
                               count = own.Read(x, y, count, measure(x, y, isSecond), pixel);
                               // Both show the same there: one can stand in where the other ends.
                               if (count == 0 && other.Covers(x, x + 1, y))
                                   other.Read(x, y, 1, measure(x, y, !isSecond), pixel);
                           }
                           // Where neither picture had anything to read, the pixel stays as it
                           // was, and the step of one keeps the loop from standing still.
                           x += std::max(count, 1);
                       }
                   });
    };
    // Each row writes only to itself and reads only from the copies, so the order of the rows
    // doesn't matter.
    ForRows(drawn.top, drawn.bottom, [&](int y) {
        draw(fromA, fromB, false, y, a);
        draw(fromB, fromA, true, y, b);
    });
}
