// Layered files of both versions.
#include "codec/bytes.h"
#include "codec/plugins/test_lmd1.h"
#include "codec/test_pictures.h"
#include "codec/text_layer_record.h"
#include "outside/zelsys/zelsys.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

struct Layer {
    RowFormat rows{};
    std::vector<uint8_t> planes; // colour planes, then the mask when it has one
    bool flag2 = false;
    const TextLayerRecord* text = nullptr;
};

// Pixel bytes follow from index and seed, so a mix-up of layers with different seeds shows. With
// seed 4, byte 26 is 26 * 7 / 5 + 26 / 13 * 4 = 36 + 8 = 44. The seed also sets visible (odd seeds
// show) and opacity (255 - 4 = 251).
Layer MakeLayer(RECT rect, const char16_t* name, int colorPlanes, bool hasMask, int seed) {
    Layer layer;
    layer.rows.size = sizeof(RowFormat);
    layer.rows.kind = kLayerPlain;
    layer.rows.planeCount = colorPlanes + hasMask;
    layer.rows.hasMask = hasMask;
    layer.rows.rect = rect;
    layer.rows.visible = seed % 2;
    layer.rows.opacity = 255 - seed;
    std::copy_n(name, std::char_traits<char16_t>::length(name) + 1, layer.rows.name);
    const int count = (rect.right - rect.left) * (rect.bottom - rect.top) * layer.rows.planeCount;
    for (int i = 0; i < count; i++)
        layer.planes.push_back(static_cast<uint8_t>(i * 7 / 5 + i / 13 * seed));
    return layer;
}

// The mask travels as the last plane, like a colour, so one row writer serves both layers and the
// composite.
Picture AsPicture(const Layer& layer) {
    Picture picture;
    picture.width = layer.rows.rect.right - layer.rows.rect.left;
    picture.height = layer.rows.rect.bottom - layer.rows.rect.top;
    picture.bits = 8;
    picture.planes = layer.rows.planeCount;
    picture.pixels = layer.planes;
    return picture;
}

// Makes a composite whose neighbouring bytes differ, so that shifted rows show up in an exact
// comparison. At 16 bits both bytes of a sample get values of their own.
Picture MakePlanar(int width, int height, int colorModel, int bits) {
    Picture picture;
    picture.width = width;
    picture.height = height;
    picture.colorModel = colorModel;
    picture.bits = bits;
    picture.planes = colorModel == kColorGrey ? 1 : 3;
    const size_t bytes = picture.RowBytes() * height * picture.planes;
    for (size_t i = 0; i < bytes; i++)
        picture.pixels.push_back(static_cast<uint8_t>(i * 11 + i / 29));
    return picture;
}

// Makes the calls in the writer's order: create the image, then for each layer step, create, add
// items, start and write rows, and last the composite. The first error stops further rows and is
// returned. The tests compare exactly after quality 100 and allow a tolerance after 95.
int WriteLayered(ZelIOStream& stream, const Picture& composite, const std::vector<Layer>& layers,
                 int quality) {
    const JpegSaveOptions options{0, quality};
    ImageCreateInfo create = CreateInfoOf(composite, kFormatLmd, &options);
    // The number of layers has to be announced at creation; RefusesWhatItCannotStore expects a
    // layer beyond it to be refused.
    create.layerCount = static_cast<int32_t>(layers.size());
    WriteLayout layout{};
    layout.size = sizeof layout;
    int32_t error = 0;
    ZelIOImage* image = zelIOCreateImage(nullptr, &stream, &create, &layout, &error);
    if (!image)
        return error;
    const int32_t dpi = 254;
    zelIOAddImageInfo(image, kItemXResolution, &dpi, 4);
    for (size_t i = 0; i < layers.size() && error == 0; i++) {
        const Layer& layer = layers[i];
        // The new image already stands at its first layer, so stepping before it would skip one.
        if (i > 0)
            error = zelIONextLayer(image);
        if (error == 0)
            error = zelIOCreateLayer(image, &layer.rows, &layout);
        const int32_t flag2 = layer.flag2;
        zelIOAddLayerInfo(image, kItemLayerFlag2, &flag2, 4);
        if (layer.text)
            zelIOAddLayerInfo(image, kItemLayerText, layer.text, sizeof *layer.text);
        if (error == 0)
            error = zelIOStartWriteLayer(image);
        if (error == 0)
            error = WriteRowsOf(image, AsPicture(layer), layout.rowOrder, 5);
    }
    if (error == 0)
        error = zelIOStartWriteImage(image);
    if (error == 0)
        error = WriteRowsOf(image, composite, layout.rowOrder, 5);
    zelIOCloseImage(image);
    return error;
}

// The flags start at -1 so that an item which was never reported differs from one reported as 0.
struct LayerItems {
    int32_t flag0 = -1, flag2 = -1;
    TextLayerRecord text{};
    std::u16string words;
};

// Gets the items of a layer from zelIOEnumLayerInfo; user points to the LayerItems to fill. The
// data has to be copied here, because LmdReader passes addresses of its local variables.
void TakeItem(int32_t id, int32_t size, const void* data, void* user) {
    auto& items = *static_cast<LayerItems*>(user);
    if (id == kItemLayerFlag0)
        std::memcpy(&items.flag0, data, 4);
    else if (id == kItemLayerFlag2)
        std::memcpy(&items.flag2, data, 4);
    else if (id == kItemLayerText && size == sizeof items.text) {
        std::memcpy(&items.text, data, size);
        // The words are copied now, since the reader frees their heap block right after the
        // callback. The handle left in items.text is dead from then on.
        items.words = static_cast<const char16_t*>(zelHeapLock(nullptr, items.text.text, 0));
    }
}

struct ReadLayer {
    Picture picture;
    LayerItems items;
};

// Reads the layers in file order through one open image: step on (except for the first), start,
// enumerate items, read rows. When the image cannot be opened the loop does not run, and error
// holds the reason from zelIOOpenImage.
std::vector<ReadLayer> ReadLayers(ZelIOStream& stream, int* error) {
    ImageInfo info{};
    info.size = sizeof info;
    std::vector<ReadLayer> layers;
    ZelIOImage* image = zelIOOpenImage(nullptr, &stream, &info, kFormatAny, error);
    for (int i = 0; image && i < info.layerCount; i++) {
        if (i > 0)
            *error = zelIONextLayer(image);
        ReadLayer layer;
        layer.picture.info = info;
        layer.picture.rows.size = sizeof(RowFormat);
        if (*error == 0)
            *error = zelIOStartReadLayer(image, &layer.picture.rows);
        if (*error != 0)
            break;
        zelIOEnumLayerInfo(image, TakeItem, &layer.items);
        if (!ReadRowsOf(image, layer.picture))
            *error = layer.picture.error;
        layers.push_back(std::move(layer));
    }
    zelIOCloseImage(image);
    return layers;
}

// Covers a layer without a mask, one that reaches past the canvas on the left and below, and a
// text layer with an empty name.
TEST(Lmd, LayersComeBackAsTheyWere) {
    HeapBlock words(32);
    // Seven units and the closing zero make 8 * 2 = 16 bytes; textLength below leaves out the
    // zero.
    std::memcpy(words.As<char16_t>(), u"Fjäll\rθ", 16);
    TextLayerRecord text{};
    text.font.lfHeight = -30;
    text.font.lfItalic = 1;
    std::copy_n(u"DejaVu Sans Ünïcode", 20, text.font.lfFaceName);
    text.text = words.Handle();
    text.textLength = 7;
    text.color = 0x112233;
    text.size = 30;
    text.alignment = 2;
    text.wraps = 1;
    text.wrapWidth = 400;
    text.hasShadow = 1;
    text.shadowX = -3;
    text.shadowOpacity = 50;
    text.reserved3[5] = 77;

    std::vector<Layer> layers = {MakeLayer({0, 0, 40, 30}, u"Background", 3, false, 1),
                                 MakeLayer({-5, 3, 18, 33}, u"Übermalt 山", 3, true, 4),
                                 MakeLayer({10, 10, 17, 13}, u"", 3, true, 5)};
    layers[2].text = &text;
    layers[2].flag2 = true;
    const Picture composite = MakePlanar(40, 30, kColorPlanar, 8);
    BytesStream stream;
    ASSERT_EQ(WriteLayered(stream, composite, layers, 100), 0);

    const Picture flat = ReadPicture(nullptr, stream);
    ASSERT_EQ(flat.error, 0);
    EXPECT_EQ(flat.info.layerCount, 3);
    EXPECT_EQ(flat.pixels, composite.pixels);

    int error = 0;
    const std::vector<ReadLayer> back = ReadLayers(stream, &error);
    ASSERT_EQ(error, 0);
    ASSERT_EQ(back.size(), 3u);
    for (size_t i = 0; i < back.size(); i++) {
        SCOPED_TRACE(i);
        const RowFormat& was = layers[i].rows;
        const RowFormat& is = back[i].picture.rows;
        EXPECT_EQ(std::memcmp(&is.rect, &was.rect, sizeof(RECT)), 0);
        EXPECT_EQ(std::u16string(is.name), was.name);
        EXPECT_EQ(is.visible, was.visible);
        // The file stores percent, so a step is 2.55 and the value moves a little: 251 is about 98
        // percent, which reads back as (98 * 255 + 50) / 100 = 250.
        EXPECT_NEAR(is.opacity, was.opacity, 2);
        EXPECT_EQ(is.hasMask, 1); // every layer gets one
        std::vector<uint8_t> planes = layers[i].planes;
        // The missing mask comes back as full cover: the 40 by 30 layer has 3600 colour bytes and
        // gains 1200 bytes of 255.
        if (!was.hasMask)
            planes.insert(planes.end(), planes.size() / 3, 255);
        EXPECT_EQ(back[i].picture.pixels, planes);
        EXPECT_EQ(back[i].items.flag0, 0);
        EXPECT_EQ(back[i].items.flag2, layers[i].flag2);
        EXPECT_EQ(is.kind, layers[i].text ? kLayerText : kLayerPlain);
    }
    TextLayerRecord read = back[2].items.text;
    EXPECT_EQ(back[2].items.words, u"Fjäll\rθ");
    // The reader puts the words into a heap block of its own, so the handles differ. With the old
    // handle in place the comparison covers the remaining fields.
    read.text = text.text;
    EXPECT_EQ(std::memcmp(&read, &text, sizeof text), 0);
}

// Different sizes give 256, more than two bytes can differ, so a tolerance check fails then.
int LargestDifference(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    int largest = a.size() == b.size() ? 0 : 256;
    for (size_t i = 0; i < a.size() && largest < 256; i++)
        largest = std::max(largest, std::abs(a[i] - b[i]));
    return largest;
}

TEST(Lmd, LayersStoredAsJpeg) {
    Picture smooth = MakePlanar(64, 48, kColorPlanar, 8);
    // A gentle slope suits JPEG: row times 3 plus plane times 20. The highest value is 47 * 3 + 2
    // * 20 = 181, so nothing wraps round and makes a hard edge.
    for (size_t i = 0; i < smooth.pixels.size(); i++)
        smooth.pixels[i] = static_cast<uint8_t>(i / 64 % 48 * 3 + i / 3072 * 20);
    Layer layer = MakeLayer({0, 0, 64, 48}, u"a", 3, true, 1);
    // Replaces the three colour planes; the 3072 mask bytes behind them keep the rough pattern
    // from MakeLayer.
    std::copy(smooth.pixels.begin(), smooth.pixels.end(), layer.planes.begin());
    BytesStream stream;
    ASSERT_EQ(WriteLayered(stream, smooth, {layer}, 95), 0);
    const Picture flat = ReadPicture(nullptr, stream);
    ASSERT_EQ(flat.error, 0);
    EXPECT_LT(LargestDifference(flat.pixels, smooth.pixels), 8);
    int error = 0;
    std::vector<ReadLayer> back = ReadLayers(stream, &error);
    ASSERT_EQ(error, 0);
    std::vector<uint8_t>& planes = back[0].picture.pixels;
    // The mask must be exact even at quality 95. It starts after three planes of 64 * 48 = 3072
    // bytes.
    EXPECT_TRUE(std::equal(planes.begin() + 3 * 3072, planes.end(), layer.planes.begin() + 3 * 3072));
    planes.resize(3 * 3072);
    EXPECT_LT(LargestDifference(planes, smooth.pixels), 8);
}

TEST(Lmd, PicturesWithoutLayers) {
    for (const auto& [colorModel, bits] :
         {std::pair{kColorGrey, 8}, {kColorGrey, 16}, {kColorPlanar, 8}, {kColorPlanar, 16}}) {
        SCOPED_TRACE(bits * colorModel);
        // A row of 37 pixels takes 37 or 111 bytes in an 8-bit or 24-bit BMP, neither a multiple
        // of four, so a mistake with row padding would show.
        const Picture picture = MakePlanar(37, 50, colorModel, bits);
        BytesStream stream;
        ASSERT_EQ(WriteLayered(stream, picture, {}, 100), 0);
        const Picture back = ReadPicture(nullptr, stream);
        ASSERT_EQ(back.error, 0);
        EXPECT_EQ(back.info.colorModel, colorModel);
        EXPECT_EQ(back.info.bits, bits);
        EXPECT_EQ(back.pixels, picture.pixels);
    }
}

TEST(Lmd, RefusesWhatItCannotStore) {
    const Picture composite = MakePlanar(20, 20, kColorPlanar, 8);
    const Layer layer = MakeLayer({0, 0, 20, 20}, u"a", 3, true, 1);
    BytesStream whole;
    ASSERT_EQ(WriteLayered(whole, composite, {layer, layer}, 100), 0);
    for (int missing : {1, 700, 1500, 3000}) {
        BytesStream full;
        // The stream takes that many bytes less than the finished file needs, so space runs out at
        // different distances from the end, and the error must reach the caller.
        full.capacity = static_cast<int64_t>(whole.bytes.size()) - missing;
        EXPECT_LT(WriteLayered(full, composite, {layer, layer}, 100), 0) << missing;
    }

    // More layers than were announced.
    const ImageCreateInfo create = CreateInfoOf(composite, kFormatLmd);
    WriteLayout layout{};
    layout.size = sizeof layout;
    BytesStream stream;
    ZelIOImage* image = zelIOCreateImage(nullptr, &stream, &create, &layout, nullptr);
    ASSERT_TRUE(image);
    EXPECT_EQ(zelIOCreateLayer(image, &layer.rows, &layout), kErrorUnsupported);
    zelIOCloseImage(image);
}

TEST(Lmd, DamagedFiles) {
    const Picture composite = MakePlanar(20, 20, kColorPlanar, 8);
    BytesStream whole;
    ASSERT_EQ(WriteLayered(whole, composite, {MakeLayer({0, 0, 20, 20}, u"a", 3, true, 1)}, 100), 0);
    // The places follow LmdHeader::Read and LmdLayer::Read. The layer count starts at 28 and the
    // depth at 16; in the first table entry, which begins at 48, the image offset starts at 28 and
    // the mask offset at 32. Three bytes on is the top byte of a little-endian number.
    const struct {
        const char* name;
        size_t at;
    } cases[] = {{"layer count", 31}, {"depth", 17}, {"image offset", 48 + 31}, {"mask offset", 48 + 35}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        BytesStream damaged(whole.bytes);
        // In a top byte this gives a number above two thousand million, far past the end of the
        // file; in the depth it turns 24 into 32536.
        damaged.bytes[c.at] = 0x7F;
        int error = 0;
        ReadLayers(damaged, &error);
        EXPECT_EQ(error, kErrorUnsupported);
    }
    // A mask that is smaller than its layer covers the rest.
    BytesStream small(whole.bytes);
    // The mask's BMP file begins behind the 16-byte head of its block.
    const size_t mask = LoadAs<uint32_t>(&small.bytes[48 + 32]) + 16;
    small.bytes[mask + 18] = 4; // width of the BMP file
    int error = 0;
    const std::vector<ReadLayer> layers = ReadLayers(small, &error);
    ASSERT_EQ(error, 0);
    // Plane 3 is the mask, and column 10 lies to the right of its four remaining columns.
    EXPECT_EQ(layers[0].picture.pixels[3 * 400 + 10], 255);
}

// ---- Version 1.0

TEST(Lmd1, LayersAndMasks) {
    for (int depth : {8, 24}) {
        SCOPED_TRACE(depth);
        BytesStream stream(MakeLmd1(depth), u"old.lmd");
        int error = 0;
        const std::vector<ReadLayer> layers = ReadLayers(stream, &error);
        ASSERT_EQ(error, 0);
        ASSERT_EQ(layers.size(), 2u);
        const RowFormat& rows = layers[0].picture.rows;
        EXPECT_EQ(rows.rect.left, 2);
        EXPECT_EQ(rows.rect.top, 5);
        EXPECT_EQ(rows.opacity, 128);
        EXPECT_EQ(std::u16string(rows.name), u"Old");
        // Depth 8 checks the layer with a mask and depth 24 the one without. A stored triple 1, 2,
        // 3 becomes blue 1, green 2 and red 3.
        if (depth == 8)
            EXPECT_THAT(layers[0].picture.pixels, ElementsAre(5, 6, 7, 1, 2, 3, /* mask */ 3, 4, 8, 9, 9, 1));
        else
            EXPECT_THAT(layers[1].picture.pixels,
                        ElementsAre(15, 18, 21, 3, 6, 9, /* green */ 14, 17, 20, 2, 5, 8,
                                    /* blue */ 13, 16, 19, 1, 4, 7));
        EXPECT_EQ(ReadPicture(nullptr, stream).error, kErrorUnsupported);
    }
}

} // namespace
