/*
 * Draws a picture of any size from nine pieces by keeping the corners and repeating the edges of
 * the pieces between them. Build turns the pieces into 25 cells, five rows of five, and LayOut
 * works out for one size what each cell shows. A small result is then put together into one
 * picture, which answers from there on; a large one is drawn cell by cell. For that, Rows has to
 * come before Lock: it moves the point into the piece and leaves the piece in the extra data,
 * where Lock and Unlock find it.
 */
#include "skin/surface/images/kinds/nine_grid_image.h"

#include "skin/surface/images/composing/span_rows.h"
#include "skin/surface/images/kinds/pixel_image.h"

#include <algorithm>
#include <cstring>

namespace {

// The cell at each row and column. Numbers 0 to 8 are the given pieces, 9 to 20 the stretches that
// repeat an edge of a piece, and 21 to 24 the areas diagonal to the centre. Row 1, column 2 is 17,
// for example, the stretch above the centre.
constexpr int kRowsOfCells[5][5] = {
    {0, 9, 1, 10, 2}, {11, 21, 17, 22, 13}, {3, 18, 4, 19, 5}, {12, 23, 20, 24, 14}, {6, 15, 7, 16, 8}};
constexpr int32_t kNoEnd = kEndlessRun;
constexpr int32_t kMostPixelsInOnePiece = 1 << 15;

// Two sides that don't fit keep what they can: the smaller one stays, or both get half.
void Shrink(int32_t first, int32_t last, int32_t room, int32_t* newFirst, int32_t* newLast) {
    const int32_t overlap = first + last - room;
    *newFirst = first;
    *newLast = last;
    if (overlap <= 0)
        return;
    // Sides of 20 and 18 in a room of 31 overlap by 7 but differ by 2, so they get 16 and 15.
    // Sides of 10 and 30 in a room of 30 differ by more than they overlap: the 10 stays and the
    // other gets 20.
    if (std::abs(first - last) < overlap)
        *newFirst = (room + 1) / 2;
    else if (first >= last)
        *newFirst = first - overlap;
    *newLast = room - *newFirst;
}

// Where the inner space goes: the stretch before the centre, the one after it, and what the centre loses.
void Divide(int32_t room, int32_t centre, int32_t* before, int32_t* after, int32_t* crop) {
    *before = std::max((room - centre) / 2, 0);
    *after = std::max(room - *before - centre, 0);
    *crop = std::max((centre - room) / 2, 0);
}

// The column (or row) of a position, where it starts, and where it ends.
int ColumnAt(int32_t at, const int32_t (&starts)[5], int32_t* start, int32_t* end) {
    // Searches from the right and passes over inner columns without width, which start where the
    // next one does. A position before the first column still belongs to it, and the last one has
    // no end.
    int column = 4;
    while (column > 0 && (at < starts[column] || (column < 4 && starts[column] == starts[column + 1])))
        column--;
    *start = starts[column];
    *end = column == 4 ? kNoEnd : starts[column + 1];
    return column;
}

} // namespace

Word NineGridImage::Handle(const Call& call) {
    // Once there is a whole picture, these messages go straight to it, so an unlock reaches the
    // object that gave the pixels. A lock is not among them, because Lock first has to refuse
    // writing.
    switch (call.message) {
    case kImageRun:
    case kImageRows:
    case kImageUnlock:
        if (whole)
            return Send(whole, call.message, call.a, call.b);
        break;
    }
    switch (call.message) {
    case kImageLock:
        if (const PixelAccess* access = call.B(kImageLock))
            return Lock(*access);
        return 0;
    case kImageUnlock:
        if (SpanExtra* extra = call.B(kImageUnlock))
            Unlock(*extra);
        return 1;
    case kImageFit:
        if (const SIZE* wanted = call.B(kImageFit))
            return LayOut(*wanted);
        return 0;
    case kImageRun:
        if (const POINT* point = call.A(kImageRun))
            if (int32_t* length = call.B(kImageRun))
                return Run(*point, length);
        return 0;
    case kImageRows:
        if (const RunQuery* query = call.B(kImageRows))
            return Rows(*query);
        return 0;
    case kImageSetContent:
        return 0;
    case kImageBuildNineGrid:
        if (const ZelObject* images = call.B(kImageBuildNineGrid))
            Build(call.A(kImageBuildNineGrid), images);
        return 1;
    }
    return call.Base();
}

// ---- Building

void NineGridImage::Build(const RECT* middle, const ZelObject* images) {
    parts = {};
    for (int i = 0; i < 9; i++) {
        Part& part = parts[i];
        // The value of a solid piece is read once, here, and a piece with pixels is kept as a
        // copy, so the caller may release both afterwards. Anything else leaves its place marked
        // as missing.
        if (Zel0IsTypeOf(Zel0GetType(images[i]), kClassSolidImage)) {
            part.kind = Part::Kind::kConstant;
            Send(images[i], kImageGetValue, 0, &part.value);
        } else if (Zel0IsTypeOf(Zel0GetType(images[i]), kClassPixelImage)) {
            part.image = ObjectRef::Take(Zel0CopyObject(images[i]));
            part.kind = part.image ? Part::Kind::kImage : Part::Kind::kNone;
        }
    }

    const SIZE size = SkinImage::Of(self)->size;
    // Without a centre, the first and the last corner set the margins: corners 10 and 30 wide in a
    // width of 50 leave a centre of 10.
    if (!middle || IsEmpty(*middle)) {
        const SIZE first = SizeOfImage(images[0]);
        const SIZE last = SizeOfImage(images[8]);
        built = {first.cx, first.cy, last.cx, last.cy};
        centre = {size.cx - built.left - built.right, size.cy - built.top - built.bottom};
    } else {
        const RECT r = {std::max(middle->left, 0), std::max(middle->top, 0), std::min(middle->right, size.cx),
                        std::min(middle->bottom, size.cy)};
        if (!IsEmpty(r)) {
            built = {r.left, r.top, size.cx - r.right, size.cy - r.bottom};
            centre = {r.right - r.left, r.bottom - r.top};
        } else {
            // A centre that lies outside the picture is replaced by its middle pixel. A width of 6
            // gives margins of 2 and 3 and a centre of 1.
            built = {(size.cx - 1) / 2, (size.cy - 1) / 2, size.cx / 2, size.cy / 2};
            centre = {1, 1};
        }
    }
    present = built;
    // Forgetting the size makes the next LayOut do its work even if the same size is asked for;
    // the whole picture still shows the old pieces and has to go too.
    laidOut = {};
    whole.Reset();

    BuildCentre();
    BuildStretch(1, 9, Edge::kLeft, 10, Edge::kRight);
    BuildStretch(3, 11, Edge::kTop, 12, Edge::kBottom);
    // For a centre of one value BuildCentre has already filled the cells from 17 on.
    if (parts[4].kind == Part::Kind::kImage) {
        BuildStretch(4, 17, Edge::kTop, 20, Edge::kBottom);
        BuildStretch(4, 18, Edge::kLeft, 19, Edge::kRight);
    }
    BuildStretch(5, 13, Edge::kTop, 14, Edge::kBottom);
    BuildStretch(7, 15, Edge::kLeft, 16, Edge::kRight);
}

// Between the centre and the corners lie the colours of the centre's own corners.
void NineGridImage::BuildCentre() {
    hasPlainCentre = parts[4].kind == Part::Kind::kConstant;
    if (hasPlainCentre) {
        for (int cell = 17; cell < kCells; cell++) {
            parts[cell].kind = Part::Kind::kConstant;
            parts[cell].value = parts[4].value;
        }
    } else if (parts[4].kind == Part::Kind::kImage) {
        const bool isColor = SkinImage::Of(self)->isColor;
        ImageLock pixels(parts[4].image, kReadPixels);
        for (int corner = 0; corner < 4; corner++) {
            Part& part = parts[21 + corner];
            part.kind = Part::Kind::kConstant;
            // If the centre can't be read, its corner areas stay constant with the value 0.
            if (!pixels)
                continue;
            // Bit 0 of the corner means right and bit 1 means bottom, in the order of cells 21 to
            // 24. The bytes of a pixel are counted by this object's own isColor, so the pieces
            // have to be of the same form.
            const uint8_t* pixel = pixels->pixels +
                                   (corner & 1 ? pixels->size.cx - 1 : 0) * (isColor ? 3 : 1) +
                                   (corner & 2 ? pixels->size.cy - 1 : 0) * pixels->stride;
            part.value = isColor ? pixel[0] | pixel[1] << 8 | pixel[2] << 16 : pixel[0];
        }
    }
}

// Two opposite stretches of one piece. One value stays one value; for pixels, the stretch notes
// the number of the piece and the edge to repeat, and holds no image itself. The stretches of a
// missing piece are missing as well.
void NineGridImage::BuildStretch(int piece, int cell, Edge edge, int otherCell, Edge otherEdge) {
    for (auto [to, which] : {std::pair(cell, edge), std::pair(otherCell, otherEdge)}) {
        if (parts[piece].kind == Part::Kind::kConstant) {
            parts[to].kind = Part::Kind::kConstant;
            parts[to].value = parts[piece].value;
        } else if (parts[piece].kind == Part::Kind::kImage) {
            parts[to].kind = Part::Kind::kRepeated;
            parts[to].piece = static_cast<int8_t>(piece);
            parts[to].edge = which;
        }
    }
}

// ---- Layout

bool NineGridImage::LayOut(SIZE size) {
    if (size.cx <= 0 || size.cy <= 0 || (size.cx == laidOut.cx && size.cy == laidOut.cy))
        return false;
    laidOut = size;
    // Starts from the margins as built, not from those of the last layout, so sides that were
    // squeezed get their full width back when the picture grows.
    Shrink(built.left, built.right, size.cx, &present.left, &present.right);
    Shrink(built.top, built.bottom, size.cy, &present.top, &present.bottom);
    Inside& in = inside_;
    in.width = size.cx - present.left - present.right;
    in.height = size.cy - present.top - present.bottom;
    // An inner width of 6 around a centre of 2 gives stretches of 2 and 2. A width of 2 for a
    // centre of 4 gives none, and the centre loses one column on each side.
    Divide(in.width, centre.cx, &in.left, &in.right, &in.cropX);
    Divide(in.height, centre.cy, &in.upper, &in.lower, &in.cropY);

    // What each column and row shows of its pieces.
    struct Range {
        int32_t start, end;
    };
    // These ranges count in the columns of the pieces. The right corner keeps its outer part: one
    // that is 30 wide and squeezed to 20 shows columns 10 to 30.
    const Range columns[5] = {{0, present.left},
                              {0, in.left},
                              {in.cropX, in.width > 0 ? centre.cx - in.cropX : 0},
                              {0, in.right},
                              {built.right - present.right, built.right}};
    const Range rows[5] = {{0, present.top},
                           {0, in.upper},
                           {in.cropY, in.height > 0 ? centre.cy - in.cropY : 0},
                           {0, in.lower},
                           {built.bottom - present.bottom, built.bottom}};
    for (int row = 0; row < 5; row++) {
        for (int column = 0; column < 5; column++) {
            const int cell = kRowsOfCells[row][column];
            RECT r = {columns[column].start, rows[row].start, columns[column].end, rows[row].end};
            // One colour goes on to the right edge of the inner area in one piece.
            if (hasPlainCentre && (cell == 4 || cell >= 17)) {
                // With an inner width of 6 and a left stretch of 2, the cells of the first inner
                // column reach 6 wide and those of the centre column 4, so a run needn't stop at
                // the borders between them.
                r.left = r.top = 0;
                if (column < 3)
                    r.right = in.width - (column == 2 ? in.left : 0);
                if (row == 2)
                    r.bottom = in.height - in.upper - in.lower;
            }
            parts[cell].shown = !IsEmpty(r) ? r : RECT{};
        }
    }
    // The old picture has to go before a new one is put together, or Lock would answer from it.
    // Dividing instead of multiplying keeps large sizes from overflowing: 32768 / 105 is 312, so a
    // width of 405 is drawn cell by cell.
    whole.Reset();
    if (size.cx <= kMostPixelsInOnePiece / size.cy)
        whole = PutTogether();
    return true;
}

ObjectRef NineGridImage::PutTogether() {
    const bool isColor = SkinImage::Of(self)->isColor;
    const int bytesPerPixel = isColor ? 3 : 1;
    ObjectRef picture = NewPixelImage(laidOut, isColor);
    ImageLock target(picture, kWritePixels);
    if (!target)
        return {};
    // In the pieces in which large ones are drawn: the images may be smaller than their cells, or missing.
    for (int32_t y = 0, bottom; y < laidOut.cy; y = bottom) {
        // The strip gets lower as pieces with fewer rows turn up on the way to the right. What was
        // drawn below its final bottom is drawn again by the next strip.
        bottom = laidOut.cy;
        for (int32_t x = 0, right; x < laidOut.cx; x = right) {
            POINT point = {x, y};
            int32_t length = 0;
            // Run needs the point in the picture, so it comes before Rows, which changes the point
            // to one in the piece, as Lock expects it.
            Run(point, &length);
            right = x + std::min(length, laidOut.cx - x);
            RunInfo info = {};
            SpanExtra extra = {};
            Rows({&point, right - x, &info, &extra});
            bottom = y + std::min(info.rows, bottom - y);
            PixelSpan span = {};
            if (!Lock({&span, &point, &extra, kReadPixels}))
                continue;
            const LayerSpan layer = {self,       span.pixels,      span.stride,
                                     span.value, extra.tileOffset, extra.tileSize};
            SpanRows rows(layer, bytesPerPixel, right - x);
            for (int32_t row = y; row < bottom; row++)
                std::memcpy(target->pixels + row * target->stride + x * bytesPerPixel, rows.Row(row - y),
                            static_cast<size_t>(right - x) * bytesPerPixel);
            Unlock(extra);
        }
    }
    return picture;
}

NineGridImage::CellPoint NineGridImage::CellAt(POINT point) const {
    const Inside& in = inside_;
    const int32_t innerRight = laidOut.cx - present.right;
    const int32_t innerBottom = laidOut.cy - present.bottom;
    const int32_t columnStarts[5] = {0, present.left, present.left + in.left, innerRight - in.right,
                                     innerRight};
    const int32_t rowStarts[5] = {0, present.top, present.top + in.upper, innerBottom - in.lower,
                                  innerBottom};
    POINT start, end;
    const int column = ColumnAt(point.x, columnStarts, &start.x, &end.x);
    const int row = ColumnAt(point.y, rowStarts, &start.y, &end.y);
    int cell = kRowsOfCells[row][column];
    POINT offset = {column == 4 ? built.right - present.right : 0,
                    row == 4 ? built.bottom - present.bottom : 0};
    if (hasPlainCentre && (cell == 4 || cell >= 17)) {
        // The inner area has one value, so the run goes on to its right edge, across the columns
        // in between.
        end.x = innerRight;
    } else {
        if (column == 2 && in.left == 0)
            offset.x = in.cropX;
        if (row == 2 && in.upper == 0)
            offset.y = in.cropY;
    }

    // A missing piece shows the next one that is there.
    if (parts[cell].kind == Part::Kind::kNone) {
        for (int next = 5 * row + column + 1; next < kCells; next++) {
            const int other = kRowsOfCells[next / 5][next % 5];
            // A piece of which this layout shows nothing can't stand in either.
            if (parts[other].kind != Part::Kind::kNone && !IsEmpty(parts[other].shown)) {
                cell = other;
                break;
            }
        }
    }
    const POINT shift = {offset.x - start.x, offset.y - start.y};
    return {cell,
            {point.x + shift.x, point.y + shift.y},
            {end.x == kNoEnd ? kNoEnd : end.x + shift.x, end.y == kNoEnd ? kNoEnd : end.y + shift.y}};
}

// ---- Pixels

RunKind NineGridImage::Run(POINT point, int32_t* length) const {
    const SkinImage& image = *SkinImage::Of(self);
    const CellPoint at = CellAt(point);
    const Part& part = parts[at.cell];
    // Where nothing stands in, the run lasts to the edge of the picture, or from the left of it to
    // where it begins.
    if (part.kind == Part::Kind::kNone) {
        *length = kEndlessRun;
        if (point.y >= 0 && point.y < image.size.cy && point.x < image.size.cx)
            *length = point.x < 0 ? -point.x : image.size.cx - point.x;
        return image.isColor ? RunKind::kConstant : RunKind::kTransparent;
    }
    const RunKind kind = CutRun(part.shown, at.point, length, [&](int32_t* own) {
        // A piece with pixels knows its own run. One value or a repeated edge has no end of its
        // own, so just the shown part and the end of the cell limit it.
        if (part.kind == Part::Kind::kImage)
            return Send(part.image, kImageRun, &at.point, own);
        *own = kEndlessRun;
        return part.kind == Part::Kind::kConstant ? KindOfValue(part.value, image.isColor) : RunKind::kPixels;
    });
    *length = std::min(*length, at.end.x - at.point.x);
    return kind;
}

bool NineGridImage::Rows(const RunQuery& query) {
    const int32_t y = query.point->y;
    const CellPoint at = CellAt(*query.point);
    *query.point = at.point;
    Part& part = parts[at.cell];
    const bool isThere = part.kind != Part::Kind::kNone;
    // Lock and Unlock get the piece from here. It is a pointer into the parts, so the grid must
    // not be built anew or released before the unlock.
    if (query.extra)
        query.extra->part = isThere ? &part : nullptr;
    if (!isThere) {
        const int32_t height = SkinImage::Of(self)->size.cy;
        query.out->rows = y < 0 ? -y : y < height ? height - y : kEndlessRun;
        return true;
    }
    CutRows(part.shown, query, [&] {
        if (part.kind == Part::Kind::kImage)
            return Send(part.image, kImageRows, 0, &query);
        query.out->rows = kEndlessRun;
        return true;
    });
    // Uses the point kept in the cell's answer, since the piece may have changed the one in the
    // query.
    query.out->rows = std::min(query.out->rows, at.end.y - at.point.y);
    return true;
}

bool NineGridImage::Lock(const PixelAccess& access) {
    if (access.access != kReadPixels)
        return false;
    if (whole)
        return Send(whole, kImageLock, 0, &access);
    const Part* part = access.extra ? static_cast<Part*>(access.extra->part) : nullptr;
    // A piece that stands in for a missing one may end before the cell does.
    if (part && !Contains(part->shown, *access.point)) {
        // Clearing it also keeps Unlock from releasing a piece that was never locked.
        access.extra->part = nullptr;
        part = nullptr;
    }
    // No pixels, just a value for the whole span; it is 0 where no piece is known, which includes
    // a lock without a preceding Rows.
    if (!part || part->kind == Part::Kind::kConstant) {
        *access.span = {nullptr, 0, part ? part->value : 0, laidOut};
        return true;
    }
    if (part->kind == Part::Kind::kImage)
        return Send(part->image, kImageLock, 0, &access);

    // One column or row of the piece, again and again.
    const ZelObject piece = parts[part->piece].image;
    const SIZE size = SizeOfImage(piece);
    // A left or right edge repeats one column, a top or bottom edge one row. Along the edge the
    // point wraps around: in a piece 3 wide, column 4 of a top stretch is column 1, in a tile of 3
    // by 1.
    const bool isColumn = part->edge == Edge::kLeft || part->edge == Edge::kRight;
    POINT at =
        isColumn ? POINT{0, Wrapped(access.point->y, size.cy)} : POINT{Wrapped(access.point->x, size.cx), 0};
    access.extra->tileOffset = at;
    access.extra->tileSize = isColumn ? SIZE{1, size.cy} : SIZE{size.cx, 1};
    PixelAccess own = {access.span, &at, access.extra, kReadPixels};
    if (!Send(piece, kImageLock, 0, &own))
        return false;
    // The piece was locked at its first column or row, so for the far edge the pointer moves on to
    // the last one. A span without pixels has nothing to move.
    if (access.span->pixels && part->edge == Edge::kRight)
        access.span->pixels += (size.cx - 1) * (SkinImage::Of(self)->isColor ? 3 : 1);
    if (access.span->pixels && part->edge == Edge::kBottom)
        access.span->pixels += (size.cy - 1) * access.span->stride;
    return true;
}

void NineGridImage::Unlock(SpanExtra& extra) {
    // Taking the piece out of the extra data makes a second unlock do nothing. For a repeated
    // edge, the piece it borrows from was the one that was locked.
    if (const Part* part = static_cast<Part*>(std::exchange(extra.part, nullptr)))
        Send(part->kind == Part::Kind::kRepeated ? parts[part->piece].image : part->image, kImageUnlock, 0,
             &extra);
}
