// Thumbnails of an opened file. Whatever has to be developed for them is decoded in a context of its own, so
// that the host's picture and its records stay as they are.
#include "raw/core/context/restoring.h"
#include "raw/core/output/picture8.h"
#include "raw/core/thumbnails/quick_thumbnails.h"
#include "raw/decode/description.h"
#include "raw/jpeg/jpeg.h"
#include "raw/raw.h"

using namespace raw;

namespace {

using Renderer = void (*)(RawImageInfo&);

// Opens the same file bytes a second time and develops them there, so the render can use up
// samples and set defaults without touching the host's context. The thumbnail is taken over before
// the guard disposes of the second info.
void Render(const RawImageInfo& info, Renderer render, OwnedPicture8& picture) {
    const RawContext& context = *info.context;
    RawImageInfo own;
    Require(IspQueryImageInfo(context.decoder.fileData, context.decoder.fileSize, &own));
    const OnLeaving dispose([&] { ispDisposeRawImage(&own); });
    // The host's progress and abort are passed on before decoding starts, so they also apply to
    // this second decode.
    own.context->progress = context.progress;
    own.context->abort = context.abort;
    Require(IspQueryImageData(&own));
    render(own);
    picture = TakeThumbnail(own);
}

// For renderers whose output lies as the sensor does. RenderPreviewThumbnail is upright already
// and must not come through here.
void RenderUpright(const RawImageInfo& info, Renderer asSensorLies, OwnedPicture8& picture) {
    Render(info, asSensorLies, picture);
    RotateImage8(picture, info.rotation);
}

// A preview that cannot be decoded whole counts as none.
void EmbeddedOrQuick(const RawImageInfo& info, Size least, OwnedPicture8& picture) {
    const RawDecoderState& decoder = info.context->decoder;
    const std::span<const uint8_t> stream = dng::LargestJpegPreview({decoder.fileData, decoder.fileSize});
    // This refers to picture.size, which goes in as the least size and comes out as the decoded
    // one. The stored JPEG is not yet turned, so at 90 or 270 degrees a wish for 300 by 200 goes
    // in as 200 by 300.
    Size& size = picture.size = info.rotation % 180 == 0 ? least : Size{least.height, least.width};
    bool wasCut = false;
    // A failed, cut or empty decode falls back to the raw samples, and the quick thumbnail then
    // replaces whatever was left in the picture.
    if (DecodeJpegToBgr(stream.data(), stream.size(), &picture.buffer, &size.width, &size.height, &wasCut) !=
            kJpegOk ||
        wasCut || size.Whole().IsEmpty())
        return RenderUpright(info, RenderQuickThumbnail, picture);
    RotateImage8(picture, info.rotation);
}

void EmbeddedToFit(const RawImageInfo& info, Size box, OwnedPicture8& picture) {
    if (box.Whole().IsEmpty() || std::max(box.width, box.height) > UINT16_MAX)
        throw CodedError(kIspBadArgument);
    // The box is fitted twice: first to the picture's proportions, to tell the decoder how much is
    // needed, then to those of the decoded preview, which may differ.
    EmbeddedOrQuick(info, FittedInto(SizeOf(info), box), picture);
    ResampleThumbnail(picture.View(), FittedInto(picture.size, box), picture);
}

// By make(info, wanted size, picture).
template <typename Make>
int32_t Query(RawImageInfo* info, uint8_t** picture, int32_t* width, int32_t* height, Make make) {
    // Zero sizes pass here because some makers ignore the size; EmbeddedToFit refuses them itself.
    if (!ContextOf(info) || !info->context->decoder.fileData || !picture || !width || !height || *width < 0 ||
        *height < 0)
        return kIspBadArgument;
    // The new picture is built apart from the info, so on failure the previous thumbnail and the
    // host's outputs stay as they were.
    OwnedPicture8 made;
    if (const int32_t status = Guarded([&] { make(*info, Size{*width, *height}, made); }))
        return status;
    KeepThumbnail(*info, std::move(made));
    *picture = info->thumbnail;
    *width = info->thumbnailWidth;
    *height = info->thumbnailHeight;
    return kIspOk;
}

} // namespace

int32_t IspQueryThumbnail(RawImageInfo* info, uint8_t** picture, int32_t* width, int32_t* height) {
    return Query(info, picture, width, height, [](const RawImageInfo& file, Size, OwnedPicture8& made) {
        return Render(file, RenderPreviewThumbnail, made);
    });
}

int32_t IspQueryThumbnailFromRaw(RawImageInfo* info, uint8_t** picture, int32_t* width, int32_t* height) {
    return Query(info, picture, width, height, [](const RawImageInfo& file, Size, OwnedPicture8& made) {
        return RenderUpright(file, RenderThumbnail640, made);
    });
}

int32_t IspQueryEmbedThumbnail(RawImageInfo* info, uint8_t** picture, int32_t* width, int32_t* height) {
    return Query(info, picture, width, height, EmbeddedOrQuick);
}

int32_t IspQueryAccurateThumbnail(RawImageInfo* info, uint8_t** picture, int32_t* width, int32_t* height) {
    return Query(info, picture, width, height, EmbeddedToFit);
}
