// The operations that are one formula for every sample.
#include "ops/adjust/adjust.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

#include <cmath>

using namespace ops;

ZelLayer* zopExposure(ZelLayer* layer, const int32_t* amount, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        // The null test stands first, because the others read through the pointer. The amount is a
        // percentage.
        Require(amount && *amount >= 0 && *amount <= 100);
        CheckLayer(layer, kGrey8 | kColor24);
        // Each sample goes that share of its way to 255, so it cannot leave the range: at 30, 100
        // becomes 100 + 46 = 146 and black becomes 76. An amount of 0 changes nothing, 100 makes
        // all white.
        const ByteTable table = TableOf([&](int32_t value) { return value + (255 - value) * *amount / 100; });
        return MapThrough(layer, table, {progress}, EmptyCells::kCountAsBlack);
    });
}

ZelLayer* zopLogarithm(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        CheckLayer(layer, kGrey8 | kPalette8 | kColor24);
        // Adding 1 avoids the logarithm of 0 and keeps both ends in place: 0 stays 0 and 255 stays
        // 255, while 15 rises to about 128.
        const ByteTable table =
            TableOf([](int32_t value) { return 255 * std::log(value + 1) / std::log(256) + 0.5; });
        return MapThrough(layer, table, {progress});
    });
}

ZelLayer* zopNegative(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        // No borrow passes between the two bytes of a sample: 0x1234 becomes 0xEDCB.
        CheckLayer(layer, kGrey8 | kGrey16 | kColor24 | kColor48);
        // Byte by byte is right for samples of two bytes as well.
        return MapThrough(layer, TableOf([](int32_t value) { return 255 - value; }), {progress});
    });
}

ZelLayer* zopSolarization(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        CheckLayer(layer, kGrey8 | kColor24);
        // The upper half folds down, so 200 becomes 55 and nothing ends above 127.
        const ByteTable table = TableOf([](int32_t value) { return std::min(value, 255 - value); });
        return MapThrough(layer, table, {progress}, EmptyCells::kCountAsBlack);
    });
}
