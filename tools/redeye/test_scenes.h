// For tests and for the trainer: drawn eyes, faces, and red things that are no eyes. The same seed draws the
// same.
#pragma once

#include "tools/redeye/base/pictures.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace redeye {

// A linear congruential generator with 64 bits of state. Each draw moves the state one step, so
// adding, dropping or reordering a draw changes everything drawn after it from the same seed.
class Dice {
public:
    // One draw is thrown away, so the first number handed out comes from a state that has been
    // stirred twice.
    explicit Dice(uint64_t seed) : state_(seed) { Between(0, 1); }
    double Between(double low, double high) {
        // Overflow is intended: unsigned arithmetic wraps modulo 2 to the 64th.
        state_ = state_ * 6364136223846793005u + 1442695040888963407u;
        // Takes the upper 24 bits, whose share of 1 << 24 runs from 0 to just under 1, so `low`
        // can come up but `high` is left out.
        return low + (high - low) * static_cast<double>(state_ >> 40) / (1 << 24);
    }
    double Around(double spread) { return Between(-spread, spread); }
    // From 0 to count - 1, as the fraction is cut off: Below(3) gives 0, 1 or 2.
    int Below(int count) { return static_cast<int>(Between(0, count)); }
    bool Chance(double share) { return Between(0, 1) < share; }

private:
    uint64_t state_;
};

// Levels are on the scale of bytes but not held to it; they stay fractions until Photograph turns
// them into whole numbers.
struct Paint {
    double red, green, blue;

    Paint operator*(double gain) const { return {red * gain, green * gain, blue * gain}; }
    // A share of 0 gives this paint, 1 the other, and 0.5 their mean, which is how the filters
    // below average two pixels.
    Paint Towards(Paint other, double share) const {
        return {red + (other.red - red) * share, green + (other.green - green) * share,
                blue + (other.blue - blue) * share};
    }
};

// Neither half axis may be 0, since the cover divides by both.
struct Oval {
    double x, y, across, down, tilt = 0; // half axes, radians
};

// Keeps the drawing as fractions in paint_ and the finished photograph in bytes_. The picture
// handed out points into bytes_, so the scene must outlive it, and photographing again overwrites
// it.
class Scene {
public:
    Scene(int width, int height, Paint ground)
        : width_(width), height_(height), paint_(size_t(width) * height, ground) {}

    // The edge is `soft` pixels wide. With `within`, only inside that other oval.
    void Fill(const Oval& oval, Paint paint, double soft = 1, double opacity = 1,
              const Oval* within = nullptr) {
        // The tilt may turn the longer half axis any way, so the box takes it in both directions,
        // with room for the soft edge and for the rounding of the centre.
        const auto reach = static_cast<int>(std::max(oval.across, oval.down) + soft + 2);
        // Without `within` the clip is a mere stand-by that is not asked for.
        const auto cover = CoverOf(oval, soft), clip = CoverOf(within ? *within : oval, 1);
        ForBox(Box::Around(int(oval.x), int(oval.y), reach).Within(Bounds()), [&](int x, int y) {
            if (const double share = cover(x, y); share > 0)
                At(x, y) = At(x, y).Towards(paint, share * opacity * (within ? clip(x, y) : 1));
        });
    }
    void FillBox(const Box& box, Paint paint) {
        ForBox(box.Within(Bounds()), [&](int x, int y) { At(x, y) = paint; });
    }

    // As a camera would give it: uneven light, a soft lens, noise, and chroma of half the resolution.
    RgbPicture Photograph(Dice& dice) {
        // These passes change the drawing itself, so a second photograph of the same scene would
        // start from a blurred one.
        for (int pass = dice.Below(3); pass > 0; --pass)
            Blur();
        const double blur = dice.Between(0, 0.3), noise = dice.Between(0.5, 5), slopeX = dice.Around(0.2),
                     slopeY = dice.Around(0.2);
        const bool halvesChroma = dice.Chance(0.6);
        const auto lens = [&](int x, int y) {
            const Paint across = At(x - 1, y).Towards(At(x + 1, y), 0.5),
                        down = At(x, y - 1).Towards(At(x, y + 1), 0.5);
            // At most 0.6 goes to the mean of the four neighbours. Results go to bytes_, so
            // neighbours are read unfiltered.
            return At(x, y).Towards(across.Towards(down, 0.5), 2 * blur);
        };
        const auto luma = [](Paint p) { return 0.299 * p.red + 0.587 * p.green + 0.114 * p.blue; };
        // Has to come before data() is taken, because resizing may move the bytes.
        bytes_.resize(3 * paint_.size());
        const RgbPicture picture{{bytes_.data(), width_, height_, 3 * width_}, kBlueFirst};
        ForBox(Bounds(), [&](int x, int y) {
            // Clearing and setting the lowest bit gives the two ends of a 2 by 2 block: columns 6
            // and 7 both use 6 and 7. So the four pixels share one hue, the mean of two on a
            // diagonal.
            const Paint sharp = lens(x, y),
                        hue = halvesChroma ? At(x & ~1, y & ~1).Towards(At(x | 1, y | 1), 0.5) : sharp;
            // Moves the shared hue to the pixel's own luma, so that only the chroma loses
            // resolution. The slopes together change the light by at most a fifth at the corners.
            const double shift = luma(sharp) - luma(hue) + dice.Around(noise),
                         light = 1 + slopeX * (1.0 * x / width_ - 0.5) + slopeY * (1.0 * y / height_ - 0.5);
            // The shift is common to the three channels and makes grey noise; the draw here
            // differs for each and adds a third as much colour noise.
            const auto level = [&](double value) {
                return static_cast<int>((value + shift) * light + dice.Around(noise / 3));
            };
            // Braces evaluate from left to right, so red, green and blue take their draws in a
            // fixed order and a seed repeats exactly.
            picture.Set(x, y, {level(hue.red), level(hue.green), level(hue.blue)});
        });
        return picture;
    }

    // The right and bottom edges belong to the box, hence the - 1.
    Box Bounds() const { return {0, 0, width_ - 1, height_ - 1}; }

private:
    struct Cover {
        Oval oval;
        double soft, cosine, sine;
        double operator()(int x, int y) const {
            // Turns the point into the oval's own axes and measures it in half axes, so that the
            // outline lies where the length of (u, v) is 1.
            const double u = ((x - oval.x) * cosine + (y - oval.y) * sine) / oval.across,
                         v = ((y - oval.y) * cosine - (x - oval.x) * sine) / oval.down;
            // The cover is one half on the outline. A circle of radius 10 with a soft edge of 2
            // gives 0.75 at distance 9.5, 1 at 9 and 0 at 11.
            return std::clamp(0.5 + (1 - std::sqrt(u * u + v * v)) * std::min(oval.across, oval.down) / soft,
                              0.0, 1.0);
        }
    };
    static Cover CoverOf(const Oval& oval, double soft) {
        return {oval, soft, std::cos(oval.tilt), std::sin(oval.tilt)};
    }
    // Coordinates outside give the nearest border pixel, so the filters need no special case at
    // the edges.
    Paint& At(int x, int y) {
        return paint_[size_t(std::clamp(y, 0, height_ - 1)) * width_ + std::clamp(x, 0, width_ - 1)];
    }

    void Blur() {
        // Reads from a copy, as neighbours already blurred would smear the picture in the
        // direction of the walk.
        const std::vector<Paint> sharp = paint_;
        const auto at = [&](int x, int y) {
            return sharp[size_t(std::clamp(y, 0, height_ - 1)) * width_ + std::clamp(x, 0, width_ - 1)];
        };
        ForBox(Bounds(), [&](int x, int y) {
            const Paint across = at(x - 1, y).Towards(at(x + 1, y), 0.5),
                        down = at(x, y - 1).Towards(at(x, y + 1), 0.5);
            // The pixel keeps 0.4 and each of its four neighbours adds 0.15.
            At(x, y) = at(x, y).Towards(across.Towards(down, 0.5), 0.6);
        });
    }

    int width_, height_;
    std::vector<Paint> paint_;
    std::vector<uint8_t> bytes_;
};

// `tone` runs from 0, the darkest, to 1.
inline Paint SkinOf(double tone, Dice& dice) {
    // A tone of 0.5 gives 166, 133, 116 before the small changes of colour.
    const Paint skin = Paint{88, 60, 46}.Towards({244, 206, 186}, tone);
    return {skin.red + dice.Around(7), skin.green + dice.Around(4), skin.blue + dice.Around(7)};
}

inline Paint FlashRed(Dice& dice) {
    // Green is at most 0.36 of the red and blue stays close to green: red 200 with shares of 0.25
    // and 1.2 gives 200, 50, 60.
    const double red = dice.Between(125, 235), green = red * dice.Between(0.14, 0.36);
    return {red, green, green * dice.Between(0.95, 1.35)};
}

// From pupils that hardly glow to glaring ones.
inline Paint AnyFlashRed(Dice& dice) {
    const double red = dice.Between(70, 250), green = red * dice.Between(0.06, 0.42);
    return {red, green, green * dice.Between(0.95, 1.35) + red * dice.Between(0, 0.12)};
}

// What a flash left alone, or what was mended: nearly black, with a little of the light's colour.
inline Paint HealthyPupil(Dice& dice) {
    // Most come out nearly black; three in ten are drawn from a lighter range that overlaps it
    // between 30 and 45.
    const double grey = dice.Chance(0.7) ? dice.Between(4, 45) : dice.Between(30, 90);
    return {grey * dice.Between(0.95, 1.35), grey, grey * dice.Between(0.75, 1.1)};
}

// `radius` is the pupil's, and `paint` draws its color.
inline void DrawEye(Scene& scene, Dice& dice, Paint skin, double x, double y, double radius, double tilt,
                    Paint (*paint)(Dice&) = FlashRed) {
    static constexpr Paint kIrises[] = {{62, 46, 38}, {38, 32, 30},  {84, 104, 126},
                                        {88, 96, 72}, {96, 96, 102}, {98, 78, 58}};
    // The pupil's radius is given and the iris is sized from it, 1.3 to 2.3 times as wide.
    const double iris = radius * dice.Between(1.3, 2.3), cosine = std::cos(tilt), sine = std::sin(tilt);
    // Places ovals in iris radii from the pupil's centre, turned with the head; positive v is
    // down. The iris itself is (0, 0, 1, 1).
    const auto at = [&](double u, double v, double across, double down) {
        return Oval{x + iris * (u * cosine - v * sine), y + iris * (u * sine + v * cosine), iris * across,
                    iris * down, tilt};
    };
    // The opening moves while the iris stays. With a lift of 0.2 and an opening of 0.9 it starts
    // at -0.7, so the lid hides the top 0.3 of the iris.
    const double gaze = dice.Around(0.45), lift = dice.Between(-0.05, 0.2), wide = dice.Between(1.9, 2.6),
                 open = dice.Between(0.9, 1.1);
    const Oval opening = at(gaze, lift, wide, open);
    const Paint hair = Paint{34, 28, 26}.Towards(skin * 0.6, dice.Between(0, 0.7));
    // Painted from back to front, each layer over the last: the shaded socket, brow, lashes,
    // white, iris, pupil and glint. Changing the order would bury the later ones.
    scene.Fill(at(gaze, -0.2, wide * 1.3, 2), skin * dice.Between(0.65, 0.95), 2 * iris);
    scene.Fill(at(gaze, -dice.Between(2.4, 3.4), 3, dice.Between(0.25, 0.55)), hair, iris / 2,
               dice.Between(0.3, 1));
    scene.Fill(at(gaze, lift - dice.Between(0.1, 0.3), wide * 1.06, open * 1.08), hair, 1 + iris / 8,
               dice.Between(0.5, 1));
    scene.Fill(opening, Paint{232, 226, 222}.Towards(skin, dice.Between(0, 0.45)) * dice.Between(0.7, 1));
    scene.Fill(at(0, 0, 1, 1), kIrises[dice.Below(std::size(kIrises))] * dice.Between(0.7, 1.2), 1, 1,
               &opening);
    // Often darker towards the iris.
    const Paint pupil = paint(dice);
    const double core = radius * dice.Between(0.4, 0.9);
    scene.Fill({x, y, radius, radius}, pupil * dice.Between(0.6, 1), 1 + radius * dice.Between(0, 0.4), 1,
               &opening);
    // The edge is as soft as the core is wide, so the full paint reaches half the core's radius
    // and fades out at one and a half.
    scene.Fill({x, y, core, core}, pupil, core, 1, &opening);
    // Offset and size add up to at most one pupil radius, so the glint's outline stays within the
    // pupil.
    const double glint = radius * dice.Between(0.12, 0.45), away = dice.Between(0, 0.55) * radius,
                 direction = dice.Around(std::numbers::pi);
    if (dice.Chance(0.9))
        scene.Fill({x + away * std::cos(direction), y + away * std::sin(direction), glint, glint},
                   Paint{250, 246, 244} * dice.Between(0.75, 1), 1 + glint * dice.Between(0, 0.8));
}

inline void DrawLips(Scene& scene, Dice& dice, Paint skin, const Oval& mouth) {
    scene.Fill(mouth, skin.Towards({190, 50, 66}, dice.Between(0.3, 0.9)), 2);
    // The gap between the lips, showing either teeth or a dark mouth.
    scene.Fill({mouth.x, mouth.y, mouth.across * 0.9, mouth.down * dice.Between(0.1, 0.35), mouth.tilt},
               dice.Chance(0.5) ? Paint{230, 226, 215} : Paint{60, 24, 26});
}

// A face in the middle of a scene, 60 pupil radii wide and high.
struct DrawnFace {
    Eye eyes[2];

    DrawnFace(Scene& scene, Dice& dice, double tone, double radius, Paint (*pupil)(Dice&) = FlashRed) {
        const Paint skin = SkinOf(tone, dice);
        const double x = scene.Bounds().CenterX(), y = scene.Bounds().CenterY(), tilt = dice.Around(0.3);
        // Here the unit is the pupil's radius, measured from the middle of the scene, and the
        // whole face turns by the tilt.
        const auto at = [&](double u, double v, double across, double down) {
            return Oval{x + radius * (u * std::cos(tilt) - v * std::sin(tilt)),
                        y + radius * (u * std::sin(tilt) + v * std::cos(tilt)), radius * across,
                        radius * down, tilt};
        };
        scene.Fill(at(0, -4, 22, 25), Paint{40, 30, 24} * dice.Between(0.6, 3));
        scene.Fill(at(0, 0, 19, 26), skin);
        DrawLips(scene, dice, skin, at(0, 15, 7, 2.4));
        for (const int side : {-1, 1}) {
            scene.Fill(at(2 * side, 8, 1.1, 0.7), Paint{skin.red * 0.55, skin.green * 0.35, skin.blue * 0.35},
                       2);
            // Used for its turned centre alone; DrawEye makes its own sizes from the radius.
            const Oval eye = at(8.5 * side, -4, 1, 1);
            DrawEye(scene, dice, skin, eye.x, eye.y, radius, tilt, pupil);
            // The left eye of the picture is eyes[0]. The centre is rounded but the radius is cut
            // off, so 8.9 is noted as 8.
            eyes[side > 0] = {int(std::lround(eye.x)), int(std::lround(eye.y)), int(radius)};
        }
    }
};

// Something red of about this radius in the middle of a scene: a lamp, a button, a berry, a brick, a sign,
// lips.
inline void DrawRedThing(Scene& scene, Dice& dice, double radius) {
    // The width serves for both directions, so the scene has to be square for the thing to lie in
    // its middle.
    const int side = scene.Bounds().Width();
    const double middle = side / 2.0;
    const Paint skin = SkinOf(dice.Between(0, 1), dice);
    const auto anyPaint = [&]() -> Paint {
        const double grey = dice.Between(15, 245), tint = dice.Chance(0.6) ? 12 : 60;
        return dice.Chance(0.35)
                   ? skin * dice.Between(0.4, 1.1)
                   : Paint{grey + dice.Around(tint), grey + dice.Around(tint / 2), grey + dice.Around(tint)};
    };
    // Covers whatever ground the scene was made with.
    scene.FillBox(scene.Bounds(), anyPaint());
    const auto scatter = [&](int count, double size, auto paint) {
        for (int i = 0; i < count; ++i) {
            const Oval oval{dice.Between(0, side), dice.Between(0, side), 1 + size * dice.Between(0, 1),
                            1 + size * dice.Between(0, 0.6), dice.Around(std::numbers::pi)};
            if (dice.Chance(0.5))
                scene.Fill(oval, paint(), dice.Between(1, 3));
            else
                scene.FillBox(Box{int(oval.x - oval.across), int(oval.y - oval.down),
                                  int(oval.x + oval.across), int(oval.y + oval.down)},
                              paint());
        }
    };
    scatter(dice.Below(8), 8 * radius, anyPaint);
    // Gives 0, 25 or 50 small spots. All clutter is drawn before the red thing, so that it cannot
    // hide it.
    scatter(dice.Below(3) * 25, 2 * radius, anyPaint);
    // Up to 0.6 of the way to skin, so some of these reds are as dull as a blemish.
    const auto anyRed = [&] { return AnyFlashRed(dice).Towards(skin, dice.Between(0, 0.6)); };
    scatter(dice.Chance(0.3) ? dice.Below(20) : 0, 2 * radius, anyRed);
    const Oval thing{middle, middle, radius * dice.Between(0.8, 1.5), radius * dice.Between(0.6, 1.1),
                     dice.Around(std::numbers::pi)};
    if (dice.Chance(0.25)) // a rim or a shadow
        scene.Fill({middle + dice.Around(radius), middle + dice.Around(radius), thing.across * 1.5,
                    thing.down * 1.6, thing.tilt},
                   anyPaint() * 0.5);
    if (dice.Chance(0.15))
        DrawLips(scene, dice, skin, {middle, middle, 2 * radius, radius * 0.8, dice.Around(0.4)});
    else
        scene.Fill(thing, anyRed(), dice.Between(1, 1 + radius));
    // A bright spot like the glint in an eye, so that a highlight alone does not tell an eye from
    // a berry.
    if (dice.Chance(0.3))
        scene.Fill(
            {middle + dice.Around(radius / 2), middle + dice.Around(radius / 2), radius / 4, radius / 4},
            {250, 240, 230});
}

} // namespace redeye
