#include "stitch/gpu/warp_renderer.h"

#include "platform/parallel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

std::unique_ptr<D3DWarpRenderer> warpRenderer;

namespace {

constexpr int kSmallestLimit = 4096; // a card that takes less is too old to be worth it
constexpr int kGrid = 150;           // vertices in each direction
constexpr int kTargetSide = 1024;

// The cylinder stands upright in a row (`ACROSS` is x) and lies on its side in a column.
//   c0..c2  the rotation of the picture          c3  limits along the panorama
//   c4      radius, its inverse, first angle, circumference
//   c5      2 pi, pi        c6  the arc cosine as a polynomial
//   c7..c9  canvas pixels to clip space
constexpr char kShader[] = R"(
    vec3 p = vec3(dot(c[0].xyz, v0.xyz), dot(c[1].xyz, v0.xyz), dot(c[2].xyz, v0.xyz));
    p *= c[4].x * inversesqrt(p.ACROSS * p.ACROSS + p.z * p.z);
    float cosine = -p.z * c[4].y;
    float t = abs(cosine);
    float angle = sqrt(max(1.0 - t, 0.0)) * (c[6].x + t * (c[6].y + t * (c[6].z + t * c[6].w)));
    if (cosine < 0.0) angle = c[5].y - angle;
    if (p.ACROSS < 0.0) angle = c[5].x - angle;
    if (angle < c[4].z) angle += c[5].x;
    float along = angle * c[4].x;
    if (along < c[3].x) along += c[4].w;
    if (along >= c[3].y) along -= c[4].w;
    p.ACROSS = along;
    oPos = (vec4(p.xy, 0.0, 1.0) + c[7]) * c[8] + c[9];
)";

std::string ShaderFor(bool column) {
    return std::string(column ? "\n#define ACROSS y\n" : "\n#define ACROSS x\n").append(kShader);
}

// Vertices over the centres of the picture's pixels, from the first to the last, and two triangles a cell.
bool SetMesh(IDirect3DDevice8& device, const CImage& source, double focal, const Direct3DPicture& texture) {
    std::vector<Direct3DVertex> vertices;
    std::vector<uint16_t> indices;
    for (int i = 0; i < kGrid; ++i) {
        for (int j = 0; j < kGrid; ++j) {
            const double across = double(j) / (kGrid - 1), down = double(i) / (kGrid - 1);
            vertices.push_back({float((across - 0.5) * (source.Width() - 1)),
                                float((down - 0.5) * (source.Height() - 1)), float(-focal), 1,
                                float((across * (texture.width - 1) + 0.5) / texture.width),
                                float((down * (texture.height - 1) + 0.5) / texture.height)});
            if (i + 1 == kGrid || j + 1 == kGrid)
                continue;
            const int at = i * kGrid + j;
            for (int corner : {at, at + 1, at + kGrid, at + 1, at + kGrid + 1, at + kGrid})
                indices.push_back(uint16_t(corner));
        }
    }
    return device.SetMesh(vertices, indices);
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

D3DWarpRenderer::D3DWarpRenderer(std::unique_ptr<IDirect3DDevice8> device)
    : device_(std::move(device)), largestSide_(std::min(device_->GetDeviceCaps().MaxTextureWidth,
                                                        device_->GetDeviceCaps().MaxTextureHeight)) {}

Layer D3DWarpRenderer::Warp(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
                            const CImage& source, ProgressBand band) {
    if (device_) {
        ReportProgress(band.start);
        Layer tile(entry.composed.placed, session.background);
        if (Draw(session, layout, entry, source, tile))
            return tile;
        device_.reset();
    }
    return WarpPicture(session, layout, entry, source, band);
}

bool D3DWarpRenderer::Draw(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
                           const CImage& source, Layer& tile) {
    const bool column = session.grid.mode == kLayoutColumn;
    const Direct3DPicture texture = TextureOf(source, entry.exposure);
    if (!device_->SetTexture(texture) || !device_->SetVertexShader(ShaderFor(column)) ||
        !SetMesh(*device_, source, session.camera.focalLength / (1 << layout.level), texture))
        return false;

    constexpr double kPi = std::numbers::pi;
    const Matrix3d& m = entry.placement;
    const RECT& placed = tile.Place();
    const int first = column ? placed.top : placed.left, last = column ? placed.bottom : placed.right;
    SetVector(*device_, 0, m.m00, m.m01, m.m02, 0);
    SetVector(*device_, 1, m.m10, m.m11, m.m12, 0);
    SetVector(*device_, 2, m.m20, m.m21, m.m22, 0);
    SetVector(*device_, 3, first - ((last - first) >> 1), last + ((last - first) >> 1), 0, 0);
    SetVector(*device_, 4, layout.radius, 1 / layout.radius, first / layout.radius, layout.circumference);
    SetVector(*device_, 5, 2 * kPi, kPi, 0, 0);
    SetVector(*device_, 6, 1.5707288, -0.2121144, 0.0742610, -0.0187293);
    SetVector(*device_, 9, -1, 1, 0, 0);

    Direct3DPicture drawn;
    for (int top = placed.top; top < placed.bottom; top += kTargetSide) {
        for (int left = placed.left; left < placed.right; left += kTargetSide) {
            const int width = std::min(kTargetSide, int(placed.right) - left);
            const int height = std::min(kTargetSide, int(placed.bottom) - top);
            SetVector(*device_, 7, -left, -top, 0, 0);
            SetVector(*device_, 8, 2.0 / width, -2.0 / height, 1, 1);
            if (!device_->Draw(width, height, drawn))
                return false;
            for (int y = 0; y < height; ++y) {
                uint8_t* out = tile.Pixel(left, top + y);
                const uint32_t* in = drawn.pixels.data() + size_t(y) * width;
                for (int x = 0; x < width; ++x, out += 3) {
                    if (in[x] >> 24 == 0)
                        continue;
                    out[0] = uint8_t(in[x]);
                    out[1] = uint8_t(in[x] >> 8);
                    out[2] = uint8_t(in[x] >> 16);
                    tile.mask.Set(left - placed.left + x, top - placed.top + y);
                }
            }
        }
    }
    return true;
}

// The picture through its exposure tables, opaque, and no larger than the card takes.
Direct3DPicture D3DWarpRenderer::TextureOf(const CImage& source, const uint8_t (&tables)[3][256]) const {
    const int longer = std::max(source.Width(), source.Height());
    Direct3DPicture texture{source.Width(), source.Height(), {}};
    if (longer > largestSide_) {
        for (int* side : {&texture.width, &texture.height})
            *side = std::max(int(double(largestSide_) * *side / longer + 0.5), 1);
    }
    texture.pixels.resize(size_t(texture.width) * texture.height);
    const double stepX = double(source.Width()) / texture.width,
                 stepY = double(source.Height()) / texture.height;
    ParallelFor(texture.height, [&](int i) {
        const int y = int(i * stepY), upper = int((y + 1 - i * stepY) * 256);
        const uint8_t* rows[] = {source.Row(y), source.Row(std::min(y + 1, source.Height() - 1))};
        uint32_t* out = texture.pixels.data() + size_t(i) * texture.width;
        for (int j = 0; j < texture.width; ++j) {
            const int x = int(j * stepX), left = int((x + 1 - j * stepX) * 256);
            const int from = 3 * x, next = 3 * std::min(x + 1, source.Width() - 1);
            uint32_t pixel = 0xFF000000;
            for (int c = 0; c < 3; ++c) {
                const uint8_t* table = tables[c];
                auto mixed = [&](int at) {
                    return table[rows[0][at + c]] * upper + table[rows[1][at + c]] * (256 - upper);
                };
                pixel |= uint32_t((mixed(from) * left + mixed(next) * (256 - left)) >> 16) << (8 * c);
            }
            out[j] = pixel;
        }
    });
    return texture;
}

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
