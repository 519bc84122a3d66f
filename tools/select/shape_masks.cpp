/*
 * Turns outlines and box figures into 8-bit mask layers, working through the bounds tile by tile
 * so that a large shape needs no buffer of its full size. MaskOfTiles creates the empty layer,
 * asks a callback for the values of a tile and stores them through WriteMaskTile. The callbacks
 * shift the shape into the tile's coordinates and draw it either with the rasteriser, which leaves
 * the outline out, or with GDI, whose pen includes it.
 */
#include "tools/select/shape_masks.h"

#include "platform/drawing/bitmaps.h"
#include "platform/drawing/drawing_owners.h"
#include "platform/drawing/shapes.h"
#include "platform/numbers.h"

namespace tools {
namespace {

constexpr SIZE kTile = {512, 512};
constexpr uint32_t kOpaqueWhite = 0xFFFFFFFF;

// Words of the rasteriser.
constexpr int32_t kSixteenSamples = 1, kOneSample = 3;
constexpr int32_t kPaintingCanvas = 1;
constexpr int32_t kEvenOdd = 2;

using Values = std::vector<uint8_t>;

// The largest x and y become the exclusive right and bottom, which is how the last column and row
// drop out. The points (0,0), (4,0) and (4,3) give 4 by 3 pixels, and points on one vertical or
// horizontal line give an empty rectangle.
RECT BoundsOf(std::span<const POINT> points) {
    if (points.empty())
        return {};
    const auto [left, right] = std::ranges::minmax(points, {}, &POINT::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &POINT::y);
    return {left.x, top.y, right.x, bottom.y};
}

LooseLayer MaskOfTiles(const RECT& bounds, const std::function<Values(const RECT& tile)>& valuesOf) {
    // The answer is null for empty bounds as well as for a layer that could not be made, and
    // valuesOf is then not called.
    LooseLayer mask = IsEmpty(bounds) ? nullptr : NewFilledLayer(bounds, kPixel8, 0);
    if (mask)
        for (const RECT& tile : TilesOf(bounds, kTile))
            WriteMaskTile(mask, tile, valuesOf(tile));
    return mask;
}

// What `draw` covers with the pen and brush of a context.
Values DrawnValues(const RECT& tile, const std::function<void(HDC)>& draw) {
    const int32_t width = WidthOf(tile), height = HeightOf(tile), stride = RowStride(width, kPixel8);
    // One bit per pixel is enough, as a pixel is either covered or not. The bitmap is declared
    // before the context so that it is destroyed after it: GDI does not delete a bitmap that is
    // still selected.
    const DrawingObject bitmap(CreateBitmap(width, height, 1, 1, nullptr));
    const MemoryContext context(CreateCompatibleDC(nullptr));
    const RECT whole = {0, 0, width, height};
    SelectObject(context.get(), bitmap.get());
    FillRect(context.get(), &whole, GetStockObject(BLACK_BRUSH));
    SelectObject(context.get(), GetStockObject(WHITE_PEN));
    SelectObject(context.get(), GetStockObject(WHITE_BRUSH));
    draw(context.get());

    // The negative height asks for the top row first, the order in which the values are kept.
    struct {
        BITMAPINFOHEADER header;
        RGBQUAD colors[256];
    } info = {{sizeof(BITMAPINFOHEADER), width, -height, 1, kPixel8, BI_RGB, 0, 0, 0, 0, 0}, {}};
    // GDI pads its rows to multiples of four bytes, so a tile 5 wide has rows of 8. The loop below
    // drops the padding and turns any index but 0, the black background, into kOpaque.
    Values rows(static_cast<size_t>(stride) * height), values(static_cast<size_t>(width) * height);
    if (GetDIBits(context.get(), bitmap.get(), 0, height, rows.data(), reinterpret_cast<BITMAPINFO*>(&info),
                  DIB_RGB_COLORS) != height)
        throw std::bad_alloc();
    for (int32_t y = 0; y < height; y++)
        for (int32_t x = 0; x < width; x++)
            values[y * width + x] = rows[y * stride + x] ? kOpaque : 0;
    return values;
}

} // namespace

void WriteMaskTile(ZelLayer* mask, const RECT& tile, const Values& values) {
    // Compares the values with their predecessors, so equality throughout means one value for the
    // whole tile, which can then be filled. There must be at least one value.
    if (!std::equal(values.begin() + 1, values.end(), values.begin()))
        SetPixelsOf(mask, tile, values);
    else if (!FillPixels(mask, InLayer(mask, tile), values[0]))
        throw std::bad_alloc();
}

Values RasterizeShape(const RECT& tile, bool isAntialiased, const std::function<void(DrawContext*)>& trace) {
    const int32_t width = WidthOf(tile), height = HeightOf(tile);
    Values values(static_cast<size_t>(width) * height);
    // The rasteriser draws straight into the zeroed values, whose rows are exactly the width
    // apart, without padding.
    const DrawBitmap bitmap = {0, 0, width, height, kDrawGray8, width, values.data()};
    const std::unique_ptr<DrawContext, decltype(&drwDestroy)> context(drwCreate(&bitmap), drwDestroy);
    drwSetQualityLevel(context.get(), isAntialiased ? kSixteenSamples : kOneSample);
    drwSetClipFlag(context.get(), 1);
    drwSetClipBox(context.get(), 0, 0, width, height);
    if (!drwBeginCanvas(context.get(), kPaintingCanvas))
        throw std::bad_alloc();
    drwBeginShape(context.get(), kEvenOdd, 1, nullptr);
    // Must run while the shape is open, since the brush and path it gives belong to that shape.
    trace(context.get());
    drwEndShape(context.get());
    drwEndCanvas(context.get(), kPaintingCanvas);
    return values;
}

LooseLayer PointsToMaskLayer(std::span<const POINT> points) {
    const std::unique_ptr<DrawBrush, DrawObjectDeleter> white(drwCreateSolidBrush(kOpaqueWhite));
    const DrawBrush* const brushes[] = {nullptr, white.get()};
    return MaskOfTiles(BoundsOf(points), [&](const RECT& tile) {
        return RasterizeShape(tile, false, [&](DrawContext* context) {
            drwSetBrushes(context, brushes, std::size(brushes));
            drwUseBrush(context, 0, 1);
            // Starts at the last point, so that the first line closes the outline. Without points
            // the bounds are empty and this is not reached.
            drwMoveTo(context, points.back().x - tile.left, points.back().y - tile.top);
            for (const POINT& point : points)
                drwLineTo(context, point.x - tile.left, point.y - tile.top);
        });
    });
}

LooseLayer OutlineToMaskLayer(std::span<const POINT> points) {
    return MaskOfTiles(BoundsOf(points), [&](const RECT& tile) {
        std::vector<POINT> inTile;
        for (const POINT& point : points)
            inTile.push_back({point.x - tile.left, point.y - tile.top});
        // Polygon joins the last point to the first by itself, and the white pen adds the
        // outline's pixels to the area.
        return DrawnValues(
            tile, [&](HDC context) { Polygon(context, inTile.data(), static_cast<int>(inTile.size())); });
    });
}

LooseLayer CreateFigureMask(const RECT& box, const BoxFigure& figure) {
    // A corner without width rounds nothing, whatever its height, so the box is filled at once
    // without drawing.
    if (!figure.isEllipse && figure.corner.cx == 0)
        return IsEmpty(box) ? nullptr : NewFilledLayer(box, kPixel8, kOpaque);
    return MaskOfTiles(box, [&](const RECT& tile) {
        return DrawnValues(tile,
                           [&](HDC context) { figure.Draw(context, Moved(box, -tile.left, -tile.top)); });
    });
}

} // namespace tools
