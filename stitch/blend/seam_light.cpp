/*
 * Finds how much brighter one picture is than the other along their seam, and fades both into each
 * other's light around it. FindShared tells which columns of each row can be compared,
 * CompareLight sums these up in blocks and smooths their ratios, and ShareLight turns the ratios
 * into factors for the pixels. Both of the latter take the block size from the seam's columns, so
 * the light must come from a seam with as many. ShareLight changes the layers in place; measuring
 * them afterwards gives other ratios.
 */
#include "stitch/blend/seam_light.h"

#include "platform/vector_code.h"
#include "stitch/blend/seam_view.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using Ratio = LightRatio;

// What a block tells is smoothed over those around it; one so far away doesn't matter any more.
constexpr int kNeighbours = 7;

// Noise in the dark would count for much if light were compared from 0 on.
constexpr int kBase = 16;

void Add(const uint8_t* a, const uint8_t* b, LightSums& sums) {
    sums.pixels++;
    for (int c = 0; c < kChannels; c++) {
        sums.a[c] += a[c];
        sums.b[c] += b[c];
    }
}

// Above 0 where the second picture is brighter: means of 84 and 184 give log(200 / 100), about
// 0.69. Means of 2 and 4 give only 0.11. Without pixels this would be 0 / 0, so FindRatio looks
// for them first.
float Compare(const LightSums& sums, int channel) {
    const auto level = [&](int sum) { return static_cast<float>(sum + kBase * sums.pixels); };
    return std::log(level(sums.b[channel]) / level(sums.a[channel]));
}

// As logarithms, which can be averaged. False where the pictures show different things, or nothing.
bool FindRatio(const LightBlock& block, Ratio& ratio) {
    constexpr float kSame = 0.1f; // light is alike on both sides of a seam
    // What differs more, or so much from colour to colour, is a thing that only one picture shows.
    constexpr float kMost = 0.9f, kMostTint = 0.5f;
    if (block[0].pixels == 0 || block[1].pixels == 0)
        return false;
    for (int c = 0; c < kChannels; c++) {
        const float left = Compare(block[0], c), right = Compare(block[1], c);
        // A thing that only one picture shows mostly lies on one side of the seam and shifts that
        // side alone. The ratio may be half written by now; Smooth skips it then.
        if (std::abs(left - right) > kSame)
            return false;
        ratio[c] = (left + right) / 2;
    }
    const auto [lowest, highest] = std::ranges::minmax(ratio);
    return highest - lowest <= kMostTint && std::max(highest, -lowest) <= kMost;
}

std::vector<Ratio> Smooth(const std::vector<LightBlock>& blocks) {
    // As much as one block beside it tells. Where less is known, light changes less.
    constexpr float kEnough = kNeighbours - 1;
    const int count = static_cast<int>(blocks.size());
    std::vector<Ratio> smooth(count);
    std::vector<float> weights(count);
    for (int i = 0; i < count; i++) {
        Ratio ratio;
        if (!FindRatio(blocks[i], ratio))
            continue;
        // A block counts 7 for itself, 6 for those beside it, and 1 for those six away. Blocks
        // without a ratio add nothing but still receive from others.
        for (int k = std::max(i - kNeighbours + 1, 0); k < std::min(i + kNeighbours, count); k++) {
            const float weight = static_cast<float>(kNeighbours - std::abs(k - i));
            weights[k] += weight;
            for (int c = 0; c < kChannels; c++)
                smooth[k][c] += weight * ratio[c];
        }
    }
    // If only one block tells something, say 0.6, it and those beside it get 0.6, the next ones
    // 0.5, then 0.4, down to 0.1. Farther off it stays 0, which is no change of light.
    for (int i = 0; i < count; i++)
        for (float& ratio : smooth[i])
            ratio /= std::max(weights[i], kEnough);
    return smooth;
}

// Needs at least one block. With blocks of 12 rows, row 12 takes 0.46 of the first and 0.54 of the
// second, so the light doesn't jump where blocks meet.
Ratio LightInRow(const std::vector<Ratio>& blocks, int blockSize, int row) {
    const BetweenBlocks between(row, blockSize, blocks.size());
    Ratio light;
    for (int c = 0; c < kChannels; c++)
        light[c] = std::exp(std::lerp(blocks[between.first][c], blocks[between.next][c], between.share));
    return light;
}

// How the light of a picture changes across the seam: in some columns it goes over from one ratio to another.
struct Fade {
    SeamRows lit;
    Ratio light, each; // at column 0, if it changed there too, and more of it in each next column

    Fade() = default;
    // The two ratios belong to the columns just outside the lit ones, so there is no step at
    // either end. From 1 to 2 over columns 10 to 13 gives 1.2, 1.4, 1.6 and 1.8.
    Fade(const SeamRows& lit, const Ratio& first, const Ratio& last) : lit(lit) {
        for (int c = 0; c < kChannels; c++) {
            each[c] = (last[c] - first[c]) / static_cast<float>(lit.last - lit.first + 1);
            light[c] = first[c] - static_cast<float>(lit.first - 1) * each[c];
        }
    }
};

// For the channels of some pixels side by side on the canvas, which may lie in columns behind the first
// one's.
constexpr int kAtOnce = 32;
struct Fades {
    std::array<float, kAtOnce * kChannels> behind, first, last, light, each;

    void Set(int pixel, int pixelBehind, const Fade& fade) {
        for (int c = 0; c < kChannels; c++) {
            const int i = pixel * kChannels + c;
            behind[i] = static_cast<float>(pixelBehind);
            first[i] = static_cast<float>(fade.lit.first);
            last[i] = static_cast<float>(fade.lit.last);
            light[i] = fade.light[c];
            each[i] = fade.each[c];
        }
    }
};

VECTOR_CODE void Shade(const Fades& fades, int column, int count, uint8_t* bytes) {
    for (int i = 0; i < count; i++) {
        const float at = static_cast<float>(column) + fades.behind[i];
        const float light = fades.light[i] + at * fades.each[i];
        // The same base as in Compare, or the ratio wouldn't fit: 84 in twice the light becomes
        // 184. The half rounds, and a factor of 1 leaves a byte as it was.
        const float level = static_cast<float>(bytes[i] + kBase) * light + (0.5f - kBase);
        const float lit = level < 0 ? 0 : level > 255 ? 255 : level;
        // Runs of kAtOnce pixels may go on behind the lit columns, and those must keep their
        // bytes.
        const bool isLit = (at >= fades.first[i]) & (at < fades.last[i]);
        bytes[i] = isLit ? static_cast<uint8_t>(static_cast<int>(lit)) : bytes[i];
    }
}

void Shade(const SeamPlace& place, const std::vector<Fade>& rows, Layer& layer) {
    const RECT held = Intersect(layer.Place(), place.overlap);
    ForPieces(held.top, held.bottom, kRowsPerPiece, nullptr, [&](int top, int bottom) {
        Fades fades;
        const auto shade = [&](int x, int y) {
            const int pixels = std::min(held.right - x, kAtOnce);
            Shade(fades, place.sideBySide ? x - place.overlap.left : y - place.overlap.top,
                  kChannels * pixels, layer.Pixel(x, y));
        };
        if (place.sideBySide)
            for (int y = top; y < bottom; y++) {
                const Fade& fade = rows[y - place.overlap.top];
                if (fade.lit.IsEmpty())
                    continue;
                // Here a run lies along one row: one fade for all its pixels, each a column
                // further.
                for (int i = 0; i < kAtOnce; i++)
                    fades.Set(i, i, fade);
                const int first = std::max<int>(place.overlap.left + fade.lit.first, held.left);
                const int last = std::min<int>(place.overlap.left + fade.lit.last, held.right);
                for (int x = first; x < last; x += kAtOnce)
                    shade(x, y);
            }
        else
            for (int x = held.left; x < held.right; x += kAtOnce) {
                // Here each pixel of a run lies in another row of the seam, but all in the same
                // column, so the fades hold all the way down. A row without light has an empty
                // range and stays as it is.
                for (int i = 0; i < std::min(held.right - x, kAtOnce); i++)
                    fades.Set(i, 0, rows[x + i - place.overlap.left]);
                for (int y = top; y < bottom; y++)
                    shade(x, y);
            }
    });
}

// Where both pictures are, nearest to the seam.
int FindMeeting(const SeamPair& pair, int row, int seam) {
    // Gives a border between columns, not a pixel: with 20 to 39 shared and the seam at 50, it is
    // 40. FindShared then walks from there to both sides.
    const int farthest = std::max(seam - pair.held.left, pair.held.right - seam);
    for (int off = 0; off < farthest; off++) {
        if (pair.Meet(row, seam + off))
            return seam + off;
        if (pair.Meet(row, seam - off - 1))
            return seam - off;
    }
    return seam;
}

} // namespace

int LightBlockSize(int overlapWidth) {
    constexpr int kSmallest = 12, kOfOverlap = 32;
    return std::max(kSmallest, overlapWidth / kOfOverlap);
}

// Rows that the pair doesn't hold stay empty, and so do those where the pictures never meet;
// MiddleAt then gives the seam itself.
std::vector<SharedColumns> FindShared(const SeamCourse& seam, const Layer& a, const Layer& b) {
    std::vector<SharedColumns> shared(seam.Rows());
    const SeamPair pair(seam, a, b);
    ForRows(pair.held.top, pair.held.bottom, [&](int row) {
        const int middle = FindMeeting(pair, row, seam.columns[row]);
        int first = middle, last = middle;
        while (pair.Meet(row, first - 1))
            first--;
        while (pair.Meet(row, last))
            last++;
        const bool takeTurns = (first == pair.held.left || !pair.b.Covers(row, first - 1)) &&
                               (last == pair.held.right || !pair.a.Covers(row, last));
        shared[row] = {first, last, takeTurns};
    });
    return shared;
}

std::vector<LightRatio> CompareLight(const SeamCourse& seam, const std::vector<SharedColumns>& shared,
                                     const Layer& a, const Layer& b, const SeamRows& rows,
                                     std::vector<LightBlock>& blocks) {
    const int size = LightBlockSize(seam.Columns());
    blocks.resize(DivideUp(seam.Rows(), size));
    const SeamPair pair(seam, a, b);
    // Blocks are measured anew as a whole: with 12 rows each, rows 30 to 49 take blocks 2 to 4.
    // The others keep their sums from before.
    ForRows(rows.first / size, static_cast<int>(DivideUp(rows.last, size)), 1, nullptr, [&](int i) {
        LightBlock block;
        for (int row = i * size; row < std::min((i + 1) * size, seam.Rows()); row++) {
            const int middle = shared[row].MiddleAt(seam.columns[row]);
            for (int column = middle - size; column < middle + size; column++)
                if (pair.Meet(row, column))
                    Add(pair.a.Pixel(row, column), pair.b.Pixel(row, column), block[column >= middle]);
        }
        blocks[i] = block;
    });
    // All of them, as a changed block also counts for those up to six away.
    return Smooth(blocks);
}

void ShareLight(const SeamCourse& seam, int width, const std::vector<SharedColumns>& shared,
                const std::vector<LightRatio>& light, Layer& a, Layer& b) {
    const int size = LightBlockSize(seam.Columns());
    const RECT held = seam.Turn(Intersect(seam.overlap, Unite(a.Place(), b.Place())));
    std::vector<Fade> ofA(seam.Rows()), ofB(seam.Rows());
    for (int row = held.top; row < held.bottom; row++) {
        const int middle = shared[row].MiddleAt(seam.columns[row]);
        const SeamRows lit{std::max(middle - width, shared[row].first),
                           std::min(middle + width, shared[row].last)};
        if (lit.IsEmpty())
            continue;
        const Ratio ratio = LightInRow(light, size, row), own{1, 1, 1};
        // Both pictures get the same light in every lit column, not just at the seam. If the
        // second is twice as bright, then halfway 100 times 1.5 and 200 times 0.75 both make 150.
        // At the left end the first picture keeps its own light, at the right end the second.
        ofA[row] = {lit, own, ratio};
        ofB[row] = {lit, {1 / ratio[0], 1 / ratio[1], 1 / ratio[2]}, own};
    }
    Shade(seam, ofA, a);
    Shade(seam, ofB, b);
}
