// Private: the base of all images. It keeps their size and the rectangle that shows of them.
#pragma once

#include "platform/numbers.h"
#include "skin/engine/messages.h"

struct SkinImage : ZelClass<SkinImage, kClassImage> {
    SIZE size = {};
    RECT visible = {0, 0, -1, -1}; // all of it, while right or bottom lie before left or top
    bool isColor = false;
    bool isPremultiplied = false; // the colours are multiplied by the alpha of their canvas

    Word Handle(const Call& call);

private:
    bool LockVisible(const PixelAccess* access);
};

// Rows of colour are padded to 4 bytes.
constexpr int32_t RowBytes(int32_t width, bool isColor) {
    return isColor ? RowStride(width) : width;
}

// How an image of one value looks.
constexpr RunKind KindOfValue(uint32_t value, bool isColor) {
    if (isColor || (value != 0 && value != 255))
        return RunKind::kConstant;
    return value == 255 ? RunKind::kOpaque : RunKind::kTransparent;
}

// Into the range of a period.
constexpr int32_t Wrapped(int32_t at, int32_t period) {
    if (period <= 0)
        return at;
    const int32_t rest = at % period;
    return rest < 0 ? rest + period : rest;
}

inline SIZE SizeOfImage(ZelObject image) {
    SIZE size = {};
    Send(image, kImageGetSize, 0, &size);
    return size;
}

// ---- Runs within a rectangle, outside of which there is nothing

constexpr bool IsCut(const RECT& shown) {
    return shown.right >= shown.left && shown.bottom >= shown.top;
}

// `run` answers the kind and writes the length as if nothing was cut.
template <class Run>
RunKind CutRun(const RECT& shown, POINT point, int32_t* length, Run run) {
    if (!IsCut(shown))
        return run(length);
    if (Contains(shown, point)) {
        const RunKind kind = run(length);
        if (*length > shown.right - point.x)
            *length = shown.right - point.x;
        return kind;
    }
    const bool isBefore = point.y >= shown.top && point.y < shown.bottom && point.x < shown.left;
    *length = isBefore ? shown.left - point.x : kEndlessCutRun;
    return RunKind::kTransparent;
}

// `rows` answers like kImageRows; it may change the point.
template <class Rows>
bool CutRows(const RECT& shown, const RunQuery& query, Rows rows) {
    if (!IsCut(shown))
        return rows();
    const POINT point = *query.point;
    if (Contains(shown, point)) {
        const bool answer = rows();
        if (query.out->rows > shown.bottom - point.y)
            query.out->rows = shown.bottom - point.y;
        return answer;
    }
    const bool isAbove = point.y < shown.top && point.x < shown.right && point.x + query.width > shown.left;
    query.out->rows = isAbove ? shown.top - point.y : kEndlessCutRun;
    return true;
}

// ---- Locking from C++

// The pixels of an image from a point on, until the end of the scope.
class ImageLock {
public:
    ImageLock(ZelObject image, int32_t access, POINT point = {}) : image_(image) {
        PixelAccess request = {&span_, &point, &extra_, access};
        isLocked_ = Send(image, kImageLock, 0, &request);
    }
    ImageLock(const ImageLock&) = delete;
    ~ImageLock() {
        if (isLocked_)
            Send(image_, kImageUnlock, 0, &extra_);
    }
    explicit operator bool() const { return isLocked_ && span_.pixels; }
    const PixelSpan* operator->() const { return &span_; }

private:
    ZelObject image_;
    PixelSpan span_ = {};
    SpanExtra extra_ = {};
    bool isLocked_ = false;
};
