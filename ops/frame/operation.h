// Private. The frame of an exported operation; with the header of its family it brings all that a usual one
// needs.
//
//   ZelLayer* zopDarken(ZelLayer* layer, const int32_t* amount, FilterProgress* progress, int32_t* error) {
//       return Operation(error, [&] {
//           Require(amount);
//           CheckLayer(layer, kGrey8 | kColor24);
//           const ByteTable table = TableOf([&](int32_t value) { return value - *amount; });
//           return MapThrough(layer, table, {progress});
//       });
//   }
//
// Inside the frame every failure and a cancel are exceptions, and what was made has an owner, so no function
// looks at results or tidies up.
#pragma once

#include "ops/frame/block_walk.h"
#include "ops/frame/frame.h"

namespace ops {

// The caller's arguments will not do. The code is a FilterError.
class Refusal : public CodedError {
    using CodedError::CodedError;
};

// Sets of pixel formats are sums of these.
constexpr uint32_t kGrey8 = 1, kPalette8 = 2, kGrey16 = 4, kColor24 = 8, kColor32 = 16, kColor48 = 32;
constexpr uint32_t kOtherFormats = 64, kAnyFormat = 127;

// Refuses with kFilterArgument.
inline void Require(bool isMet) {
    if (!isMet)
        throw Refusal(kFilterArgument);
}

// Refuses what is no layer with kFilterArgument and other formats with kFilterFormat, so it comes after the
// Requires. Answers the bits per pixel.
int32_t CheckLayer(ZelLayer* layer, uint32_t formats = kAnyFormat);

// Which outcomes an operation tells through its error pointer.
enum class Stores {
    kAlways,
    kFailures,     // not kFilterDone
    kRefusals,     // neither kFilterDone nor kFilterFailed
    kUnlessFailed, // not kFilterFailed
    kStatus,       // refusals, kImagingCancelled, and kImagingNotMade for other failures
};

constexpr bool TellsSuccess(Stores stores) {
    return stores == Stores::kAlways || stores == Stores::kUnlessFailed;
}

constexpr bool TellsFailure(Stores stores) {
    return stores != Stores::kRefusals && stores != Stores::kUnlessFailed;
}

// Stores the code for the exception that is being caught.
void StoreFailure(int32_t* error, Stores stores);

// Runs work that answers an OwnedLayer, and gives that to the caller.
template <class Work>
ZelLayer* Operation(int32_t* error, Stores stores, Work work) {
    try {
        OwnedLayer result = work();
        if (error && TellsSuccess(stores))
            *error = kFilterDone;
        return result.release();
    } catch (...) {
        StoreFailure(error, stores);
        return nullptr;
    }
}

template <class Work>
ZelLayer* Operation(int32_t* error, Work work) {
    return Operation(error, Stores::kAlways, work);
}

// For calls that have no error pointer.
template <class Work>
ZelLayer* Operation(Work work) {
    return Operation(nullptr, Stores::kAlways, work);
}

} // namespace ops
