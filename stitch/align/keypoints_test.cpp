// Keypoints of picture regions: found again after a shift, a turn and a change of size, and not where the
// regions have nothing in common.
#include "stitch/align/gradients.h"
#include "stitch/align/lookalikes.h"
#include "stitch/session/host_callbacks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <numeric>
#include <random>
#include <tuple>
#include <utility>

namespace {

CImage Plain(int width, int height) {
    CImage picture;
    picture.Create(width, height);
    std::fill_n(picture.Pixels(), picture.PixelBytes(), uint8_t(90));
    return picture;
}

// A grey picture made of soft blobs, the same for the same seed. It is drawn through a mapping of its
// coordinates, so that one scene can be seen from several sides.
struct Scene {
    // The size is the sigma of the blob; the strength is what its centre adds to the grey value,
    // or takes away when negative.
    struct Blob {
        float x, y, size, strength;
    };
    std::vector<Blob> blobs;

    explicit Scene(uint32_t seed) {
        // The unsigned product wraps at 32 bits. The upper 24 bits become a number from 0 to below
        // 1, which a float holds exactly.
        auto next = [&] {
            seed = seed * 1664525u + 1013904223u;
            return float(seed >> 8) / float(1 << 24);
        };
        // Centres lie from -40 to 280, partly outside the pictures, so that a moved view has blobs
        // near its edges too. Strengths run from -80 to 80.
        for (int i = 0; i < 220; ++i)
            blobs.push_back({next() * 320 - 40, next() * 320 - 40, 2 + 5 * next(), 160 * next() - 80});
    }

    // The mapping takes a pixel of the view to its place in the scene, not the other way.
    template <class Mapping>
    CImage Draw(int width, int height, Mapping mapping) const {
        CImage picture = Plain(width, height);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const auto [sceneX, sceneY] = mapping(float(x), float(y));
                float value = 128;
                for (const Blob& blob : blobs) {
                    const float dx = sceneX - blob.x, dy = sceneY - blob.y;
                    const float distance = (dx * dx + dy * dy) / (2 * blob.size * blob.size);
                    // From 12 on even a strength of 80 adds less than 0.001, so the exponential is
                    // left out.
                    if (distance < 12)
                        value += blob.strength * std::exp(-distance);
                }
                std::fill_n(picture.Row(y) + 3 * x, 3, uint8_t(std::clamp(value, 0.0f, 255.0f)));
            }
        }
        return picture;
    }
};

constexpr float kPi = std::numbers::pi_v<float>;

std::pair<float, float> Same(float x, float y) {
    return {x, y};
}

SiftContext Detected(const CImage& picture, const RECT& region = {0, 0, INT_MAX, INT_MAX}, int rowStep = 1) {
    SiftContext context(picture, region, rowStep);
    context.Detect();
    return context;
}

// The original is drawn unmapped, so its keypoints are in scene coordinates. Each match is taken
// back from the view by toScene and must land near its partner in the original.
TEST(Keypoints, FindTheSameSceneAgain) {
    const Scene scene(1);
    const SiftContext original = Detected(scene.Draw(240, 200, Same));
    EXPECT_GT(original.Keypoints().size(), 50u);
    const struct {
        const char* name;
        float dx, dy, turn, scale;
    } views[] = {{"moved", 31, -12, 0, 1}, {"turned", 4, 9, 0.15f, 1}, {"larger", -8, 5, 0, 1.25f}};
    for (const auto& view : views) {
        // Divided by the scale, as a larger view covers less of the scene with each pixel. In the
        // larger view, pixel (100, 100) shows (80 - 8, 80 + 5), which is (72, 85).
        const float c = std::cos(view.turn) / view.scale, s = std::sin(view.turn) / view.scale;
        auto toScene = [&](float x, float y) {
            return std::pair(c * x - s * y + view.dx, s * x + c * y + view.dy);
        };
        const CImage seen = scene.Draw(240, 200, toScene);
        // The whole view, a part of it, and the whole with gradients from the odd rows only. The
        // part has fewer keypoints, so fewer pairs are asked of it.
        const struct {
            RECT region;
            int rowStep;
            size_t fewest;
        } searches[] = {{{0, 0, 240, 200}, 1, 25}, {{60, 40, 240, 200}, 1, 15}, {{0, 0, 240, 200}, 2, 25}};
        for (const auto& [region, rowStep, fewest] : searches) {
            const auto pairs = SiftMatchContexts(original, Detected(seen, region, rowStep));
            EXPECT_GE(pairs.size(), fewest) << view.name;
            for (const KeypointPair& pair : pairs) {
                const auto [x, y] = toScene(float(pair.xB), float(pair.yB));
                EXPECT_LT(std::hypot(x - float(pair.xA), y - float(pair.yA)), 10) << view.name;
                // Places count from the corner of the picture even when only a region was
                // searched.
                EXPECT_TRUE(Contains(region, {pair.xB, pair.yB})) << view.name;
            }
        }
    }
}

// Holds averages over the keypoints to fixed numbers, so a change in detection or description can
// show here even while scenes still match.
TEST(Keypoints, OfASceneStayAsTheyWere) {
    // How much their descriptors hold in each cell, and in each direction.
    constexpr int kKeypoints = 242;
    // Four rows of four cells. They add up to 3430 and the directions to 3431: both split the same
    // total, apart from rounding, so the two tables have to change together.
    constexpr int kCells[] = {127, 167, 166, 123, 205, 378, 380, 193, 190, 374, 372, 189, 117, 166, 163, 120};
    constexpr int kDirections[] = {560, 429, 411, 386, 412, 391, 404, 438};
    const SiftContext scene = Detected(Scene(1).Draw(240, 200, Same));
    const int count = int(scene.Keypoints().size());
    EXPECT_NEAR(count, kKeypoints, 2);
    int cells[16] = {}, directions[8] = {};
    for (const SiftKeypoint& point : scene.Keypoints())
        for (int i = 0; i < 128; ++i) {
            // Each cell has eight directions in a row: entry 43 is direction 3 of cell 5.
            cells[i / 8] += point.descriptor[i];
            directions[i % 8] += point.descriptor[i];
        }
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(cells[i] / count, kCells[i], 2) << i;
    for (int i = 0; i < 8; ++i)
        EXPECT_NEAR(directions[i] / count, kDirections[i], 2) << i;
}

TEST(Keypoints, DifferentScenesDoNotMatch) {
    const SiftContext one = Detected(Scene(2).Draw(200, 200, Same));
    EXPECT_TRUE(SiftMatchContexts(one, Detected(Scene(3).Draw(200, 200, Same))).empty());
    const SiftContext grey = Detected(Plain(64, 64));
    EXPECT_TRUE(grey.Keypoints().empty());
    EXPECT_TRUE(SiftMatchContexts(one, grey).empty());
    EXPECT_TRUE(Detected(CImage()).Keypoints().empty());
    // Doubled, these are 2 and 8 samples wide, less than the two borders of 5 together, so no row
    // is searched.
    for (auto [width, height] : {std::pair(1, 1), {4, 300}})
        EXPECT_TRUE(Detected(Plain(width, height)).Keypoints().empty());
}

// Holds FindLookalikes to a plain search through all pairs, in both directions. Addresses are
// compared, so the results must point to the contexts' own keypoints, in the order of those in
// `of`.
TEST(Keypoints, LookalikesAreClearlyNearerThanAllOthers) {
    const Scene scene(6);
    const SiftContext a = Detected(scene.Draw(240, 200, Same));
    const SiftContext b =
        Detected(scene.Draw(233, 190, [](float x, float y) { return std::pair(x + 21, y); }));
    const auto expect = [](const SiftContext& in, const SiftContext& of,
                           const std::vector<Lookalike>& found) {
        size_t count = 0;
        for (const SiftKeypoint& point : of.Keypoints()) {
            // Two entries farther than a keypoint can be, as 128 * 255 * 255 is about 8.3 million.
            // They give the sort its two elements and let a lone neighbour pass the ratio test.
            std::vector<std::pair<int, const SiftKeypoint*>> distances{{1 << 30, nullptr},
                                                                       {1 << 30, nullptr}};
            for (const SiftKeypoint& other : in.Keypoints()) {
                // The angles are not compared around the circle: 0.1 and 6.2 count as far apart.
                if (std::abs(other.angle - point.angle) > 0.2f)
                    continue;
                int distance = 0;
                for (int i = 0; i < 128; ++i)
                    distance += (other.descriptor[i] - point.descriptor[i]) *
                                (other.descriptor[i] - point.descriptor[i]);
                distances.emplace_back(distance, &other);
            }
            std::ranges::partial_sort(distances, distances.begin() + 2);
            // The distances are squares, so 0.36 means 0.6 of the second distance. With 30000 and
            // 80000 the limit is 28800, and the point is left out.
            if (distances[0].first > 80000 || distances[0].first >= 0.36 * distances[1].first)
                continue;
            // Leaves the lambda on failure, before found is read beyond its end.
            ASSERT_LT(count, found.size());
            EXPECT_EQ(found[count].a, distances[0].second);
            EXPECT_EQ(found[count++].b, &point);
        }
        EXPECT_EQ(count, found.size());
        // Without this, finding nothing on either side would pass.
        EXPECT_GT(count, 20u);
    };
    const Lookalikes found = FindLookalikes(a, b);
    expect(a, b, found.ofB);
    // With the roles exchanged, the member `a` of these lookalikes points to a keypoint of b.
    expect(b, a, found.ofA);
}

// Keypoints of A that look like some of B.
class Pairs {
public:
    void Add(float xA, float yA, float xB, float yB, float turn = 0) {
        const float angle = points_.size() % 4 ? 1 : 6; // so that some pass by a full turn
        // From 1 to 7 in A against 10 to 16 in B, so the sizes of the pairs don't agree on one
        // scale.
        const float sigma = float(1 + points_.size() / 2 % 7);
        // The list is made from the outer sigma and angle, which the binding then hides. 2 pi is
        // added because fmod keeps the sign, and the turn can be as low as -3: 1 - 3 becomes 4.28.
        for (const auto& [x, y, sigma, angle] :
             {std::tuple(xA, yA, sigma, angle),
              {xB, yB, sigma + 9, std::fmod(angle + turn + 2 * kPi, 2 * kPi)}})
            points_.push_back({.octave = 0, .level = 0, .x = x, .y = y, .sigma = sigma, .angle = angle});
    }
    // The lookalikes point into points_, so they are made only when asked for: a later Add may
    // move the elements. Each point of A is at an even index, its partner right after it.
    std::vector<KeypointPair> Agreeing(bool wantsAll = false) const {
        std::vector<Lookalike> all;
        for (size_t i = 0; i < points_.size(); i += 2)
            all.push_back({&points_[i], &points_[i + 1]});
        return AgreeingPairs(all, nullptr, wantsAll);
    }

private:
    std::vector<SiftKeypoint> points_;
};

// Each case maps (x, y) to (a * x + b * y + 100, c * x + d * y + 100). Either every point has to
// be found or, where the mapping is too extreme or the points too few, none.
TEST(Keypoints, AgreeOnHowTheSecondViewLies) {
    const struct {
        const char* name;
        int count;        // of points, row by row
        float a, b, c, d; // x and y of the second view
        size_t found;
    } cases[] = {
        {"moved", 12, 1, 0, 0, 1, 12},
        {"turned", 12, 0.9f, 0.4f, -0.4f, 0.9f, 12},
        {"turned by a right angle", 12, 0, 1, -1, 0, 12},
        {"small and turned", 12, 0.14f, 0.14f, -0.14f, 0.14f, 12},
        {"few", 5, 1, 0, 0, 1, 5},
        {"too few", 4, 1, 0, 0, 1, 0},
        {"smaller", 12, 0.2f, 0, 0, 0.2f, 12},
        {"a speck", 12, 0.08f, 0, 0, 0.08f, 0},
        {"a detail", 12, 12, 0, 0, 12, 0},
        {"as if from beside", 12, 0.08f, 0, 0, 1, 0},
        {"as if from above", 12, 1, 0, 0, 0.08f, 0},
        {"drawn out", 12, 12, 0, 0, 1, 0},
        {"drawn up", 12, 1, 0, 0, 12, 0},
        {"slanting", 12, 1, 1, 0, 1, 12},
        {"mirrored and slanting", 12, 1, 0.4f, 0, -0.9f, 0},
        {"small and slanting much", 12, 0.2f, 0.6f, 0, 0.2f, 0},
        {"small and leaning much", 12, 0.2f, 0, 0.6f, 0.2f, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Pairs pairs;
        for (int i = 0; i < c.count; ++i) {
            const float x = float(40 + i % 3 * 60), y = float(40 + i / 3 * 50);
            const float seenX = c.a * x + c.b * y + 100, seenY = c.c * x + c.d * y + 100;
            // The three pairs of a point differ by 3 pixels at most and must count as one: 36
            // pairs give 12.
            pairs.Add(x, y, seenX, seenY);
            pairs.Add(x, y, seenX + 3, seenY); // nearly the same again
            pairs.Add(x + 3, y, seenX, seenY);
        }
        EXPECT_EQ(pairs.Agreeing().size(), c.found);
    }
}

TEST(Keypoints, AllThatAgreeAreCountedInATurnedView) {
    Pairs pairs;
    for (int i = 0; i < 60; ++i) {
        const float x = float(40 + i % 6 * 60), y = float(40 + i / 6 * 40);
        pairs.Add(x, y, 0.9f * x + 0.4f * y, 0.9f * y - 0.4f * x + 200);
    }
    const std::vector<KeypointPair> found = pairs.Agreeing(true);
    EXPECT_EQ(found.size(), 60);
    for (const KeypointPair& pair : found) {
        // Rounding to whole pixels uses up to 0.5 of this; the places in A are whole from the
        // start.
        EXPECT_NEAR(pair.xB, 0.9 * pair.xA + 0.4 * pair.yA, 0.6);
        EXPECT_NEAR(pair.yB, 0.9 * pair.yA - 0.4 * pair.xA + 200, 0.6);
    }
}

TEST(Keypoints, AFewThatAgreeAreFoundAmongManyStrays) {
    for (const float turn : {0.0f, 1.0f, 3.1f}) {
        Pairs pairs;
        std::minstd_rand random(2);
        const auto anywhere = [&] { return float(random() % 400); };
        for (int i = 0; i < 400; ++i) {
            const float x = anywhere(), y = anywhere();
            // Of the 400 pairs 20 agree, moved by (150, -30) with 5 to either side, and turned
            // alike. The strays have turns from -3 to about 3.2.
            if (i % 20 == 0)
                pairs.Add(x, y, x + 150 + (i % 40 ? 5 : -5), y - 30, turn);
            else
                pairs.Add(x, y, anywhere(), anywhere(), anywhere() / 64 - 3);
        }
        const std::vector<KeypointPair> found = pairs.Agreeing();
        EXPECT_GE(found.size(), 16);
        // The limit leaves room for the 5 pixels of spread and for a stray that happens to fit.
        for (const KeypointPair& pair : found)
            EXPECT_LT(std::hypot(pair.xB - pair.xA - 150, pair.yB - pair.yA + 30), 15);
    }
}

TEST(Keypoints, LieOnSpotsAndAreAsLargeAndTurnedAsThey) {
    const struct {
        const char* name;
        float contrast, size, length, turn; // the size across; the length in sizes
        bool isFound;
        int channels = 7; // blue, green and red
    } cases[] = {{"small", 80, 2, 2, 0, true},        {"middling", 80, 4, 2, 0, true},
                 {"large", 80, 8, 2, 0, true},        {"turned", 80, 4, 2, 0.6f, true},
                 {"dark", -80, 4, 2, 0, true},        {"faint", 9, 4, 2, 0, true},
                 {"hardly there", 5, 4, 2, 0, false}, {"a line", 80, 4, 3, 0, false},
                 {"red", 40, 4, 2, 0, true, 4},       {"blue", 40, 4, 2, 0, false, 1}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        constexpr float kX = 40.3f, kY = 37.6f;
        CImage picture = Plain(96, 80);
        for (int y = 0; y < 80; ++y)
            for (int x = 0; x < 96; ++x) {
                const float dx = float(x) - kX, dy = float(y) - kY;
                const float along = (std::cos(c.turn) * dx + std::sin(c.turn) * dy) / (c.length * c.size);
                const float across = (std::cos(c.turn) * dy - std::sin(c.turn) * dx) / c.size;
                const float spot = c.contrast * std::exp(-(along * along + across * across) / 2);
                // Bit i of the channels is byte i of the pixel, blue first. In grey, the red spot
                // keeps 0.30 * 40 = 12 and is found; the blue one keeps 0.11 * 40 = 4.4, less than
                // the spot that is hardly there.
                for (int i = 0; i < 3; ++i)
                    picture.Row(y)[3 * x + i] = uint8_t(std::lround(128 + (c.channels >> i & 1 ? spot : 0)));
            }
        const SiftContext context = Detected(picture);
        const std::vector<SiftKeypoint>& found = context.Keypoints();
        // On a spot longer than wide the gradients of the two long sides are equally strong and
        // opposite, so one place gives two keypoints.
        ASSERT_EQ(found.size(), c.isFound ? 2 : 0); // seen from both sides
        for (size_t i = 0; i < found.size(); ++i) {
            EXPECT_NEAR(found[i].x, kX, 0.25);
            EXPECT_NEAR(found[i].y, kY, 0.25);
            EXPECT_NEAR(found[i].sigma / c.size, 1.15, 0.2);
            // Square to the long axis, at a quarter and three quarters of a turn. The order is
            // certain because Orientations goes through its bins upwards.
            EXPECT_NEAR(found[i].angle, kPi * (0.5f + float(i)) + c.turn, 0.05);
        }
    }
}

TEST(Keypoints, GradientsPointWhereAPictureGrowsBrighterAndOfABareWallNowhere) {
    // Three rows of three samples on an even slope, where `up` means towards higher row numbers.
    // Only the middle sample is used, as it has neighbours on all sides.
    const auto gradientOf = [](float toRight, float up) {
        float rows[9], magnitudes[3], angles[3];
        for (int i = 0; i < 9; ++i)
            rows[i] = toRight * float(i % 3) + up * float(i / 3);
        FindGradients(rows + 3, 3, magnitudes, angles);
        return std::polar(magnitudes[1], angles[1]);
    };
    // Compared as complex numbers, so that angles just below 2 pi and just above 0 count as near.
    for (float angle = 0; angle < 2 * kPi; angle += 0.1f)
        EXPECT_LT(std::abs(gradientOf(std::cos(angle), std::sin(angle)) - std::polar(1.0f, angle)), 2e-6f);
    EXPECT_EQ(gradientOf(0, 0), 0.0f);
}

TEST(Keypoints, SeeAsMuchWhenTheyPointStraightAlongARow) {
    constexpr int kSamples = 32;
    const std::vector<float> ones(kSamples, 1);
    const auto seenAt = [&](float angle) {
        Descriptor descriptor(kSamples / 2, angle, 4);
        // A single row through the keypoint, with every magnitude, angle and share 1. At angle 0
        // it runs exactly along the cells, and the sum must not jump against that at 0.01.
        descriptor.Add({0, kSamples, ones.data(), ones.data(), ones.data(), 1}, 0);
        const std::array<float, 128> histograms = descriptor.Histograms();
        return std::accumulate(histograms.begin(), histograms.end(), 0.0f);
    };
    EXPECT_NEAR(seenAt(0), seenAt(0.01f), 0.1);
}

TEST(Keypoints, OctavesFollowTheShorterSide) {
    // The bit width of the shorter side less 4, kept within 1 to 3: 40 has 6 bits and gives 2, 20
    // has 5 and gives 1, 277 has 9 and is held at 3.
    for (auto [width, height, octaves] : {std::tuple(40, 300, 2u), {20, 20, 1u}, {301, 277, 3u}}) {
        SiftContext context(Scene(4).Draw(width, height, Same));
        // Detect would clear the octaves at its end.
        context.BuildScaleSpace();
        ASSERT_EQ(context.Octaves().size(), octaves);
        for (size_t o = 1; o < octaves; ++o) {
            const auto &octave = context.Octaves()[o], &finer = context.Octaves()[o - 1];
            EXPECT_EQ(octave.width, width >> (o - 1));
            const int x = octave.width - 1, y = octave.height - 1;
            // An octave starts from every second sample of the finer one's level 2, three steps
            // above its lowest. The last sample also shows whether the sizes fit together.
            EXPECT_EQ(octave.Gaussian(-1)[size_t(y) * octave.width + x],
                      finer.Gaussian(2)[size_t(2 * y) * finer.width + 2 * x]);
        }
    }
}

TEST(Keypoints, ReportAndStop) {
    const CImage picture = Scene(5).Draw(120, 100, Same);
    std::vector<int> reports;
    SiftContext whole(picture);
    whole.Detect([&](int percent) { reports.push_back(percent); });
    EXPECT_TRUE(std::is_sorted(reports.begin(), reports.end()));
    EXPECT_EQ(reports.front(), 0);
    EXPECT_LT(reports.back(), 100);
    // Three octaves with five blurs each and the 0 at the start make 16 reports below 20.
    EXPECT_GT(std::ranges::count_if(reports, [](int percent) { return percent < 20; }), 10); // while blurring
    // Stops at the first report, during the blurring, and at the last but one. The equal count
    // shows that nothing is reported after the exception.
    for (size_t last : {size_t(1), size_t(4), reports.size() - 1}) {
        SiftContext stopped(picture);
        size_t count = 0;
        const auto stop = [&](int) { ++count == last ? throw CodedError(kStitchCancelled) : void(); };
        EXPECT_THROW(stopped.Detect(stop), CodedError);
        EXPECT_EQ(count, last);
    }
}

} // namespace
