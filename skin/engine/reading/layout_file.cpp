/*
 * Answers the messages by which a layout file object is opened, asked for resources and read tag
 * by tag. Handle first settles which shared open layout the object stands for, by path or from
 * another object, and everything after that needs one. Resource requests go straight to that
 * layout, while reading requests move a single reader that is made on first use and kept between
 * messages. Loading the root uses up this reader, and the scripts that follow are read through the
 * same field, so an element that reads through this object during loading gets the piece being
 * loaded.
 */
#include "skin/engine/reading/layout_file.h"

#include "platform/system/text.h"
#include "skin/engine/base/configuration.h"
#include "skin/engine/base/element_registry.h"
#include "skin/engine/region.h"

#include <algorithm>
#include <cstring>

namespace {

// A failed read leaves out as the caller prepared it, and a null out doesn't turn a successful
// read into a failure.
template <class Value>
bool Give(const std::optional<Value>& value, Value* out) {
    if (value && out)
        *out = *value;
    return value.has_value();
}

// The points of a picture's alpha plane that are not transparent.
HRGN MakeRegion(ZelObject image) {
    ZelObject alpha = Send(image, kCanvasGetPicture, kPlaneAlpha);
    PixelSpan span = {};
    POINT start = {};
    SpanExtra extra = {};
    PixelAccess access = {&span, &start, &extra, kReadPixels};
    SIZE size = {};
    if (!alpha || !Send(alpha, kImageGetSize, 0, &size) || !Send(alpha, kImageLock, 0, &access))
        return nullptr;
    HRGN region = nullptr;
    // The first rectangle becomes the region itself. Later ones are merged into it and their
    // handles deleted, so a single handle is left for the caller to own. A picture without such
    // points gives null, not an empty region.
    auto add = [&](int left, int top, int right, int bottom) {
        HRGN part = CreateRectRgn(left, top, right, bottom);
        if (region) {
            CombineRgn(region, region, part, RGN_OR);
            DeleteObject(part);
        } else {
            region = part;
        }
    };
    // Without pixel rows one value counts for the whole plane, so one rectangle covers it unless
    // that value is 0.
    if (!span.pixels && span.value && size.cx > 0 && size.cy > 0)
        add(0, 0, size.cx, size.cy);
    for (int y = 0; span.pixels && y < size.cy; y++) {
        const uint8_t* row = span.pixels + y * span.stride;
        for (int x = 0; x < size.cx; x++) {
            if (!row[x])
                continue;
            // A run of non-zero points becomes one rectangle, one row high. In the row 0 9 9 0
            // first is 1 and the inner loop stops at 3, which gives 1 to 3. The outer x++ then
            // steps over the point that ended the run, already known to be 0.
            const int first = x;
            while (x < size.cx && row[x])
                x++;
            add(first, y, x, y + 1);
        }
    }
    Send(alpha, kImageUnlock, 0, &extra);
    return region;
}

void TellAllElements(Message message) {
    ForEachTopElement([&](ZelObject element) {
        // The callback captures nothing, so the message reaches it through the user pointer.
        NodeWalk walk = {[](ZelObject node, void* user) {
                             Send(node, *static_cast<const Message*>(user));
                             return 1;
                         },
                         &message};
        Send(element, kNodeWalk, kWalkParentsFirst, &walk);
    });
}

} // namespace

// The path has to come before the load, because without a source Handle answers 0 to kFileLoad.
// The caller gets the object whatever the load answers, and owns its reference.
ZelObject OpenLayoutFile(ZelFSRef* path) {
    ObjectRef file = ObjectRef::New(kClassLayoutFile);
    Send(file, kFileSetPath, 0, path);
    Send(file, kFileLoad);
    return file.Release();
}

Word LayoutFile::Handle(const Call& call) {
    OpenLayout* file = File();
    switch (call.message) {
    case kFileSetPath:
        // A path is taken only while there is no source, so a second one is refused and the first
        // stays.
        if (source || !call.B(kFileSetPath))
            return 0;
        source = SourceRef::Take(OpenLayout::Find(call.B(kFileSetPath)));
        return 1;
    case kFileUseSource:
        if (LayoutSource* shared = call.B(kFileUseSource)) {
            // The sender keeps its own reference, so source needs one more to hold. With a null
            // argument the message merely tells whether a source is already there.
            shared->Retain();
            source = SourceRef::Take(shared);
        }
        return source.Get() != nullptr;
    case kFileReloadLinked:
        // Reopening comes first, so that elements already find the new layouts when they are told.
        // The replaced ones stay until kFileForgetReplaced, which tells the elements before it
        // drops them.
        OpenLayout::ReopenLinked();
        TellAllElements(kResourcesChanged);
        return 0;
    case kFileForgetReplaced:
        TellAllElements(kResourcesSettled);
        OpenLayout::ForgetReplaced();
        return 0;
    }
    if (!file || call.message.group != kFileOpen.group)
        return 0;
    // The file stays open until the answer is there, whatever its elements do meanwhile.
    const OpenLayout::Use use(*file);
    switch (call.message) {
    case kFileOpen:
        return file->Attach(call.B(kFileOpen));
    case kFileLoad:
        return file->Load();
    case kFileShareSource:
        // This reference belongs to the receiver of the answer, who has to release it.
        file->Retain();
        return call.Answer(kFileShareSource, file);
    case kFileGetPath:
        return call.Answer(kFileGetPath, file->Path());
    case kFileGetResourceSet:
        return file->resourceSet.Get();
    case kFileSetResourceSet:
        file->resourceSet = ObjectRef::Keep(call.B(kFileSetResourceSet));
        return 1;
    case kFileOpenBesideA:
        if (const char* name = call.B(kFileOpenBesideA))
            return OpenBeside(ToUtf16(name));
        return 0;
    case kFileOpenBeside:
        if (const char16_t* name = call.B(kFileOpenBeside))
            return OpenBeside(name);
        return 0;
    case kFileGetRoot:
        return LoadRoot();
    }
    // A resource answer of 0 goes on to HandleReading, which has no case for those messages and
    // answers 0 too.
    if (const Word answer = HandleResource(call, *file))
        return answer;
    return HandleReading(call, *file);
}

// ---- Resources

Word LayoutFile::HandleResource(const Call& call, OpenLayout& file) {
    switch (call.message) {
    case kFileGetString:
        return file.GetText(call.A(kFileGetString));
    case kFileGetFont:
        return file.GetFont(call.A(kFileGetFont));
    case kFileGetImageSet:
        return file.GetImageSet(call.A(kFileGetImageSet));
    case kFileGetData: {
        const std::vector<uint8_t>* data = file.GetData(call.A(kFileGetData));
        const DataRequest* request = call.B(kFileGetData);
        // Without a buffer the answer is the full size, so a caller can ask first and fetch later.
        // With one it is the number of bytes copied: 3 for 5 bytes of data and a capacity of 3. A
        // negative capacity counts as 0.
        if (!data || !request || !request->buffer)
            return data ? data->size() : 0;
        const size_t count = std::min(data->size(), static_cast<size_t>(std::max(request->capacity, 0)));
        std::memcpy(request->buffer, data->data(), count);
        return count;
    }
    case kFileGetLinkedPath: {
        const ZelFSExp* path = file.GetLinkedPath(call.A(kFileGetLinkedPath));
        if (const ZelFSExp** out = call.B(kFileGetLinkedPath); out && path)
            *out = path;
        return path != nullptr;
    }
    case kFileGetLinked:
        return call.Answer(kFileGetLinked, file.GetLinked(call.A(kFileGetLinked)));
    case kFileSendBlocks: {
        std::vector<PropertyBlock> blocks = file.GetBlocks();
        if (blocks.empty() || !call.B(kFileSendBlocks))
            return 0;
        // The blocks are a local here, so the receiver must copy what it wants to keep.
        Send(call.B(kFileSendBlocks), kHookSetBlocks, 0, &blocks);
        return 1;
    }
    case kFileMakeRegion:
        return call.Answer(kFileMakeRegion, MakeRegion(file.GetImage(call.A(kFileMakeRegion))));
    case kFileFontCount: {
        const ResourceRules* rules = file.Rules();
        const IdSet* ids = rules ? rules->IdsOf(kResourceFont) : nullptr;
        return ids && ids->Size() ? ids->Size() : file.FontCount();
    }
    case kFileGetFontIds:
        return GetFontIds(call.A(kFileGetFontIds), call.B(kFileGetFontIds));
    }
    return 0;
}

Word LayoutFile::GetFontIds(int32_t most, int32_t* out) {
    if (most <= 0 || !out)
        return 0;
    const size_t room = static_cast<size_t>(most);
    const ResourceRules* rules = File()->Rules();
    const IdSet* ruled = rules ? rules->IdsOf(kResourceFont) : nullptr;
    const std::vector<int32_t> ids = ruled ? ruled->List(room) : File()->FontIds();
    std::copy_n(ids.begin(), std::min(ids.size(), room), out);
    // Tells whether there are fonts, not how many ids were written.
    return ruled || File()->FontCount();
}

// A resource set, if there is one, finds the name by itself and gets it unchanged. Otherwise the
// name is looked up in the folder of this file: the segment .. takes the file's own name away, so
// c.vui asked of /a/b.vui leads to /a/c.vui.
ZelObject LayoutFile::OpenBeside(std::u16string_view name) {
    std::u16string text(name);
    if (ZelObject set = File()->resourceSet)
        return Send(set, kResourcesOpenLayout, 0, text.c_str());
    std::ranges::replace(text, u'\\', u'/');
    ZelFSExp* path = Zel0FSExpCreateAbs(File()->Path());
    ZelFSRef* beside = nullptr;
    if (path && Zel0FSExpAppendSeg(path, u"..") && Zel0FSExpAppendSeg(path, text.c_str()))
        beside = Zel0FSExpCalculateFSRCreate(path, nullptr);
    Zel0FSExpRelease(path);
    ZelObject opened = beside ? OpenLayoutFile(beside) : nullptr;
    Zel0FSRRelease(beside);
    return opened;
}

// ---- Reading the tree

bool LayoutFile::StartReading() {
    // An existing reader goes on where the last message left it. After a reset the tree is asked
    // for anew.
    if (!reader)
        reader = File()->ReadTree();
    return reader != nullptr;
}

Word LayoutFile::HandleReading(const Call& call, OpenLayout&) {
    switch (call.message) {
    case kFileSkip:
        return StartReading() && reader->Skip();
    case kFileIsAtEnd:
        return StartReading() && reader->IsAtEnd();
    case kFileReadTag:
    case kFileReadText: {
        const size_t size = static_cast<size_t>(std::max<intptr_t>(call.A(kFileReadTag), 0));
        char* out = call.B(kFileReadTag);
        if (!out || !size || !StartReading())
            return 0;
        const std::optional<std::string> text =
            call.message == kFileReadTag ? reader->ReadTag(size) : reader->ReadText(size);
        if (!text)
            return 0;
        // Tags are compared as whole words.
        if (call.message == kFileReadTag)
            std::memset(out, 0, size);
        // The closing null is copied too, so the reader must return at most size - 1 characters.
        std::memcpy(out, text->c_str(), text->size() + 1);
        return 1;
    }
    case kFileReadInteger:
        return StartReading() && Give(reader->ReadInteger(), call.B(kFileReadInteger));
    case kFileReadReal:
        // Cleared beforehand because Give doesn't touch out when nothing can be read.
        if (double* out = call.B(kFileReadReal))
            *out = 0;
        return StartReading() && Give(reader->ReadReal(), call.B(kFileReadReal));
    case kFileReadRectangle:
        if (RECT* out = call.B(kFileReadRectangle))
            *out = {};
        // Unlike the numbers, rectangles and points don't start the tree. They need a reader that
        // is already at work.
        return reader && Give(reader->ReadRectangle(), call.B(kFileReadRectangle));
    case kFileReadPoint:
        if (POINT* out = call.B(kFileReadPoint))
            *out = {};
        return reader && Give(reader->ReadPoint(), call.B(kFileReadPoint));
    case kFileLoadProperties:
        if (ZelObject object = call.B(kFileLoadProperties); object && StartReading())
            return LoadProperties(object);
        return 0;
    }
    return 0;
}

// The object gets this file with each tag and reads the value through it, which moves the same
// reader on to the next tag. The reader is tested anew in each round because a message sent to
// this file meanwhile, such as kFileGetRoot, can reset it. The answer is then 0, as for a refused
// property.
Word LayoutFile::LoadProperties(ZelObject object) {
    while (reader && !reader->IsAtEnd()) {
        const std::optional<uint32_t> tag = reader->ReadShortTag();
        if (!tag || !Send(object, kLoadProperty, *tag, self))
            return 0;
    }
    return reader != nullptr;
}

Word LayoutFile::LoadRoot() {
    if (!StartReading())
        return 0;
    const std::optional<uint32_t> tag = reader->ReadShortTag();
    constexpr uint32_t kUnscaledTree = Tag("proj");
    // An unread tag equals neither value, so *tag is set from here on.
    if (tag != kClassContainer && tag != kUnscaledTree) {
        reader.reset();
        return 0;
    }

    // One kind of tree is loaded as if the display had no scale.
    struct Unscaled {
        // Initialised before the constructor body runs, so it holds the old scale when Set(1.0)
        // replaces it. The destructor restores it on every return, after scripts and kLoaded have
        // run without scale too.
        double before = DisplayScale();
        Unscaled() { Set(1.0); }
        ~Unscaled() { Set(before); }
        static void Set(double scale) { Zel0ConfigEngine(kConfigScale, reinterpret_cast<intptr_t>(&scale)); }
    };
    std::optional<Unscaled> unscaled; // only then: other threads read the scale
    if (tag == kUnscaledTree)
        unscaled.emplace();

    ObjectRef tree = ObjectRef::New(*tag);
    const bool isLoaded = tree && LoadProperties(tree);
    reader.reset();
    if (!isLoaded)
        return 0;
    const ResourceRules* rules = File()->Rules();
    auto apply = [&](int32_t script, int32_t id) { return ApplyScript(tree, script, id); };
    // Rules choose which script goes to which element. Without them, or if they answer false, each
    // script goes to the element with its own number.
    if (!rules || !rules->ApplyScripts(apply))
        for (int32_t id : File()->ScriptIds())
            apply(id, id);
    // The last script's reader may still be here. It goes before kLoaded, so that an element
    // reading now starts the tree and not the rest of a script.
    reader.reset();
    Send(tree, kLoaded, 0, self);
    Send(tree, kElementStateChanged);
    // The answer is borrowed: root keeps the tree alive until this object goes or loads another
    // one.
    root = tree;
    return root.Get();
}

// Properties for one element, by its id. Answers whether there is such a script.
bool LayoutFile::ApplyScript(ZelObject tree, int32_t script, int32_t id) {
    reader = File()->ReadScript(script);
    if (!reader)
        return false;
    ZelObject target = Send(tree, kNodeFindId, id);
    // The script exists, so the answer stays true even if no element has the id.
    if (!target || reader->ReadShortTag() != Tag("scrt"))
        return true;
    while (reader && !reader->IsAtEnd()) {
        const std::optional<uint32_t> tag = reader->ReadShortTag();
        if (!tag)
            break;
        // A refused property doesn't end the script, unlike in LoadProperties.
        Send(target, kLoadProperty, *tag, self);
    }
    Send(target, kNodeScriptApplied);
    return true;
}
