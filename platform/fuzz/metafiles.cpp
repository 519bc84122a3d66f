// Opens and plays whatever bytes come, as an enhanced metafile or as the records of a Windows metafile.
#include "platform/metafiles/metafiles.h"
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"

#include <string>
#include <sys/mman.h>
#include <unistd.h>

// GetEnhMetaFileA wants a path, so the bytes go into an anonymous file in memory, which is opened
// through its descriptor's entry in /proc. That path needs the descriptor open until the call is
// over.
static HENHMETAFILE OpenFile(const uint8_t* data, size_t size) {
    const int file = memfd_create("metafile", 0);
    const bool written = write(file, data, size) == static_cast<ssize_t>(size);
    const HENHMETAFILE metafile =
        written ? GetEnhMetaFileA(("/proc/self/fd/" + std::to_string(file)).c_str()) : nullptr;
    close(file);
    return metafile;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const HENHMETAFILE enhanced = OpenFile(data, size);
    // What does not open as an enhanced metafile gets a second chance as Windows metafile records.
    const HENHMETAFILE metafile =
        enhanced ? enhanced : SetWinMetaFileBits(static_cast<UINT>(size), data, nullptr, nullptr);
    if (!metafile) {
        // Tells libFuzzer to keep this input out of its corpus.
        return -1;
    }
    const HDC context = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateCompatibleBitmap(context, 64, 48);
    const HGDIOBJ before = SelectObject(context, bitmap);
    const RECT all{0, 0, 64, 48};
    PlayEnhMetaFile(context, metafile, &all);
    // A bitmap must not be deleted while a context has it selected.
    SelectObject(context, before);
    DeleteObject(bitmap);
    DeleteDC(context);
    DeleteEnhMetaFile(metafile);
    return 0;
}
