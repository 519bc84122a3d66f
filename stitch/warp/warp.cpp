#include "stitch/warp/warp.h"

#include "platform/vector_code.h"
#include "stitch/session/rows.h"
#include "stitch/warp/sampling.h"

#include <array>
#include <cmath>

namespace {

constexpr int kWarpedRowsPerPiece = 16;

// How the camera of a picture sees the canvas. Each column is a straight line through space: in row t it is
// at from + t * step, in the picture's own frame. On the lying cylinder of a column of pictures these lines
// are points, and each row adds its own.
class CurvedWarp {
public:
    CurvedWarp(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
               const CImage& source)
        : placed_(entry.composed.placed), radius_(layout.radius), column_(session.grid.mode == kLayoutColumn),
          sphere_(session.projection == kProjectionSphere), fromWorld_(entry.placement.Transposed()),
          focal_(session.camera.focalLength / (1 << layout.level)), centreX_((source.Width() - 1) / 2.0),
          centreY_((source.Height() - 1) / 2.0) {
        for (int x = placed_.left; x < placed_.right; x++) {
            double before = x; // the column came here from there, by the turn that closes a ring
            if (layout.loop.angle != 0)
                before += std::remainder(x - layout.Turned(x, placed_.top).x, layout.circumference);
            const Matrix3d turn = fromWorld_ * layout.TurnAt(before).Transposed();
            const Vector3d from = column_ ? fromWorld_ * Vector3d{double(x), 0, 0} : turn * OnCircle(x);
            const Vector3d step = column_ ? Vector3d{} : turn.Column(1);
            const double values[6] = {from.x, from.y, from.z, step.x, step.y, step.z};
            for (int i = 0; i < 6; i++)
                lines_[i].push_back(values[i]);
        }
    }

    void Row(const Sampler& sampler, int y, Layer& tile) const {
        const int width = WidthOf(placed_);
        std::vector<double> px(width), py(width);
        Project(column_ ? fromWorld_ * OnCircle(y) : Vector3d{}, sphere_ ? std::tan(y / radius_) : y, width,
                px.data(), py.data());
        sampler.ReadRow(px.data(), py.data(), width, tile.Pixel(placed_.left, y),
                        tile.mask.Row(y - placed_.top));
    }

private:
    // The point of the cylinder's or sphere's equator.
    Vector3d OnCircle(int at) const {
        const double angle = at / radius_;
        if (column_)
            return {0, radius_ * std::sin(angle), -radius_ * std::cos(angle)};
        return sphere_ ? Vector3d{std::sin(angle), 0, -std::cos(angle)}
                       : Vector3d{radius_ * std::sin(angle), 0, -radius_ * std::cos(angle)};
    }

    VECTOR_CODE void Project(const Vector3d& row, double t, int count, double* x, double* y) const {
        const double *fromX = lines_[0].data(), *fromY = lines_[1].data(), *fromZ = lines_[2].data();
        const double *stepX = lines_[3].data(), *stepY = lines_[4].data(), *stepZ = lines_[5].data();
        const double rowX = row.x, rowY = row.y, rowZ = row.z;
        const double focal = focal_, centreX = centreX_, centreY = centreY_;
        for (int i = 0; i < count; i++) {
            const double uz = fromZ[i] + t * stepZ[i] + rowZ;
            const double scale = -focal / uz;
            const double seenX = (fromX[i] + t * stepX[i] + rowX) * scale + centreX;
            x[i] = uz < 0 ? seenX : -1; // what lies behind the camera isn't in the picture
            y[i] = (fromY[i] + t * stepY[i] + rowY) * scale + centreY;
        }
    }

    const RECT placed_;
    const double radius_;
    const bool column_, sphere_;
    const Matrix3d fromWorld_;
    const double focal_, centreX_, centreY_;
    std::array<std::vector<double>, 6> lines_;
};

// Runs the rows of a rectangle over the whole band of progress.
template <class Work>
void WarpRows(const RECT& placed, ProgressBand band, Work work) {
    ReportProgress(band.start);
    ForRows(placed.top, placed.bottom, kWarpedRowsPerPiece, &band, work);
    ReportProgress(band.end);
}

// Where a flat picture gives way to its neighbours: it ends at the edges of `placed`, and fades in over so
// many pixels from the left and the upper edge of `outer`.
struct PlanarBands {
    RECT placed, outer;
    int fadeAcross = 1, fadeDown = 1;
};

PlanarBands FindBands(ImageGrid& grid, const CanvasLayout& layout, GridCell cell) {
    constexpr int kFar = 1073741823; // where there is no neighbour
    const ImageEntry& here = *grid.GetItem(cell.column, cell.row);
    const RECT& placed = here.composed.placed;
    const int reach =
        grid.mode == kLayoutTiles ? 4 : 1; // in halves of a band, beyond the middle of an overlap
    PlanarBands bands{placed, {-kFar, -kFar, kFar, kFar}};
    // Each edge of this picture, and the neighbour's edge that lies beyond it. Gives the width of the band.
    const auto fadeAt = [&](LONG RECT::*edge, LONG RECT::*theirs, GridCell next, int ImageEntry::*side) {
        const ImageEntry* neighbour = grid.GetItem(next.column, next.row);
        if (!neighbour)
            return 1;
        const int width = (std::min(neighbour->*side, here.*side) >> layout.level) / 40 * 2 + 1;
        const int middle = (neighbour->composed.placed.*theirs + placed.*edge) / 2;
        const bool isFirst = next.column < cell.column || next.row < cell.row;
        bands.outer.*edge = isFirst ? middle - width / 2 : middle + reach * width / 2;
        return width;
    };
    bands.fadeAcross = fadeAt(&RECT::left, &RECT::right, {cell.column - 1, cell.row}, &ImageEntry::width);
    fadeAt(&RECT::right, &RECT::left, {cell.column + 1, cell.row}, &ImageEntry::width);
    bands.fadeDown = fadeAt(&RECT::top, &RECT::bottom, {cell.column, cell.row - 1}, &ImageEntry::height);
    fadeAt(&RECT::bottom, &RECT::top, {cell.column, cell.row + 1}, &ImageEntry::height);
    const RECT& outer = bands.outer;
    bands.placed = Intersect(placed, {outer.left, outer.top, outer.right + 1, outer.bottom + 1});
    return bands;
}

} // namespace

Layer WarpPicture(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry,
                  const CImage& source, ProgressBand band) {
    const RECT& placed = entry.composed.placed;
    Layer tile(placed, session.background);
    const Sampler sampler(source, entry.exposure);
    const CurvedWarp warp(session, layout, entry, source);
    WarpRows(placed, band, [&](int y) { warp.Row(sampler, y, tile); });
    return tile;
}

void WarpPlanar(StitchSession& session, const CanvasLayout& layout, GridCell cell, Layer& canvas,
                ProgressBand band) {
    ImageEntry& entry = *session.grid.GetItem(cell.column, cell.row);
    const PlanarBands bands = FindBands(session.grid, layout, cell);
    const RECT &placed = bands.placed, &outer = bands.outer;
    LevelPicture source(session, entry, layout.level);
    const Sampler sampler(*source, entry.exposure);

    const Matrix3d& m = entry.placement;
    const double determinant = m.m00 * m.m11 - m.m10 * m.m01;
    const int acrossStep = 256 / bands.fadeAcross, downStep = 256 / bands.fadeDown;
    const int left = placed.left, width = WidthOf(placed);
    WarpRows(placed, band, [&](int y) {
        std::vector<double> px(width), py(width);
        for (int i = 0; i < width; i++) {
            const double dx = left + i - m.m02, dy = y - m.m12;
            px[i] = (m.m11 * dx - m.m01 * dy) / determinant;
            py[i] = (m.m00 * dy - m.m10 * dx) / determinant;
        }
        std::vector<uint8_t> pixels(3 * size_t(width)), bits(RowStride(width, 1));
        sampler.ReadRow(px.data(), py.data(), width, pixels.data(), bits.data());
        const int row = y - canvas.Place().top;
        ForEachRun(bits.data(), 0, width, [&](int first, int last) {
            for (int i = first; i < last; i++) {
                const int x = left + i, at = x - canvas.Place().left;
                uint8_t* pixel = canvas.Pixel(x, y);
                const bool covered = canvas.mask.Get(at, row);
                int share = 256; // of the new picture
                if (covered && x < outer.left + bands.fadeAcross)
                    share = acrossStep * (x - outer.left);
                else if (covered && y < outer.top + bands.fadeDown)
                    share = downStep * (y - outer.top);
                for (int c = 0; c < 3; c++)
                    pixel[c] =
                        static_cast<uint8_t>((pixels[3 * i + c] * share + pixel[c] * (256 - share)) >> 8);
                canvas.mask.Set(at, row);
            }
        });
    });
}
