/*
 * Lays out the pyramids of one tile and fills samples outside a valid region by reflection. The
 * PyramidSet constructor limits the context to what the picture offers, Build allocates the levels
 * of a channel and sets the detail planes into the low-pass buffers, and Place then gives the
 * planes their position and final size. Place relies on the margins and valid sizes that Build
 * stored, so it has to come second.
 */
#include "denoise/image/planes.h"

#include <cstring>

namespace denoise {

namespace {

// The position that `index` is reflected to within 0..count - 1.
int Reflected(int index, int count) {
    // With one sample the period below would be 0, and the remainder undefined.
    if (count == 1)
        return 0;
    // The edge sample isn't repeated: for a count of 4 the period is 6, so -1 goes to 1, 4 to 2
    // and 6 to 0.
    const int period = 2 * (count - 1);
    index %= period;
    if (index < 0)
        index += period;
    return index < count ? index : period - index;
}

template <class Sample>
void MirrorExtendSamples(const Plane& plane, const Rect& inside) {
    const int columns = inside.right - inside.left, rows = inside.bottom - inside.top;
    if (columns < 1 || rows < 1)
        return;
    for (int y = inside.top; y < inside.bottom; ++y) {
        Sample* row = plane.Row<Sample>(y);
        for (int x = 0; x < inside.left; ++x)
            row[x] = row[inside.left + Reflected(x - inside.left, columns)];
        for (int x = inside.right; x < plane.width; ++x)
            row[x] = row[inside.left + Reflected(x - inside.left, columns)];
    }
    // Whole rows are copied once their sides are filled, which also fills the corners.
    const auto copyRow = [&](int y) {
        memcpy(plane.Row<Sample>(y), plane.Row<Sample>(inside.top + Reflected(y - inside.top, rows)),
               plane.width * sizeof(Sample));
    };
    for (int y = 0; y < inside.top; ++y)
        copyRow(y);
    for (int y = inside.bottom; y < plane.height; ++y)
        copyRow(y);
}

SampleType SignedType(SampleType type) {
    return type == SampleType::kU8 ? SampleType::kS8 : SampleType::kS16;
}

Margins Largest(const Margins& a, const Margins& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom)};
}

} // namespace

void MirrorExtend(const Plane& plane, const Rect& inside) {
    // Samples are only moved, so signed planes can go through the unsigned type of the same size.
    if (BytesPerSample(plane.type) == 1)
        MirrorExtendSamples<uint8_t>(plane, inside);
    else
        MirrorExtendSamples<uint16_t>(plane, inside);
}

PyramidSet::PyramidSet(DenoisePool* pool, const ImageView& image, SampleType type, const Rect& tile,
                       int context, int detail, LevelCounts levels) {
    // The context ends with the picture, unless the tile itself reaches beyond it.
    const auto available = [context](int distance) {
        // With a context of 32, a tile 8 samples from the border gets a margin of 8, and one that
        // touches it gets 0. A negative distance gets the full 32, to be filled by reflection.
        return distance < 0 ? context : std::min(context, distance);
    };
    const Margins margins = {available(tile.left), available(tile.top), available(image.width - tile.right),
                             available(image.height - tile.bottom)};
    const Size size = {tile.right - tile.left, tile.bottom - tile.top};
    for (int c = 0; c < 3; ++c) {
        const int dx = c == 0 ? 1 : image.format->ColumnsPerChroma();
        const int dy = c == 0 ? 1 : image.format->RowsPerChroma();
        channels[c].levels = levels.Of(c);
        Build(pool, channels[c], type, {size.width / dx, size.height / dy},
              {image.width / dx, image.height / dy},
              {margins.left / dx, margins.top / dy, margins.right / dx, margins.bottom / dy},
              SameMargins(detail));
    }
    Place(tile, {image.width, image.height});
}

void PyramidSet::Build(DenoisePool* pool, ChannelPyramid& channel, SampleType type, Size size, Size valid,
                       Margins context, Margins detail) {
    const int sampleBytes = BytesPerSample(type);
    for (int i = 0; i < channel.levels; ++i) {
        // Halving may shrink the context below what the detail needs. Raising it here also keeps
        // the detail plane's offset below from becoming negative.
        context = Largest(context, detail);
        Plane& plane = channel.lowPass[i];
        plane.type = type;
        plane.margins = context;
        plane.width = size.width + context.left + context.right;
        plane.height = size.height + context.top + context.bottom;
        // The stride counts samples, not bytes as in an ImageView, hence the factor sampleBytes in
        // the buffer size.
        plane.stride = static_cast<int>(RoundUp16(plane.width));
        plane.validWidth = valid.width;
        plane.validHeight = valid.height;
        channel.buffers[i] = PoolArray<uint8_t>(pool, size_t(plane.stride) * plane.height * sampleBytes);
        plane.data = channel.buffers[i].get();

        channel.detail[i] = plane;
        channel.detail[i].type = SignedType(type);
        channel.detail[i].margins = detail;
        // Both planes' inner regions start at the same sample. With margins of 32 and 4 and a
        // stride of 320, the detail starts 28 + 28 * 320 = 8988 samples into the buffer.
        channel.detail[i].data +=
            (context.left - detail.left + intptr_t(context.top - detail.top) * plane.stride) * sampleBytes;

        context = {context.left / 2, context.top / 2, (context.right + 1) / 2, (context.bottom + 1) / 2};
        size = {(size.width + 1) / 2, (size.height + 1) / 2};
        valid = {(valid.width + 1) / 2, (valid.height + 1) / 2};
    }
}

void PyramidSet::Place(const Rect& tile, Size image) {
    for (ChannelPyramid& channel : channels) {
        // Recovers the chroma scale from the sizes, 1920 / 960 = 2. The divisor is set by Build,
        // so a channel needs at least one level.
        const int dx = image.width / channel.lowPass[0].validWidth;
        const int dy = image.height / channel.lowPass[0].validHeight;
        const int width = (tile.right - tile.left) / dx, height = (tile.bottom - tile.top) / dy;
        for (int i = 0; i < channel.levels; ++i) {
            for (Plane* plane : {&channel.lowPass[i], &channel.detail[i]}) {
                plane->windowX = tile.left / dx >> i;
                plane->windowY = tile.top / dy >> i;
                // At the picture's right and bottom border the inner region ends with the picture.
                const int innerWidth = std::min(width >> i, plane->validWidth - plane->windowX);
                // For example, a tile of 256 rows starting at 896 in a picture of 1080 keeps 184
                // rows at level 0 and min(128, 540 - 448) = 92 at level 1.
                const int innerHeight = std::min(height >> i, plane->validHeight - plane->windowY);
                // Only the used size shrinks; data and stride stay as allocated, so rows keep
                // their place.
                plane->width = innerWidth + plane->margins.left + plane->margins.right;
                plane->height = innerHeight + plane->margins.top + plane->margins.bottom;
            }
        }
    }
}

} // namespace denoise
