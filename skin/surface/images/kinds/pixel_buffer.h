// Private: the memory of an image's pixels, shared by its copies until one of them is written.
#pragma once

#include "outside/zelsys/zelsys.h"
#include "skin/engine/messages.h"

struct PixelBuffer : ZelClass<PixelBuffer, kClassPixelBuffer> {
    static constexpr bool kCopiesShare = true;

    ZelHeap heap = nullptr;
    HANDLE block = nullptr;
    size_t size = 0; // that of the first lock for writing; a block never grows

    PixelBuffer() = default;
    PixelBuffer(const PixelBuffer& other);
    ~PixelBuffer();

    Word Handle(const Call& call);

private:
    void Allocate(size_t bytes);
};

// Locks a buffer, making it when there is none yet.
inline uint8_t* LockPixels(OwnObject& buffer, size_t bytes, int32_t access) {
    if (!buffer)
        buffer = ObjectRef::New(kClassPixelBuffer);
    return Send(buffer, kPixelsLock, bytes, access);
}

// Copies rows of pixels into a locked buffer. A source stride of 0 is that of the buffer.
void CopyRows(uint8_t* target, ptrdiff_t stride, const void* source, ptrdiff_t sourceStride, int32_t rowBytes,
              int32_t rows);
