/*
 * Checks the sampler against a formula that reading between four pixels reproduces exactly, so the
 * expected value is known at any point. Points walk along lines through a tiny picture, and each
 * one must either get its value and its mask bit, or leave both untouched.
 */
#include "stitch/warp/sampling.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdint>
#include <vector>

TEST(Sampler, ReadsBetweenPixelsAndNothingBesideThePicture) {
    constexpr int kWidth = 7, kHeight = 5, kPoints = 600, kRoom = 900;
    constexpr uint8_t kUntouched = 255;
    // Between its pixels it goes on as they do.
    const auto valueAt = [](double x, double y) { return 10 + 9 * x + 4 * y + 5 * x * y; };
    CImage picture;
    picture.Create(kWidth, kHeight);
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < 3 * kWidth; ++x)
            picture.Row(y)[x] = uint8_t(valueAt(x / 3, y));
    // Each channel is raised by a different amount, so swapped tables or channels show. The
    // highest value is 200 + 14 = 214, which can't be mistaken for kUntouched.
    uint8_t tables[3][256];
    for (int c = 0; c < 3; ++c)
        for (int v = 0; v < 256; ++v)
            tables[c][v] = uint8_t(v + 7 * c);
    const Sampler sampler(picture, tables);
    // Lines that enter the picture and leave it again, some of them twice.
    const struct {
        double x, stepX, y, stepY;
    } lines[] = {{-0.97, 0.0149, 2.3, 0}, {3.3, 0, -0.97, 0.0113}, {7.9, -0.0149, 4.9, -0.0097}};
    for (const auto& line : lines) {
        std::vector<double> x(kRoom), y(kRoom);
        for (int i = 0; i < kRoom; ++i) {
            x[i] = line.x + i % 450 * line.stepX;
            y[i] = line.y + i % 450 * line.stepY;
        }
        // On the first two lines these fall among points that are held, so they split a run in
        // two.
        x[100] = NAN;
        y[101] = 1e300;
        std::vector<uint8_t> pixels(3 * kRoom, kUntouched), bits(kRoom / 8 + 1);
        // 600 points take more than two stretches of 256, and the 300 places after them must stay
        // as they were.
        sampler.ReadRow(x.data(), y.data(), kPoints, pixels.data(), bits.data());
        for (int i = 0; i < kRoom; ++i) {
            const bool isHeld =
                i < kPoints && x[i] >= 0 && x[i] < kWidth - 1 && y[i] >= 0 && y[i] < kHeight - 1;
            ASSERT_EQ(bits[i / 8] >> i % 8 & 1, isHeld) << x[i] << " " << y[i];
            for (int c = 0; c < 3; ++c) // in 256ths of a pixel, and cut
                ASSERT_NEAR(pixels[3 * i + c], isHeld ? valueAt(x[i], y[i]) + 7 * c - 0.5 : kUntouched, 1)
                    << x[i] << " " << y[i];
        }
    }
}
