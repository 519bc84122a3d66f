// Layers, pictures and views as the tests of this room use them.
#pragma once

#include "imaging/document/picture.h"

#include <random>
#include <string>

// Ends what a call made.
template <class Kind>
class HandleGuard {
public:
    // Takes the handle over: from here on the guard destroys it unless Release is called.
    explicit HandleGuard(Kind* handle) : handle_(handle) {}
    // The other guard is left with null, so only one of them destroys the object. Declaring this
    // also takes copying away, which would otherwise destroy it twice.
    HandleGuard(HandleGuard&& other) noexcept : handle_(std::exchange(other.handle_, nullptr)) {}
    ~HandleGuard() { DestroyObject(handle_); }
    // Lets a guard stand where a call wants the bare handle. The guard keeps the object, so the
    // pointer must not be used after the guard has ended.
    operator Kind*() const { return handle_; }
    Kind* Get() const { return handle_; }
    Kind* Release() { return std::exchange(handle_, nullptr); }

private:
    Kind* handle_;
};

// Creation takes no depth, so it is set as a property afterwards, when the guard already holds the
// layer.
inline HandleGuard<ZelLayer> NewLayer(int32_t width, int32_t height, int32_t bitsPerPixel = kPixel24) {
    HandleGuard layer(zelCreateLayer(0, 0, width, height, nullptr));
    zelSetLayerProperty(layer, kLayerBitsPerPixel, &bitsPerPixel, sizeof(bitsPerPixel), 0);
    return layer;
}

inline HandleGuard<ZelPicture> NewPicture() {
    return HandleGuard(zelCreatePicture(nullptr));
}

using Bytes = std::vector<uint8_t>;

// A layer of noise at a place, with blocks of an odd size so that they meet nowhere.
inline CLayer& NoiseLayer(const RECT& rect, int32_t bitsPerPixel, int32_t blockSize, uint32_t seed) {
    // Released from its owner: the test has to give the layer to a picture or a guard, or destroy
    // it.
    CLayer* layer = CLayer::Make(rect).release();
    layer->bitsPerPixel = bitsPerPixel;
    layer->blockWidth = layer->blockHeight = blockSize;
    // The standard fixes the sequence of this generator, so a seed gives the same noise
    // everywhere.
    std::mt19937 random(seed);
    const int32_t step = WidthOf(rect) * BytesPerPixel(bitsPerPixel);
    Bytes noise(static_cast<size_t>(step) * HeightOf(rect));
    for (uint8_t& byte : noise) {
        // One draw decides each byte. In an 8-bit layer bit 8 chooses the low byte as it is, and
        // otherwise bit 9 chooses between 255 and 0: 298 gives 42, 512 gives 255 and 0 gives 0.
        // About half of the bytes are thus extremes.
        const auto value = random();
        // Masks need their extremes.
        byte = bitsPerPixel != kPixel8 || value & 256 ? value & 255 : value & 512 ? 255 : 0;
    }
    layer->WritePixels(noise.data(), layer->Bounds(), step);
    return *layer;
}

// Goes through ReadStoredPixels, which works on a const layer, where LayerPixels in the file
// helpers uses ReadPixels.
inline Bytes StoredPixels(const CLayer& layer) {
    const int32_t step = WidthOf(layer.rect) * BytesPerPixel(layer.bitsPerPixel);
    Bytes pixels(static_cast<size_t>(step) * HeightOf(layer.rect));
    layer.ReadStoredPixels(pixels.data(), layer.Bounds(), step);
    return pixels;
}

// Writes down what a picture tells its views.
class NoticeLog : public CPictureView {
public:
    // Codes from 1000 on are taken to carry a rectangle; for smaller ones the data is not touched.
    // A notice is logged as 1001(0,0,5,5) with a space after it.
    void Notify(int32_t code, const void* data) override {
        if (code < 1000)
            return;
        const RECT& rect = *static_cast<const RECT*>(data);
        log += std::to_string(code) + "(" + std::to_string(rect.left) + "," + std::to_string(rect.top) + "," +
               std::to_string(rect.right) + "," + std::to_string(rect.bottom) + ") ";
    }
    void InsertVisibility(int32_t position) override { log += "+" + std::to_string(position) + " "; }
    void RemoveVisibility(int32_t position) override { log += "-" + std::to_string(position) + " "; }
    void LeavePicture() override { log += "left "; }

    // Empties the log too, so the next check sees only what came after this one.
    std::string Take() { return std::exchange(log, {}); }
    std::string log;
};
