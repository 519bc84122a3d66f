#include "stitch/warp/warp.h"

#include "platform/vector_code.h"
#include "stitch/session/rows.h"
#include "stitch/warp/sampling.h"

#include <array>
#include <cmath>

std::unique_ptr<WarpRenderer> warpRenderer;

namespace {

constexpr int kWarpedRowsPerPiece = 16;
constexpr double kSteadyTurn = 0.01; // radians; ends of a column that differ less are turned alike

// Straight lines through space, one for each column of the canvas: in row t the column looks along from + t *
// step. Their vectors are in the picture's own frame.
struct Directions {
    explicit Directions(int count) {
        for (auto& part : parts)
            part.resize(count);
    }
    void Set(int column, const Vector3d& from, const Vector3d& step) {
        const double values[6] = {from.x, from.y, from.z, step.x, step.y, step.z};
        for (int i = 0; i < 6; i++)
            parts[i][column] = values[i];
    }
    std::array<std::vector<double>, 6> parts;
};

// How the camera of the picture sees space.
struct Camera {
    Matrix3d fromWorld;
    double focal, centreX, centreY;
};

VECTOR_CODE void Project(const double* const* parts, const double* row, double t, double focal,
                         double centreX, double centreY, int count, double* x, double* y) {
    for (int i = 0; i < count; i++) {
        const double ux = parts[0][i] + t * parts[3][i] + row[0];
        const double uy = parts[1][i] + t * parts[4][i] + row[1];
        const double uz = parts[2][i] + t * parts[5][i] + row[2];
        const double scale = -focal / uz;
        x[i] = ux * scale + centreX;
        y[i] = uy * scale + centreY;
    }
}

class CurvedWarp {
public:
    CurvedWarp(const StitchSession& session, const CanvasLayout& layout, const PictureOutline& outline,
               const ImageEntry& entry, const CImage& source)
        : layout_(layout), outline_(outline), placed_(outline.placed), radius_(layout.radius),
          column_(session.grid.mode == kLayoutColumn),
          sphere_(session.projection == kProjectionSphere), camera_{entry.placement.Transposed(),
                                                                    session.camera.focalLength /
                                                                        (1 << layout.level),
                                                                    (source.Width() - 1) / 2.0,
                                                                    (source.Height() - 1) / 2.0},
          directions_(WidthOf(placed_)) {
        for (int x = placed_.left; x < placed_.right; x++)
            SetDirection(x);
    }

    void Row(const Sampler& sampler, int y, Layer& tile) const {
        const int width = WidthOf(placed_);
        std::vector<double> px(width), py(width);
        const Vector3d row = column_ ? camera_.fromWorld * OnCircle(y) : Vector3d{};
        const double rowParts[3] = {row.x, row.y, row.z};
        const double* parts[6];
        for (int i = 0; i < 6; i++)
            parts[i] = directions_.parts[i].data();
        Project(parts, rowParts, sphere_ ? std::tan(y / radius_) : y, camera_.focal, camera_.centreX,
                camera_.centreY, width, px.data(), py.data());
        for (int x : twisted_)
            ProjectTwisted(x, y, px[x - placed_.left], py[x - placed_.left]);
        ForEachInside(y, [&](int first, int last) {
            const int from = first - placed_.left;
            sampler.ReadRow(px.data() + from, py.data() + from, last - first, tile.Pixel(first, y),
                            tile.mask.Row(y - placed_.top), from);
        });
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

    void SetDirection(int x) {
        const int at = x - placed_.left;
        if (column_) {
            directions_.Set(at, camera_.fromWorld * Vector3d{double(x), 0, 0}, {});
            return;
        }
        Matrix3d turn = camera_.fromWorld;
        if (!outline_.angles.empty()) {
            const auto [first, last] = outline_.angles[at];
            if (std::abs(last - first) >= kSteadyTurn)
                twisted_.push_back(x);
            turn = turn * Matrix3d::FromAxisAngle(layout_.loop.axis, -first);
        }
        directions_.Set(at, turn * OnCircle(x), turn.Column(1));
    }

    // A column of a ring whose two ends are turned back by different angles.
    void ProjectTwisted(int x, int y, double& px, double& py) const {
        const Span& span = outline_.Column(x);
        const auto [first, last] = outline_.angles[x - placed_.left];
        const double angle = first + (y - span.first) * (last - first) / std::max(span.last - span.first, 1);
        const Vector3d world = OnCircle(x) + Vector3d{0, double(y), 0};
        const Vector3d u = camera_.fromWorld * (Matrix3d::FromAxisAngle(layout_.loop.axis, -angle) * world);
        px = -camera_.focal * u.x / u.z + camera_.centreX;
        py = -camera_.focal * u.y / u.z + camera_.centreY;
    }

    // The stretches of a row inside the picture's outline.
    template <class Work>
    void ForEachInside(int y, Work work) const {
        if (column_) {
            const Span& span = outline_.Row(y);
            if (span.first <= span.last)
                work(span.first, span.last + 1);
            return;
        }
        for (int x = placed_.left; x < placed_.right; x++) {
            const int first = x;
            while (x < placed_.right && y >= outline_.Column(x).first && y <= outline_.Column(x).last)
                x++;
            if (first < x)
                work(first, x);
        }
    }

    const CanvasLayout& layout_;
    const PictureOutline& outline_;
    const RECT placed_;
    const double radius_;
    const bool column_, sphere_;
    const Camera camera_;
    Directions directions_;
    std::vector<int> twisted_;
};

// Runs the rows of a rectangle over the whole band of progress.
template <class Work>
void WarpRows(const RECT& placed, ProgressBand band, Work work) {
    ReportProgress(band.start);
    ForRows(placed.top, placed.bottom, kWarpedRowsPerPiece, &band, work);
    ReportProgress(band.end);
}

// Where a flat picture gives way to its neighbours: it fades in between outer and inner, and ends at outer.
struct PlanarBands {
    RECT placed, outer, inner;
};

constexpr int kFar = 1073741823;

PlanarBands FindBands(ImageGrid& grid, const CanvasLayout& layout, GridCell cell) {
    const int scale = 1 << layout.level;
    const ImageEntry& here = *grid.GetItem(cell.column, cell.row);
    const RECT placed = layout.outlines[cell.row * grid.columns + cell.column].placed;
    const int reach =
        grid.mode == kLayoutTiles ? 4 : 1; // in halves of a band, beyond the middle of an overlap
    auto band = [&](int a, int b) { return std::min(a / scale, b / scale) / 40 * 2 + 1; };
    auto rectOf = [&](int column, int row) { return layout.outlines[row * grid.columns + column].placed; };

    PlanarBands bands{placed, {-kFar, -kFar, kFar, kFar}, {-kFar + 1, -kFar + 1, kFar - 1, kFar - 1}};
    auto& [clipped, outer, inner] = bands;
    // Each edge of this picture, and the neighbour's edge that lies beyond it.
    const auto fadeAt = [&](LONG RECT::*edge, LONG RECT::*theirs, GridCell next, int ImageEntry::*side) {
        const ImageEntry* neighbour = grid.GetItem(next.column, next.row);
        if (!neighbour)
            return;
        const int width = band(neighbour->*side, here.*side);
        const int middle = (rectOf(next.column, next.row).*theirs + placed.*edge) / 2;
        const bool isFirst = next.column < cell.column || next.row < cell.row;
        outer.*edge = isFirst ? middle - width / 2 : middle + reach * width / 2;
        inner.*edge = outer.*edge + (isFirst ? width : -width);
    };
    fadeAt(&RECT::left, &RECT::right, {cell.column - 1, cell.row}, &ImageEntry::width);
    fadeAt(&RECT::right, &RECT::left, {cell.column + 1, cell.row}, &ImageEntry::width);
    fadeAt(&RECT::top, &RECT::bottom, {cell.column, cell.row - 1}, &ImageEntry::height);
    fadeAt(&RECT::bottom, &RECT::top, {cell.column, cell.row + 1}, &ImageEntry::height);
    clipped = Intersect(placed, {outer.left, outer.top, outer.right + 1, outer.bottom + 1});
    return bands;
}

} // namespace

Layer WarpPicture(const StitchSession& session, const CanvasLayout& layout, int cell, const ImageEntry& entry,
                  const CImage& source, ProgressBand band) {
    const PictureOutline& outline = layout.outlines[cell];
    Layer tile(outline.placed, session.background);
    const Sampler sampler(source, entry.exposure);
    const CurvedWarp warp(session, layout, outline, entry, source);
    WarpRows(outline.placed, band, [&](int y) { warp.Row(sampler, y, tile); });
    return tile;
}

void WarpPlanar(StitchSession& session, const CanvasLayout& layout, GridCell cell, Layer& canvas,
                ProgressBand band) {
    ImageEntry& entry = *session.grid.GetItem(cell.column, cell.row);
    const PictureOutline& outline = layout.outlines[cell.row * session.grid.columns + cell.column];
    const PlanarBands bands = FindBands(session.grid, layout, cell);
    const RECT &placed = bands.placed, &outer = bands.outer, &inner = bands.inner;
    LevelPicture source(session, entry, layout.level);
    const Sampler sampler(*source, entry.exposure);

    const Matrix3d& m = entry.placement;
    const double determinant = m.m00 * m.m11 - m.m10 * m.m01;
    const int acrossStep = 256 / (inner.left - outer.left), downStep = 256 / (inner.top - outer.top);
    const int left = placed.left, width = WidthOf(placed);
    WarpRows(placed, band, [&](int y) {
        std::vector<double> px(width), py(width);
        for (int i = 0; i < width; i++) {
            const double dx = left + i - m.m02, dy = y - m.m12;
            const bool inside = y >= outline.Column(left + i).first && y <= outline.Column(left + i).last;
            px[i] = inside ? (m.m11 * dx - m.m01 * dy) / determinant : -1;
            py[i] = (m.m00 * dy - m.m10 * dx) / determinant;
        }
        std::vector<uint8_t> pixels(3 * size_t(width)), bits(RowStride(width, 1));
        sampler.ReadRow(px.data(), py.data(), width, pixels.data(), bits.data(), 0);
        const int row = y - canvas.Place().top;
        ForEachRun(bits.data(), 0, width, [&](int first, int last) {
            for (int i = first; i < last; i++) {
                const int x = left + i, at = x - canvas.Place().left;
                uint8_t* pixel = canvas.Pixel(x, y);
                const bool covered = canvas.mask.Get(at, row);
                int share = 256; // of the new picture
                if (covered && x < inner.left)
                    share = acrossStep * (x - outer.left);
                else if (covered && y < inner.top)
                    share = downStep * (y - outer.top);
                for (int c = 0; c < 3; c++)
                    pixel[c] =
                        static_cast<uint8_t>((pixels[3 * i + c] * share + pixel[c] * (256 - share)) >> 8);
                canvas.mask.Set(at, row);
            }
        });
    });
}
