// Picture files as the tests of this room use them.
#pragma once

#include "imaging/test_objects.h"
#include "platform/kernel/test_folder.h"
#include "platform/system/text.h"

#include <cstdlib>
#include <functional>

// The plug-ins are loaded at the first call and shared by all later ones; the static pointer
// unloads them when the program ends.
inline PlugTable* Plugs() {
    static const std::unique_ptr<PlugTable, void (*)(PlugTable*)> table(zelLoadFilePlugIns(PROGRAM_FOLDER),
                                                                        zelUnloadFilePlugIns);
    return table.get();
}

constexpr int32_t kEveryFormat = kImportKeepPalette | kImport8 | kImport16 | kImport24 | kImport48;

// The braces zero every field first, so whatever is not set here reaches the import as 0. Without
// a size, width and height stay 0 too.
inline ImportOptions Importing(int32_t mode, SIZE size = {}) {
    ImportOptions options{};
    options.size = sizeof(options);
    options.flags = kEveryFormat;
    options.mode = mode;
    options.width = size.cx;
    options.height = size.cy;
    options.progressEnd = 100;
    return options;
}

inline ExportOptions Exporting(int32_t format) {
    ExportOptions options{};
    options.size = sizeof(options);
    options.format = format;
    options.progressEnd = 100;
    return options;
}

// Hands back what the export answers, so a test can check for failure itself.
inline int32_t Save(ZelPicture* picture, const std::u16string& path, int32_t format) {
    ExportOptions options = Exporting(format);
    return zelExportImage(Plugs(), path.c_str(), picture, &options);
}

// An empty picture when the file cannot be read.
inline HandleGuard<ZelPicture> Load(const std::u16string& path,
                                    ImportOptions options = Importing(kImportLayers)) {
    // The answer of the import is dropped: a test sees a failure by the missing layers. The
    // options are the function's own copy, so the caller's stay as they were.
    auto picture = NewPicture();
    zelImportToPicture(Plugs(), picture, path.c_str(), &options);
    return picture;
}

using PixelAt = std::function<std::array<uint8_t, 3>(int32_t x, int32_t y)>; // blue, green, red

// A picture of one layer.
inline HandleGuard<ZelPicture> PictureOf(int32_t width, int32_t height, const PixelAt& at) {
    auto picture = NewPicture();
    auto found = Find<CPicture>(picture);
    found->width = width;
    found->height = height;
    // Rows follow each other without padding, blue first, which is why the step given below is
    // width * 3.
    std::vector<uint8_t> pixels;
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x)
            for (uint8_t sample : at(x, y))
                pixels.push_back(sample);
    // No guard holds the layer, since it is left to the picture once inserted.
    ZelLayer* layer = zelCreateLayer(0, 0, width, height, nullptr);
    zelSetLayerBits(pixels.data(), layer, 0, 0, width, height, width * 3, 0);
    zelInsertLayer(picture, layer, 1);
    return picture;
}

// Soft enough for JPEG.
inline std::array<uint8_t, 3> SoftScene(int32_t x, int32_t y) {
    // The casts wrap beyond 255 and would put a hard edge into the scene: with y = 0 blue wraps at
    // x = 512, and red wraps at y = 432. At (300, 200) the result is 200, 100, 140.
    return {static_cast<uint8_t>(x / 2 + y / 4), static_cast<uint8_t>(200 - x / 3),
            static_cast<uint8_t>(40 + y / 2)};
}

// Packed, top row first.
inline std::vector<uint8_t> LayerPixels(CLayer& layer) {
    // Bytes per row without padding, so ten 24-bit pixels take 30.
    const int32_t step = WidthOf(layer.rect) * BytesPerPixel(layer.bitsPerPixel);
    std::vector<uint8_t> pixels(static_cast<size_t>(step) * HeightOf(layer.rect));
    layer.ReadPixels(pixels.data(), layer.Bounds(), step);
    return pixels;
}

// Position 1 is where PictureOf puts its layer. A position without a layer gives an empty vector,
// but the picture itself must exist.
inline std::vector<uint8_t> LayerPixels(ZelPicture* picture, int32_t position = 1) {
    CLayer* layer = Find<CPicture>(picture)->Layer(position);
    return layer ? LayerPixels(*layer) : std::vector<uint8_t>();
}
