/*
 * Runs the TGA plug through FuzzPlug on the fuzzer's bytes, unchanged.
 */
#include "codec/fuzz_plug.h"
#include "codec/plugins/pack.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return FuzzPlug(GetTgaPlug, data, size);
}
