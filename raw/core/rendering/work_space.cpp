/*
 * Takes linear colours to the encoded samples of the record's working space. GetWorkSpaceMatrix
 * joins the steps into one matrix and picks the curve and the mode; ColorSpaceStage turns the
 * matrix into integers and chooses between the vector body and the plain one.
 */
#include "raw/core/rendering/work_space.h"

#include "raw/core/rendering/vector_matrix.h"

namespace raw {
namespace {

ColorSpaceMode ModeFor(const RawContext& context, const RecordValues& record) {
    // These two formats take precedence over the red boost, which temporary records do not get.
    if (context.isX3F || context.isPanasonic)
        return ColorSpaceMode::kHighlightToe;
    return context.nikonRedBoost && !record.isTemporary ? ColorSpaceMode::kRedBoost : ColorSpaceMode::kPlain;
}

} // namespace

WorkSpaceConversion GetWorkSpaceMatrix(const RawContext& context, const RecordValues& record) {
    const ColorSpace& from = BuiltInSpace(context.srgbPrimaries ? kIspSrgb : kIspProPhotoRgb);
    const ColorSpace& to =
        BuiltInSpace(IsBuiltInSpace(record.workColorSpace) ? record.workColorSpace : kIspSrgb);
    // The rightmost matrix acts first: to XYZ, to the working space, then the colour mode. The
    // reversal fits the product to pixels stored blue first.
    return {Matrix3CopyReversed(Matrix3Mul(record.colorModeMatrix, Matrix3Mul(to.fromXYZ, from.toXYZ))),
            to.encode, ModeFor(context, record)};
}

void ColorSpaceStage(const RawContext& context, const RecordValues& record, PixelBlock image) {
    EnsureSdkStarted();
    const WorkSpaceConversion conversion = GetWorkSpaceMatrix(context, record);
    const std::array<int32_t, 9> matrix = Matrix3ToFixed(conversion.matrix);
    // The curve is a member of the SDK object, so the SDK has to be started before this line.
    const Table14& encode = Sdk().*conversion.encode;
    // The vector body knows only a matrix and a table; the other modes need EncodeColor.
    if (conversion.mode == ColorSpaceMode::kPlain && SuitsVectorBody(matrix))
        MultiplyByMatrix(image.samples, image, matrix, kNoClipping, encode.data());
    else
        ForEachPixel(image,
                     [&](uint16_t* pixel) { EncodeColor(pixel, matrix, encode.data(), conversion.mode); });
}

} // namespace raw
