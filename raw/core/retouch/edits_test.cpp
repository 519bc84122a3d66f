// Geometry, local adjustments, spots, red eyes, noise and Delight, as a host meets them.
#include "raw/core/context/restoring.h"
#include "raw/core/context/switches.h"
#include "raw/core/geometry/point_maps.h"
#include "raw/core/retouch/healing.h"
#include "raw/stages/test_image.h"
#include "raw/test_development.h"
#include "tools/redeye/test_scenes.h"

namespace raw {
namespace {

constexpr Size kSize = {640, 420}; // two tiles
constexpr Point kDust = {505, 60}, kEdgeDust = {100, 14}, kLamp = {130, 330};

int32_t Green(const Shot& shot, int32_t x, int32_t y) {
    return shot.At(x, y)[1];
}

int32_t Redness(const Shot& shot, Point at) {
    return shot.At(at.x, at.y)[2] - Green(shot, at.x, at.y);
}

// Mean difference in green between pixels two columns apart. It reads up to two columns beyond the
// rectangle, which must therefore end at least two before the picture's right edge.
double Roughness(const Shot& shot, Rect rect) {
    double sum = 0;
    for (int32_t y = rect.top; y < rect.bottom; ++y)
        for (int32_t x = rect.left; x < rect.right; ++x)
            sum += std::abs(Green(shot, x, y) - Green(shot, x + 2, y));
    return sum / (rect.Width() * rect.Height());
}

// A face with red eyes before a noisy sky with two grains of dust; below it a lamp on dark ground.
struct Photograph {
    explicit Photograph(int32_t seed) {
        // One seed gives one picture. Face, photograph and sample noise draw from the same dice in
        // turn, so changing their order changes the picture of every seed.
        redeye::Dice dice(seed);
        redeye::Scene scene(kSize.width, kSize.height, {120, 150, 200});
        scene.FillBox({0, 260, kSize.width, kSize.height}, {30, 36, 24});
        const redeye::DrawnFace face(scene, dice, 0.8, 6);
        for (int32_t i = 0; i < 2; ++i)
            eyes[i] = {face.eyes[i].x, face.eyes[i].y};
        for (Point dust : {kDust, kEdgeDust})
            scene.Fill({double(dust.x), double(dust.y), 5, 5}, {40, 40, 40});
        scene.Fill({kLamp.x, kLamp.y, 4, 4}, {255, 255, 255});
        const redeye::RgbPicture picture = scene.Photograph(dice);
        dng::TestDng dng;
        dng.size = kSize;
        dng.sample = [&](int32_t x, int32_t y, int32_t) {
            // One channel for each site of the mosaic: index 2 where both coordinates are even, 0
            // where both are odd, 1 at the two others.
            const double level = picture.Bytes(x, y)[2 - x % 2 - y % 2] + dice.Around(2);
            // Noise can push a dark level below 0, and pow of a negative base with this exponent
            // is not a number, hence the max. The power makes display levels linear: 255 becomes
            // 2400.
            return static_cast<uint16_t>(2400 * std::pow(std::max(level, 0.0) / 255, 2.2));
        };
        file = dng.Write();
    }

    static bool Hits(const RedEyePoint& point, Point eye) {
        return std::hypot(point.x - eye.x, point.y - eye.y) <= 5;
    }
    bool HasEyeAt(const RedEyePoint& point) const { return Hits(point, eyes[0]) || Hits(point, eyes[1]); }

    std::vector<uint8_t> file;
    Point eyes[2];
};

const Photograph& ThePhotograph() {
    // Drawn once and shared by the tests, so hosts made by default all open the same file.
    static const Photograph photograph(3);
    return photograph;
}

class Host : public TestPhoto {
public:
    explicit Host(const Photograph& photograph = ThePhotograph()) : TestPhoto(photograph.file) {
        ispSetParamTemperatureTint(&info, kIspWbCustom, 6500, 10);
    }

    // The shift counts halvings, so 1 shows the rectangle at half size. Later calls of Convert
    // develop this rectangle again until another is shown.
    Shot View(Rect rect, int32_t shift = 0) {
        Show(rect, shift);
        const Shot picture = Convert();
        EXPECT_EQ(picture.size, Reduced(SizeOf(rect), shift));
        return picture;
    }
};

// These values are repeated as a GeometryParam in the test of turned and flipped pictures; change
// both together.
void Correct(RawImageInfo* info) {
    ispSetParamDistortionRate(info, 40);
    ispSetParamPersVert(info, 30);
    ispSetParamRotation(info, 3);
}

void Graduate(RawImageInfo* info) {
    const GraduatedAdjustParam filter = {320, 150, 330, 80, -1, 10, 30, 15, 20, 60, 25, 0, {}};
    EXPECT_EQ(ispSetParamGraduatedAdjustParam(info, &filter), kIspOk);
}

// Along the horizon, but only on the ground, and with a hole.
void Paint(RawImageInfo* info) {
    static constexpr int32_t xs[] = {20, 600, 560}, ys[] = {260, 260, 280};
    // Both strokes draw on the same arrays: the first takes points 0 and 1, the second only point
    // 2, which is the hole at (560, 280).
    const LocalStroke strokes[] = {{0, 0, 0, xs, ys, 2, 50, 40, 100, 20, 0},
                                   {0, 0, 0, xs + 2, ys + 2, 1, 9, 0, 100, 0, 1}};
    const LocalAdjustParam brush = {40, 300, 2, 0, 0, 0, 30, 0, 20, 0, {}, strokes, 2};
    EXPECT_EQ(ispSetParamLocalAdjustParam(info, &brush), kIspOk);
}

// The healing point takes its patch from one of the spots.
void Heal(RawImageInfo* info) {
    const SpotPoint spots[] = {{kDust.x, kDust.y, 10, kIspChoose},
                               {kEdgeDust.x, kEdgeDust.y, 10, kIspChoose}};
    HealingPoint point = {kDust.x + 25, kDust.y, 12, 2 * 16 + 1};
    EXPECT_EQ(ispSetParamSpotPoint(info, spots, 2), kIspOk);
    EXPECT_EQ(ispSetParamHealingPoint(info, &point), kIspOk);
}

void MendEyes(RawImageInfo* info) {
    // The positions are those of the shared photograph, so this edit fits only hosts that opened
    // it.
    for (Point eye : ThePhotograph().eyes) {
        RedEyePoint point = {eye.x, eye.y, 7, 0};
        EXPECT_EQ(ispSetParamRedEyePoint(info, &point), kIspOk);
    }
}

void Denoise(RawImageInfo* info) {
    int32_t levels[2] = {};
    EXPECT_EQ(ispGetParamAutoDenoise(info, levels), kIspOk);
    // The levels measured in the shared photograph. They depend on its noise, so a change to the
    // drawing or its seed can move them.
    EXPECT_EQ(std::pair(levels[0], levels[1]), std::pair(80, 90));
    ispSetParamAutoDenoise(info, levels);
}

void Sharpen(RawImageInfo* info) {
    ispSetParamSharpness(info, 70);
}

void Delight(RawImageInfo* info) {
    ispSetParamDelight(info, 100, 75, 32, 1);
}

void Warm(RawImageInfo* info) {
    ispSetParamTemperatureTint(info, kIspWbCustom, 8000, 0);
}

using Edits = DevelopmentTest;

TEST_F(Edits, EachDoesWhatItsNameSays) {
    const Shot plain = Host().Convert();
    // Each edit gets a host of its own, so its effect is compared with the plain picture and not
    // with other edits.
    const auto after = [](void (*edit)(RawImageInfo*)) {
        Host host;
        edit(&host.info);
        return host.Convert();
    };
    const Shot graduated = after(Graduate), painted = after(Paint), healed = after(Heal);
    EXPECT_LT(Green(graduated, 50, 30), Green(plain, 50, 30) - 20);
    // Outside its reach an edit must leave the green value exactly as it was, hence equality here
    // and a margin where it acts.
    EXPECT_EQ(Green(graduated, 50, 240), Green(plain, 50, 240));
    EXPECT_GT(Green(painted, 50, 285), Green(plain, 50, 285) + 15);
    EXPECT_EQ(Green(painted, 50, 240), Green(plain, 50, 240));
    EXPECT_EQ(Green(painted, 560, 280), Green(plain, 560, 280));
    // The healed dust is compared with plain sky 20 rows below; the tolerance leaves room for
    // noise.
    for (Point dust : {kDust, kEdgeDust})
        EXPECT_NEAR(Green(healed, dust.x, dust.y), Green(plain, dust.x, dust.y + 20), 14);
    const Point eye = {ThePhotograph().eyes[0].x, ThePhotograph().eyes[0].y + 4};
    EXPECT_LT(Redness(after(MendEyes), eye), Redness(plain, eye) / 3);
    const Rect sky = {20, 120, 60, 200};
    EXPECT_LT(Roughness(after(Denoise), sky), Roughness(plain, sky) * 0.7);
    const Shot lifted = after(Delight);
    // The dark ground must gain at least a fifth, while the brighter sky stays under 15 percent.
    EXPECT_GT(Green(lifted, 50, 380), Green(plain, 50, 380) * 1.2);
    EXPECT_LT(Green(lifted, 50, 100), Green(plain, 50, 100) * 1.15);
}

TEST_F(Edits, APartEqualsThatPartOfTheWhole) {
    const Point eye = ThePhotograph().eyes[1];
    // The edges cut through what is edited: the first part starts two columns right of an eye's
    // centre and at the row of the dust, the second ends three columns beyond the edge dust, and
    // the third starts inside the healing point.
    const Rect parts[] = {
        {eye.x + 2, kDust.x + 22, kDust.y, 290}, {0, 103, 0, 77}, {kDust.x + 20, 640, 52, 420}};
    Host host;
    // The edits pile up on one host. The two that are exempt from the half-size check must stay
    // last, because each later round would carry their effect as well.
    for (const auto edit : {Heal, Graduate, Paint, Delight, Sharpen, Denoise, MendEyes, Correct}) {
        edit(&host.info);
        const Shot whole = host.View(kSize.Whole());
        for (Rect part : parts) {
            // Two ways to the same pixels: a rectangle developed on its own, and a region shown
            // and converted.
            EXPECT_EQ(Difference(host.Rectangle(part), whole.Part(part)), 0);
            EXPECT_EQ(Difference(host.View(part), whole.Part(part)), 0);
        }
        // A reduced whole is turned in 8 bits, and has its eyes repaired before that.
        if (edit != MendEyes && edit != Correct) {
            const Shot half = host.View(kSize.Whole(), 1);
            // Columns 300 to 520 and rows 50 to 300 are 150 to 260 and 25 to 150 at half size.
            EXPECT_EQ(Difference(host.View({300, 520, 50, 300}, 1), half.Part({150, 260, 25, 150})), 0);
        }
    }
}

TEST_F(Edits, ASpotInTwoTilesIsHealedAsInOnePiece) {
    Host host;
    Heal(&host.info);
    EXPECT_EQ(Difference(host.Convert16(), host.Convert()), 0);
    // Small spots leave no solved patch in the record, unlike the large spot further down.
    EXPECT_TRUE(host.Record().solvedPatches.empty());
}

TEST_F(Edits, BlackSpotsOnWhiteGoAndAreNoSourceForOthers) {
    // The centres are 22 apart, twice the radius, so a patch moved sideways by two radii would
    // land exactly on the other black disc.
    const SpotPoint spots[] = {{60, 50, 11, kIspChoose}, {82, 50, 11, kIspChoose}};
    TestPhoto photo(Shot({140, 100}, [&](int32_t x, int32_t y) {
        return std::ranges::any_of(
                   spots, [&](const SpotPoint& spot) { return std::hypot(x - spot.x, y - spot.y) <= 8; })
                   ? Levels{}
                   : Levels{250, 250, 250};
    }));
    ASSERT_EQ(ispSetParamSpotPoint(&photo.info, spots, 2), kIspOk);
    const Shot healed = photo.Convert();
    // The white corner is the measure, with one level of tolerance; a patch taken from the other
    // spot would leave black.
    for (const SpotPoint& spot : spots)
        EXPECT_LE(std::abs(Green(healed, spot.x, spot.y) - Green(healed, 0, 0)), 1);
}

TEST_F(Edits, ASpotAmongSpotsIsHealedWithTheFaintest) {
    // Gives a square of 67 with nine discs centred at 11, 33 and 55 both ways. The one at the
    // lower right has half the full level, the others are black.
    constexpr int32_t kApart = 22, kSide = 3 * kApart + 1;
    TestImage image(kSide, kSide, [](int32_t x, int32_t y) {
        const bool isFaint = x >= 2 * kApart && y >= 2 * kApart;
        const bool isSpot = std::hypot(x % kApart - kApart / 2, y % kApart - kApart / 2) <= 8;
        return Gray(!isSpot ? kMaxSample : isFaint ? kMaxSample / 2 : 0);
    });
    const SpotPoint spot = {kSide / 2, kSide / 2, kApart / 2, kIspChoose};
    // The middle spot has discs on all sides, and the expected source is the one at the lower
    // right.
    EXPECT_EQ(FindSpotSource({image.data(), image.width, image.height}, spot), 0x33);
}

TEST_F(Edits, ALargeSpotIsStoppedOnTheWayAndSolvedOnceForAllViews) {
    Host host, fresh;
    const SpotPoint spot = {200, 200, 70, kIspChoose}; // its lines are shared among the cores
    ispSetParamSpotPoint(&fresh.info, &spot, 1);
    ispSetParamSpotPoint(&host.info, &spot, 1);
    TestImage image(kSize.width, kSize.height, [](int32_t x, int32_t y) { return Gray(x * y % 9000); });
    std::list<SolvedPatch> solved;
    int32_t questions = 0;
    // Lets the first question pass and stops at the second, so the abort comes when the work is
    // already under way.
    const auto stopsAtSecond = [](void* count) -> int32_t { return ++*static_cast<int32_t*>(count) >= 2; };
    EXPECT_EQ(Guarded([&] {
                  HealSpot(image.View(), {200, 200, 70, 0x23}, solved, {stopsAtSecond, &questions});
              }),
              kIspAborted);
    // An abort must not leave a half-solved patch behind, as later views would use it.
    EXPECT_TRUE(solved.empty());

    // The spot covers 130 to 270 both ways. The first view holds all of it, while this one cuts it
    // on two sides.
    const Rect second = {180, 400, 150, 300};
    host.View({100, 300, 100, 300});
    const Shot shown = host.View(second);
    // Declared after the host's picture is made, so only the fresh host works without vector
    // bodies. The comparison thus covers two things: a patch solved in another view, and one
    // solved by the plain code.
    const Restoring narrowVectors(switches.vectorBodies, false);
    EXPECT_EQ(Difference(shown, fresh.View(second)), 0);
    EXPECT_EQ(host.Record().solvedPatches.size(), 1u);
    ispSetParamRemoveSpotPoint(&host.info);
    // The patch is dropped by the next view after the spot is removed.
    host.View(second);
    EXPECT_TRUE(host.Record().solvedPatches.empty());
}

TEST_F(Edits, ARegionThatAnEyeWidensToTheWholeCanvasStaysARegion) {
    switches.rotationExt = true;
    switches.isScale = false;
    Host host;
    Correct(&host.info);
    const Rect corner = {40, 120, 150, 230};
    const Shot before = host.View(corner);
    // With radius 100 the eye spans columns 220 to 420, clear of the corner's 40 to 120, so the
    // corner's pixels must not change.
    RedEyePoint huge = {320, 210, 100, 0};
    ASSERT_EQ(ispSetParamRedEyePoint(&host.info, &huge), kIspOk);
    EXPECT_EQ(Difference(host.View(corner), before), 0);
}

TEST_F(Edits, TheirOrderDoesNotMatter) {
    const std::vector edits = {Delight, Denoise, Paint, Sharpen, Correct, Heal, Graduate, Warm};
    const Rect part = {380, 600, 30, 300};
    Host fresh, worked;
    for (size_t i = 0; i < edits.size(); ++i) {
        // The fresh host gets the edits in reverse order and develops only at the end. The other
        // develops after each edit, so anything it keeps from an earlier round must be renewed
        // when a new edit affects it.
        edits[edits.size() - 1 - i](&fresh.info);
        edits[i](&worked.info);
        // Every third round is at half size. The last of the eight, i = 7, is not, and the
        // conversion after the loop relies on that to give the part at full size.
        worked.View(part, i % 3 == 2);
    }
    EXPECT_EQ(Difference(worked.Convert(), fresh.View(part)), 0);
    EXPECT_EQ(Difference(worked.View(kSize.Whole(), 1), fresh.View(kSize.Whole(), 1)), 0);
}

TEST_F(Edits, ThePointMapsFollowThePixels) {
    for (int32_t mode = 0; mode < 3; ++mode)
        for (const GeometryParam& geometry : {GeometryParam{640, 420, 0, 0, 0, -6},
                                              {640, 420, 0, 60, -50, 0},
                                              {640, 420, 90, 0, 0, 0},
                                              {640, 420, -70, -30, 40, 4}}) {
            // Mode 0 sets isScale, mode 2 sets rotationExt and mode 1 neither.
            switches.isScale = mode == 0;
            switches.rotationExt = mode == 2;
            Host host;
            ispSetParamDistortionRate(&host.info, geometry.distortion);
            ispSetParamPersHori(&host.info, geometry.perspectiveHorizontal);
            ispSetParamPersVert(&host.info, geometry.perspectiveVertical);
            ispSetParamRotation(&host.info, geometry.rotation);
            Point after, before;
            ASSERT_EQ(ispGetCorrdinateAfter(&geometry, kLamp.x, kLamp.y, &after.x, &after.y), kIspOk);
            ASSERT_EQ(ispGetCorrdinateBefore(&geometry, &before.x, &before.y, after.x, after.y), kIspOk);
            // There and back may lose up to 4 pixels.
            EXPECT_LE(std::hypot(before.x - kLamp.x, before.y - kLamp.y), 4);
            // One pixel grown by 8 on each side makes a square of 17, so (8, 8) is the mapped
            // point itself. The lamp is white on dark ground, so a level above 200 means that the
            // map hit it.
            const Rect around = Rect{after.x, after.x + 1, after.y, after.y + 1}.Grown(8);
            EXPECT_GT(Green(host.Rectangle(around), 8, 8), 200) << mode << ", " << geometry.distortion;
            // The geometry can change the size of the canvas, so the frame is read from the
            // context and not from kSize. At half size the point is halved too.
            const Rect frame = {0, host.info.context->canvasWidth, 0, host.info.context->canvasHeight};
            EXPECT_GT(Green(host.View(frame, 1), after.x / 2, after.y / 2), 200)
                << mode << ", " << geometry.distortion;
        }
}

TEST_F(Edits, NearlyAllRedEyesAreFoundWhateverTheBlackPoint) {
    constexpr int32_t kFaces = 80;
    int32_t right = 0, wrong = 0;
    for (int32_t seed = 1; seed <= kFaces; ++seed) {
        const Photograph photograph(seed);
        Host host(photograph);
        ispSetParamShadows(&host.info, seed % 2 ? 5 : 20, 0);
        uint32_t count = 0;
        RedEyePoint* found = nullptr;
        ASSERT_EQ(ispSetParamAutoRemoveRedEye(&host.info, &count, &found), kIspOk);
        // An eye counts once however many points hit it, and a point is wrong only if it is near
        // neither eye.
        for (const Point eye : photograph.eyes)
            right += std::any_of(found, found + count,
                                 [&](const RedEyePoint& point) { return Photograph::Hits(point, eye); });
        for (const RedEyePoint& point : std::span(found, count))
            wrong += !photograph.HasEyeAt(point);
        ispSetParamRemoveAutoRemoveRedEyePoint(nullptr, found);
    }
    // Of 160 eyes at least 157 must be found: 157 * 100 is 15700 against a bound of 15680, while
    // 156 would fall short.
    EXPECT_GE(right * 100, 2 * kFaces * 98);
    EXPECT_LE(wrong, 2);
}

TEST_F(Edits, TheSearchForRedEyesChangesNoPixel) {
    for (const bool automatic : {false, true}) {
        Host searched, fresh;
        // Both hosts get the same settings; only one is searched, so any difference comes from the
        // search.
        for (Host* host : {&searched, &fresh}) {
            ispSetParamShadows(&host->info, 20, automatic);
            ispSetParamExposure(&host->info, 1, 0);
        }
        uint32_t count = 0;
        RedEyePoint* found = nullptr;
        ASSERT_EQ(ispSetParamAutoRemoveRedEye(&searched.info, &count, &found), kIspOk);
        ispSetParamRemoveAutoRemoveRedEyePoint(nullptr, found);
        EXPECT_EQ(Difference(searched.Convert(), fresh.Convert()), 0);
    }
}

TEST_F(Edits, RedEyesAreFoundInATurnedAndFlippedPicture) {
    Host host;
    Correct(&host.info);
    // Points found are compared with the eyes as they lie in the photograph, so they must come
    // back free of the turn and the flip.
    const auto isAnEye = [](const RedEyePoint& point) { return ThePhotograph().HasEyeAt(point); };
    uint32_t count = 0;
    RedEyePoint* found = nullptr;
    ispFlipImage(&host.info, kIspFlipUpsideDown);
    ASSERT_EQ(ispSetParamAutoRemoveRedEye(&host.info, &count, &found), kIspOk);
    EXPECT_EQ(count, 2u);
    EXPECT_TRUE(std::all_of(found, found + count, isAnEye));
    ispSetParamRemoveAutoRemoveRedEyePoint(nullptr, found);

    ispFlipImage(&host.info, kIspFlipNone);
    const Shot before = host.View(kSize.Whole(), 1);
    ispFlipImage(&host.info, kIspFlipUpsideDown);
    // Develops the flipped picture before the click, so the eye is looked for in that state and
    // not in the one shown before.
    host.Convert();
    const Point eye = ThePhotograph().eyes[0];
    // The click is about 7.2 pixels off, beyond the 5 that count as a hit. The check below passes
    // only if the call moves the point onto the eye.
    RedEyePoint click = {eye.x + 6, eye.y - 4, 0, kIspChoose};
    ASSERT_EQ(ispSetParamRedEyePoint(&host.info, &click), kIspOk);
    EXPECT_TRUE(isAnEye(click));
    ispFlipImage(&host.info, kIspFlipNone);
    // The point is taken through the same geometry as in Correct, then halved because the host
    // still shows the half-size view.
    const Point shown = PointAfter({640, 420, 40, 0, 30, 3}, {eye.x, eye.y + 3});
    EXPECT_LT(Redness(host.Convert(), {shown.x / 2, shown.y / 2}),
              Redness(before, {shown.x / 2, shown.y / 2}) * 2 / 3);
}

// Calls that develop the picture for themselves.
const std::pair<const char*, void (*)(Host&)> kAsides[] = {
    {"thumbnail",
     [](Host& host) {
         host.Refresh({320, 210});
     }},
    {"thumbnail in the working space",
     [](Host& host) {
         uint8_t* picture = nullptr;
         Size size = {320, 210};
         EXPECT_EQ(ispGetRefreshThumbImageW(&host.info, nullptr, &picture, &size.width, &size.height),
                   kIspOk);
     }},
    {"rectangle",
     [](Host& host) {
         host.Rectangle({9, 90, 9, 90}, ispConvertRectImageDefaultParam);
     }},
    {"variants",
     [](Host& host) {
         EasyAdjustResult result;
         EXPECT_EQ(ispRegionEasyAdjust(&host.info, 9, 90, 9, 90, &result), kIspOk);
         ispRegionEasyAdjustFree(&result);
     }},
    {"search for eyes",
     [](Host& host) {
         uint32_t count = 0;
         RedEyePoint* found = nullptr;
         EXPECT_EQ(ispSetParamAutoRemoveRedEye(&host.info, &count, &found), kIspOk);
         ispSetParamRemoveAutoRemoveRedEyePoint(nullptr, found);
     }},
};

TEST_F(Edits, FlipsEyesAndWhatIsDevelopedAsideDontDisturbEachOther) {
    constexpr Size kSmall = {320, 210};
    for (const bool hasEyes : {false, true}) {
        Host host;
        host.info.context->modeNoiseLuminance = 40; // as a camera's rules do
        ispSetParamOutputColorSpace(&host.info, kIspAdobeRgb);
        if (hasEyes)
            MendEyes(&host.info);
        EXPECT_EQ(ispConvertImage(&host.info), kIspOk); // centres the eyes
        for (const int32_t shift : {0, 1}) {
            // The host carries over from the previous round, so the flip is undone before new
            // references are made.
            ispFlipImage(&host.info, kIspFlipNone);
            const Shot picture = host.View(kSize.Whole(), shift), thumbnail = host.Refresh(kSmall);
            ispFlipImage(&host.info, kIspFlipUpsideDown);
            const auto flipped = [](const Shot& shot) {
                return Shot(shot.size,
                            [&](int32_t x, int32_t y) { return shot.At(x, shot.size.height - 1 - y); });
            };
            for (const auto& [name, develop] : kAsides) {
                SCOPED_TRACE(testing::Message() << name << ", " << hasEyes << ", " << shift);
                // Each call works with its own size or rectangle. Afterwards the host must still
                // deliver the picture and the thumbnail it had before, now flipped.
                develop(host);
                EXPECT_EQ(Difference(host.Convert(), flipped(picture)), 0);
                // The host's pointer must lead to the record's own picture again, not to a buffer
                // of the call before.
                EXPECT_EQ(host.info.outputImage, host.Record().outputImage.data());
                EXPECT_EQ(Difference(host.Refresh(kSmall), flipped(thumbnail)), 0);
            }
            // The 16-bit picture is compared only with the full-size reference.
            if (shift == 0) {
                EXPECT_EQ(Difference(host.Convert16(), flipped(picture)), 0);
            }
        }
    }
}

TEST_F(Edits, NoiseThatCouldNotBeMeasuredIsAFailure) {
    Host host;
    // Preset to 7, so it shows whether a failed call leaves the caller's levels alone.
    int32_t levels[] = {7, 7};
    // Asks to stop at the first question; it is removed again below, or the later calls would
    // abort too.
    ispSetAbortFunctionForParam(
        &host.info, [](void*) { return 1; }, nullptr);
    EXPECT_EQ(ispGetParamAutoDenoise(&host.info, levels), kIspAborted);
    EXPECT_EQ(levels[0], 7);
    ispSetAbortFunctionForParam(&host.info, nullptr, nullptr);
    ispFlipImage(&host.info, kIspFlipMirror);
    const Shot thumbnail = host.Refresh({320, 210});
    Denoise(&host.info);
    // Measuring and setting the noise levels must leave this thumbnail as it was, even after the
    // failed attempt.
    EXPECT_EQ(Difference(host.Refresh({320, 210}), thumbnail), 0);
}

TEST_F(Edits, AnAbortAnywhereLeavesAPictureThatDevelops) {
    Host fresh, stopped;
    for (const auto edit : {Delight, Heal, Paint})
        for (Host* host : {&fresh, &stopped})
            edit(&host->info);
    int32_t patience = 0, status = kIspAborted;
    // Done before the abort function is set, so the loop below cannot stop in this step.
    ispProcessingDemosaicking(&stopped.info);
    // With a patience of n the first n questions pass and the next one stops. The variable is read
    // through the pointer at each question, so it must live as long as the function is set.
    ispSetAbortFunctionForParam(
        &stopped.info, [](void* left) -> int32_t { return --*static_cast<int32_t*>(left) < 0; }, &patience);
    // Stops one question later in each round until a conversion runs through. The same host goes
    // on after each abort, so whatever a stopped attempt left behind enters the next. Another
    // failure also ends the loop, and the check after it tells the two apart.
    for (int32_t asked = 0; status == kIspAborted; ++asked) {
        patience = asked;
        status = ispConvertImage(&stopped.info);
    }
    EXPECT_EQ(status, kIspOk);
    // More patience than the last conversion can use up, so the comparison is not aborted.
    patience = INT32_MAX;
    EXPECT_EQ(Difference(stopped.Convert(), fresh.Convert()), 0);
}

} // namespace
} // namespace raw
