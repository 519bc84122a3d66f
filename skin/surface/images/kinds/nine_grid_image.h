// Private: one image of any size made of nine. The corners keep their size; the middle pieces stay in the
// middle of their edge, and what lies between repeats their outermost pixels. Large ones copy no pixel: every
// cell hands out those of its piece. Small ones, of which a window has hundreds, are put together once for
// each size, because a picture in one piece is drawn much faster.
//
//      0   9   1  10   2
//     11  21  17  22  13
//      3  18   4  19   5
//     12  23  20  24  14
//      6  15   7  16   8
#pragma once

#include "skin/surface/images/skin_image.h"

#include <array>

struct NineGridImage : ZelClass<NineGridImage, kClassNineGridImage, kClassImage> {
    static constexpr int kCells = 25;

    // Which pixels of its piece a cell repeats.
    enum class Edge : uint8_t { kNone, kLeft, kRight, kTop, kBottom };

    struct Part {
        enum class Kind : uint8_t { kNone, kImage, kRepeated, kConstant } kind = Kind::kNone;
        Edge edge = Edge::kNone;
        int8_t piece = -1;           // the cell whose image is repeated
        RECT shown = {0, 0, -1, -1}; // in the coordinates of the part's own picture
        ObjectRef image;             // never drawn into, so copies of the grid share it
        uint32_t value = 0;
    };

    struct Sides {
        int32_t left, top, right, bottom;
    };

    SIZE laidOut = {};
    Sides built = {};   // widths and heights of the outer columns and rows
    Sides present = {}; // the same after a layout, smaller when there is no room
    SIZE centre = {};
    bool hasPlainCentre = false;
    std::array<Part, kCells> parts;
    ObjectRef whole; // the picture in one piece, while it is small

    Word Handle(const Call& call);

private:
    // A cell, a point in the coordinates of its part, and where the cell ends there.
    struct CellPoint {
        int cell;
        POINT point, end;
    };

    void Build(const RECT* middle, const ZelObject* images);
    void BuildCentre();
    void BuildStretch(int piece, int cell, Edge edge, int otherCell, Edge otherEdge);
    bool LayOut(SIZE size);
    CellPoint CellAt(POINT point) const;
    ObjectRef PutTogether();
    bool Lock(const PixelAccess& access);
    void Unlock(SpanExtra& extra);
    RunKind Run(POINT point, int32_t* length) const;
    bool Rows(const RunQuery& query);

    // The inner columns and rows of the present layout.
    struct Inside {
        int32_t width, height;
        int32_t left, right, upper, lower; // what is stretched around the centre
        int32_t cropX, cropY;              // what the middle pieces lose on each side
    } inside_ = {};
};
