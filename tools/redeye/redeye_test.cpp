// Faces and red things that the trainer never saw.
#include "tools/redeye/base/measures.h"
#include "tools/redeye/base/work_memory.h"
#include "tools/redeye/test_scenes.h"

#include <gtest/gtest.h>

using namespace redeye;

namespace {

// A face, mostly with pupils that are still red, and what it was like.
struct Portrait {
    // Members are built in the order they stand here, whatever the constructor's list says, and
    // later ones use earlier ones: the radius is a draw of the dice, the face is painted before
    // the photograph, and the bytes are copied before a test can repair them.
    Dice dice;
    const double radius;
    Scene scene;
    const DrawnFace face;
    // Only a view of bytes that the scene owns. That is why const methods can repair pixels, and
    // why a copied Portrait would still work on the pixels of the first.
    const RgbPicture picture;
    const std::vector<uint8_t> before;

    // The last digit of the seed sets the skin tone from 0 to 1, so ten seeds in a row cover the
    // range: seed 3 gives 3 / 9 = 0.33. A radius of 4 makes a scene of 280 by 240.
    explicit Portrait(int seed, double smallest = 4, double largest = 9, Paint (*pupil)(Dice&) = FlashRed)
        : dice(seed), radius(dice.Between(smallest, largest)),
          scene(int(70 * radius), int(60 * radius), {90, 100, 105}),
          face(scene, dice, seed % 10 / 9.0, radius, pupil), picture(scene.Photograph(dice)),
          before(picture.first, picture.Bytes(0, picture.height)) {}

    int Stride() const { return static_cast<int>(picture.stride); }
    int FixAll() const {
        return RedEyeAutoFix(picture.first, kBlueFirst, picture.width, picture.height, Stride());
    }
    int FixAt(int x, int y) const {
        int left, top, width, height;
        RedEyeWindowAtPoint(picture.width, picture.height, x, y, &left, &top, &width, &height);
        return RedEyeFixInRect(picture.first, kBlueFirst, picture.width, picture.height, Stride(), left, top,
                               width, height, x, y);
    }

    // Averages the signed Cr, 0 for grey, over the middle of the pupil and asks for less than 12.
    // Half the radius keeps the coloured iris out of the box.
    bool IsNeutral(const Eye& eye) const {
        const Box middle = Box::Around(eye.x, eye.y, eye.radius / 2);
        int chroma = 0;
        ForBox(middle, [&](int x, int y) { chroma += picture.YccAt(x, y).cr; });
        return chroma < 12 * middle.Area();
    }
    // Beyond the eyes' sockets.
    int ChangedElsewhere() const {
        int changed = 0;
        ForBox(picture.Bounds(), [&](int x, int y) {
            // An eye of radius 9 excuses changes up to 31 pixels away along each axis, a little
            // more than the 27 that ReachOf in repair.cpp gives for it.
            const auto isNear = [&](const Eye& eye) {
                return Box::Around(eye.x, eye.y, 3 * eye.radius + 4).Holds(x, y);
            };
            const uint8_t* now = picture.Bytes(x, y);
            changed += !std::ranges::any_of(face.eyes, isNear) &&
                       !std::equal(now, now + 3, &before[now - picture.first]);
        });
        return changed;
    }
};

constexpr int kFaces = 50;

TEST(RedEyes, PupilsOfEverySkinBecomeNeutralAndTheRestStays) {
    int automatic = 0, clicked = 0;
    for (int seed = 0; seed < kFaces; ++seed) {
        // The same seed gives the same pixels, so search and click start from equal pictures and
        // neither profits from the other's repair.
        const Portrait one(seed), other(seed);
        one.FixAll();
        for (const Eye& eye : one.face.eyes) {
            automatic += one.IsNeutral(eye);
            other.FixAt(eye.x + 2, eye.y - 1);
            clicked += other.IsNeutral(eye);
        }
        EXPECT_EQ(one.ChangedElsewhere(), 0) << seed;
        EXPECT_EQ(other.ChangedElsewhere(), 0) << seed;
    }
    // Fifty faces have 100 eyes, so either way may miss five.
    EXPECT_GE(automatic, 95);
    EXPECT_GE(clicked, 95);
}

TEST(RedEyes, ADarkPupilIsMendedWhereverItIsClicked) {
    // Having no captures, the lambda converts to the plain function pointer that Portrait takes.
    const auto darkRed = [](Dice& dice) -> Paint {
        const double red = dice.Between(75, 120);
        return {red, red * 0.35, red * 0.42};
    };
    int missed = 0;
    for (int seed = 0; seed < kFaces; ++seed) {
        const Portrait p(seed, 4, 9, darkRed);
        for (const Eye& eye : p.face.eyes) {
            // Clicks the centre and eight points half a radius away along the axes; for radius 5
            // that is 2 pixels.
            ForBox({-1, -1, 1, 1}, [&](int across, int down) {
                // Without this, a pupil mended by an earlier click would pass for the later ones
                // too.
                std::ranges::copy(p.before, p.picture.first);
                p.FixAt(eye.x + across * eye.radius / 2, eye.y + down * eye.radius / 2);
                missed += !p.IsNeutral(eye);
            });
        }
    }
    EXPECT_EQ(missed, 0);
}

// On dark skin such a red is hardly any.
TEST(RedEyes, AFaintPupilIsMendedByAClickWhereItStandsOut) {
    const auto faintRed = [](Dice& dice) -> Paint {
        const double red = dice.Between(130, 190);
        return {red, red * 0.58, red * 0.55};
    };
    int clicked = 0;
    for (int seed = 0; seed < kFaces; ++seed) {
        // Skips tones below 5 / 9, which leaves 25 faces with 50 eyes; 45 of them must be mended.
        if (seed % 10 < 5)
            continue;
        const Portrait p(seed, 4, 9, faintRed);
        for (const Eye& eye : p.face.eyes) {
            p.FixAt(eye.x + 1, eye.y - 1);
            clicked += p.IsNeutral(eye);
        }
        EXPECT_EQ(p.ChangedElsewhere(), 0) << seed;
    }
    EXPECT_GE(clicked, 45);
}

TEST(RedEyes, HealthyEyesMendedOnesAndWhatLiesBesideThemStay) {
    int healthy = 0, again = 0;
    for (int seed = 0; seed < kFaces; ++seed) {
        // Healthy eyes are clicked on the pupil and 3 and 9 radii below it, 300 clicks in all, of
        // which 3 may repair something.
        const Portrait fine(seed, 4, 9, HealthyPupil), mended(seed);
        for (const Eye& eye : fine.face.eyes)
            for (const int beside : {0, 3 * eye.radius, 9 * eye.radius})
                healthy += fine.FixAt(eye.x + 1, eye.y + beside);
        for (const Eye& eye : mended.face.eyes)
            mended.FixAt(eye.x, eye.y);
        // Starts once both eyes are mended, so a 1 here means that a repaired pupil was taken for
        // red again.
        for (const Eye& eye : mended.face.eyes)
            again += mended.FixAt(eye.x + 1, eye.y - 1);
    }
    EXPECT_LE(healthy, 3);
    EXPECT_LE(again, 1);
}

TEST(RedEyes, TheSearchLeavesBrownishEyesAlone) {
    const auto brownish = [](Dice& dice) -> Paint {
        // Green at 0.62 of the red is just above the 0.58 that a click has to mend in the test
        // before.
        const double red = dice.Between(110, 190);
        return {red, red * 0.62, red * 0.59};
    };
    int fixed = 0;
    for (int seed = 0; seed < kFaces; ++seed)
        fixed += Portrait(seed, 4, 9, brownish).FixAll();
    EXPECT_LE(fixed, 3);
}

TEST(RedEyes, LargePupilsAreFoundInTheHalfSizeView) {
    // The eyes get the whole radius 36, in a scene of at least 2520 by 2160.
    const Portrait large(7, 36, 37);
    EXPECT_EQ(large.FixAll(), 2);
    EXPECT_TRUE(large.IsNeutral(large.face.eyes[0]));
}

TEST(RedEyes, OtherRedThingsAreLeftAlone) {
    int fixed = 0;
    for (int seed = 0; seed < 100; ++seed) {
        Dice dice(seed);
        Scene scene(300, 300, {});
        // DrawRedThing first paints over the whole ground, so the scene's own paint does not show.
        DrawRedThing(scene, dice, 5);
        const RgbPicture picture = scene.Photograph(dice);
        fixed += RedEyeAutoFix(picture.first, kBlueFirst, 300, 300, 900);
    }
    EXPECT_LE(fixed, 1);
}

TEST(RedEyes, BothByteOrdersGiveTheSame) {
    const Portrait one(3), other(3);
    // Swaps raw bytes, as the view goes on taking blue to be first. A second call undoes the
    // first, which lets the two buffers be compared whole.
    const auto swapChannels = [&] {
        ForBox(other.picture.Bounds(),
               [&](int x, int y) { std::swap(other.picture.Bytes(x, y)[0], other.picture.Bytes(x, y)[2]); });
    };
    swapChannels();
    EXPECT_EQ(RedEyeAutoFix(other.picture.first, kRedFirst, other.picture.width, other.picture.height,
                            other.Stride()),
              one.FixAll());
    swapChannels();
    EXPECT_TRUE(std::equal(one.picture.first, one.picture.first + one.before.size(), other.picture.first));
}

TEST(RedEyes, FindingAndRepairingApart) {
    const Portrait p(4);
    // The cast picks the base with the four plain fields: a structured binding needs them all in
    // one class, and RgbPicture adds its byte order.
    const auto [pixels, width, height, stride] = static_cast<const Rows&>(p.picture);
    const Eye& eye = p.face.eyes[0];
    RedEyeResult found[2];
    // The face has two eyes, but the capacity is 1, so the answer must stop there.
    EXPECT_EQ(RedEyeDetectAll(pixels, kBlueFirst, width, height, p.Stride(), found, 1), 1);

    int x, y, radius, score;
    ASSERT_EQ(RedEyeDetectInRect(pixels, kBlueFirst, width, height, p.Stride(), eye.x - 40, eye.y - 40, 80,
                                 80, eye.x + 3, eye.y, 40, &x, &y, &radius, &score),
              1);
    // 8 is two pixels off along both axes: 2 * 2 + 2 * 2.
    EXPECT_LE(SquaredLength(x - eye.x, y - eye.y), 8u);
    const uint16_t rough[] = {uint16_t(eye.x + 3), uint16_t(eye.y - 2), uint16_t(eye.radius + 2)};
    // If the eye is not found again these zeros stay, and the distance check below fails.
    uint16_t refined[3] = {};
    EXPECT_EQ(RedEyeRefineEye(pixels, kBlueFirst, width, height, p.Stride(), rough, refined), 0);
    EXPECT_LE(SquaredLength(refined[0] - eye.x, refined[1] - eye.y), 8u);
    EXPECT_TRUE(std::equal(p.before.begin(), p.before.end(), pixels));

    EXPECT_EQ(
        RedEyeRepairAt(pixels, kBlueFirst, width, height, p.Stride(), 0, 0, width, height, x, y, radius, 0),
        1);
    EXPECT_TRUE(p.IsNeutral(eye));
}

TEST(RedEyes, TheSoftRepairHasItsValuesAndStaysOffTheBorder) {
    std::vector<uint8_t> bytes;
    for (int i = 0; i < 40 * 40; ++i)
        bytes.insert(bytes.end(), {200, 60, 60});
    EXPECT_EQ(RedEyeRepairAt(bytes.data(), kRedFirst, 40, 40, 120, 0, 0, 40, 40, 3, 20, 6, 50), 1);
    const RgbPicture picture{{bytes.data(), 40, 40, 120}, kRedFirst};
    // With a weight of 255 only 1 / 256 of the chroma is kept. The positive Cr shifts to 0, but
    // the negative Cb shifts to -1, which puts blue 2 below the luma of 59.
    EXPECT_EQ(std::vector(picture.Bytes(3, 20), picture.Bytes(4, 20)), (std::vector<uint8_t>{59, 59, 57}));
    // The centre is 3 pixels from the left border, so the reach is 3 as well, and the weight is
    // already 0 at this distance.
    EXPECT_EQ(picture.At(6, 20).red, 200);
}

TEST(RedEyes, ArgumentsAndSmallPictures) {
    std::vector<uint8_t> grey(3 * 20 * 20, 128);
    uint8_t* pixels = grey.data();
    EXPECT_EQ(RedEyeAutoFix(nullptr, 0, 20, 20, 60), kBadArgument);
    EXPECT_EQ(RedEyeAutoFix(pixels, 0, 20, 20, 59), kBadArgument);
    EXPECT_EQ(RedEyeAutoFix(pixels, 2, 20, 20, 60), kBadByteOrder);
    EXPECT_EQ(RedEyeFixInRect(pixels, 2, 20, 20, 60, 0, 0, 7, 20, 3, 3), kBadByteOrder);
    // The rectangle covers columns 5 to 14, so a click at 15 lies just outside.
    EXPECT_EQ(RedEyeFixInRect(pixels, 0, 20, 20, 60, 5, 5, 10, 10, 15, 6), kBadArgument);
    EXPECT_EQ(RedEyeDetectAndFix(NewWorkArea().get(), 1000, pixels, 20, 20, 60, pixels, 0, 60), kNoMemory);
    // The stride stays 60, so narrower pictures are strips of the same buffer. Having no room for
    // an eye is answered with 0, not with an error.
    for (int side = 1; side <= 20; ++side) {
        EXPECT_EQ(RedEyeAutoFix(pixels, 0, side, 20, 60), 0);
        EXPECT_EQ(RedEyeFixInRect(pixels, 0, 20, 20, 60, 0, 0, side, side, side - 1, 0), 0);
    }
    int window[4];
    EXPECT_EQ(RedEyeWindowAtPoint(100, 1000, 10, 500, window, window + 1, window + 2, window + 3), 0);
    // The window reaches 48 pixels up from the click, 500 - 48 = 452. To the left, 10 - 48 would
    // be negative, so it is moved to 0 and keeps its size.
    EXPECT_EQ(std::vector(window, window + 4), (std::vector{0, 452, 96, 96}));
}

TEST(RedEyes, APictureFullOfRedSpotsEndsWithinItsMemory) {
    Dice dice(1);
    Scene scene(1500, 1400, {110, 100, 95});
    for (int i = 0; i < 9000; ++i)
        scene.Fill({dice.Between(0, 1500), dice.Between(0, 1400), dice.Between(2, 5), dice.Between(2, 5)},
                   FlashRed(dice));
    const RgbPicture picture = scene.Photograph(dice);
    // How many are found does not matter here; a negative answer would be an error such as
    // kNoMemory.
    EXPECT_GE(RedEyeAutoFix(picture.first, kBlueFirst, 1500, 1400, 4500), 0);
    EXPECT_GE(RedEyeFixInRect(picture.first, kBlueFirst, 1500, 1400, 4500, 0, 0, 400, 300, 0, 299), 0);
}

TEST(RedEyeMemory, TheStackIsFreedInOrderAndTheHeapJoinsWhatIsFree) {
    const auto area = NewWorkArea();
    void *first = WorkAreaAlloc(area.get(), 1), *heap = WorkAreaAlloc(area.get(), 1000);
    // A later block still lies above this one, so it cannot be freed yet.
    EXPECT_EQ(WorkAreaFree(area.get(), first), kNoMemory);
    EXPECT_EQ(WorkAreaAlloc(area.get(), WorkAreaRoom(area.get()) + 1), nullptr);
    BlockHeapInit(heap, 1000);
    void* blocks[] = {BlockHeapAlloc(heap, 300), BlockHeapAlloc(heap, 300), BlockHeapAlloc(heap, 300)};
    EXPECT_EQ(BlockHeapAlloc(heap, 100), nullptr);
    // The middle block goes last, so it has to join free neighbours on both sides; otherwise the
    // large request at the end finds no room.
    for (const int i : {0, 2, 1})
        EXPECT_EQ(BlockHeapFree(heap, blocks[i]), 0);
    EXPECT_EQ(BlockHeapFree(heap, blocks[1]), kNoMemory);
    EXPECT_NE(BlockHeapAlloc(heap, 1000 - 32), nullptr);
}

TEST(RedEyeRoots, EndAsTheThresholdsExpect) {
    // The roots are rounded to the nearest: 2.83 becomes 3 and 4.12 becomes 4. Cutting off would
    // give 2, 3, 4, 4.
    EXPECT_EQ((std::vector{IntSqrt(8), IntSqrt(15), IntSqrt(17), IntSqrt(24)}),
              (std::vector<uint32_t>{3, 4, 4, 5}));
    EXPECT_EQ(IntSqrt64(uint64_t{3'000'000} * 3'000'000), 3'000'000u);
}

} // namespace
