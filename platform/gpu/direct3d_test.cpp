// Drawing off screen, on the processor: graphics cards are not for tests.
#include "platform/gpu/direct3d.h"

#include <gtest/gtest.h>

namespace {

// The mesh is laid so that texel centres fall on pixel centres. Linear filtering then mixes in no
// neighbour, and colours can be compared exactly.
TEST(Direct3D, DrawsPixelForPixel) {
    const auto device = Direct3DCreate8(Direct3DKind::Processor);
    if (!device)
        GTEST_SKIP() << "no OpenGL here";
    EXPECT_GE(device->GetDeviceCaps().MaxTextureWidth, 4096);

    // A texture of 4 x 3 pixels, drawn from column 2 and row 1 of a target of 8 x 6.
    Direct3DPicture picture{4, 3, {}};
    // The top byte is 0xFF even for i = 0, so no texel equals the 0 of an undrawn pixel.
    for (uint32_t i = 0; i < 12; ++i)
        picture.pixels.push_back(0xFF000000 | i * 0x102030);
    ASSERT_TRUE(device->SetTexture(picture));
    std::vector<Direct3DVertex> corners;
    for (int i = 0; i < 4; ++i) {
        const float u = float(i % 2), v = float(i / 2);
        // Half a pixel outwards, as centres lie at whole coordinates: with c[0] added, x runs from
        // 1.5 to 5.5 and covers columns 2 to 5.
        corners.push_back({4 * u - 0.5f, 3 * v - 0.5f, 0, 1, u, v});
    }
    ASSERT_TRUE(device->SetMesh(corners, {0, 1, 2, 1, 3, 2}));
    ASSERT_TRUE(device->SetVertexShader("oPos = (v0 + c[0]) * c[1] + c[2];"));
    device->SetVertexShaderConstant(0, 2, 1, 0, 0);
    device->SetVertexShaderConstant(1, 2.0f / 8, -2.0f / 6, 1, 1);
    device->SetVertexShaderConstant(2, -1, 1, 0, 0);
    Direct3DPicture drawn;
    ASSERT_TRUE(device->Draw(8, 6, drawn));
    for (int y = 0; y < 6; ++y) {
        for (int x = 0; x < 8; ++x) {
            const bool inside = x >= 2 && x < 6 && y >= 1 && y < 4;
            EXPECT_EQ(drawn.pixels[y * 8 + x], inside ? picture.pixels[(y - 1) * 4 + x - 2] : 0u)
                << x << ", " << y;
        }
    }
    // Must stay last, since a refusal spoils the device.
    EXPECT_FALSE(device->SetVertexShader("nonsense"));
}

} // namespace
