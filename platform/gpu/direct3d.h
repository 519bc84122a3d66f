// Draws a textured mesh off screen on the graphics card. Underneath is an OpenGL context of its own, which
// needs no window and no display.
//
// Clip space is that of Direct3D: x runs right, y up from -1 to 1, the first row read back is the top, and a
// pixel's centre lies at its whole coordinates.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <memory>
#include <string_view>
#include <vector>

struct D3DCAPS8 {
    int MaxTextureWidth, MaxTextureHeight;
};

struct Direct3DVertex {
    float x, y, z, w; // as the shader takes them
    float u, v;       // place in the texture, 0 .. 1
};

// Four bytes a pixel, in any order: what goes in by a texture comes back in the same order.
struct Direct3DPicture {
    int width, height;
    std::vector<uint32_t> pixels;
};

// Each call answers false when the card refused it; a device that did so is of no more use. Any thread may
// use a device, one at a time.
class EXPORTED IDirect3DDevice8 {
public:
    virtual ~IDirect3DDevice8() = default;

    virtual D3DCAPS8 GetDeviceCaps() const = 0;
    // Filtered linearly; beyond its edges the colour of the edge goes on.
    virtual bool SetTexture(const Direct3DPicture& picture) = 0;
    // Three indices a triangle. Both sides are drawn.
    virtual bool SetMesh(const std::vector<Direct3DVertex>& vertices,
                         const std::vector<uint16_t>& indices) = 0;
    // The text of a function body in GLSL. It reads the vertex as `v0` (vec4) and `v1` (vec2) and the
    // constants as `c[0]` .. `c[15]` (vec4), and writes the place in clip space to `oPos`.
    virtual bool SetVertexShader(std::string_view body) = 0;
    virtual void SetVertexShaderConstant(int index, float x, float y, float z, float w) = 0;
    // Draws the mesh onto nothing and reads it back; pixels without a triangle are 0.
    virtual bool Draw(int width, int height, Direct3DPicture& drawn) = 0;
};

enum class Direct3DKind { GraphicsCard, Processor };

// Null when there is no such device.
EXPORTED std::unique_ptr<IDirect3DDevice8> Direct3DCreate8(Direct3DKind kind);
