// Loads whatever bytes come as a layout file, asks for everything in it, and lays its tree out. Files that it
// refers to are the same bytes again.
#include "skin/engine/base/settings.h"
#include "skin/engine/region.h"
#include "skin/engine/test_files.h"
#include "skin/surface/images/images.h"

// Feeds libFuzzer inputs to the layout reader. The entry point sets up the engine once per
// process, then opens the input as a file and hands it to AskForAll, which tries ids 0 to 11 as
// every kind of resource, whether or not the file has them. After that the root is sized, redrawn
// and copied, and the linked files are reloaded.
static void AskForAll(ZelObject file) {
    for (int id = 0; id < 12; id++) {
        Send(file, kFileGetString, id);
        Send(file, kFileGetFont, id);
        Send(file, kFileGetImageSet, id);
        char data[16];
        DataRequest request = {0, sizeof(data), data};
        Send(file, kFileGetData, id, &request);
        const Region region(Send(file, kFileMakeRegion, id));
        if (LinkedLayout* link = Send(file, kFileGetLinked, id))
            link->Release();
    }
    int32_t ids[8];
    Send(file, kFileGetFontIds, 8, ids);
    Send(file, kFileSendBlocks, 0, file);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const bool isReady = [] {
        // Qt reads this variable when its application starts, so it has to be set before the
        // engine.
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        Zel0InitEngine();
        Zel0InitImage();
        return TestStream::Register(0) != 0;
    }();
    // An empty input must stop here because data[0] is read below; -1 keeps it out of the corpus.
    if (!isReady || !size)
        return -1;
    const std::string bytes(reinterpret_cast<const char*>(data), size);
    TestStream::everyFile = &bytes;
    // The lowest bit of the first byte picks the language, so 0x41 means English and 0x42 the
    // other one; the byte still counts as file content.
    SetSetting(kSettingLanguage, data[0] & 1 ? kEnglish : 'd' << 8 | 'e');
    {
        // The inner block lets go of copy, root and file, in that order, while bytes still exists.
        ObjectRef file = OpenBytes(bytes);
        AskForAll(file);
        const ObjectRef root = ObjectRef::Keep(Send(file, kFileGetRoot));
        const SIZE window = {300, 200};
        Send(root, kSetSize, 0, &window);
        Send(root, kElementRedraw);
        const ObjectRef copy = ObjectRef::Take(Zel0CopyObject(root));
        // Reloading has two halves, sent in this order, and both run while the tree and its copy
        // are held.
        Send(file, kFileReloadLinked);
        Send(file, kFileForgetReplaced);
    }
    return 0;
}
