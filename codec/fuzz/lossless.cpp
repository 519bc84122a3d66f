// The first byte chooses the transform, the rest is a JPEG file.
#include "codec/test_pictures.h"

#include <unistd.h>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // data[0] is read below, so there must be a first byte.
    if (size == 0)
        return 0;
    static const std::string folder = std::string(access("/dev/shm", W_OK) == 0 ? "/dev/shm" : "/tmp");
    // The process id keeps parallel runs apart; each input overwrites the file of the one before.
    static const std::string path = folder + "/lossless_fuzz_" + std::to_string(getpid());
    static const std::u16string from(path.begin(), path.end()), to = from + u"_out";
    WriteFileBytes(path, {data + 1, data + size});
    LLJpegHandle* jpeg = LLImportJpeg(from.c_str());
    LLJpegSetExifString(jpeg, 0x013B, "Artist");
    // Any byte becomes 0 to 7: 0x0B gives 3.
    LLTransJpeg(jpeg, data[0] & 7, to.c_str());
    LLCloseJpeg(jpeg);
    return 0;
}
