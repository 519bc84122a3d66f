#include "stitch/blend/seam_light.h"

#include "platform/vector_code.h"
#include "stitch/blend/seam_view.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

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

float Compare(const LightSums& sums, int channel) {
    const auto level = [&](int sum) { return static_cast<float>(sum + kBase * sums.pixels); };
    return std::log(level(sums.b[channel]) / level(sums.a[channel]));
}

// As logarithms, which can be averaged. False where the pictures show different things, or nothing.
bool FindRatio(const LightBlock& block, Ratio& ratio) {
    constexpr float kSame = 0.1f; // light is alike on both sides of a seam
    if (block[0].pixels == 0 || block[1].pixels == 0)
        return false;
    for (int c = 0; c < kChannels; c++) {
        const float left = Compare(block[0], c), right = Compare(block[1], c);
        if (std::abs(left - right) > kSame)
            return false;
        ratio[c] = (left + right) / 2;
    }
    return true;
}

std::vector<Ratio> Smooth(const std::vector<LightBlock>& blocks) {
    const int count = static_cast<int>(blocks.size());
    std::vector<Ratio> smooth(count);
    std::vector<float> weights(count);
    for (int i = 0; i < count; i++) {
        Ratio ratio;
        if (!FindRatio(blocks[i], ratio))
            continue;
        for (int k = std::max(i - kNeighbours + 1, 0); k < std::min(i + kNeighbours, count); k++) {
            const float weight = static_cast<float>(kNeighbours - std::abs(k - i));
            weights[k] += weight;
            for (int c = 0; c < kChannels; c++)
                smooth[k][c] += weight * ratio[c];
        }
    }
    for (int i = 0; i < count; i++)
        for (float& ratio : smooth[i])
            ratio /= std::max(weights[i], 1.0f);
    return smooth;
}

Ratio LightInRow(const std::vector<Ratio>& blocks, int blockSize, int row) {
    const BetweenBlocks between(row, blockSize, blocks.size());
    Ratio light;
    for (int c = 0; c < kChannels; c++)
        light[c] = std::exp(std::lerp(blocks[between.first][c], blocks[between.next][c], between.share));
    return light;
}

using Shades = std::array<float, kLitAtOnce * kChannels>;

VECTOR_CODE void Shade(uint8_t* bytes, int times, float* light, const float* step) {
    for (; times > 0; times--, bytes += kLitAtOnce * kChannels)
        for (int i = 0; i < kLitAtOnce * kChannels; i++) {
            const int lit = static_cast<int>(static_cast<float>(bytes[i] + kBase) * light[i] + 0.5f) - kBase;
            bytes[i] = static_cast<uint8_t>(lit < 0 ? 0 : lit > 255 ? 255 : lit);
            light[i] += step[i];
        }
}

// Changes the light of a picture across the seam, from one ratio to another, as far as it is held.
void Fade(const SeamView& view, int row, const SeamRows& lit, const Ratio& first, const Ratio& last) {
    const RECT& held = view.Held();
    if (row < held.top || row >= held.bottom)
        return;
    Shades light, step;
    for (int i = 0; i < kLitAtOnce * kChannels; i++) {
        const int c = i % kChannels;
        const float each = (last[c] - first[c]) / static_cast<float>(lit.last - lit.first + 1);
        light[i] = first[c] + static_cast<float>(i / kChannels + 1) * each;
        step[i] = kLitAtOnce * each;
    }
    int column = lit.first;
    for (; column < held.left; column += kLitAtOnce)
        std::ranges::transform(light, step, light.begin(), std::plus());
    int pixels = std::min<int>(lit.last, held.right) - column;
    if (pixels <= 0)
        return;
    uint8_t* pixel = view.Pixel(row, column);
    const ptrdiff_t next = view.NextColumn();
    if (next == kChannels) {
        Shade(pixel, pixels / kLitAtOnce, light.data(), step.data());
        pixel += pixels / kLitAtOnce * kLitAtOnce * next;
        pixels %= kLitAtOnce;
    }
    for (; pixels > 0; pixels -= kLitAtOnce, pixel += kLitAtOnce * next) {
        const int count = std::min(pixels, kLitAtOnce);
        std::array<uint8_t, kLitAtOnce * kChannels> bytes{};
        for (int i = 0; i < count; i++)
            std::copy_n(pixel + i * next, kChannels, &bytes[i * kChannels]);
        Shade(bytes.data(), 1, light.data(), step.data());
        for (int i = 0; i < count; i++)
            std::copy_n(&bytes[i * kChannels], kChannels, pixel + i * next);
    }
}

// Where both pictures are, nearest to the seam.
int FindMeeting(const SeamPair& pair, int row, int seam) {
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
    return Smooth(blocks);
}

void ShareLight(const SeamCourse& seam, int width, const std::vector<SharedColumns>& shared,
                const std::vector<LightRatio>& light, Layer& a, Layer& b) {
    const int size = LightBlockSize(seam.Columns());
    const SeamView viewA(seam, a), viewB(seam, b);
    const RECT held = Intersect(seam.Turn(seam.overlap), Unite(viewA.Held(), viewB.Held()));
    ForRows(held.top, held.bottom, [&](int row) {
        const int middle = shared[row].MiddleAt(seam.columns[row]);
        const SeamRows lit{std::max(middle - width, shared[row].first),
                           std::min(middle + width, shared[row].last)};
        if (lit.IsEmpty())
            return;
        const Ratio ratio = LightInRow(light, size, row), own{1, 1, 1};
        Fade(viewA, row, lit, own, ratio);
        Fade(viewB, row, lit, {1 / ratio[0], 1 / ratio[1], 1 / ratio[2]}, own);
    });
}
