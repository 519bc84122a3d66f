/*
 * Feeds arbitrary bytes to the dataset reader and clears whatever it returns.
 */
#include "codec/metadata/tag_dataset.h"
#include "codec/test_pictures.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    BytesStream stream({data, data + size});
    exDatsetClear(ReadDataset(&stream));
    return 0;
}
