// Private: a rectangle carried through a matrix, as coverage. Every row keeps only its edges: up to two runs
// of bytes, and everything between them is covered.
#pragma once

#include "imaging/objects/engine_object.h"
#include "platform/numbers.h"
#include "platform/rects.h"

class CRunMask final : public CObjectOf<ZelRunMask> {
public:
    explicit CRunMask(const RECT& source) : CObjectOf(kObjectRunMask), source_(source), bounds_(source) {}

    // Makes the runs, unless the mask has them for a matrix that differs by a translation only. False when
    // the shape has no finite size or is too large.
    bool Rasterise(const TransformMatrix& matrix);

    void Move(int32_t dx, int32_t dy);

    // The rectangle that the matrix carries.
    const RECT& Source() const { return source_; }

    // Where the shape lies.
    const RECT& Bounds() const { return bounds_; }

    // The runs of a row; null outside the bounds.
    const MaskLine* LineAt(int32_t y) const;

    // Coverage of a rectangle, a byte a pixel.
    void Read(const RECT& part, uint8_t* target, ptrdiff_t step) const;

private:
    friend class ScanConversion;

    RECT source_, bounds_;
    TransformMatrix matrix_{{1, 0, 0, 0, 1, 0, 0, 0, 1}};
    bool isRasterised_ = false;
    std::vector<MaskLine> lines_;
    std::vector<MaskRun> runs_; // two places for each row
    std::vector<uint8_t> bytes_;
};
