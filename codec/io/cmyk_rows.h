// Private: rows of cyan, magenta, yellow and key become blue, green and red.
#pragma once

#include "outside/zelsys/zelsys.h"

#include <span>

class CmykConverter {
public:
    // Colours go by the picture's profile, or by the desktop's default one; without any by plain arithmetic.
    explicit CmykConverter(std::span<const uint8_t> profile);
    CmykConverter(const CmykConverter&) = delete;
    CmykConverter& operator=(const CmykConverter&) = delete;
    ~CmykConverter();

    // The row's bytes are changed. 255 is full ink, or no ink when they are inverted.
    void Convert(uint8_t* cmyk, int width, bool inverted, uint8_t* bgr) const;

private:
    const ZelColorSystem* colors_;
    ZelColorTransform transform_ = nullptr;
};
