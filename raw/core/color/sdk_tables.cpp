/*
 * Builds the shared look-up tables on the first start, counts the starts, and frees everything
 * when the count returns to zero. Apart from the tone curve, each table samples a function on 0..1
 * and scales it to 14 bits. Sdk() dereferences the global pointer directly, so it depends on a
 * start that has not been finished.
 */
#include "raw/core/color/sdk_tables.h"

#include "raw/core/color/spline.h"
#include "raw/core/context/buffer.h"
#include "raw/gpu/tables.h"
#include "raw/raw.h"

#include <cmath>

namespace raw {
namespace {

std::unique_ptr<SdkTables> sdkTables;
int32_t sdkRefCount = 0;

// Samples a function from 0..1 to 0..1.
template <typename Table, typename Function>
void Fill(Table& table, Function function) {
    // Dividing by the size less one makes the last index exactly 1: entry 255 of 256 becomes
    // 16383. Adding 0.5 makes the cast round to nearest.
    for (size_t i = 0; i < table.size(); ++i)
        table[i] = static_cast<uint16_t>(function(i / (table.size() - 1.0)) * kMaxSample + 0.5);
}

double LabCubeRoot(double t) {
    // The line replaces the cube root near zero, where its slope would grow without bound. Both
    // give about 0.2069 at 0.008856, so there is no jump.
    return t > 0.008856 ? std::pow(t, 1.0 / 3) : 7.787 * t + 16.0 / 116;
}

double SrgbEncode(double x) {
    return x <= 0.00304 ? 12.92 * x : 1.055 * std::pow(x, 1 / 2.4) - 0.055;
}

double SrgbDecode(double x) {
    return x <= 0.03928 ? x / 12.92 : std::pow((x + 0.055) / 1.055, 2.4);
}

// A power curve whose slope at black is limited, so that noise there is not blown up.
struct LimitedGamma {
    static constexpr double kSlopeAtBlack = 32;

    double gamma;
    // The power curve is 32 times its input at the power term here, and the knee lies at twice
    // that input. For gamma 1.8 this is about 0.00082, encoded as 0.0193. Each initializer uses
    // the member before it, so their order must stay.
    double linearKnee = 2 * std::pow(kSlopeAtBlack, 1 / (1 / gamma - 1));
    double encodedKnee = std::pow(linearKnee, 1 / gamma);

    auto Decoder() const {
        return [*this](double x) {
            // At the knee the line gives linearKnee, which is also encodedKnee to the power gamma,
            // so the parts meet.
            return x <= encodedKnee ? x * linearKnee / encodedKnee : std::pow(x, gamma);
        };
    }

    auto Encoder() const {
        // The derivative of the power curve at the knee. Handing it to the cubic joins the two
        // parts without a kink.
        const double slope = 1 / gamma * std::pow(linearKnee, 1 / gamma - 1);
        return [*this, slope](double y) {
            return y <= linearKnee ? HermiteSegment(y, 0, 0, kSlopeAtBlack, linearKnee, encodedKnee, slope)
                                   : std::pow(y, 1 / gamma);
        };
    }
};

// The curve is known at 1,025 points and straight between them.
void FillDefaultToneCurve(Table14& table) {
    constexpr int32_t kStep = 16;
    constexpr int32_t kSegments = kSampleCount / kStep;
    const NaturalSpline curve({{0, 0},         {3, 0.00242},   {6, 0.00460},    {16, 0.01485},
                               {28, 0.03303},  {40, 0.05483},  {84, 0.15002},   {100, 0.18891},
                               {124, 0.24967}, {140, 0.28881}, {176, 0.37050},  {260, 0.52717},
                               {324, 0.61957}, {388, 0.69461}, {512, 0.80486},  {660, 0.89458},
                               {840, 0.96271}, {952, 0.98864}, {1000, 0.99664}, {1024, 1}});
    for (int32_t segment = 0; segment < kSegments; ++segment) {
        const double low = static_cast<float>(curve.At(segment));
        const double high = static_cast<float>(curve.At(segment + 1));
        for (int32_t k = 0; k < kStep; ++k)
            table[segment * kStep + k] = static_cast<uint16_t>(kSegments * (low * (kStep - k) + high * k));
    }
}

std::unique_ptr<SdkTables> BuildTables() {
    auto tables = std::make_unique<SdkTables>();
    const LimitedGamma gamma18{1.8}, gamma22{2.2}, gamma24{2.4};
    FillDefaultToneCurve(tables->defaultToneCurve);
    Fill(tables->labCubeRootTable, LabCubeRoot);
    Fill(tables->srgbEncode14, SrgbEncode);
    Fill(tables->gamma22Encode14, gamma22.Encoder());
    Fill(tables->gamma18Encode14, gamma18.Encoder());
    Fill(tables->srgbDecode8, SrgbDecode);
    Fill(tables->srgbDecode16, SrgbDecode);
    Fill(tables->gamma18Decode8, gamma18.Decoder());
    Fill(tables->gamma18Decode16, gamma18.Decoder());
    Fill(tables->gamma18Decode14, gamma18.Decoder());
    Fill(tables->gamma22Decode14, gamma22.Decoder());
    Fill(tables->gamma24Decode14, gamma24.Decoder());
    return tables;
}

} // namespace

double HermiteSegment(double x, double x1, double y1, double d1, double x2, double y2, double d2) {
    const double h = x2 - x1;
    const double t = (x - x1) / h;
    const double s = 1 - t;
    // At x1 the first term vanishes and leaves y1; at x2 the second vanishes and leaves y2. The
    // two ends must differ, since h divides.
    return t * t * ((3 - 2 * t) * y2 - s * h * d2) + ((1 + 2 * t) * y1 + h * d1 * t) * s * s;
}

void EnsureSdkStarted() {
    // However often this is called, it adds at most one start, which one finish undoes.
    if (sdkRefCount == 0)
        Require(ispStartSDK());
}

const SdkTables& Sdk() {
    return *sdkTables;
}

int32_t SdkRefCount() {
    return sdkRefCount;
}

} // namespace raw

using namespace raw;

int32_t ispStartSDK() {
    return Guarded([] {
        if (sdkRefCount == 0) {
            sdkTables = BuildTables();
            GpuCreateSharedTables(*sdkTables);
        }
        // Counted last: if building throws, the count stays 0 and the next start builds again.
        ++sdkRefCount;
    });
}

int32_t ispFinishSDK() {
    sdkRefCount = std::max(sdkRefCount - 1, 0);
    // This also runs for a finish without a start, so each release here has to cope with having
    // nothing to free.
    if (sdkRefCount == 0) {
        GpuFreeSharedTables();
        sdkTables.reset();
        ReleaseSparePages();
    }
    return kIspOk;
}
