// Private. libvips over the same pixels, to compare with. It is loaded when it is installed (libvips42) and
// is not needed otherwise.
#pragma once

#include "ops/bench/photograph.h"

#include <dlfcn.h>

inline void* VipsLibrary() {
    static void* library = [] {
        void* loaded = dlopen("libvips.so.42", RTLD_NOW);
        if (loaded) {
            reinterpret_cast<int (*)(const char*)>(dlsym(loaded, "vips_init"))("ops_bench");
            reinterpret_cast<void (*)(int)>(dlsym(loaded, "vips_cache_set_max"))(0);
        }
        return loaded;
    }();
    return library;
}

template <class Function>
Function* VipsFunction(const char* name) {
    return reinterpret_cast<Function*>(dlsym(VipsLibrary(), name));
}

// Runs an operation of one input and one output into memory. The arguments follow those two:
// BENCHMARK_CAPTURE(Vips, Resize, "resize", 0.5, "kernel", 1)->Apply(OnAllCores);
template <class... Arguments>
void Vips(benchmark::State& state, const char* operation, Arguments... arguments) {
    if (!VipsLibrary())
        return state.SkipWithError("libvips is not installed");
    const auto release = VipsFunction<void(void*)>("g_object_unref");
    constexpr int kUnsignedBytes = 0;
    void* source = VipsFunction<void*(const void*, size_t, int, int, int, int)>("vips_image_new_from_memory")(
        PhotoBytes().data(), PhotoBytes().size(), kPhotoWidth, kPhotoHeight, 3, kUnsignedBytes);
    for (auto _ : state) {
        void* planned = nullptr;
        if (VipsFunction<int(const char*, ...)>("vips_call")(operation, source, &planned, arguments...,
                                                             nullptr)) {
            state.SkipWithError(VipsFunction<const char*()>("vips_error_buffer")());
            break;
        }
        release(VipsFunction<void*(void*)>("vips_image_copy_memory")(planned));
        release(planned);
    }
    release(source);
}
