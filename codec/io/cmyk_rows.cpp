/*
 * Turns rows of CMYK pixels into BGR, through a colour transform if one can be had and otherwise
 * by multiplying each ink with the key. The constructor chooses the profiles and makes the
 * transform once, Convert uses it for each row, and the destructor releases it. A row on which the
 * transform fails falls back to the arithmetic.
 */
#include "codec/io/cmyk_rows.h"

CmykConverter::CmykConverter(std::span<const uint8_t> profile) : colors_(zelGetDefaultColorSystem()) {
    if (!colors_)
        return;
    const ZelProfileRecord record{2, profile.data(), profile.size()};
    const ZelProfile own = profile.empty() ? nullptr : colors_->openProfile(&record);
    // A profile that opens but isn't for CMYK is passed over for the default one, yet still has to
    // be closed below.
    const bool useOwn = own && colors_->isCmykProfile(own);
    const ZelProfile source = useOwn ? own : colors_->defaultCmykProfile(colors_);
    const ZelProfile target = colors_->defaultProfile(colors_);
    if (source && target)
        transform_ = colors_->createTransform(source, target, 0, 3);
    if (own)
        colors_->closeProfile(colors_, own);
}

CmykConverter::~CmykConverter() {
    if (transform_)
        colors_->releaseTransform(transform_);
}

void CmykConverter::Convert(uint8_t* cmyk, int width, bool inverted, uint8_t* bgr) const {
    const size_t count = static_cast<size_t>(width) * 4;
    const auto invert = [&] {
        for (size_t i = 0; i < count; i++)
            cmyk[i] = static_cast<uint8_t>(~cmyk[i]);
    };
    if (transform_) {
        if (inverted)
            invert();
        if (colors_->translateBits(transform_, kColorCmyk32, cmyk, width, 1, 0, kColorBgr24, bgr, 0, nullptr,
                                   nullptr))
            return;
        // The transform took 255 as full ink, whatever `inverted` said. The arithmetic needs 255
        // as no ink, so one flip is right in both cases.
        invert();
    } else if (!inverted) {
        invert();
    }
    for (int i = 0; i < width; i++, cmyk += 4, bgr += 3) {
        const int key = cmyk[3];
        // Both values now say how much light is left: yellow 200 with key 128 gives 200 * 128 /
        // 255 = 100 for blue.
        bgr[0] = static_cast<uint8_t>(cmyk[2] * key / 255);
        bgr[1] = static_cast<uint8_t>(cmyk[1] * key / 255);
        bgr[2] = static_cast<uint8_t>(cmyk[0] * key / 255);
    }
}
