// Private to raw/. A white as a colour temperature and a tint, by Robertson's lines of equal temperature.
#pragma once

#include "raw/core/color/matrix.h"

namespace raw {

struct TemperatureTint {
    double kelvin;
    double tint; // above 0 for a light that is greener than a black body
};

TemperatureTint XYToTemperature(ChromaXY white);
ChromaXY TemperatureToXY(TemperatureTint light);

} // namespace raw
