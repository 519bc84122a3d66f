/*
 * Guards both ends of an operation: layers are admitted by format on the way in, and exceptions
 * become error codes on the way out.
 */
#include "ops/frame/operation.h"

namespace ops {
namespace {

uint32_t FormatOf(ZelLayer* layer) {
    switch (DepthOf(layer)) {
    case kPixel8:
        return IsGreyLayer(layer) ? kGrey8 : kPalette8;
    case kPixel16:
        return kGrey16;
    case kPixel24:
        return kColor24;
    case kPixel32:
        return kColor32;
    case kPixel48:
        return kColor48;
    }
    return kOtherFormats;
}

int32_t StatusOfException() {
    const int32_t code = CodeOfException({kImagingNotMade, kImagingNotMade});
    return code == kImagingCancelled ? code : kImagingNotMade;
}

} // namespace

int32_t CheckLayer(ZelLayer* layer, uint32_t formats) {
    const int32_t bits = DepthOf(layer);
    Require(bits > 0);
    // A layer has exactly one format bit: 8 for 24-bit colour passes a set of 9, while 32 for
    // 48-bit colour does not.
    if (!(FormatOf(layer) & formats))
        throw Refusal(kFilterFormat);
    return bits;
}

void StoreFailure(int32_t* error, Stores stores) {
    if (!error)
        return;
    try {
        // Rethrows the current exception to sort it by type, so this may only be called inside a
        // catch block.
        throw;
    } catch (const Refusal& refusal) {
        *error = refusal.Code();
    } catch (...) {
        if (stores == Stores::kStatus)
            *error = StatusOfException();
        else if (TellsFailure(stores))
            *error = kFilterFailed;
    }
}

} // namespace ops
