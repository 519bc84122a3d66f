/*
 * Computes a mountain lake from noise: the height of the ground, the light that comes from ground
 * and sky, and the places and colours of trees. Distances are measured from x = z = 0, and heading
 * 0 runs along z. GroundLight gets the slope from neighbouring heights, picks the near or the far
 * surface, and adds sun, skylight and haze; Plant lights a tree in much the same way.
 */
#include "app/sample/landscape.h"

namespace {

// Towards the sun, which stands low on the left behind the camera.
constexpr float kSunX = -0.84f, kSunY = 0.40f, kSunZ = -0.36f;
constexpr Light kSunlight = {2.5f, 2.0f, 1.4f}, kSkylight = {0.30f, 0.42f, 0.62f};
constexpr Light kHaze = {0.36f, 0.50f, 0.74f};
constexpr float kHazeDepth = 21000;

constexpr Light kMeadow = {0.085f, 0.135f, 0.02f}, kDryGrass = {0.20f, 0.18f, 0.045f};
constexpr Light kDarkRock = {0.075f, 0.065f, 0.06f}, kPaleRock = {0.23f, 0.19f, 0.155f};
constexpr Light kSnow = {0.62f, 0.63f, 0.66f}, kShingle = {0.24f, 0.21f, 0.16f};
constexpr Light kSpruce = {0.022f, 0.055f, 0.02f}, kLarch = {0.20f, 0.135f, 0.02f};
constexpr float kTreeLine = 330, kSnowLine = 800;

constexpr int kFineOctaves = 10, kShadowOctaves = 5;

// `octaves` has to be more than 3, as the hills take three fewer. x and z must not both be 0,
// since x / distance has no value there.
float Height(float x, float z, int octaves) {
    const float distance = std::sqrt(x * x + z * z);
    if (distance < kNearShore) {
        // The near shore reaches 13 straight ahead and 55 at the sides. Without the bumps it falls
        // from 4.6 at the centre to 0 there.
        const float reach = 13 + 42 * std::pow(x / distance, 4.f);
        return 4.6f * (1 - distance / reach) + 1.6f * (Billows(x / 5, z / 5, 7) - 0.5f);
    }
    // The lake is long and narrow: its shore comes closer at the sides.
    const float out = std::sqrt(4.5f * x * x + z * z) * (0.6f + 0.8f * Billows(x / 520 + 3, z / 520, 4));
    const float hills = Ease(700, 2600, out) * 260 * Billows(x / 900 + 11, z / 900, octaves - 3);
    // Crosses 0 where `out` is 800. At the sides x counts 2.12 times, so that is about 377 away
    // instead of 800, before the noise shifts it.
    const float banks = std::clamp((out - 800) * 0.03f, -3.f, 9.f);
    const float rise = Ease(1500, 6000, distance) * (1 - Ease(8000, 12000, distance));
    return banks + hills + (rise > 0 ? rise * 1750 * Ridges(x / 3300 + 7.3f, z / 3300 + 2.1f, octaves) : 0);
}

// How much of the sun gets past the mountains.
float Sunshine(float x, float y, float z) {
    float share = 1;
    // At most eleven steps towards the sun, from 60 to about 3460 away. The clearance is divided
    // by the way, so the edge of a shadow is equally soft in angle whether the mountain is near or
    // far. The step with the least clearance for its way decides.
    for (float way = 60; way < 4000 && share > 0; way *= 1.5f) {
        const float clearance = y + way * kSunY - Height(x + way * kSunX, z + way * kSunZ, kShadowOctaves);
        share = std::min(share, Ease(-0.06f, 0.10f, clearance / way));
    }
    return share;
}

Light ThroughHaze(Light light, float distance) {
    return Mix(kHaze, light, std::exp(-distance / kHazeDepth));
}

float Woods(float x, float y, float z) {
    return Ease(0.40f, 0.50f, Billows(x / 260, z / 260 + 40, 4)) * Ease(1, 3, y) *
           (1 - Ease(kTreeLine / 2, kTreeLine, y));
}

Light NearGround(float x, float y, float z) {
    const Light grass = Mix(kMeadow, kDryGrass, Ease(0.35f, 0.75f, Billows(x * 0.8f, z * 0.8f, 4)));
    const Light shingle = kShingle * (0.3f + 1.2f * Noise(x * 9, z * 9));
    return Mix(shingle, grass * (0.35f + 1.3f * Billows(x * 14, z * 14, 3)), Ease(0.2f, 0.7f, y));
}

// `level` is 1 on flat ground and 0 on a wall.
Light FarGround(float x, float y, float z, float level) {
    const float patches = Billows(x / 170, z / 170, 6) - 0.5f;
    const Light grass = Mix(Mix(kMeadow, kDryGrass, Ease(-0.2f, 0.3f, patches)), kSpruce, Woods(x, y, z));
    const Light rock = Mix(kDarkRock, kPaleRock, Billows((x + z) / 300, y / 28 + 6 * patches, 4));
    // The first pair of bounds runs backwards: a level of 0.68 or less is bare, one of 0.80 or
    // more is not.
    const float bare = std::max(Ease(0.80f, 0.68f, level), Ease(420, 700, y + 600 * patches));
    // Flat ground holds snow further down. Where `patches` is 0, the middle of the border lies at
    // 380 for level 1, at 800 for level 0.72 and at 1130 for level 0.5.
    const float snow = Ease(-50, 50, y + 900 * patches + 1500 * (level - 0.72f) - kSnowLine);
    return Mix(kShingle, Mix(Mix(grass, rock, bare), kSnow, snow), Ease(0.4f, 1.2f, y));
}

Tree Plant(float x, float z, float height, int seed) {
    const float foot = GroundHeight(x, z), distance = std::sqrt(x * x + z * z);
    const bool isLarch = Chance(seed, 3) < Ease(0.45f, 0.8f, Noise(x / 130, z / 130)) * 0.7f + 0.04f;
    const Light needles = (isLarch ? kLarch : kSpruce) * (0.7f + 0.8f * Chance(seed, 4));
    const Light sun = kSunlight * (distance < kNearShore ? 1 : Sunshine(x, foot + height, z));
    return {x,
            z,
            foot,
            height,
            ThroughHaze(needles * (sun + kSkylight), distance),
            ThroughHaze(needles * kSkylight * 0.7f, distance)};
}

} // namespace

float GroundHeight(float x, float z) {
    return Height(x, z, kFineOctaves);
}

Light GroundLight(float x, float z) {
    const float distance = std::sqrt(x * x + z * z), step = distance / 1000;
    const float y = GroundHeight(x, z);
    const float slopeX = (GroundHeight(x + step, z) - y) / step,
                slopeZ = (GroundHeight(x, z + step) - y) / step;
    const float level = 1 / std::sqrt(1 + slopeX * slopeX + slopeZ * slopeZ);
    // The ground's normal is (-slopeX, 1, -slopeZ) * level. Its product with the direction of the
    // sun gives 0.40 on flat ground, and slopes turned away are cut off at 0.
    const float facing = std::max(0.f, (kSunY - slopeX * kSunX - slopeZ * kSunZ) * level);
    const bool isNear = distance < kNearShore;
    const Light sun = kSunlight * (isNear || facing == 0 ? facing : facing * Sunshine(x, y, z));
    const Light ground = isNear ? NearGround(x, y, z) : FarGround(x, y, z, level);
    return ThroughHaze(ground * (sun + kSkylight * (0.4f + 0.6f * level)), distance);
}

Light SkyLight(float heading, float elevation) {
    constexpr Light kLow = {0.80f, 0.78f, 0.76f}, kMiddle = {0.27f, 0.47f, 0.84f},
                    kHigh = {0.08f, 0.22f, 0.62f};
    constexpr Light kCloudTop = {1.5f, 1.35f, 1.15f}, kCloudBase = {0.46f, 0.50f, 0.64f};
    const Light clear =
        Mix(Mix(kLow, kMiddle, Ease(-0.08f, 0.28f, elevation)), kHigh, Ease(0.15f, 0.7f, elevation));
    // Clouds are looked up on a flat layer overhead: 0 straight up and 1.3 / 0.16, about 8.1, at
    // the horizon, where the 0.16 keeps the division finite.
    const float away = 1.3f * std::cos(elevation) / (std::sin(elevation) + 0.16f);
    const float x = away * std::sin(heading) + 20, z = away * std::cos(heading) + 9;
    const float cloud = Billows(x, z, 7);
    // Where the cloud is thinner a little way towards the sun, this spot is on the lit side.
    const float lit = Ease(-0.09f, 0.07f, cloud - Billows(x + 0.12f * kSunX, z + 0.12f * kSunZ, 5));
    return Mix(clear, Mix(kCloudBase, kCloudTop, lit), Ease(0.53f, 0.70f, cloud) * Ease(0, 0.12f, elevation));
}

std::vector<Tree> PlantTrees(float spread) {
    constexpr int kTries = 260000;
    constexpr float kNearest = 250, kFurthest = 3600;
    std::vector<Tree> trees;
    for (int i = 0; i < kTries; i++) {
        const float heading = (2 * Chance(i, 0) - 1) * spread;
        // The power pushes the tries outwards: a chance of 0.5 becomes 0.574 and a distance of
        // about 2174.
        const float distance = kNearest + (kFurthest - kNearest) * std::pow(Chance(i, 1), 0.8f);
        const float x = distance * std::sin(heading), z = distance * std::cos(heading);
        // The coarse height is enough to choose a place, and cheaper over so many tries; Plant
        // takes the fine one for the foot of the tree.
        if (Chance(i, 2) < Woods(x, Height(x, z, kShadowOctaves), z) * 0.8f)
            trees.push_back(Plant(x, z, 11 + 15 * Chance(i, 5), i));
    }
    // A few on the near shore frame the view.
    constexpr float kNearTrees[][3] = {
        {-33, 9, 13}, {-29, 13.5f, 9}, {-36, 15, 7}, {34, 10, 14}, {30, 14.5f, 7.5f}};
    for (const auto& [x, z, height] : kNearTrees)
        trees.push_back(Plant(x, z, height, int(trees.size())));
    return trees;
}
