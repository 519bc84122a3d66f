// For tests: an opened picture that needs no file.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/switches.h"
#include "raw/raw.h"

#include <gtest/gtest.h>

#include <cstdio>

namespace raw {

// The library is started, and `info` has its defaults: 4000 x 3000, without samples, from a camera that sees
// sRGB.
class PictureTest : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(ispStartSDK(), kIspOk);
        Open("Maker", "Model", 100);
    }

    void TearDown() override {
        ispDisposeRawImage(&info);
        ispFinishSDK();
        switches = {};
    }

    void Open(const char* make, const char* model, uint16_t iso) {
        ispDisposeRawImage(&info);
        CreateContext(info);
        info.width = 4000;
        info.height = 3000;
        info.iso = iso;
        std::snprintf(info.make, sizeof info.make, "%s", make);
        std::snprintf(info.model, sizeof info.model, "%s", model);
        Context().decoder.calibration = {1, BuiltInSpace(kIspSrgb).fromXYZ};
        Context().cameraWbMultipliers = {0.8f, 0.9f, 1};
        ASSERT_EQ(ispSetParamDefault(&info), kIspOk);
    }

    // A 16 x 16 mosaic of one colour.
    void GiveSamples(uint32_t pattern, uint16_t red, uint16_t green, uint16_t blue) {
        RawContext& context = Context();
        context.sampleLayout = kBayerMosaic;
        context.rawWidth = context.rawHeight = context.visibleWidth = context.visibleHeight = 16;
        context.filterPattern = pattern;
        context.whiteLevel = 4095;
        context.autoWbMultipliers = {};
        ASSERT_TRUE(context.rawSamples.Allocate(16 * 16));
        const uint16_t color[] = {blue, green, red};
        for (int32_t i = 0; i < 16 * 16; ++i)
            context.rawSamples[i] = color[FilterColor(pattern, i / 16, i % 16)];
    }

    RawContext& Context() { return *info.context; }
    ParamRecord& Record() { return info.context->Current(); }
    // The flags raised since the last call.
    uint32_t Raised() { return std::exchange(Record().dirty, 0); }

    RawImageInfo info{};
};

} // namespace raw
