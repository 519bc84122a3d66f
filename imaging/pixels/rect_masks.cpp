// Run masks in the hands of callers.
#include "imaging/pixels/run_mask.h"

// A null rect gives a mask of the empty rectangle. The local owner lets go, so the mask lives
// until zelDestroyRectMask.
ZelRunMask* zelCreateRectMask(const RECT* rect, int32_t, int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelRunMask* {
        return MakeObject<CRunMask>(rect ? *rect : RECT{}).release()->Handle();
    });
}

int32_t zelDestroyRectMask(ZelRunMask* mask) {
    return Answer([&] {
        DestroyObject(Find<CRunMask>(mask));
        return 0;
    });
}

int32_t zelRasterRectMask(ZelRunMask* mask, const double* matrix) {
    return Answer([&]() -> int32_t {
        auto found = Find<CRunMask>(mask);
        // An unknown mask or a null matrix does nothing and still answers 0.
        if (!found || !matrix)
            return 0;
        TransformMatrix values;
        std::copy_n(matrix, 9, values.m);
        return found->Rasterise(values) ? 0 : kImagingRefused;
    });
}

int32_t zelQueryMaskLineInfo(ZelRunMask* mask, int32_t y, const MaskLine** line) {
    auto found = Find<CRunMask>(mask);
    // The result is always 0, so a caller must look for null in *line.
    if (line)
        *line = found ? found->LineAt(y) : nullptr;
    return 0;
}

int32_t zelGetMaskBoundRect(ZelRunMask* mask, RECT* rect) {
    auto found = Find<CRunMask>(mask);
    // Without a mask *rect keeps its old value.
    if (found && rect)
        *rect = found->Bounds();
    return 0;
}
