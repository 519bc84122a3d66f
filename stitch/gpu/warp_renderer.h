// Private: warps the pictures of rows and columns on a graphics card: a grid of triangles over the picture is
// bent onto the cylinder, and the card draws the picture through it.
#pragma once

#include "platform/gpu/direct3d.h"
#include "stitch/warp/warp.h"

#include <memory>

class D3DWarpRenderer {
public:
    // Null when there is no such device, or none that takes pictures of a useful size.
    static std::unique_ptr<D3DWarpRenderer> Create(Direct3DKind kind);
    explicit D3DWarpRenderer(std::unique_ptr<IDirect3DDevice8> device);

    // A card that fails is not asked again: this picture and all later ones are then warped on the processor.
    Layer Warp(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
               const CImage& source, ProgressBand band);

private:
    bool Draw(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
              const CImage& source, Layer& tile);
    Direct3DPicture TextureOf(const CImage& source, const uint8_t (&tables)[3][256]) const;

    std::unique_ptr<IDirect3DDevice8> device_;
    int largestSide_;
};

// Draws rows and columns in place of the processor. None until the host starts one.
extern std::unique_ptr<D3DWarpRenderer> warpRenderer;
