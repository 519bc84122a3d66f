// Warping on a graphics device against warping on the processor. The device is OpenGL's own on the processor.
#include "stitch/gpu/warp_renderer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

// Soft waves, one phase a channel.
CImage Paint(int width, int height) {
    CImage picture;
    picture.Create(width, height);
    // Levels stay between 128 - 120 = 8 and 248, so none wraps around. The steepest slope along a
    // row is 120 * 0.05 = 6 levels a pixel, so a small error of place makes a small difference.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < 3 * width; ++x)
            picture.Row(y)[x] = uint8_t(128 + 120 * std::sin(x / 3 * 0.05 + x % 3) * std::cos(y * 0.04));
    return picture;
}

// The reference points into session.grid.entries and holds until that is resized. The caller still
// has to set the placement, before LayOutCanvas. The tables lift level 0 to 40 and leave 255, so a
// device picture drawn without them would show.
ImageEntry& AddPicture(StitchSession& session, int layout, int width, int height, int focal) {
    session.grid.mode = layout;
    session.grid.entries.resize(1);
    session.grid.count = session.grid.columns = session.grid.rows = 1;
    session.camera.focalLength = focal;
    ImageEntry& entry = session.grid.entries[0];
    entry.width = width;
    entry.height = height;
    for (auto& table : entry.exposure)
        for (int i = 0; i < 256; ++i)
            table[i] = uint8_t(40 + i * 215 / 255);
    return entry;
}

TEST(WarpRenderer, AgreesWithTheProcessor) {
    const auto renderer = D3DWarpRenderer::Create(Direct3DKind::Processor);
    if (!renderer)
        GTEST_SKIP() << "no OpenGL here";
    // The pictures are larger than a render target. The first one lies across half a turn, the third one
    // across the end of a full one, and the last one begins where the turn does, seen through a long lens.
    const struct {
        int layout;
        double turn, tilt;
        int width, height, focal;
    } views[] = {{kLayoutRow, -2.8, 0.1, 1300, 700, 1500},
                 {kLayoutColumn, 0.05, 0.8, 1300, 700, 1500},
                 {kLayoutRow, 0.1, 0, 1300, 700, 1500},
                 {kLayoutRow, -0.0325, 0.02, 1300, 700, 20000}};
    // Half the width spans atan(650 / 1500) = 0.41, so the first view reaches from -2.8 to -3.21,
    // past half a turn at -3.14, and the third from 0.1 to -0.31, past 0. Through the long lens it
    // is 650 / 20000 = 0.0325, which puts an edge on 0.
    for (const auto& [layout, turn, tilt, width, height, focal] : views) {
        const CImage picture = Paint(width, height);
        StitchSession session;
        ImageEntry& entry = AddPicture(session, layout, width, height, focal);
        entry.placement = Matrix3d::FromAxisAngle({0, 1, 0}, turn) * Matrix3d::FromAxisAngle({1, 0, 0}, tilt);

        const CanvasLayout canvas = LayOutCanvas(session, 0, {});
        const Layer exact = WarpPicture(session, canvas, entry, picture, {});
        const Layer drawn = renderer->Warp(session, canvas, entry, picture, {});
        int covered = 0, differing = 0, largest = 0;
        const RECT& place = exact.Place();
        for (int y = 0; y < HeightOf(place); ++y) {
            for (int x = 0; x < WidthOf(place); ++x) {
                differing += exact.mask.Get(x, y) != drawn.mask.Get(x, y);
                // Where a mask is clear there is background and no picture, so such pixels count
                // in differing alone.
                if (!exact.mask.Get(x, y) || !drawn.mask.Get(x, y))
                    continue;
                ++covered;
                for (int c = 0; c < 3; ++c)
                    largest = std::max(
                        largest, std::abs(exact.image.Row(y)[3 * x + c] - drawn.image.Row(y)[3 * x + c]));
            }
        }
        EXPECT_GT(covered, width * height / 2) << layout;
        EXPECT_LT(differing, 100) << layout; // along the border
        EXPECT_LE(largest, 3) << layout;     // one of them rounds
        // Warp falls back without saying so, and the processor's picture would then be compared
        // with itself.
        EXPECT_GT(largest, 0) << "the processor stood in for the device";
    }
}

TEST(WarpRenderer, ADeviceThatFailsOrDrawsWronglyIsNotAskedAgain) {
    struct Broken : IDirect3DDevice8 {
        // A reference, because the count is read after the renderer has destroyed the device.
        int& draws;
        const bool reportsSuccess;
        Broken(int& count, bool success) : draws(count), reportsSuccess(success) {}
        D3DCAPS8 GetDeviceCaps() const override { return {4096, 4096}; }
        bool SetTexture(const Direct3DPicture&) override { return true; }
        bool SetMesh(const std::vector<Direct3DVertex>&, const std::vector<uint16_t>&) override {
            return true;
        }
        bool SetVertexShader(std::string_view) override { return true; }
        void SetVertexShaderConstant(int, float, float, float, float) override {}
        bool Draw(int width, int height, Direct3DPicture& drawn) override {
            ++draws;
            // Opaque grey everywhere. When success is reported, the comparison with the processor
            // has to refuse it; otherwise Draw stops at the first target.
            drawn = {width, height, std::vector<uint32_t>(size_t(width) * height, 0xFF808080)};
            return reportsSuccess;
        }
    };
    for (const bool reportsSuccess : {false, true}) {
        int draws = 0;
        D3DWarpRenderer renderer(std::make_unique<Broken>(draws, reportsSuccess));
        // Each call makes a new session for the same renderer. From Row(20) to Row(21) is one row
        // of bytes, and it must match exactly, since both layers should come from WarpPicture.
        const auto warp = [&](int width) {
            StitchSession session;
            ImageEntry& entry = AddPicture(session, kLayoutRow, width, 40, 5000);
            entry.placement = Matrix3d::Identity();
            const CanvasLayout canvas = LayOutCanvas(session, 0, {});
            const CImage picture = Paint(width, 40);
            const Layer exact = WarpPicture(session, canvas, entry, picture, {});
            const Layer drawn = renderer.Warp(session, canvas, entry, picture, {});
            EXPECT_TRUE(std::equal(exact.image.Row(20), exact.image.Row(21), drawn.image.Row(20)));
        };
        // 5000 is over the limit of 4096, so the device is passed over but kept, as the next call
        // shows.
        warp(5000);
        EXPECT_EQ(draws, 0) << "the picture is larger than the device takes";
        warp(60);
        const int asked = draws;
        EXPECT_GT(asked, 0);
        warp(60);
        EXPECT_EQ(draws, asked);
    }
}

TEST(WarpRenderer, WhatADeviceDrawsWronglyComesFromTheProcessor) {
    struct Flaws {
        const char* name;
        void (*spoil)(Direct3DPicture& drawn) = [](Direct3DPicture&) {};
        float shift = 0; // of all that it draws, in pixels of the test picture
    };
    struct Flawed : IDirect3DDevice8 {
        // Refers to an element of cases, which outlives the renderer and its device.
        const Flaws& flaws;
        std::unique_ptr<IDirect3DDevice8> sound = Direct3DCreate8(Direct3DKind::Processor);

        explicit Flawed(const Flaws& flaws) : flaws(flaws) {}
        D3DCAPS8 GetDeviceCaps() const override { return {4096, 4096}; }
        bool SetTexture(const Direct3DPicture& picture) override { return sound->SetTexture(picture); }
        bool SetMesh(const std::vector<Direct3DVertex>& vertices,
                     const std::vector<uint16_t>& indices) override {
            std::vector<Direct3DVertex> moved = vertices;
            // The test picture is 2000 wide, so 0.125 pixels are 0.0000625 in texture coordinates.
            // Positions are untouched, and so the mask stays right.
            for (Direct3DVertex& vertex : moved)
                vertex.u += flaws.shift / 2000;
            return sound->SetMesh(moved, indices);
        }
        bool SetVertexShader(std::string_view body) override { return sound->SetVertexShader(body); }
        void SetVertexShaderConstant(int index, float x, float y, float z, float w) override {
            sound->SetVertexShaderConstant(index, x, y, z, w);
        }
        // The drawing is spoilt afterwards and the sound device's answer passed on, so the flaw
        // shows in the pixels alone.
        bool Draw(int width, int height, Direct3DPicture& drawn) override {
            const bool done = sound->Draw(width, height, drawn);
            flaws.spoil(drawn);
            return done;
        }
    };
    const Flaws cases[] = {
        {"the end is missing, but not of the test picture",
         [](Direct3DPicture& drawn) {
             // At a focal length of 20000 the view is nearly flat, so its 1324 columns take
             // targets of 1024 and about 300, and the second is emptied. Inner vertices reach to
             // about 1324 * 134 / 149 = 1190, so Covers finds the gap.
             if (drawn.width < 400)
                 std::ranges::fill(drawn.pixels, 0);
         }},
        {"red is blue",
         [](Direct3DPicture& drawn) {
             for (uint32_t& pixel : drawn.pixels)
                 pixel = (pixel & 0xFF00FF00) | (pixel & 0xFF) << 16 | (pixel >> 16 & 0xFF);
         }},
        {"colours of 16 bits",
         [](Direct3DPicture& drawn) {
             // Keeps 5, 6 and 5 bits. That loses 3.5, 1.5 and 3.5 levels on average, a mean of 2.8
             // and above the 1.5 allowed.
             for (uint32_t& pixel : drawn.pixels)
                 pixel &= 0xFFF8FCF8;
         }},
        {"moved by an eighth of a pixel", [](Direct3DPicture&) {}, 0.125f},
    };
    for (const Flaws& flaws : cases) {
        SCOPED_TRACE(flaws.name);
        auto device = std::make_unique<Flawed>(flaws);
        if (!device->sound)
            GTEST_SKIP() << "no OpenGL here";
        // Each flaw needs a new renderer: one that had given up its device would pass the
        // remaining cases without drawing.
        D3DWarpRenderer renderer(std::move(device));
        StitchSession session;
        ImageEntry& entry = AddPicture(session, kLayoutRow, 1324, 40, 20000);
        entry.placement = Matrix3d::FromAxisAngle({0, 1, 0}, -0.5);
        const CanvasLayout canvas = LayOutCanvas(session, 0, {});
        const CImage picture = Paint(1324, 40);
        const Layer exact = WarpPicture(session, canvas, entry, picture, {});
        const Layer drawn = renderer.Warp(session, canvas, entry, picture, {});
        // Column 1200 lies in the second target, the one that the first flaw empties.
        EXPECT_TRUE(drawn.mask.Get(1200, 20));
        EXPECT_TRUE(std::equal(exact.image.Row(20), exact.image.Row(21), drawn.image.Row(20)));
    }
}

TEST(WarpRenderer, IsThereFromItsStartToItsEnd) {
    EXPECT_EQ(MosInitializeDxFrame(nullptr), warpRenderer != nullptr); // most machines have no card
    // Takes the place of a card, so that the rest also runs where there is none. It is null
    // without OpenGL, and then the ending alone is checked.
    warpRenderer = D3DWarpRenderer::Create(Direct3DKind::Processor);
    const D3DWarpRenderer* started = warpRenderer.get();
    if (started) {
        EXPECT_EQ(MosInitializeDxFrame(nullptr), 1);
        EXPECT_EQ(warpRenderer.get(), started);
    }
    // This also leaves the shared renderer empty for tests that run later.
    MosDeInitializeDxFrame();
    EXPECT_EQ(warpRenderer, nullptr);
}

} // namespace
