// For tests: paths written as text, and pictures of what they cover.
#pragma once

#include "drw/test_canvas.h"

#include <sstream>
#include <string>

// M x y, L x y, Q control end, C control control end, A rx ry degrees large sweep x y
inline void Trace(DrawContext* context, const std::string& path) {
    std::istringstream in(path);
    const auto next = [&] {
        double value = 0;
        in >> value;
        return value;
    };
    for (char command; in >> command;) {
        double v[7];
        const int count = command == 'A' ? 7 : command == 'C' ? 6 : command == 'Q' ? 4 : 2;
        for (int i = 0; i < count; i++)
            v[i] = next();
        switch (command) {
        case 'M':
            drwMoveTo(context, v[0], v[1]);
            break;
        case 'L':
            drwLineTo(context, v[0], v[1]);
            break;
        case 'Q':
            drwCurveTo(context, v[0], v[1], v[2], v[3]);
            break;
        case 'C':
            drwCubicCurveTo(context, v[0], v[1], v[2], v[3], v[4], v[5]);
            break;
        case 'A':
            drwArcTo(context, v[0], v[1], v[2], int32_t(v[3]), int32_t(v[4]), v[5], v[6]);
            break;
        }
    }
}

// Draws in white on a small black canvas of 8-bit gray.
class Sketch {
public:
    Sketch(int32_t width, int32_t height, int32_t quality = 1) : canvas_(kDrawGray8, width, height) {
        drwSetQualityLevel(Context(), quality);
    }

    DrawContext* Context() const { return canvas_.context.get(); }

    Sketch& Fill(const std::string& path, int32_t fillMode = 1) {
        const auto white = Owned(drwCreateSolidBrush(0xFFFFFFFF));
        drwBeginShape(Context(), fillMode, 1, nullptr);
        drwSetBrush(Context(), white.get());
        Trace(Context(), path);
        drwEndShape(Context());
        return *this;
    }

    Sketch& Stroke(DrawPenSpec spec, const std::string& path, const std::vector<double>& dashes = {}) {
        spec.color = 0xFFFFFFFF;
        spec.dashCount = static_cast<int32_t>(dashes.size());
        spec.dashes = dashes.data();
        const auto pen = Owned(drwCreatePen(&spec));
        drwBeginShape(Context(), 1, 1, nullptr);
        drwSetBrush(Context(), nullptr);
        drwSetPen(Context(), pen.get());
        Trace(Context(), path);
        drwEndShape(Context());
        drwSetPens(Context(), nullptr, 0);
        return *this;
    }

    int Gray(int32_t x, int32_t y) const { return canvas_.Pixel(x, y)[0]; }

    // A line for each row: '.' for nothing, 1 to f for sixteenths of a pixel, '#' for all of it.
    std::string Picture() const {
        std::string picture = "\n";
        for (int32_t y = 0; y < canvas_.bitmap.height; y++) {
            for (int32_t x = 0; x < canvas_.bitmap.width; x++)
                picture += ".123456789abcdef#"[(Gray(x, y) + 15) / 16];
            picture += "\n";
        }
        return picture;
    }

private:
    TestCanvas canvas_;
};
