// Private: views of the caller's pixels and of their Y, Cb, Cr copy, and boxes and rings in them.
#pragma once

#include "tools/redeye/base/colors.h"
#include "tools/redeye/redeye.h"

namespace redeye {

// All four sides lie inside.
struct Box {
    int left, top, right, bottom;

    int Width() const { return right - left + 1; }
    int Height() const { return bottom - top + 1; }
    // Each side is limited by itself, since two negative ones would multiply to a positive area.
    // Within gives such a box, with right below left, for boxes that do not meet.
    int Area() const { return std::max(Width(), 0) * std::max(Height(), 0); }
    int CenterX() const { return (left + right) >> 1; }
    int CenterY() const { return (top + bottom) >> 1; }
    bool Holds(int x, int y) const { return x >= left && x <= right && y >= top && y <= bottom; }
    Box Within(const Box& other) const {
        return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                std::min(bottom, other.bottom)};
    }
    // The smallest box around both, including whatever lies between them.
    Box With(const Box& other) const {
        return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                std::max(bottom, other.bottom)};
    }
    Box Grown(int by) const { return {left - by, top - by, right + by, bottom + by}; }
    // Two opposite corners are enough, as the sides are parallel to the axes.
    bool Encloses(const Box& other) const {
        return Holds(other.left, other.top) && Holds(other.right, other.bottom);
    }

    static Box Around(int x, int y, int half) { return {x - half, y - half, x + half, y + half}; }
};

template <class Visit>
void ForBox(const Box& box, Visit visit) {
    for (int y = box.top; y <= box.bottom; ++y)
        for (int x = box.left; x <= box.right; ++x)
            visit(x, y);
}

template <class Visit>
void ForRing(const Box& outer, const Box& inner, Visit visit) {
    // The inner box may reach beyond the outer one. CountInRing relies on that near a border,
    // where only the outer box is clipped.
    ForBox(outer, [&](int x, int y) {
        if (!inner.Holds(x, y))
            visit(x, y);
    });
}

// Rows of three bytes a pixel.
struct Rows {
    uint8_t* first;
    int width, height;
    // In bytes from one row to the next, so rows may be padded. Its type also makes the offset in
    // Bytes wider than int on 64-bit platforms.
    ptrdiff_t stride;

    uint8_t* Bytes(int x, int y) const { return first + stride * y + 3 * x; }
    Box Bounds() const { return {0, 0, width - 1, height - 1}; }
    // Clipped to the picture, and empty when the square lies wholly outside it.
    Box Around(int x, int y, int half) const { return Box::Around(x, y, half).Within(Bounds()); }
};

struct RgbPicture : Rows {
    int order;

    Rgb At(int x, int y) const {
        const uint8_t* p = Bytes(x, y);
        return order == kBlueFirst ? Rgb{p[2], p[1], p[0]} : Rgb{p[0], p[1], p[2]};
    }
    Ycc YccAt(int x, int y) const { return YccOf(At(x, y)); }
    // Const because the picture is only a view: the pixels change, the view does not. Values
    // beyond a byte are clamped.
    void Set(int x, int y, Rgb color) const {
        uint8_t* p = Bytes(x, y);
        p[order == kBlueFirst ? 2 : 0] = static_cast<uint8_t>(ToByte(color.red));
        p[1] = static_cast<uint8_t>(ToByte(color.green));
        p[order == kBlueFirst ? 0 : 2] = static_cast<uint8_t>(ToByte(color.blue));
    }
    // The part shares these pixels and keeps the stride, but counts its coordinates from the box's
    // corner. The box must lie within the picture.
    RgbPicture Part(const Box& box) const {
        return {{Bytes(box.left, box.top), box.Width(), box.Height(), stride}, order};
    }
};

struct YccPicture : Rows {
    // The same name and result as in RgbPicture, so that templates such as CountInRing and
    // LiesInFace accept either picture.
    Ycc YccAt(int x, int y) const {
        const uint8_t* p = Bytes(x, y);
        return {p[0], p[1] - kNeutral, p[2] - kNeutral};
    }
    int LevelAt(int x, int y) const { return RednessLevel(YccAt(x, y)); }
};

// How many pixels between two boxes around a point pass a test.
template <class Picture, class Test>
int64_t CountInRing(const Picture& picture, int x, int y, int innerHalf, int outerHalf, Test test) {
    int64_t count = 0;
    ForRing(picture.Around(x, y, outerHalf), Box::Around(x, y, innerHalf),
            [&](int u, int v) { count += test(picture.YccAt(u, v)); });
    return count;
}

struct Eye {
    int x = 0, y = 0, radius = 0;
};

// How much skin a face has around an eye: in the ring from so many radii to twice as many.
struct FaceRing {
    int radii, leastPercent;
};
// With a radius of 10, the first looks from 30 to 60 pixels away and wants 40 percent, the second
// from 20 to 40 and wants 55.
constexpr FaceRing kClickedFace{3, 40}, kSearchedFace{2, 55};

template <class Picture>
bool LiesInFace(const Picture& picture, const Eye& eye, FaceRing ring) {
    const auto isSkin = [](Ycc c) {
        // A level is about 256 Cr / Y, so skin has a Cr between 4 and 31 percent of its luma: Y
        // 128 with Cr 20 gives 39.
        const int level = RednessLevel(c);
        return c.y > 40 && c.cr >= 4 && c.cb < 10 && level >= 10 && level < 80;
    };
    const auto count = [&](auto test) {
        return CountInRing(picture, eye.x, eye.y, ring.radii * eye.radius, 2 * ring.radii * eye.radius, test);
    };
    // The second count is of the ring's pixels inside the picture, so an eye near the border is
    // judged by what is visible. Of 1000 pixels, kSearchedFace wants 550. A ring without pixels
    // passes, as 0 >= 0.
    return 100 * count(isSkin) >= ring.leastPercent * count([](Ycc) { return true; });
}

} // namespace redeye
