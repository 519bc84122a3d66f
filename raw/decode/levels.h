// Private to raw/. From the numbers that a DNG stores to linear samples with black at 0.
#pragma once

#include "raw/decode/layout.h"

#include <array>

namespace raw::dng {

class Levels {
public:
    Levels(const Directory& raw, const Layout& layout);

    // The largest sample that Convert gives.
    int32_t White() const { return white_; }
    // Converts the pixels from `left` to `right` of row `y` of the active area. Three samples a pixel come in
    // red first and go out blue first.
    void Convert(const uint16_t* stored, int32_t y, int32_t left, int32_t right, uint16_t* samples) const;

private:
    // A MapPolynomial opcode, as a table over 14-bit samples.
    struct Curve {
        Rect area;
        int32_t firstPlane, endPlane, rowPitch, columnPitch;
        std::vector<uint16_t> table;
    };

    void ReadBlack(const Directory& raw, Size size);
    void ReadCurves(const Field& opcodes, Size size);
    Curve ReadCurve(const FileBytes& parameters, Size size) const;
    void ReadWhite(const Field& whites, int32_t bits);
    void ApplyCurves(int32_t y, int32_t left, int32_t right, uint16_t* samples) const;

    int32_t planes_;
    std::vector<uint16_t> linearization_; // may be empty
    int32_t blackRows_ = 1;
    // For each row of the repeating pattern and each plane, the black of every column.
    std::vector<std::vector<float>> columnBlack_;
    std::vector<float> rowBlack_;
    std::array<float, kSamplesPerPixel> scales_{};
    int32_t white_ = 0;
    std::vector<Curve> curves_;
};

} // namespace raw::dng
