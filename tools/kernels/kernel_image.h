// Private: the plain pixels that the kernels work on. The kernels keep no state and run on any thread.
#pragma once

#include <cstddef>
#include <cstdint>

namespace tools {

enum class KernelKind : uint32_t { kColor = 0, kMask = 3 }; // blue, green, red; one byte

// The pixels are the caller's, top row first.
struct KernelImage {
    KernelKind kind;
    int32_t width, height;
    int32_t stride;
    uint8_t* pixels;

    int32_t PixelSize() const { return kind == KernelKind::kColor ? 3 : 1; }
    size_t RowSize() const { return static_cast<size_t>(width) * PixelSize(); }
    uint8_t* Row(int32_t y) const { return pixels + static_cast<ptrdiff_t>(y) * stride; }
};

enum class ImageCheck { kValid = 0, kBadSize = 1, kMissing = 2 };

// Kinds that it does not know pass.
inline ImageCheck CheckKernelImage(const KernelImage* image) {
    if (!image)
        return ImageCheck::kMissing;
    if (image->kind != KernelKind::kColor && image->kind != KernelKind::kMask)
        return ImageCheck::kValid;
    const bool isValid = image->width > 0 && image->height > 0 && image->pixels &&
                         image->stride >= int64_t{image->width} * image->PixelSize();
    return isValid ? ImageCheck::kValid : ImageCheck::kBadSize;
}

} // namespace tools
