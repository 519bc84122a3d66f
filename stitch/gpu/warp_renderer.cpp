/*
 * Warps a picture onto its place on the canvas by drawing a bent mesh on a Direct3D device, with
 * WarpPicture on the processor to fall back on. Warp chooses between them; before the device's
 * first picture, DrawsLikeTheProcessor compares both on a made-up one, and proven_ remembers
 * success. Draw sends what BendMesh and TextureOf make, reads the result back target by target and
 * ends with Covers. A failure in any of these steps drops device_ for good, and the renderer lives
 * on by calling WarpPicture.
 */
#include "stitch/gpu/warp_renderer.h"

#include "platform/parallel.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>

std::unique_ptr<D3DWarpRenderer> warpRenderer;

namespace {

constexpr int kSmallestLimit = 4096; // a card that takes less is too old to be worth it
// 150 * 150 = 22500 vertices; above 256 in each direction the 16-bit indices of the mesh would
// overflow.
constexpr int kGrid = 150;           // vertices in each direction
constexpr int kTargetSide = 1024;

// From pixels of the tile to clip space.
constexpr char kShader[] = "oPos = (v0 + c[0]) * c[1] + c[2];";

struct Mesh {
    std::vector<Direct3DVertex> vertices;
    std::vector<uint16_t> indices;
};

// Two triangles a cell, and vertices over the centres of the picture's pixels, from the first to the last.
// They are bent onto the cylinder here: the few digits of a card's numbers would tear the picture by pixels.
Mesh BendMesh(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
              const CImage& source) {
    const bool column = session.grid.mode == kLayoutColumn;
    const ProjectionMapper mapper(column, session.projection);
    const double focal = session.camera.focalLength / (1 << layout.level);
    const RECT& placed = entry.composed.placed;
    const double middle = column ? (placed.top + placed.bottom) / 2.0 : (placed.left + placed.right) / 2.0;
    Mesh mesh;
    for (int i = 0; i < kGrid; ++i) {
        for (int j = 0; j < kGrid; ++j) {
            const double x = double(j) / (kGrid - 1) * (source.Width() - 1);
            const double y = double(i) / (kGrid - 1) * (source.Height() - 1);
            PlanePoint place =
                mapper.ImageToPlane({x - (source.Width() - 1) / 2.0, y - (source.Height() - 1) / 2.0}, focal,
                                    entry.placement, layout.radius);
            double& along = column ? place.y : place.x;
            // The plane repeats after one circumference, so whole turns are taken off until the
            // vertex is within half a turn of the tile's middle. With a circumference of 9000 and
            // the middle at 8900, a vertex at 100 moves to 9100. Without this, triangles at the
            // seam would stretch across the canvas.
            along = middle + std::remainder(along - middle, layout.circumference);
            // Positions count from the tile's corner. The added half puts the texture coordinate
            // on a pixel's centre: in a picture 1000 wide, pixel 0 is at 0.0005.
            mesh.vertices.push_back({float(place.x - placed.left), float(place.y - placed.top), 0, 1,
                                     float((x + 0.5) / source.Width()), float((y + 0.5) / source.Height())});
            if (i + 1 == kGrid || j + 1 == kGrid)
                continue;
            const int at = i * kGrid + j;
            for (int corner : {at, at + 1, at + kGrid, at + 1, at + kGrid + 1, at + kGrid})
                mesh.indices.push_back(uint16_t(corner));
        }
    }
    return mesh;
}

// Whether the tile is covered where the inner vertices lie.
bool Covers(const Layer& tile, const Mesh& mesh) {
    // 15 of the 150 vertices are skipped on each side, so that rounding along the picture's edge
    // does not pass for a hole.
    constexpr int kBorder = kGrid / 10;
    const int width = WidthOf(tile.Place()), height = HeightOf(tile.Place());
    for (int i = kBorder; i < kGrid - kBorder; ++i) {
        for (int j = kBorder; j < kGrid - kBorder; ++j) {
            const Direct3DVertex& vertex = mesh.vertices[i * kGrid + j];
            const bool inside =
                vertex.x >= 0 && vertex.y >= 0 && vertex.x < float(width) && vertex.y < float(height);
            if (inside && !tile.mask.Get(int(vertex.x), int(vertex.y)))
                return false;
        }
    }
    return true;
}

// The picture through its exposure tables, opaque.
Direct3DPicture TextureOf(const CImage& source, const uint8_t (&tables)[3][256]) {
    Direct3DPicture texture{source.Width(), source.Height(), {}};
    texture.pixels.resize(size_t(texture.width) * texture.height);
    // Rows share no output, so they can be filled in parallel. The full alpha is what later lets
    // Draw tell a drawn pixel from an empty one.
    ParallelFor(texture.height, [&](int y) {
        const uint8_t* in = source.Row(y);
        uint32_t* out = texture.pixels.data() + size_t(y) * texture.width;
        for (int x = 0; x < texture.width; ++x, in += 3)
            out[x] = 0xFF000000 | uint32_t(tables[2][in[2]]) << 16 | uint32_t(tables[1][in[1]]) << 8 |
                     tables[0][in[0]];
    });
    return texture;
}

void SetVector(IDirect3DDevice8& device, int index, double x, double y, double z, double w) {
    device.SetVertexShaderConstant(index, float(x), float(y), float(z), float(w));
}

} // namespace

std::unique_ptr<D3DWarpRenderer> D3DWarpRenderer::Create(Direct3DKind kind) {
    auto device = Direct3DCreate8(kind);
    if (!device)
        return nullptr;
    const D3DCAPS8 caps = device->GetDeviceCaps();
    if (std::min(caps.MaxTextureWidth, caps.MaxTextureHeight) < kSmallestLimit)
        return nullptr;
    return std::make_unique<D3DWarpRenderer>(std::move(device));
}

// The limits are read through the member, as the parameter has been moved from by then. This needs
// device_ to be declared before largestSide_.
D3DWarpRenderer::D3DWarpRenderer(std::unique_ptr<IDirect3DDevice8> device)
    : device_(std::move(device)), largestSide_(std::min(device_->GetDeviceCaps().MaxTextureWidth,
                                                        device_->GetDeviceCaps().MaxTextureHeight)) {}

Layer D3DWarpRenderer::Warp(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
                            const CImage& source, ProgressBand band) {
    // A picture over the limit goes to the processor, but the device is kept for smaller ones.
    if (device_ && std::max(source.Width(), source.Height()) <= largestSide_) {
        ReportProgress(band.start);
        Layer tile(entry.composed.placed, session.background);
        // The test also warps on the processor; a band without length keeps that from moving the
        // progress on.
        proven_ = proven_ || DrawsLikeTheProcessor({band.start, band.start});
        if (proven_ && Draw(session, layout, entry, source, tile))
            return tile;
        // The tile may be partly drawn by now. It is thrown away, and WarpPicture starts afresh.
        device_.reset();
    }
    return WarpPicture(session, layout, entry, source, band);
}

// A driver may draw wrongly and report success. So it first draws a picture of small, strong squares, turned
// every way. It is wider than a render target, and wide enough that coarse numbers in the card shift its end.
bool D3DWarpRenderer::DrawsLikeTheProcessor(ProgressBand band) {
    constexpr int kWidth = 2000, kHeight = 120, kSquare = 6;
    CImage picture;
    picture.Create(kWidth, kHeight);
    // The channels are multiplied by 77, 103 and 129 and cut to a byte: the first square is 77,
    // 103, 129, the next to its right 160, 224, 32. Neighbours differ by about 120 on average, so
    // with an edge every 6 pixels a shift by an eighth costs about 120 / 8 / 6 = 2.5.
    for (int y = 0; y < kHeight; ++y)
        for (int x = 0; x < 3 * kWidth; ++x)
            picture.Row(y)[x] = uint8_t((x / 3 / kSquare * 31 + y / kSquare * 57 + 1) * (x % 3 * 26 + 77));

    StitchSession session;
    session.camera.focalLength = kWidth;
    session.grid.entries.resize(1);
    session.grid.count = session.grid.columns = session.grid.rows = 1;
    ImageEntry& entry = session.grid.entries[0];
    entry.width = kWidth;
    entry.height = kHeight;
    entry.placement = Matrix3d::FromAxisAngle({0, 1, 0}, 0.3) * Matrix3d::FromAxisAngle({1, 0, 0}, 0.2) *
                      Matrix3d::FromAxisAngle({0, 0, 1}, 0.1);
    for (auto& table : entry.exposure)
        std::iota(std::begin(table), std::end(table), uint8_t{0});
    const CanvasLayout layout = LayOutCanvas(session, 0, {});
    const Layer exact = WarpPicture(session, layout, entry, picture, band);
    Layer drawn(entry.composed.placed, session.background);
    if (!Draw(session, layout, entry, picture, drawn))
        return false;

    // Of 255 steps. Sound rounding gives 0.2, coarse places of the vertices (sixteenths of a pixel) 0.4, and
    // a shift by an eighth of a pixel or colours of 16 bits more than 2.
    constexpr double kLargestMean = 1.5;
    int64_t covered = 0, difference = 0;
    for (int y = 0; y < HeightOf(exact.Place()); ++y) {
        for (int x = 0; x < WidthOf(exact.Place()); ++x) {
            const bool same = exact.mask.Get(x, y) == drawn.mask.Get(x, y);
            covered += exact.mask.Get(x, y);
            for (int c = 3 * x; c < 3 * x + 3; ++c)
                difference += same ? std::abs(exact.image.Row(y)[c] - drawn.image.Row(y)[c]) : 255;
        }
    }
    // A pixel covered in one layer alone adds 3 * 255 = 765, while a covered pixel allows 4.5, so
    // even with perfect colours fewer than one in 170 may disagree. If nothing is covered, 0 < 0
    // is false and the device fails.
    return double(difference) < kLargestMean * 3 * double(covered);
}

// The tile must lie at entry.composed.placed, from whose corner the mesh counts. After false it
// may hold part of the picture and must not be used.
bool D3DWarpRenderer::Draw(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
                           const CImage& source, Layer& tile) {
    const Mesh mesh = BendMesh(session, layout, entry, source);
    if (!device_->SetTexture(TextureOf(source, entry.exposure)) || !device_->SetVertexShader(kShader) ||
        !device_->SetMesh(mesh.vertices, mesh.indices))
        return false;

    const int columns = WidthOf(tile.Place()), rows = HeightOf(tile.Place());
    // Together the constants take left .. left + width to -1 .. 1, and top .. top + height to 1 ..
    // -1, as clip space points up. With left 1024 and width 276, x = 1162 gives 138 * 2 / 276 - 1
    // = 0, the middle.
    SetVector(*device_, 2, -1, 1, 0, 0);
    Direct3DPicture drawn;
    for (int top = 0; top < rows; top += kTargetSide) {
        for (int left = 0; left < columns; left += kTargetSide) {
            const int width = std::min(kTargetSide, columns - left),
                      height = std::min(kTargetSide, rows - top);
            SetVector(*device_, 0, -left, -top, 0, 0);
            SetVector(*device_, 1, 2.0 / width, -2.0 / height, 1, 1);
            if (!device_->Draw(width, height, drawn))
                return false;
            for (int y = 0; y < height; ++y) {
                uint8_t* out = tile.image.Row(top + y) + 3 * left;
                const uint32_t* in = drawn.pixels.data() + size_t(y) * width;
                for (int x = 0; x < width; ++x, out += 3) {
                    // Alpha 0 means that no triangle reached the pixel, so background and mask
                    // stay as they are.
                    if (in[x] >> 24 == 0)
                        continue;
                    out[0] = uint8_t(in[x]);
                    out[1] = uint8_t(in[x] >> 8);
                    out[2] = uint8_t(in[x] >> 16);
                    tile.mask.Set(left + x, top + y);
                }
            }
        }
    }
    return Covers(tile, mesh); // a card short of memory may leave something out and report success
}

// Answers 1 while there is a renderer, even one that has given up its device. A repeated call
// keeps it; after a start that found no card, the next call tries again.
int32_t MosInitializeDxFrame(HWND) {
    return AnswerOr(0, [] {
        if (!warpRenderer)
            warpRenderer = D3DWarpRenderer::Create(Direct3DKind::GraphicsCard);
        return int{warpRenderer != nullptr};
    });
}

void MosDeInitializeDxFrame() {
    warpRenderer.reset();
}
