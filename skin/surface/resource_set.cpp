/*
 * Finds files by name in a stack of folders and hands them out as bare handles, streams or opened
 * layouts. Messages arrive in Handle, which first brings a narrow name to UTF-16 so that the rest
 * works on one kind of text. Each way of opening builds on the one before: a layout needs a
 * stream, a stream needs a file, and the file comes from a search through the folders.
 */
#include "skin/surface/resource_set.h"

#include "platform/kernel/paths.h"
#include "platform/system/text.h"
#include "port/port.h"
#include "skin/surface/file_stream.h"

#include <algorithm>

Word ResourceSet::Handle(const Call& call) {
    std::u16string converted;
    const char16_t* text = nullptr;
    switch (call.message) {
    case kResourcesOpenFileA:
    case kResourcesAddFolderA:
    case kResourcesOpenStreamA:
    case kResourcesOpenLayoutA:
        if (const char* narrow = call.B(kResourcesOpenFileA)) {
            // The string lives outside the switch because text points into it until the call ends.
            converted = ToUtf16(narrow);
            text = converted.c_str();
        }
        break;
    case kResourcesOpenFile:
    case kResourcesAddFolder:
    case kResourcesOpenStream:
    case kResourcesOpenLayout:
        text = call.B(kResourcesOpenFile);
        break;
    }
    switch (call.message) {
    case kResourcesOpenFileA:
    case kResourcesOpenFile:
        return call.Answer(kResourcesOpenFile, text ? OpenFile(text) : nullptr);
    case kResourcesAddFolderA:
        // A null name still adds an entry here, an empty one, whereas the wide message adds none.
        folders.emplace_back(text ? text : u"");
        return 1;
    case kResourcesAddFolder:
        if (text)
            folders.emplace_back(text);
        return 1;
    case kResourcesDropFolder:
        if (!folders.empty())
            folders.pop_back();
        return 1;
    case kResourcesOpenStreamA:
    case kResourcesOpenStream:
        // Release passes the reference on to the sender, who has to let go of the stream.
        return text ? OpenStream(text).Release() : nullptr;
    case kResourcesOpenLayoutA:
    case kResourcesOpenLayout:
        return text ? OpenLayout(text).Release() : nullptr;
    }
    return call.Base();
}

// Layouts may write the names of others with backslashes.
void* ResourceSet::OpenFile(const char16_t* name, ZelFSRef** reference) const {
    if (HANDLE file = OpenNamed(name, reference))
        return file;
    std::u16string other = name;
    std::ranges::replace(other, u'\\', u'/');
    // Without a backslash both spellings are equal, and the folders are not searched a second
    // time.
    return other != name ? OpenNamed(other.c_str(), reference) : nullptr;
}

void* ResourceSet::OpenNamed(const char16_t* name, ZelFSRef** reference) const {
    // With two folders i runs 2, 1, 0: the newest folder, the older one, then the name alone.
    for (size_t i = folders.size() + 1; i--;) {
        char16_t path[MAX_PATH];
        // At last the name itself.
        if (i && !PathCombineW(path, folders[i - 1].c_str(), name))
            continue;
        const char16_t* tried = i ? path : name;
        if (HANDLE file = OpenForReading(tried)) {
            if (reference)
                *reference = Zel0FSRCreateAbs(tried);
            return file;
        }
    }
    return nullptr;
}

ObjectRef ResourceSet::OpenStream(const char16_t* name, ZelFSRef** reference) const {
    HANDLE file = OpenFile(name, reference);
    ObjectRef stream = file ? ObjectRef::New(kClassFileStream) : ObjectRef();
    Send(stream, kStreamAttach, 0, file);
    return stream;
}

ObjectRef ResourceSet::OpenLayout(const char16_t* name) const {
    // Stays null when nothing is found, as OpenNamed writes it only for a file that it could open.
    ZelFSRef* path = nullptr;
    const ObjectRef stream = OpenStream(name, &path);
    ObjectRef layout = stream ? ObjectRef::New(kClassLayoutFile) : ObjectRef();
    Send(layout, kFileSetPath, 0, path);
    Send(layout, kFileOpen, 0, stream);
    Send(layout, kFileSetResourceSet, 0, self);
    Zel0FSRRelease(path);
    return layout;
}
