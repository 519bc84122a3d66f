/*
 * Paints the landscape into two layers, one from the eye's height and one from as far below the
 * water, and answers lookups from the first. Ground and sky come first, because trees are tested
 * against their distances; water comes last, because it copies from the finished mirrored layer.
 * Columns are stored one after another, so threads that paint different columns never write the
 * same sample.
 */
#include "app/sample/strip.h"

#include "platform/parallel.h"

namespace {

// Steps grow with distance, by 0.3 percent each, so some 2700 of them lead from 3 to 10000 metres.
constexpr float kNearest = 3, kFurthest = 10000, kStride = 1.003f;
constexpr float kSky = 2 * kFurthest;
// PaintWater knows the lake by its negative red, so no real light may have one.
constexpr Light kWater = {-1, 0, 0}; // marks the lake until its mirror image is known
constexpr Light kDeepWater = {0.008f, 0.055f, 0.075f};

} // namespace

Strip::Strip(float spread, float below, float above, float pixelsPerRadian)
    : spread_(spread), below_(below), scale_(pixelsPerRadian), width_(int(2 * spread * scale_)),
      height_(int((below + above) * scale_)) {
    for (Layer* layer : {&seen_, &mirrored_}) {
        layer->light.resize(Index(width_, 0));
        layer->distance.assign(Index(width_, 0), kSky);
    }
    ParallelFor(width_, [&](int column) { PaintColumn(column); });
    // One after another on this thread, since neighbouring trees can share columns.
    for (const Tree& tree : PlantTrees(spread)) {
        PaintTree(tree, kEyeHeight, seen_);
        if (std::hypot(tree.x, tree.z) > kNearShore)
            PaintTree(tree, -kEyeHeight, mirrored_);
    }
    ParallelFor(width_, [&](int column) { PaintWater(column); });
}

// Walks away from the camera; whatever rises above all nearer ground fills the next rows.
void Strip::PaintColumn(int column) {
    const float heading = Heading(column), x = std::sin(heading), z = std::cos(heading);
    struct Walk {
        Layer& layer;
        float eye, from;
        int row;
        float lastTop = 0;
    } walks[] = {{seen_, kEyeHeight, kNearest, 0}, {mirrored_, -kEyeHeight, kNearShore, int(Row(0, 1))}};
    for (float distance = kNearest; distance < kFurthest; distance *= kStride) {
        const float ground = GroundHeight(distance * x, distance * z);
        for (Walk& walk : walks) {
            const bool isWater = ground <= 0;
            // Seen from below, the water's surface would rise above the horizon and cover the far
            // shore, so the mirrored walk passes over it.
            if (distance < walk.from || (isWater && walk.eye < 0))
                continue;
            const float top = Row(std::max(ground, 0.f) - walk.eye, distance);
            for (; walk.row < top && walk.row < height_; walk.row++) {
                // Rows within one step get distances in between, or slopes would show bands. If
                // the top rises from 100 to 104, row 102 goes back half a step, to 0.9985 of the
                // distance.
                const float back = std::min((top - walk.row) / std::max(top - walk.lastTop, 0.01f), 1.f);
                const float at = distance * (1 - back * (kStride - 1));
                walk.layer.light[Index(column, walk.row)] = isWater ? kWater : GroundLight(at * x, at * z);
                walk.layer.distance[Index(column, walk.row)] = at;
            }
            walk.lastTop = top;
        }
    }
    for (int row = std::min(walks[0].row, walks[1].row); row < height_; row++) {
        const Light sky = SkyLight(heading, Elevation(row));
        for (const Walk& walk : walks)
            if (row >= walk.row)
                walk.layer.light[Index(column, row)] = sky;
    }
}

// A ragged cone of drooping branches, lit from the left.
void Strip::PaintTree(const Tree& tree, float eye, Layer& layer) const {
    const float distance = std::hypot(tree.x, tree.z);
    const float middle = (std::atan2(tree.x, tree.z) + spread_) * scale_;
    const float foot = Row(tree.foot - eye, distance), top = Row(tree.foot + tree.height - eye, distance);
    const float tall = top - foot, wide = 0.24f * tall, seed = tree.x + tree.z;
    for (int column = std::max(int(middle - wide), 0); column < std::min<float>(middle + wide, width_);
         column++)
        for (int row = std::max(int(foot), 0); row < std::min<float>(top, height_); row++) {
            // The 3 percent let a tree stand out from the ground around its foot. Painted samples
            // store the same shortened distance, so of two trees the nearer wins in either order.
            if (layer.distance[Index(column, row)] < distance * 0.97f)
                continue;
            const float up = (row - foot) / tall, side = (column - middle) / wide;
            const float twigs = 0.3f * (Noise(side * 34, up * 110 + std::abs(side) * 14) - 0.5f);
            const float branches = Billows(side * 5 + seed, up * 34 + std::abs(side) * 5, 3) + twigs;
            const bool isTrunk = up < 0.3f && std::abs(side) < 0.05f;
            const bool isCrown =
                std::abs(side) < (1 - up) * Ease(0.04f, 0.12f, up) * (2.4f * branches - 0.45f);
            if (!isCrown && !isTrunk)
                continue;
            // The divisor narrows with the cone, so the shade follows its side; 1.05 keeps it
            // above zero at the tip.
            const float lit = Ease(0.25f, 0.95f, branches - 0.4f * side / (1.05f - up));
            layer.light[Index(column, row)] = Mix(tree.shaded, tree.lit, isCrown ? lit : 0);
            layer.distance[Index(column, row)] = distance * 0.97f;
        }
}

void Strip::PaintWater(int column) {
    const float heading = Heading(column);
    for (int row = 0; row < height_; row++) {
        Light& light = seen_.light[Index(column, row)];
        if (light.red >= 0)
            continue;
        const float distance = seen_.distance[Index(column, row)], down = -Elevation(row);
        const float x = distance * std::sin(heading), z = distance * std::cos(heading);
        const float breeze = 0.3f + Ease(0.5f, 0.7f, Billows(x / 60, z / 25, 3));
        // Swings by less than a quarter of `down`, so the mirrored ray stays above the horizon and
        // the far water lies calm.
        const float ripple =
            (Billows(x * 0.7f, z * 1.1f, 3) - 0.5f) * breeze * std::min(0.35f * down, 0.035f);
        // Water 0.1 radians below the horizon shows what the mirrored layer has 0.1 above it, give
        // or take the ripple.
        const int mirrorRow = std::clamp(int((down + ripple + below_) * scale_), int(Row(0, 1)), height_ - 1);
        // The water's own colour takes 15 percent at the horizon and 70 from 0.35 radians down,
        // where one looks into it more steeply.
        light = Mix(mirrored_.light[Index(column, mirrorRow)] * Light{0.72f, 0.86f, 0.88f}, kDeepWater,
                    0.15f + 0.55f * Ease(0, 0.35f, down));
    }
}

Light Strip::At(float heading, float elevation) const {
    // The odd 1.01 keeps int(x) at most width_ - 2, so the column to the right exists; the same
    // goes for the row above.
    const float x = std::clamp((heading + spread_) * scale_, 0.f, width_ - 1.01f);
    const float y = std::clamp((elevation + below_) * scale_, 0.f, height_ - 1.01f);
    const Light* left = &seen_.light[Index(int(x), int(y))];
    const Light* right = left + height_;
    return Mix(Mix(left[0], left[1], y - int(y)), Mix(right[0], right[1], y - int(y)), x - int(x));
}
