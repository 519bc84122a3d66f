// Layers, pictures and views as the tests of this room use them.
#pragma once

#include "imaging/picture.h"

#include <string>

// Ends what a call made.
class HandleGuard {
public:
    explicit HandleGuard(HANDLE handle) : handle_(handle) {}
    HandleGuard(HandleGuard&& other) noexcept : handle_(std::exchange(other.handle_, nullptr)) {}
    ~HandleGuard() { DestroyObject(handle_); }
    operator HANDLE() const { return handle_; }

private:
    HANDLE handle_;
};

inline HandleGuard NewLayer(int32_t width, int32_t height, int32_t bitsPerPixel = kPixel24) {
    HandleGuard layer(zelCreateLayer(0, 0, width, height, nullptr));
    zelSetLayerProperty(layer, kLayerBitsPerPixel, &bitsPerPixel, sizeof(bitsPerPixel), 0);
    return layer;
}

inline HandleGuard NewPicture() {
    return HandleGuard(zelCreatePicture(nullptr));
}

// Writes down what a picture tells its views.
class NoticeLog : public CPictureView {
public:
    void Notify(int32_t code, const void* data) override {
        const RECT& rect = *static_cast<const RECT*>(data);
        if (code >= 1000)
            log += std::to_string(code) + "(" + std::to_string(rect.left) + "," + std::to_string(rect.top) +
                   "," + std::to_string(rect.right) + "," + std::to_string(rect.bottom) + ") ";
    }
    void InsertVisibility(int32_t position) override { log += "+" + std::to_string(position) + " "; }
    void RemoveVisibility(int32_t position) override { log += "-" + std::to_string(position) + " "; }
    void LeavePicture() override { log += "left "; }

    std::string Take() { return std::exchange(log, {}); }
    std::string log;
};
