/*
 * Derives each built-in space's matrices from its primaries and white, and joins two spaces into
 * one fixed-point matrix with a decode table before it and an encode table after. Both spaces meet
 * in D50 XYZ, so different whites are already reconciled when their matrices are multiplied. The
 * tables travel as pointers to members, so nothing here reads a table entry.
 */
#include "raw/core/color/color_spaces.h"

namespace raw {
namespace {

constexpr ChromaXY kD65White = {0.3127, 0.3290};

ColorSpace MakeSpace(ChromaXY red, ChromaXY green, ChromaXY blue, ChromaXY white, SdkTable decode,
                     SdkTable encode) {
    const Matrix3 primaries = {red.x,
                               green.x,
                               blue.x,
                               red.y,
                               green.y,
                               blue.y,
                               1 - red.x - red.y,
                               1 - green.x - green.y,
                               1 - blue.x - blue.y};
    // Solves for the amounts of the three primaries that add up to the white, so that (1, 1, 1)
    // maps to the white itself. Primaries on one line would leave no inverse to dereference.
    const Vec3 strengths = Matrix3MulVec3(*Matrix3Invert(primaries), XYToXYZ(white));
    const Matrix3 toXYZ =
        Matrix3Mul(MapWhiteMatrix(white, kD50White), Matrix3Mul(primaries, Matrix3Diagonal(strengths)));
    return {toXYZ, *Matrix3Invert(toXYZ), decode, encode};
}

} // namespace

const ColorSpace& BuiltInSpace(int32_t code) {
    constexpr SdkTable kDecode18 = &SdkTables::gamma18Decode14, kEncode18 = &SdkTables::gamma18Encode14;
    constexpr SdkTable kDecode22 = &SdkTables::gamma22Decode14, kEncode22 = &SdkTables::gamma22Encode14;
    // The code is the index itself, so the codes' values fix the order of these entries.
    static const ColorSpace spaces[] = {
        MakeSpace({0.64, 0.33}, {0.30, 0.60}, {0.15, 0.06}, kD65White, &SdkTables::gamma24Decode14,
                  &SdkTables::srgbEncode14),
        MakeSpace({0.64, 0.33}, {0.21, 0.71}, {0.15, 0.06}, kD65White, kDecode22, kEncode22),
        MakeSpace({0.630, 0.340}, {0.295, 0.605}, {0.150, 0.075}, kD50White, kDecode18, kEncode18),
        MakeSpace({0.7347, 0.2653}, {0.1596, 0.8404}, {0.0366, 0.0001}, kD50White, kDecode18, kEncode18),
        MakeSpace({0.625, 0.340}, {0.280, 0.595}, {0.155, 0.070}, kD65White, kDecode18, kEncode18),
        MakeSpace({0.735, 0.265}, {0.115, 0.826}, {0.157, 0.018}, kD50White, kDecode22, kEncode22),
    };
    return spaces[code];
}

ColorSpaceState SetupOutputConversion(int32_t workCode, int32_t outputCode) {
    if (!IsBuiltInSpace(outputCode))
        return {};
    const ColorSpace& work = BuiltInSpace(workCode);
    const ColorSpace& output = BuiltInSpace(outputCode);
    // The rightmost matrix acts first: working space to XYZ, then XYZ to output.
    return {Matrix3ToFixed(Matrix3CopyReversed(Matrix3Mul(output.fromXYZ, work.toXYZ))), work.decode,
            output.encode};
}

} // namespace raw
