#include "skin/surface/images/kinds/pixel_buffer.h"

#include "skin/surface/images/images.h"

#include <cstring>

namespace {

ZelHeap heapOfNewPixels = nullptr;

} // namespace

ZelHeap Zel0SetVMMHeapHandle(ZelHeap heap) {
    return heapOfNewPixels = heap;
}

void PixelBuffer::Allocate(size_t bytes) {
    heap = heapOfNewPixels;
    block = zelHeapAlloc(heap, bytes, 0);
    size = block ? bytes : 0;
}

PixelBuffer::PixelBuffer(const PixelBuffer& other) {
    if (!other.block)
        return;
    Allocate(other.size);
    HeapLock source(other.heap, other.block);
    HeapLock own(heap, block);
    if (source && own) {
        std::memcpy(own.As<void>(), source.As<void>(), size);
        own.SetChanged();
    }
}

PixelBuffer::~PixelBuffer() {
    if (block)
        zelHeapFree(heap, block);
}

Word PixelBuffer::Handle(const Call& call) {
    switch (call.message) {
    case kPixelsLock: {
        const size_t needed = call.A(kPixelsLock);
        PixelBuffer* own = this;
        if (call.B(kPixelsLock) != kReadPixels) {
            own = Writable(call.self);
            if (own && !own->block)
                own->Allocate(needed);
        }
        if (!own || !own->block || own->size < needed)
            return 0;
        return call.Answer(kPixelsLock, static_cast<uint8_t*>(zelHeapLock(own->heap, own->block, 0)));
    }
    case kPixelsUnlock:
        if (block)
            zelHeapUnlock(heap, block, call.B(kPixelsUnlock) != kReadPixels);
        return 1;
    }
    return call.Base();
}

void CopyRows(uint8_t* target, ptrdiff_t stride, const void* source, ptrdiff_t sourceStride, int32_t rowBytes,
              int32_t rows) {
    if (!sourceStride)
        sourceStride = stride;
    const auto* from = static_cast<const uint8_t*>(source);
    for (int32_t y = 0; y < rows; y++)
        std::memcpy(target + y * stride, from + y * sourceStride, rowBytes);
}
