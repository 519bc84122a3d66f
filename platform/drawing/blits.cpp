// Copying, stretching and combining rectangles of pixels. Stretching takes the pixel under the centre, or
// smooths in the mode HALFTONE.
#include "platform/drawing/blits.h"
#include "platform/drawing/drawing_budget.h"
#include "platform/drawing/monitor_colors.h"
#include "platform/drawing/scaling.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace {

// Cuts a range of target pixels to those whose source lies in [0, limit). Sources are in order.
void Cut(const ScaledAxis& axis, int& first, int& last, int limit) {
    // Source yields the source index for a target pixel, and since those indexes run in one
    // direction, two binary searches find the wanted run without visiting each pixel.
    const auto inside = [&](int pixel) { return axis.Source(pixel) >= 0 && axis.Source(pixel) < limit; };
    // Tells whether a pixel comes ahead of the usable run. On a mirrored axis the sources descend,
    // so the pixels ahead are those whose source is still too high, not below zero.
    const auto before = [&](int pixel) {
        return axis.mirrored ? axis.Source(pixel) >= limit : axis.Source(pixel) < 0;
    };
    // The first search finds where the usable run starts. With a limit of 4 and sources -1, 0, 1,
    // 2, 3, 4 for pixels 0 to 5, it stops at pixel 1.
    int low = first, high = last + 1;
    while (low < high) {
        const int middle = low + (high - low) / 2;
        before(middle) ? low = middle + 1 : high = middle;
    }
    first = low;
    // The second search starts at the run and finds the first pixel behind it, which is pixel 5 in
    // the same example, so that `last` becomes 4.
    high = last + 1;
    while (low < high) {
        const int middle = low + (high - low) / 2;
        inside(middle) ? low = middle + 1 : high = middle;
    }
    // When no pixel qualifies, `low` has stayed at `first` and the range ends one before it
    // begins. Copy takes that as a count of zero.
    last = low - 1;
}

// The byte of a raster operation: bit 4p + 2s + d is the result for these bits of pattern, source and target.
struct Operation {
    // The table is in bits 16 to 23 of the code; the rest is dropped. SRCCOPY, 0x00CC0020, gives
    // 0xCC.
    explicit Operation(DWORD code) : table(static_cast<uint8_t>(code >> 16)) {}
    // An input matters if flipping its bit changes some result, so the three tests compare table
    // entries that differ in that bit alone. For 0xCC both halves are equal, so the pattern is
    // unused; neighbouring pairs differ, so the source is used; the two bits in each pair are
    // equal, so the target is unused.
    bool UsesPattern() const { return ((table >> 4 ^ table) & 0x0F) != 0; }
    bool UsesSource() const { return ((table >> 2 ^ table) & 0x33) != 0; }
    bool UsesTarget() const { return ((table >> 1 ^ table) & 0x55) != 0; }

    // Works on all 32 bits at once: each set entry of the table adds the bits where the three
    // inputs have just that combination. The table 0x88 has entries 3 and 7, both with source and
    // target set and the pattern either way, which together make source AND target.
    uint32_t Combine(uint32_t pattern, uint32_t source, uint32_t target) const {
        uint32_t result = 0;
        for (int i = 0; i < 8; ++i) {
            if (table >> i & 1) {
                result |=
                    (i & 4 ? pattern : ~pattern) & (i & 2 ? source : ~source) & (i & 1 ? target : ~target);
            }
        }
        // The inverted inputs also touch the top byte, and an exclusive or of two opaque pixels
        // would leave it zero. Setting it keeps the result opaque.
        return result | 0xFF000000;
    }

    uint8_t table;
};

// The colours of the selected brush at the pixels of a context.
class Pattern {
public:
    // Takes the brush and its origin as they are now, so one object serves one blit. Only pattern
    // and hatched brushes get a tile; others leave it null, which At reads as one plain colour.
    explicit Pattern(const PlatformDeviceContext& context) : origin_(context.state.brushOrigin) {
        const BrushObject& brush = *context.state.brush.object;
        colour_ = ToColour(brush.colour).rgb();
        if (brush.kind == BrushObject::Pattern || brush.kind == BrushObject::Hatched) {
            tile_ = BrushTile(context, brush).convertToFormat(QImage::Format_RGB32);
        }
    }

    // The coordinates are device pixels like the brush origin, not positions in the surface's
    // picture, so that the tile stays in step with the origin.
    uint32_t At(int x, int y) const {
        if (tile_.isNull()) {
            return colour_;
        }
        // The remainder of a negative number is negative in C++, so the size is added before a
        // second remainder. For -3 and a size of 8 this gives -3, then 5, then 5.
        const auto wrap = [](int value, int size) { return (value % size + size) % size; };
        return tile_.pixel(wrap(x - origin_.x(), tile_.width()), wrap(y - origin_.y(), tile_.height()));
    }

private:
    QPoint origin_;
    uint32_t colour_;
    QImage tile_;
};

// One blit with an upright mapping.
class Blit {
public:
    // Keeps references to the rows and both axes, which therefore have to outlive the object.
    // `source` may be null if the operation does not use it.
    Blit(PlatformDeviceContext& context, PixelRows& target, const PixelRows* source, const ScaledAxis& across,
         const ScaledAxis& down, Operation operation, bool smooth)
        : context_(context), target_(target), source_(source), across_(across), down_(down),
          operation_(operation), pattern_(context), smooth_(smooth) {}

    // `area` is in device pixels.
    void Copy(const QRect& area) {
        int first = area.left(), last = area.right();
        int top = area.top(), bottom = area.bottom();
        // Only an operation that reads the source is cut to it. The others may come with a null
        // `source_` and fill the whole area.
        if (operation_.UsesSource()) {
            Cut(across_, first, last, source_->Width());
            Cut(down_, top, bottom, source_->Height());
        }
        const int count = last - first + 1;
        // An empty range of columns ends here, before the buffers are sized with it. An empty
        // range of rows needs no test, because the loop below then does not run.
        if (count <= 0) {
            return;
        }
        // A plain copy can go from row to row without the buffers' per-pixel work. CopyRow gets
        // only the first source column, so it counts on OneToOne meaning that the sources rise by
        // one with each pixel.
        const bool plain =
            operation_.table == 0xCC && across_.OneToOne() && !smooth_ && source_->Bits() >= 24;
        line_.resize(static_cast<size_t>(count));
        there_.resize(static_cast<size_t>(count));
        // Enlarging repeats source rows, and a repeated row is not read again. Rows were cut to
        // start at 0, so -1 matches none of them and the first one is read.
        int64_t inLine = -1; // the source row that `line_` holds
        std::optional<SmoothRows> smooth;
        if (smooth_) {
            smooth.emplace(*source_, across_, down_, first, count);
        }
        const int x = first + context_.origin.x();
        for (int pixel = top; pixel <= bottom; ++pixel) {
            const int y = pixel + context_.origin.y();
            const int64_t from = operation_.UsesSource() ? down_.Source(pixel) : 0;
            if (plain) {
                CopyRow(x, y, static_cast<int>(across_.Source(first)), static_cast<int>(from), count);
                continue;
            }
            if (smooth) {
                smooth->Read(pixel, line_.data());
            } else if (operation_.UsesSource() && from != inLine) {
                ReadSource(first, count, static_cast<int>(from));
                inLine = from;
            }
            if (operation_.table == 0xCC) {
                target_.Write(x, y, count, line_.data());
                continue;
            }
            // Without this read `there_` holds leftovers of the row before, which is harmless:
            // Combine's result does not depend on an input that the operation does not use.
            if (operation_.UsesTarget()) {
                target_.Read(x, y, count, there_.data());
            }
            for (int i = 0; i < count; ++i) {
                const auto k = static_cast<size_t>(i);
                const uint32_t pattern = operation_.UsesPattern() ? pattern_.At(first + i, pixel) : 0;
                // The result goes into `there_` and not into `line_`, which must keep the
                // unchanged source row for the next target row that shows it.
                there_[k] = operation_.Combine(pattern, line_[k], there_[k]);
            }
            target_.Write(x, y, count, there_.data());
        }
    }

private:
    // Picks the shortest way for the depths at hand: convert straight into a 32-bit target row,
    // copy bytes between two 24-bit rows, or go through `line_`. The byte copy needs rows that do
    // not overlap, which StretchBlt ensures by taking a copy when both contexts share a surface.
    void CopyRow(int x, int y, int sourceX, int sourceY, int count) {
        if (target_.Bits() == 32) {
            source_->Read(sourceX, sourceY, count, reinterpret_cast<uint32_t*>(target_.Row(y)) + x);
        } else if (target_.Bits() == 24 && source_->Bits() == 24) {
            std::memcpy(target_.Row(y) + ptrdiff_t{3} * x, source_->Row(sourceY) + ptrdiff_t{3} * sourceX,
                        size_t{3} * static_cast<size_t>(count));
        } else {
            source_->Read(sourceX, sourceY, count, line_.data());
            target_.Write(x, y, count, line_.data());
        }
    }

    // Reads the span of source pixels between the two ends in one go, then picks from it. For
    // mirrored sources 9, 7, 5, 3 the span starts at 3 and has 7 pixels, and the picks are its
    // entries 6, 4, 2 and 0.
    void ReadSource(int first, int count, int row) {
        const int64_t a = across_.Source(first), b = across_.Source(first + count - 1);
        const auto low = static_cast<int>(std::min(a, b));
        const auto length = static_cast<int>(std::abs(b - a)) + 1;
        if (across_.OneToOne()) {
            source_->Read(low, row, length, line_.data());
            return;
        }
        wide_.resize(static_cast<size_t>(length));
        source_->Read(low, row, length, wide_.data());
        for (int i = 0; i < count; ++i) {
            line_[static_cast<size_t>(i)] = wide_[static_cast<size_t>(across_.Source(first + i) - low)];
        }
    }

    PlatformDeviceContext& context_;
    PixelRows& target_;
    const PixelRows* source_;
    const ScaledAxis &across_, &down_;
    Operation operation_;
    Pattern pattern_;
    bool smooth_;
    std::vector<uint32_t> line_, there_, wide_;
};

// A part of the source as a picture; empty when nothing of it exists.
QImage Picture(const PixelRows& source, const DirectedRect& from) {
    const QRect whole(0, 0, source.Width(), source.Height());
    // A negative length runs down from the start, so its lowest pixel is start plus length: 10 and
    // -4 cover the pixels 6 to 9.
    const auto low = [](int64_t start, int64_t length) { return length < 0 ? start + length : start; };
    const int64_t x = low(from.x, from.width), y = low(from.y, from.height);
    // The limits keep the casts in range and also the sum of position and size that QRect forms:
    // at most 2000000000, which still fits an int.
    const QRect part = whole & QRect(static_cast<int>(std::clamp<int64_t>(x, -1000000000, 1000000000)),
                                     static_cast<int>(std::clamp<int64_t>(y, -1000000000, 1000000000)),
                                     static_cast<int>(std::min<int64_t>(std::abs(from.width), 1000000000)),
                                     static_cast<int>(std::min<int64_t>(std::abs(from.height), 1000000000)));
    QImage picture(part.size(), QImage::Format_RGB32);
    for (int i = 0; i < picture.height(); ++i) {
        source.Read(part.x(), part.y() + i, part.width(), reinterpret_cast<uint32_t*>(picture.scanLine(i)));
    }
    return picture;
}

// Accepts rectangles running either way: with a width of 10, a start of 10 and a length of -10
// cover 0 to 10 and pass. BlitPixels smooths only when this holds.
bool WholeExists(const PixelRows& source, const DirectedRect& from) {
    const auto inside = [](int64_t start, int64_t length, int limit) {
        return std::min(start, start + length) >= 0 && std::max(start, start + length) <= limit;
    };
    return inside(from.x, from.width, source.Width()) && inside(from.y, from.height, source.Height());
}

// The size is tested first, because the field for the colour space lies behind the end of the
// shorter headers.
bool IsMarkedAsStandard(const BITMAPINFO& info) {
    return info.bmiHeader.biSize >= sizeof(BITMAPV4HEADER) &&
           reinterpret_cast<const BITMAPV4HEADER&>(info).bV4CSType == LCS_sRGB;
}

// BlitPixels for the rows of `info`, in the monitor's colours where that is asked for.
QRect BlitBitmap(PlatformDeviceContext& context, const DirectedRect& target, const BITMAPINFO& info,
                 const PixelRows& source, DirectedRect from, DWORD code) {
    if (!IsMarkedAsStandard(info) || !ConvertsColors(context)) {
        return BlitPixels(context, target, &source, from, code);
    }
    // The conversion changes pixels in place, so it works on a copy of the needed part and leaves
    // the caller's bitmap as it was.
    DrawingSurface copy;
    QImage& picture = copy.Unshared() = Picture(source, from);
    MainMonitorColors().Convert({reinterpret_cast<uint32_t*>(picture.bits()),
                                 static_cast<size_t>(picture.sizeInBytes()) / sizeof(uint32_t)});
    // The copy begins at the lowest source pixel that exists, so the rectangle moves by that much.
    // A start of 10 with width -4 has its lowest pixel at 6 and becomes 4 with -4. A start below
    // zero stays, and its missing pixels stay missing.
    from.x -= std::max<int64_t>(std::min(from.x, from.x + from.width), 0);
    from.y -= std::max<int64_t>(std::min(from.y, from.y + from.height), 0);
    const PixelRows rows(copy);
    return BlitPixels(context, target, &rows, from, code);
}

} // namespace

void PaintPicture(PlatformDeviceContext& context, const QRectF& target, const QImage& picture,
                  QPainter::CompositionMode mode, double opacity) {
    if (picture.isNull() || target.isEmpty()) {
        return;
    }
    const QTransform mapping = context.state.mapping.ToDevice();
    // One pixel is added on each side, as smoothing and rounding can touch pixels just outside the
    // exact rectangle.
    const QRectF touched = mapping.mapRect(target).adjusted(-1, -1, 1, 1);
    const QRect seen = context.Drawable().boundingRect();
    Paint(context, (touched & QRectF(seen)).toAlignedRect(), [&](QPainter& painter) {
        // Qt applies the left factor first: logical units become device pixels, and then the
        // transform that the painter already had takes effect.
        painter.setTransform(mapping * painter.transform());
        painter.setCompositionMode(mode);
        painter.setOpacity(opacity);
        painter.setRenderHint(QPainter::SmoothPixmapTransform, context.state.stretchMode == HALFTONE);
        painter.drawImage(target, picture);
    });
}

QRect BlitPixels(PlatformDeviceContext& context, const DirectedRect& target, const PixelRows* source,
                 const DirectedRect& from, DWORD code) {
    // Works in two ways. A mapping that turns or shears goes through the painter and answers an
    // empty rectangle. An upright one is split into two independent axes, copied by Blit, and
    // answers the touched box in coordinates of the surface's picture.
    const Operation operation(code);
    if (operation.UsesSource() && (!source || source->Height() == 0 || from.width == 0 || from.height == 0)) {
        return {};
    }
    const QTransform mapping = context.state.mapping.ToDevice();
    if (mapping.type() > QTransform::TxScale) {
        if (operation.UsesSource()) {
            // These three tables are SRCAND, SRCPAINT and SRCINVERT. SRCCOPY comes out as
            // SourceOver, which simply replaces the target because Picture makes opaque pixels.
            const QPainter::CompositionMode mode =
                operation.table == 0x88   ? QPainter::RasterOp_SourceAndDestination
                : operation.table == 0xEE ? QPainter::RasterOp_SourceOrDestination
                : operation.table == 0x66 ? QPainter::RasterOp_SourceXorDestination
                                          : QPainter::CompositionMode_SourceOver;
            const QRectF rectangle(static_cast<double>(target.x), static_cast<double>(target.y),
                                   static_cast<double>(target.width), static_cast<double>(target.height));
            // Both the normalized rectangle and Picture lose their direction, so it is put back by
            // mirroring. When target and source both run backwards, the two cancel out and nothing
            // is mirrored.
            PaintPicture(context, rectangle.normalized(),
                         Picture(*source, from)
                             .mirrored((target.width < 0) != (from.width < 0),
                                       (target.height < 0) != (from.height < 0)),
                         mode, 1);
        } else {
            const QRegion pixels = RectanglePixels(
                context, static_cast<double>(target.x), static_cast<double>(target.y),
                static_cast<double>(target.x + target.width), static_cast<double>(target.y + target.height));
            // The same choice for operations without a source: PATINVERT, DSTINVERT, BLACKNESS and
            // WHITENESS have their mix modes, and PATCOPY, 0xF0, lands on R2_COPYPEN.
            const int mixMode = operation.table == 0x5A   ? R2_XORPEN
                                : operation.table == 0x55 ? R2_NOT
                                : operation.table == 0x00 ? R2_BLACK
                                : operation.table == 0xFF ? R2_WHITE
                                                          : R2_COPYPEN;
            FillPixels(context, pixels, *context.state.brush.object, mixMode);
        }
        return {};
    }

    const QPointF a = mapping.map(QPointF(static_cast<double>(target.x), static_cast<double>(target.y)));
    const QPointF b = mapping.map(
        QPointF(static_cast<double>(target.x + target.width), static_cast<double>(target.y + target.height)));
    const ScaledAxis across(a.x(), b.x(), from.x, from.width), down(a.y(), b.y(), from.y, from.height);
    const QRegion drawn = context.Drawable() & QRect(across.target, down.target, across.length, down.length);
    const QRect box = drawn.boundingRect();
    // Charges four bytes for each pixel of the box, computed in 64 bits. If the budget refuses,
    // nothing is drawn.
    if (drawn.isEmpty() || !DrawingBudget::Spend(int64_t{4} * box.width() * box.height())) {
        return {};
    }

    // Smoothing needs a change of size and a source rectangle that exists in full; otherwise the
    // pixel under the centre is taken.
    const bool smooth = context.state.stretchMode == HALFTONE && operation.UsesSource() &&
                        WholeExists(*source, from) &&
                        (across.length != across.fromLength || down.length != down.fromLength);
    // The source area is charged as well, since shrinking a huge picture into a few pixels would
    // cost almost nothing by the target's size.
    if (smooth && !DrawingBudget::Spend(across.fromLength * down.fromLength * 4)) {
        return {};
    }
    DrawingSurface& surface = *context.surface;
    {
        Guard guard(surface.lock);
        // Drawable released the lock after reading the size, and a window may have replaced its
        // image since. Cutting again under the lock keeps Blit inside the picture that is there
        // now.
        const QRegion there = drawn & surface.image.rect().translated(-context.origin);
        PixelRows rows(surface);
        Blit blit(context, rows, source, across, down, operation, smooth);
        for (const QRect& area : there) {
            blit.Copy(area);
        }
    }
    return box.translated(context.origin);
}

int SetDIBitsToDevice(HDC context, int x, int y, DWORD width, DWORD height, int sourceX, int sourceY,
                      UINT firstRow, UINT rows, const void* bits, const BITMAPINFO* info, UINT) {
    // The sizes arrive unsigned and are cast to int further on, so larger values are refused here.
    if (!context || !bits || !info || width > INT32_MAX || height > INT32_MAX || rows > INT32_MAX ||
        firstRow > INT32_MAX) {
        return 0;
    }
    const PixelRows source(*info, bits, static_cast<int>(rows));
    if (source.Height() == 0) {
        return 0;
    }
    // Rows of a bottom-up bitmap are counted from its lower edge, and `source` holds only the band
    // starting at `firstRow`. With 10 rows from row 0, a `sourceY` of 2 and a height of 5, the top
    // is 10 + 0 - 2 - 5 = 3. A negative top just means that the band lacks those rows.
    const int64_t top = info->bmiHeader.biHeight > 0
                            ? int64_t{source.Height()} + firstRow - sourceY - static_cast<int64_t>(height)
                            : int64_t{sourceY} - firstRow;
    // The size is in pixels, whatever the mapping.
    const QPoint place = PixelAt(context->state.mapping.ToDevice().map(QPointF(x, y)));
    // With the default mapping the target rectangle is taken as device pixels. The caller's
    // mapping has to be put back afterwards.
    const CoordinateMapping mapping = std::exchange(context->state.mapping, CoordinateMapping());
    TellDrawn(*context, BlitBitmap(*context, {place.x(), place.y(), width, height}, *info, source,
                                   {sourceX, top, width, height}, SRCCOPY));
    context->state.mapping = mapping;
    return source.Height();
}

int StretchDIBits(HDC context, int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, UINT, DWORD operation) {
    if (!context || (Operation(operation).UsesSource() && (!bits || !info))) {
        return 0;
    }
    // Only operations that ignore the source get here, so a null source and an empty source
    // rectangle are enough.
    if (!bits || !info) {
        TellDrawn(*context, BlitPixels(*context, {x, y, width, height}, nullptr, {}, operation));
        return std::abs(sourceHeight);
    }
    const PixelRows source(*info, bits, INT32_MAX);
    if (source.Height() == 0) {
        return 0;
    }
    // Turns a distance from the lower edge into one from the top: of 10 rows, the lowest 4 begin
    // at row 6.
    const int64_t top =
        info->bmiHeader.biHeight > 0 ? int64_t{source.Height()} - sourceY - sourceHeight : sourceY;
    TellDrawn(*context, BlitBitmap(*context, {x, y, width, height}, *info, source,
                                   {sourceX, top, sourceWidth, sourceHeight}, operation));
    return std::abs(sourceHeight);
}

BOOL BitBlt(HDC context, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            DWORD operation) {
    // The same numbers serve as both sizes, but each context reads them in its own logical units,
    // so this still stretches when the mappings differ.
    return StretchBlt(context, x, y, width, height, source, sourceX, sourceY, width, height, operation);
}

BOOL StretchBlt(HDC context, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                int sourceWidth, int sourceHeight, DWORD operation) {
    if (!context) {
        return FALSE;
    }
    if (!Operation(operation).UsesSource()) {
        return PatBlt(context, x, y, width, height, operation);
    }
    if (!source) {
        return FALSE;
    }
    const QTransform mapping = source->state.mapping.ToDevice();
    const QPoint a = PixelAt(mapping.map(QPointF(sourceX, sourceY))) + source->origin;
    // Adding as doubles avoids an int overflow for positions and sizes near the limits.
    const QPoint b =
        PixelAt(mapping.map(QPointF(double{1} * sourceX + sourceWidth, double{1} * sourceY + sourceHeight))) +
        source->origin;
    // The source mapping may itself mirror, so width and height can come out negative, and
    // DirectedRect carries that on.
    const DirectedRect from{a.x(), a.y(), b.x() - a.x(), b.y() - a.y()};
    DrawingSurface& surface = *source->surface;
    if (source->surface != context->surface &&
        context->state.mapping.ToDevice().type() <= QTransform::TxScale) {
        QRect changed;
        {
            // Both surfaces stay locked for the whole copy. BlitPixels locks the target again
            // inside, so the lock must allow its holder to enter once more. TellDrawn waits until
            // both are released.
            const GuardOfTwo guard(surface.lock, context->surface->lock);
            const PixelRows rows(surface);
            changed = BlitPixels(*context, {x, y, width, height}, &rows, from, operation);
        }
        TellDrawn(*context, changed);
        return TRUE;
    }
    // Within one picture the pixels are taken out first: the rectangles may overlap.
    DrawingSurface copy;
    // QRect takes its lower right corner as included, hence the -1.
    const QRect part = QRect(QPoint(std::min(a.x(), b.x()), std::min(a.y(), b.y())),
                             QPoint(std::max(a.x(), b.x()) - 1, std::max(a.y(), b.y()) - 1));
    QRect there;
    {
        Guard guard(surface.lock);
        there = part & surface.image.rect();
        copy.Unshared() = Picture(PixelRows(surface), {there.x(), there.y(), there.width(), there.height()});
    }
    const PixelRows rows(copy);
    TellDrawn(*context,
              BlitPixels(*context, {x, y, width, height}, &rows,
                         {from.x - there.x(), from.y - there.y(), from.width, from.height}, operation));
    return TRUE;
}

BOOL PatBlt(HDC context, int x, int y, int width, int height, DWORD operation) {
    if (!context || Operation(operation).UsesSource()) {
        return FALSE;
    }
    // An empty brush leaves nothing to paint with, which counts as success. Operations without a
    // pattern, such as BLACKNESS, go ahead whatever the brush.
    if (context->state.brush.object->kind != BrushObject::None || !Operation(operation).UsesPattern()) {
        TellDrawn(*context, BlitPixels(*context, {x, y, width, height}, nullptr, {0, 0, 1, 1}, operation));
    }
    return TRUE;
}

COLORREF GetPixel(HDC context, int x, int y) {
    if (!context) {
        return CLR_INVALID;
    }
    const QPoint pixel = PixelAt(context->state.mapping.ToDevice().map(QPointF(x, y)));
    if (!context->Drawable().contains(pixel)) {
        return CLR_INVALID;
    }
    Guard guard(context->surface->lock);
    const QPoint place = pixel + context->origin;
    // Tested again under the lock, because the picture may have become smaller since Drawable
    // looked at it.
    if (!context->surface->image.rect().contains(place)) {
        return CLR_INVALID;
    }
    uint32_t colour;
    PixelRows(*context->surface).Read(place.x(), place.y(), 1, &colour);
    return RGB(qRed(colour), qGreen(colour), qBlue(colour));
}

COLORREF SetPixel(HDC context, int x, int y, COLORREF colour) {
    if (!context) {
        return CLR_INVALID;
    }
    FillPixels(*context, QRect(PixelAt(context->state.mapping.ToDevice().map(QPointF(x, y))), QSize(1, 1)),
               colour, R2_COPYPEN);
    // Reading back answers the colour as the surface stored it, or CLR_INVALID when the pixel
    // cannot be drawn on.
    return GetPixel(context, x, y);
}
