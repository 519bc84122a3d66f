/*
 * Draws pictures into device contexts at another size with a bicubic filter in two passes, reading
 * pixel rows that stay the caller's. GdipDrawImageRect lays the target over the source on both
 * axes and cuts it to what can be seen; DrawScaled then works through that in strips. For each
 * target row MixRows blends source rows into one row of floats, and MixColumns blends that row
 * across into bytes. Both passes get their weights from TapsOf.
 */
#include "platform/drawing/smooth_images.h"
#include "platform/drawing/blits.h"
#include "platform/drawing/graphics_private.h"
#include "platform/drawing/scaling.h"
#include "platform/errors.h"
#include "platform/parallel.h"

#include <algorithm>
#include <cmath>

struct PlatformSmoothBitmap {
    PixelRows rows;
};

namespace {

constexpr int kChannels = 4;    // as they lie in a pixel of 32 bits
constexpr int kStripRows = 128; // drawn at a time

// Catmull-Rom: at the same size every pixel stays as it is.
double Cubic(double distance) {
    const double x = std::abs(distance);
    return x < 1 ? (1.5 * x - 2.5) * x * x + 1 : x < 2 ? ((-0.5 * x + 2.5) * x - 4) * x + 2 : 0;
}

// Shares of neighbouring source rows or columns in one target pixel: weights[i] belongs to index
// first + i, which lies inside the source.
struct Taps {
    int first;
    std::vector<float> weights; // 1 together
};

// The filter widens when the picture shrinks. Beyond the source's edge its last pixel repeats.
Taps TapsOf(const ScaledAxis& axis, int pixel) {
    const double step = static_cast<double>(axis.fromLength) / axis.length, spread = std::max(step, 1.0);
    const double center = (static_cast<double>(axis.Place(pixel)) + 0.5) * step - 0.5;
    // The filter is zero from 2 * spread on, so both ends are left out. At half size, step and
    // spread are 2: place 0 has its center at 0.5 and takes -3 to 4. In a source of five pixels or
    // more, clamping adds the weights of -3 to 0 together on pixel 0 and leaves five weights.
    const int low = FloorToInt(center - 2 * spread) + 1, high = CeilToInt(center + 2 * spread) - 1;
    const auto inside = [&](int index) {
        return std::clamp(index, 0, static_cast<int>(axis.fromLength) - 1);
    };
    Taps taps{inside(low), std::vector<float>(static_cast<size_t>(inside(high) - inside(low) + 1))};
    float sum = 0;
    for (int i = low; i <= high; ++i) {
        const auto weight = static_cast<float>(Cubic((i - center) / spread));
        taps.weights[static_cast<size_t>(inside(i) - taps.first)] += weight;
        sum += weight;
    }
    // The samples add up to about spread, so 2 at half size. Without the division a plain area
    // would change its brightness.
    for (float& weight : taps.weights) {
        weight /= sum;
    }
    return taps;
}

std::vector<float> MixRows(const PixelRows& source, const Taps& down) {
    std::vector<uint32_t> row(static_cast<size_t>(source.Width()));
    std::vector<float> mixed(row.size() * kChannels);
    const auto* channels = reinterpret_cast<const uint8_t*>(row.data());
    int y = down.first;
    for (const float weight : down.weights) {
        source.Read(0, y++, source.Width(), row.data());
        for (size_t i = 0; i < mixed.size(); ++i) {
            mixed[i] += channels[i] * weight;
        }
    }
    // Still floats: negative weights can bring a sum below 0 or above 255, and it is cut to a byte
    // only after the pass across.
    return mixed;
}

void MixColumns(const std::vector<float>& row, const std::vector<Taps>& across, uint8_t* target) {
    for (const Taps& taps : across) {
        const float* from = row.data() + static_cast<size_t>(taps.first) * kChannels;
        float sums[kChannels] = {};
        for (const float weight : taps.weights) {
            for (float& sum : sums) {
                sum += *from++ * weight;
            }
        }
        for (const float sum : sums) {
            *target++ = static_cast<uint8_t>(std::clamp(static_cast<int>(sum + 0.5f), 0, UINT8_MAX));
        }
    }
}

void DrawScaled(PlatformDeviceContext& context, const PixelRows& source, const ScaledAxis& across,
                const ScaledAxis& down, const QRect& drawn) {
    // The weights across are the same for every row, so they are worked out once and only read by
    // the parallel rows.
    std::vector<Taps> columns;
    for (int x = drawn.left(); x <= drawn.right(); ++x) {
        columns.push_back(TapsOf(across, x));
    }
    const size_t stride = columns.size() * kChannels;
    std::vector<uint8_t> strip(stride * kStripRows);
    for (int top = drawn.top(); top <= drawn.bottom(); top += kStripRows) {
        const int rows = std::min(kStripRows, drawn.bottom() + 1 - top);
        // Each row has its own buffer in MixRows and writes only its own stride of the strip, so
        // the rows need no lock.
        ParallelFor(rows, [&](int row) {
            MixColumns(MixRows(source, TapsOf(down, top + row)), columns, strip.data() + row * stride);
        });
        // The negative height puts the top row first, as the strip is filled. 300 rows go out as
        // 128, 128 and 44.
        const BITMAPINFO info = {
            {sizeof(BITMAPINFOHEADER), drawn.width(), -rows, 1, 32, BI_RGB, 0, 0, 0, 0, 0}, {}};
        SetDIBitsToDevice(&context, drawn.left(), top, drawn.width(), rows, 0, 0, 0, rows, strip.data(),
                          &info, DIB_RGB_COLORS);
    }
}

} // namespace

GpStatus GdipCreateBitmapFromGdiDib(const BITMAPINFO* info, const void* bits, GpBitmap** bitmap) {
    if (!info || !bitmap) {
        return InvalidParameter;
    }
    const PixelRows rows(*info, bits, INT32_MAX);
    if (rows.Height() == 0) {
        return InvalidParameter;
    }
    *bitmap = new GpBitmap{rows};
    return Ok;
}

GpStatus GdipDisposeImage(GpImage* image) {
    delete image;
    return image ? Ok : InvalidParameter;
}

// Nothing is stored, because DrawScaled knows a single filter.
GpStatus GdipSetInterpolationMode(GpGraphics* graphics, int mode) {
    return graphics && mode == InterpolationModeHighQualityBicubic ? Ok : InvalidParameter;
}

GpStatus GdipDrawImageRect(GpGraphics* graphics, GpImage* image, float x, float y, float width,
                           float height) {
    if (!graphics || !image) {
        return InvalidParameter;
    }
    const ScaledAxis across(x, double{x} + width, 0, image->rows.Width());
    const ScaledAxis down(y, double{y} + height, 0, image->rows.Height());
    QRect drawn = graphics->context->Drawable().boundingRect() &
                  QRect(across.target, down.target, across.length, down.length);
    if (graphics->clip) {
        drawn &= graphics->clip->toRect();
    }
    // Nothing to see is a success. A target length of 0 also ends here, before TapsOf would divide
    // by it.
    if (drawn.isEmpty()) {
        return Ok;
    }
    return AnswerOr(OutOfMemory, [&] {
        DrawScaled(*graphics->context, image->rows, across, down, drawn);
        return Ok;
    });
}
