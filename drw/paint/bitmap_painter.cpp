/*
 * Paints with an image by mapping each canvas pixel back into the image and reading the colour
 * there. Prepare comes first: it selects the reader for the storage and format, notes the colour
 * transform and inverts the matrix, and painting relies on all three. Fully covered spans go
 * through PaintSpan, which blends up to four source pixels per place, while ColorAt reads a single
 * one. Both use Finished to fit their colours to the canvas.
 */
#include "drw/paint/bitmap_painter.h"

#include <algorithm>
#include <cmath>

namespace {

// A brush matrix of 20 maps one source pixel onto one unit.
constexpr double kUnitsPerPixel = 0.05;

uint32_t Color(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha) {
    return red | green << 8 | blue << 16 | alpha << 24;
}

uint32_t Plane(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    return brush.alphaPlane ? brush.alphaPlane[intptr_t(row) * brush.alphaStride + column] : 255;
}

template <int bytes>
const uint8_t* Source(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    return brush.image.bits + intptr_t(row) * brush.image.stride + intptr_t(column) * bytes;
}

// Each reads one pixel as red, green, blue and alpha. A palette index without an entry is see-through.

uint32_t Gray(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    const uint32_t gray = *Source<1>(brush, column, row);
    return Color(gray, gray, gray, Plane(brush, column, row));
}

uint32_t PaletteRgb(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    const int32_t index = *Source<1>(brush, column, row);
    if (index >= brush.image.paletteCount)
        return 0;
    const uint8_t* const entry = brush.image.palette + 3 * index;
    return Color(entry[0], entry[1], entry[2], Plane(brush, column, row));
}

// Entries have four bytes with alpha first, and the alpha plane is not consulted. Index 1 of {10,
// 20, 30, 40, 50, 60, 70, 80} gives red 60, green 70, blue 80 and alpha 50.
uint32_t PaletteArgb(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    const int32_t index = *Source<1>(brush, column, row);
    if (index >= brush.image.paletteCount)
        return 0;
    const uint8_t* const entry = brush.image.palette + 4 * index;
    return Color(entry[1], entry[2], entry[3], entry[0]);
}

// Four-bit levels move to the upper half of a channel: the bytes 0x0F, 0x80 give red 0xF0, green
// 0x80 and blue 0. The highest level is therefore 240.
uint32_t Rgb12(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    const uint8_t* const p = Source<2>(brush, column, row);
    return Color((p[0] & 15u) << 4, p[1] & 0xF0u, (p[1] & 15u) << 4, Plane(brush, column, row));
}

uint32_t Rgb15(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    const uint8_t* const p = Source<2>(brush, column, row);
    const uint32_t word = static_cast<uint32_t>(p[0] << 8 | p[1]);
    const auto expand = [](uint32_t level) { return (level & 31) << 3 | 7; };
    return Color(expand(word >> 10), expand(word >> 5), expand(word), 255);
}

uint32_t Rgb24(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    const uint8_t* const p = Source<3>(brush, column, row);
    return Color(p[0], p[1], p[2], Plane(brush, column, row));
}

uint32_t Xrgb32(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    const uint8_t* const p = Source<4>(brush, column, row);
    return Color(p[1], p[2], p[3], Plane(brush, column, row));
}

uint32_t Argb32(const DrawBitmapBrush& brush, int32_t column, int32_t row) {
    const uint8_t* const p = Source<4>(brush, column, row);
    return Color(p[1], p[2], p[3], p[0]);
}

// Mixes every channel and cuts it to a whole value at once, as every later step expects it.
uint32_t Mix(uint32_t from, uint32_t to, double share) {
    if (share == 0 || from == to)
        return from;
    uint32_t color = 0;
    for (int i = 0; i < 4; i++) {
        const int32_t start = Channel(from, i);
        color |= static_cast<uint32_t>(share * (Channel(to, i) - start) + start) << (8 * i);
    }
    return color;
}

// The position in a row or column of the image that repeats without end.
double Wrapped(double position, int32_t size) {
    if (position >= 0 && position < size)
        return position;
    // std::fmod keeps the sign of its first argument: -0.2 in a row of 3 stays -0.2 and becomes
    // 2.8 by adding the size.
    position = std::fmod(position, size);
    if (position < 0)
        position += size;
    // A tiny negative remainder plus the size can round up to the size itself, which would be past
    // the last pixel.
    return position < size ? position : 0; // also what is not a number
}

// The two source pixels around a position and the share of the second.
struct Neighbours {
    int32_t first;
    int32_t second;
    double share;
};

Neighbours Tiled(double position, int32_t size) {
    const double wrapped = Wrapped(position, size);
    const auto first = static_cast<int32_t>(wrapped);
    // The last pixel blends into the first: 2.5 in a row of 3 gives pixels 2 and 0 at share 0.5.
    return {first, first + 1 < size ? first + 1 : 0, wrapped - first};
}

// The position must be a number, as the cast to an integer would otherwise be undefined. Outside
// the image the share can leave the range 0 to 1, and the caller has to reset it.
Neighbours Clamped(double position, int32_t size) {
    const auto first = static_cast<int32_t>(std::clamp(position, 0.0, size - 1.0));
    return {first, std::min(first + 1, size - 1), position - first};
}

bool IsInside(double position, int32_t size) {
    return position >= 0 && position <= size - 1;
}

template <uint32_t (*texel)(const DrawBitmapBrush&, int32_t, int32_t)>
void Interpolate(const DrawBitmapBrush& brush, DrawPoint place, DrawPoint step, int32_t count,
                 uint32_t* colors) {
    const int32_t width = brush.image.width;
    const int32_t height = brush.image.height;
    const bool tiled = brush.type == kDrawTiledBitmap;
    for (int32_t i = 0; i < count; i++, place.x += step.x, place.y += step.y) {
        Neighbours x, y;
        if (tiled) {
            x = Tiled(place.x, width);
            y = Tiled(place.y, height);
        } else {
            // Not-a-number compares as outside and ends in column or row 0.
            const DrawPoint p = {place.x == place.x ? place.x : -1, place.y == place.y ? place.y : -1};
            x = Clamped(p.x, width);
            y = Clamped(p.y, height);
            // Being outside in either direction drops both shares, so beside the image even a
            // place halfway between two rows takes one row unblended.
            if (!IsInside(p.x, width) || !IsInside(p.y, height))
                x.share = y.share = 0;
        }
        const auto column = [&](int32_t at) {
            const uint32_t top = texel(brush, at, y.first);
            return y.share == 0 ? top : Mix(top, texel(brush, at, y.second), y.share);
        };
        const uint32_t left = column(x.first);
        colors[i] = x.share == 0 ? left : Mix(left, column(x.second), x.share);
    }
}

int32_t NearestTiled(double position, int32_t size) {
    const double nearest = position >= 0 ? std::floor(position + 0.5) : std::floor(position - 0.5);
    // Wrapping before the cast brings even huge positions, infinity and not-a-number into 0 to
    // size - 1.
    return static_cast<int32_t>(Wrapped(nearest, size));
}

int32_t NearestClamped(double position, int32_t size) {
    // Negative positions and not-a-number fail the comparison and take pixel 0; 2.7 in a row of 3
    // rounds to 3 and is held at 2.
    return position >= 0 ? std::min(FloorToInt(position + 0.5), size - 1) : 0;
}

} // namespace

// It takes both numbers to identify a layout: format 24 occurs with 8 and 24 storage bits, 280
// with 8 and 32. The interpolating function has its reader built in as a template argument, so a
// chunk of a span needs only one call through a pointer.
struct BitmapPainter::SourceFormat {
    uint32_t storageBits;
    uint32_t format;
    uint32_t (*texel)(const DrawBitmapBrush&, int32_t column, int32_t row);
    void (*interpolate)(const DrawBitmapBrush&, DrawPoint place, DrawPoint step, int32_t count,
                        uint32_t* colors);
};

namespace {

template <uint32_t (*texel)(const DrawBitmapBrush&, int32_t, int32_t)>
constexpr BitmapPainter::SourceFormat Format(uint32_t storageBits, uint32_t format) {
    return {storageBits, format, texel, Interpolate<texel>};
}

constexpr BitmapPainter::SourceFormat kSourceFormats[] = {
    Format<Gray>(8, 8),    Format<PaletteRgb>(8, 24), Format<PaletteArgb>(8, 280), Format<Rgb12>(16, 12),
    Format<Rgb15>(16, 15), Format<Rgb24>(24, 24),     Format<Xrgb32>(32, 32),      Format<Argb32>(32, 280),
};

} // namespace

bool BitmapPainter::Prepare(const DrawBitmapBrush& brush, const DrawMatrix& toPixels) {
    const DrawImageDesc& image = brush.image;
    brush_ = &brush;
    source_ =
        std::find_if(std::begin(kSourceFormats), std::end(kSourceFormats), [&](const SourceFormat& source) {
            return source.storageBits == image.storageBits && source.format == image.format;
        });
    if (source_ == std::end(kSourceFormats))
        return false;
    // An identity is left out, so that spans needn't run every colour through Finished for its
    // sake.
    if (brush.colorTransform && !IsIdentity(*brush.colorTransform)) {
        transformsColors_ = true;
        colorTransform_ = *brush.colorTransform;
    }
    DrawMatrix sourceToPixels = toPixels;
    // Only the linear part is scaled, as the translation is already in pixels. An entry of 20
    // becomes 1, one canvas pixel for each source pixel.
    for (double* entry : {&sourceToPixels.a, &sourceToPixels.b, &sourceToPixels.c, &sourceToPixels.d})
        *entry *= kUnitsPerPixel;
    return space_.Set(sourceToPixels);
}

uint32_t BitmapPainter::Finished(uint32_t color) const {
    // The colour transform works on the brush's own channel order, so it must run before ForCanvas
    // exchanges channels or reduces the colour to a mask value.
    return ForCanvas(transformsColors_ ? Apply(colorTransform_, color) : color);
}

uint32_t BitmapPainter::ColorAt(int32_t column, int32_t row, bool) const {
    const DrawPoint place = space_.At(column, row);
    const auto nearest = brush_->type == kDrawTiledBitmap ? NearestTiled : NearestClamped;
    return Finished(source_->texel(*brush_, nearest(place.x, brush_->image.width),
                                   nearest(place.y, brush_->image.height)));
}

void BitmapPainter::PaintSpan(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t end) const {
    uint32_t colors[kPixelChunk];
    for (; first < end; first += kPixelChunk) {
        const int32_t count = std::min(end - first, kPixelChunk);
        // Each chunk starts from a freshly computed place, so the rounding errors that add up step
        // by step don't outlast a chunk.
        source_->interpolate(*brush_, space_.At(first, row), space_.Step(), count, colors);
        // In all other cases Finished returns its argument unchanged, so the loop is left out.
        if (transformsColors_ || swapRedBlue_ || type_ == CanvasType::Value)
            for (int32_t i = 0; i < count; i++)
                colors[i] = Finished(colors[i]);
        PaintColors(canvas, type_, row, first, count, colors, 1, MaskRule::Product);
    }
}
