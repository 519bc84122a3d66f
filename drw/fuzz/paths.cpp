// Draws a path whose pens, transform and points are the input.
#include "drw/drw.h"

#include <cmath>
#include <cstring>
#include <memory>

namespace {

// Past its end the input goes on as zero bytes, so the setup and the last command get all their
// values however short it is.
class Input {
public:
    Input(const uint8_t* data, size_t size) : data_(data), end_(data + size) {}

    explicit operator bool() const { return data_ < end_; }
    uint8_t Byte() { return data_ < end_ ? *data_++ : 0; }

    // Mostly places around the canvas, and now and then any number at all.
    double Number() {
        const uint8_t kind = Byte();
        // Kinds 0 to 249 give -16 to about 50.2 in steps of 1/64: 100 and then 32 make 25 + 0.5 -
        // 16 = 9.5. Past the end every number is -16.
        if (kind < 250)
            return kind / 4.0 + Byte() / 64.0 - 16;
        double any = 0;
        for (int i = 0; i < 8; i++)
            any = std::ldexp(any, 8) + Byte();
        // Kinds 250 to 252 scale the eight bytes by a power of two from -128 to 127.
        if (kind < 253)
            return std::ldexp(any, Byte() - 128);
        return kind == 253 ? -any : kind == 254 ? INFINITY : NAN;
    }

private:
    const uint8_t* data_;
    const uint8_t* end_;
};

template <class Object>
std::unique_ptr<Object, decltype(&drwDeleteObject)> Owned(Object* object) {
    return {object, drwDeleteObject};
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Input in(data, size);
    uint8_t bits[33 * 21 * 3];
    // Braces evaluate from left to right, which fixes the field each byte goes to. Rows of 33
    // pixels fill their 99 bytes without padding.
    const DrawBitmap bitmap = {in.Byte() - 128, in.Byte() - 128, 33, 21, kDrawRgb24, 99, bits};
    DrawContext* const context = drwCreate(&bitmap);
    drwSetQualityLevel(context, in.Byte());
    if (in.Byte() & 1)
        drwSetClipBox(context, in.Byte() - 128, in.Byte() - 128, in.Byte(), in.Byte());
    if (in.Byte() & 1) {
        const double matrix[6] = {in.Number(), in.Number(), in.Number(),
                                  in.Number(), in.Number(), in.Number()};
        drwSetTransform(context, matrix);
    }
    const double dashes[3] = {in.Number(), in.Number(), in.Number()};
    // The remainder keeps the dash count within the three numbers of `dashes`.
    const DrawPenSpec spec = {in.Number(), 0x80FFFFFF,  in.Byte(),     in.Byte(),
                              in.Number(), in.Number(), in.Byte() % 4, dashes};
    const auto pen = Owned(drwCreatePen(&spec));
    const auto brush = Owned(drwCreateSolidBrush(0x80FF00FF));

    DrawPoint point = {in.Number(), in.Number()};
    DrawBox box;
    const int32_t question = in.Byte();
    // A point question reads a DrawPoint and a box question writes a DrawBox, so the data must
    // match the type.
    const DrawQuery query = {question, question == kDrawQueryPoint ? static_cast<void*>(&point) : &box};
    drwBeginShape(context, in.Byte() & 1, in.Byte() & 1, &query);
    drwSetBrush(context, brush.get());
    drwSetPen(context, pen.get());
    while (in) {
        const uint8_t command = in.Byte();
        double v[6];
        for (double& value : v)
            value = in.Number();
        switch (command % 8) {
        case 0:
            drwMoveTo(context, v[0], v[1]);
            break;
        case 1:
        case 2:
            drwLineTo(context, v[0], v[1]);
            break;
        case 3:
            drwCurveTo(context, v[0], v[1], v[2], v[3]);
            break;
        case 4:
            drwCubicCurveTo(context, v[0], v[1], v[2], v[3], v[4], v[5]);
            break;
        case 5:
            // The low three bits choose the command, which leaves bits 3 and 4 for the flags: 13
            // is an arc with the first set and the second clear.
            drwArcTo(context, v[0], v[1], v[2], command & 8, command & 16, v[3], v[4]);
            break;
        case 6:
            drwSetTransform(context, v);
            break;
        case 7:
            drwUsePen(context, command >> 3 & 1);
            break;
        }
    }
    drwEndShape(context);
    // The context goes before the pen and brush it was given, which their owners delete on return.
    drwDestroy(context);
    return 0;
}
