// Private to raw/jpeg/. The tables of ITU-T T.81, Annex K, which the encoder writes into every stream.
#pragma once

#include "raw/jpeg/format.h"

namespace raw::jpeg {

struct StandardTables {
    QuantizationTable quantization;
    HuffmanTable dc, ac;
};

// Quality 50 leaves the quantisation as it is published; 100 makes it all ones.
StandardTables LumaTables(int quality);
StandardTables ChromaTables(int quality);

} // namespace raw::jpeg
