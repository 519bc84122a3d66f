// A lake between wooded hills and high mountains, in the late afternoon. Lengths are metres: x runs to the
// right, z ahead, heights count from the water, and the camera stands on the near shore at x = z = 0.
#pragma once

#include "app/sample/shading.h"

#include <vector>

constexpr float kEyeHeight = 7;
constexpr float kNearShore = 80; // no land of the camera's side lies further away

struct Tree {
    float x, z, foot, height;
    Light lit, shaded;
};

float GroundHeight(float x, float z);
// As the camera sees it, through the haze.
Light GroundLight(float x, float z);
// Directions are in radians: to the right of ahead, and upwards.
Light SkyLight(float heading, float elevation);
// Those that stand within so many radians to either side.
std::vector<Tree> PlantTrees(float spread);
