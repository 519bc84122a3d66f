/*
 * Builds, once for a file, the tables that turn stored numbers into linear samples, and applies
 * them a piece of a row at a time. A number passes through the linearization table, loses the
 * black of its column and row, is scaled and capped at white, and last goes through the curves. In
 * the constructor ReadWhite must follow ReadBlack and ReadCurves: it searches the blacks for the
 * highest, and the presence of curves decides the white. Convert changes no member, so several
 * threads can share one object.
 */
#include "raw/decode/levels.h"

#include "platform/vector_code.h"

#include <cmath>

namespace raw::dng {
namespace {

constexpr uint32_t kLargestBlackPattern = 8;
constexpr uint32_t kStoredValueCount = 65536;
constexpr size_t kMostCurves = 32;
constexpr uint32_t kHighestDegree = 8;
constexpr size_t kOpcodeHeaderSize = 16; // its number, version, flags and size
// The eight words of area, planes and pitches and the word of the degree come before it: 9 * 4 =
// 36 bytes.
constexpr size_t kFirstCoefficient = 36;

// Adding 0.5 makes the cut to a whole number round to the nearest. With a black of 256 and a scale
// of 2, 1000 gives 744 * 2 = 1488. Anything below black becomes 0.
[[gnu::always_inline]] inline uint16_t Leveled(int32_t linear, float columnBlack, float rowBlack, float scale,
                                               float white) {
    const float value = (static_cast<float>(linear) - columnBlack - rowBlack) * scale + 0.5f;
    const float positive = value > 0 ? value : 0;
    return static_cast<uint16_t>(static_cast<int32_t>(positive < white ? positive : white));
}

VECTOR_CODE void LevelRow(const uint16_t* __restrict stored, const float* black, float rowBlack, float scale,
                          float white, size_t count, uint16_t* __restrict samples) {
    for (size_t x = 0; x < count; ++x)
        samples[x] = Leveled(stored[x], black[x], rowBlack, scale, white);
}

} // namespace

Levels::Levels(const Directory& raw, const Layout& layout) : planes_(layout.planes) {
    const Field table = raw[Tag::kLinearizationTable];
    for (uint32_t k = 0; k < std::min(table.count, kStoredValueCount); ++k)
        linearization_.push_back(static_cast<uint16_t>(std::min(table.Whole(k), kStoredValueCount - 1)));
    // Blacks and curves are counted from the active area's corner, not from the stored picture's.
    const Size size = {layout.active.Width(), layout.active.Height()};
    ReadBlack(raw, size);
    ReadCurves(raw[Tag::kOpcodeList2], size);
    ReadWhite(raw[Tag::kWhiteLevel], layout.bits);
}

void Levels::ReadBlack(const Directory& raw, Size size) {
    const Field repeat = raw[Tag::kBlackLevelRepeatDim], black = raw[Tag::kBlackLevel];
    const Field byColumn = raw[Tag::kBlackLevelDeltaH], byRow = raw[Tag::kBlackLevelDeltaV];
    const uint32_t rows = repeat.Whole(0, 1), columns = repeat.Whole(1, 1);
    RequireSound(std::min(rows, columns) >= 1 && std::max(rows, columns) <= kLargestBlackPattern);
    blackRows_ = static_cast<int32_t>(rows);
    const double common = black.Real(); // some writers give one value for all
    for (uint32_t row = 0; row < rows; ++row)
        for (int32_t plane = 0; plane < planes_; ++plane) {
            // The line for a pattern row and plane stands at row * planes_ + plane, which Convert
            // and ReadWhite count on. In a 2 by 2 pattern of one plane, row 1 and x = 5 take black
            // number 1 * 2 + 5 % 2 = 3.
            std::vector<float>& line = columnBlack_.emplace_back(size.width);
            for (int32_t x = 0; x < size.width; ++x)
                line[x] = static_cast<float>(
                    black.Real((row * columns + x % columns) * planes_ + plane, common) + byColumn.Real(x));
        }
    for (int32_t y = 0; y < size.height; ++y)
        rowBlack_.push_back(static_cast<float>(byRow.Real(y)));
}

// Opcodes are big-endian in every file.
void Levels::ReadCurves(const Field& opcodes, Size size) {
    if (!opcodes)
        return;
    const FileBytes list(opcodes.bytes.Part(0, opcodes.bytes.Size()), std::endian::big);
    size_t at = 4;
    for (uint32_t left = list.U32(0); left > 0; --left) {
        // The header's last word is the size of the parameters, by which other opcodes are passed
        // over. A first opcode at 4 with 68 bytes of parameters puts the next at 4 + 16 + 68 = 88.
        const FileBytes parameters = list.View(at + kOpcodeHeaderSize, list.U32(at + kOpcodeHeaderSize - 4));
        if (list.U32(at) == kMapPolynomialOpcode) {
            RequireSupported(curves_.size() < kMostCurves);
            curves_.push_back(ReadCurve(parameters, size));
        }
        at += kOpcodeHeaderSize + parameters.Size();
    }
}

// Top, left, bottom, right; the first plane and how many; the pitch of rows and columns; the degree.
Levels::Curve Levels::ReadCurve(const FileBytes& parameters, Size size) const {
    // Cutting before the cast keeps large words from turning negative and the sums below from
    // overflowing. A pitch cut to the picture's side still selects just the first row or column.
    const auto word = [&](size_t index, uint32_t limit) {
        return static_cast<int32_t>(std::min(parameters.U32(4 * index), limit));
    };
    Curve curve = {{word(1, size.width), word(3, size.width), word(0, size.height), word(2, size.height)},
                   word(4, planes_),
                   std::min(word(4, planes_) + word(5, planes_), planes_),
                   word(6, size.height),
                   word(7, size.width),
                   std::vector<uint16_t>(kSampleCount)};
    // An area of zeros stands for the whole picture.
    if (curve.area == Rect{})
        curve.area = size.Whole();
    const uint32_t degree = parameters.U32(kFirstCoefficient - 4);
    // ApplyCurves divides by both pitches.
    RequireSound(curve.rowPitch > 0 && curve.columnPitch > 0 && degree <= kHighestDegree);
    for (int32_t sample = 0; sample < kSampleCount; ++sample) {
        double value = 0;
        // Horner's scheme, from the highest coefficient down, with the sample scaled to 0 to 1.
        // Degree 2 gives (c2 * x + c1) * x + c0. Testing k before it is lowered lets the unsigned
        // count end at 0.
        for (size_t k = degree + 1; k-- > 0;)
            value = value * sample / kMaxSample + parameters.F64(kFirstCoefficient + sizeof(double) * k);
        // This must come before the clamp, which would let a NaN through to the cast.
        RequireSound(std::isfinite(value));
        curve.table[sample] = static_cast<uint16_t>(std::clamp(value, 0.0, 1.0) * kMaxSample + 0.5);
    }
    return curve;
}

// A plane's range starts at its highest black, so that a saturated sample is white everywhere.
void Levels::ReadWhite(const Field& whites, int32_t bits) {
    std::array<double, kSamplesPerPixel> ranges{};
    white_ = kMaxSample;
    for (int32_t plane = 0; plane < planes_; ++plane) {
        float black = -INFINITY;
        // Rows that share a pattern row share its column blacks, so the highest of those is found
        // once and paired only with the row blacks that it really meets.
        for (size_t row = 0; row < std::min<size_t>(blackRows_, rowBlack_.size()); ++row) {
            const float ofColumns = std::ranges::max(columnBlack_[row * planes_ + plane]);
            for (size_t y = row; y < rowBlack_.size(); y += blackRows_)
                black = std::max(black, ofColumns + rowBlack_[y]);
        }
        // A plane without a white of its own takes the first plane's, and without any the largest
        // number of that depth, such as 4095 for 12 bits.
        ranges[plane] = whites.Real(plane, whites.Real(0, (1 << bits) - 1)) - black;
        RequireSound(ranges[plane] >= 1);
        // Without curves, samples aren't stretched: a white of 4095 over a black of 256 leaves
        // white_ at 3839 and a scale of 1. Curves need the full range, since their tables are laid
        // out over it.
        if (curves_.empty())
            white_ = static_cast<int32_t>(std::min<double>(white_, ranges[plane] + 0.5));
    }
    // A second loop, because white_ is the smallest over all planes and is final only now.
    for (int32_t plane = 0; plane < planes_; ++plane)
        scales_[plane] = static_cast<float>(white_ / ranges[plane]);
}

// Both buffers begin at pixel `left`, while the black tables and curves are indexed by the column
// in the active area.
void Levels::Convert(const uint16_t* stored, int32_t y, int32_t left, int32_t right,
                     uint16_t* samples) const {
    const size_t step = planes_, count = right - left;
    const float white = static_cast<float>(white_), rowBlack = rowBlack_[y];
    const uint16_t* table = linearization_.empty() ? nullptr : linearization_.data();
    // This wraps round when there is no table, but is then not used.
    const size_t lastEntry = linearization_.size() - 1;
    for (size_t plane = 0; plane < step; ++plane) {
        const float* black = &columnBlack_[y % blackRows_ * step + plane][left];
        const float scale = scales_[plane];
        if (step == 1 && !table) {
            LevelRow(stored, black, rowBlack, scale, white, count, samples);
            continue;
        }
        for (size_t x = 0; x < count; ++x) {
            const size_t code = stored[x * step + plane];
            const int32_t linear = table ? table[std::min(code, lastEntry)] : static_cast<int32_t>(code);
            samples[x * step + step - 1 - plane] = Leveled(linear, black[x], rowBlack, scale, white);
        }
    }
    // The curves come last because they are indexed by finished samples, which the cap at white
    // keeps inside the tables.
    ApplyCurves(y, left, right, samples);
}

// Curves run in the file's order, each on the result of the one before.
void Levels::ApplyCurves(int32_t y, int32_t left, int32_t right, uint16_t* samples) const {
    for (const Curve& curve : curves_) {
        const Rect& area = curve.area;
        if (y < area.top || y >= area.bottom || (y - area.top) % curve.rowPitch != 0)
            continue;
        // Steps to the first column of the curve's grid that isn't left of the piece. With the
        // area at 10, a pitch of 4 and a piece from 17, (7 + 3) / 4 = 2 steps lead to 18.
        const int32_t skipped = (std::max(left - area.left, 0) + curve.columnPitch - 1) / curve.columnPitch;
        for (int32_t x = area.left + skipped * curve.columnPitch; x < std::min(right, area.right);
             x += curve.columnPitch)
            for (int32_t plane = curve.firstPlane; plane < curve.endPlane; ++plane) {
                uint16_t& sample = samples[(x - left) * planes_ + planes_ - 1 - plane];
                sample = curve.table[sample];
            }
    }
}

} // namespace raw::dng
