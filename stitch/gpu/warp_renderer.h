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

    // A card that fails, or draws a test picture wrongly, is not asked again: this picture and all later ones
    // are then warped on the processor, and so is every picture that is too large for the card.
    Layer Warp(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
               const CImage& source, ProgressBand band);

private:
    bool Draw(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
              const CImage& source, Layer& tile);
    bool DrawsLikeTheProcessor(ProgressBand band);

    std::unique_ptr<IDirect3DDevice8> device_;
    int largestSide_;
    bool proven_ = false; // the device drew a test picture as the processor does
};

// Draws rows and columns in place of the processor. None until the host starts one.
extern std::unique_ptr<D3DWarpRenderer> warpRenderer;
