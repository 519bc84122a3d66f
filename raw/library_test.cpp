// The shared library itself, as a host meets it. The other tests have its sources built in.
#include "raw/test_development.h"

#include <cstdio>
#include <dlfcn.h>
#include <fstream>
#include <set>

namespace raw {
namespace {

// Checks the built shared library from outside, by its symbols and by a picture it develops. One
// test compares the names that nm lists with the declarations in the public header. The other
// fetches the functions through dlsym, develops a DNG and expects the same pixels from the sources
// linked into the test.
std::set<std::string> DeclaredNames() {
    constexpr std::string_view kOpening = "EXPORTED_C int32_t ";
    std::set<std::string> names;
    std::ifstream header(PUBLIC_HEADER);
    // The name lies between the opening and the first bracket: in the line of ispStartSDK the
    // bracket is at 30 and the opening takes 19, which leaves 11 characters.
    for (std::string line; std::getline(header, line);)
        if (line.starts_with(kOpening))
            names.insert(line.substr(kOpening.size(), line.find('(') - kOpening.size()));
    return names;
}

std::set<std::string> ExportedNames() {
    std::set<std::string> names;
    if (std::FILE* list = popen("nm -D --defined-only --format=just-symbols '" SHARED_LIBRARY "'", "r")) {
        for (char name[256]; std::fscanf(list, "%255s", name) == 1;)
            names.insert(name);
        pclose(list);
    }
    return names;
}

TEST(SharedLibrary, ExportsWhatItsHeaderDeclaresAndNothingElse) {
    // If neither the header nor nm could be read, both sets would be empty and equal; one known
    // name rules that out.
    EXPECT_TRUE(DeclaredNames().contains("ispStartSDK"));
    EXPECT_EQ(ExportedNames(), DeclaredNames());
}

TEST(SharedLibrary, DevelopsAFileFromItsBytes) {
    void* library = dlopen(SHARED_LIBRARY, RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(library) << dlerror();
#define LOADED(name) reinterpret_cast<decltype(&name)>(dlsym(library, #name))
    dng::TestDng mosaic = MosaicOf({300, 200}, BusyScene);
    mosaic.compression = dng::kLosslessJpeg;
    const std::vector<uint8_t> file = mosaic.Write();
    RawImageInfo info{};
    ASSERT_EQ(LOADED(ispStartSDK)(), kIspOk);
    ASSERT_EQ(LOADED(IspQueryImageInfo)(file.data(), file.size(), &info), kIspOk);
    ASSERT_EQ(LOADED(IspQueryImageData)(&info), kIspOk);
    ASSERT_EQ(LOADED(ispSetParamDefault)(&info), kIspOk);
    ASSERT_EQ(LOADED(ispSetParamNoise)(&info, 30, 30), kIspOk); // the denoiser is built in
    ASSERT_EQ(LOADED(ispConvertImage)(&info), kIspOk);
    // Built before the disposal, which releases outputImage.
    const Shot developed(info.outputImage, {info.width, info.height});
    EXPECT_EQ(LOADED(ispDisposeRawImage)(&info), kIspOk);
    EXPECT_EQ(LOADED(ispFinishSDK)(), kIspOk);
#undef LOADED

    TestPhoto photo(file);
    ispSetParamNoise(&photo.info, 30, 30);
    EXPECT_EQ(Difference(developed, photo.Convert()), 0);
}

} // namespace
} // namespace raw
