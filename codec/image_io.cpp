// The zelIO functions: they choose a plug for a stream and hand each step to it.
#include "codec/plug_table.h"

#include "platform/system/memory.h"

#include <algorithm>
#include <new>

// An open picture: the plug that does the work and what goes with it. The destructor's body runs
// before the members are destroyed, so the plug goes while ownTable still exists. A table given by
// the caller is not owned here, and ownTable then stays null.
struct ZelIOImage {
    std::unique_ptr<PlugTable> ownTable; // outlives the plug
    PlugInstance* plug = nullptr;
    AssignProcCtrlFunction assignControl = nullptr;

    ~ZelIOImage() {
        if (plug && plug->destroy)
            plug->destroy(plug);
    }
};

namespace {

int32_t ErrorOf(PlugInstance* plug) {
    // Only a negative code is passed on. 0 or a positive one would look like success or a number
    // of rows to the caller, so kErrorUnknown takes its place.
    const int32_t error = plug->getLastError ? plug->getLastError(plug) : 0;
    return error < 0 ? error : kErrorUnknown;
}

// The caller's table, or one of the image's own.
PlugTable& TableFor(PlugTable* table, std::unique_ptr<PlugTable>& own) {
    if (table)
        return *table;
    // The reference returned is to what own holds, so own has to live as long as the table is
    // used.
    own = std::make_unique<PlugTable>();
    return *own;
}

// Calls make(image, table), which gives 0 or an error, and answers the finished image.
template <class Make>
ZelIOImage* MakeImage(PlugTable* table, ZelIOStream* stream, int32_t* error, Make make) {
    // Stays as it is when there is no stream, as make isn't called then.
    int32_t failure = kErrorUnknown;
    KeepPictures();
    try {
        // Held by a unique_ptr so that a failed or throwing make destroys the plug too. The error
        // has been fetched from the plug by then, as make returns it by value.
        auto image = std::make_unique<ZelIOImage>();
        if (stream)
            failure = make(*image, TableFor(table, image->ownTable));
        if (failure == 0)
            return image.release();
    } catch (...) {
        // Whatever was thrown, the caller gets the code for lack of memory.
        failure = kErrorMemory;
    }
    // Written on failure only; after a success the caller's variable keeps its old value.
    if (error)
        *error = failure;
    return nullptr;
}

bool TakeReader(ZelIOImage& image, const PlugTable::Entry& entry, ZelIOStream* stream, int32_t format) {
    image.plug = entry.getPlug(stream, kPlugRead, format);
    // The control function must come from the same entry as the plug, since it is later called
    // with that plug.
    if (image.plug)
        image.assignControl = entry.assignControl;
    return image.plug != nullptr;
}

// The first in table order that takes the mode and the format.
bool TakeWriter(ZelIOImage& image, PlugTable& table, ZelIOStream* stream, int32_t mode, int32_t format) {
    // At gives null past the last entry, which ends the loop. When nobody takes the stream,
    // image.plug is null again.
    for (size_t i = 0; const PlugTable::Entry* entry = table.At(i); i++) {
        image.plug = entry->getPlug(stream, mode, format);
        if (!image.plug)
            continue;
        image.assignControl = entry->assignControl;
        return true;
    }
    return false;
}

using InfoSlot = int32_t (*PlugInstance::*)(PlugInstance*, ImageInfo*);

ZelIOImage* Open(PlugTable* table, ZelIOStream* stream, ImageInfo* info, int32_t format, int32_t* error,
                 InfoSlot slot, int32_t errorWithoutSlot) {
    return MakeImage(table, stream, error, [&](ZelIOImage& image, PlugTable& plugs) -> int32_t {
        if (!info)
            return kErrorUnknown;
        // The plug that fits the file's extension is asked first, then the others in table order.
        // Taking the stream is final: if reading then fails, no other plug is tried.
        const PlugTable::Entry* byName = plugs.FindByExtension(stream);
        bool taken = byName && TakeReader(image, *byName, stream, format);
        for (size_t i = 0; !taken; i++) {
            const PlugTable::Entry* entry = plugs.At(i);
            if (!entry)
                return kErrorUnknown;
            // Compares addresses, so the entry already asked by extension isn't asked again.
            // Without such an entry byName is null and none is skipped.
            taken = entry != byName && TakeReader(image, *entry, stream, format);
        }
        const auto read = image.plug->*slot;
        // A plug may take the stream and yet lack this slot; the caller of Open chooses the error,
        // such as kErrorNoThumbnail for thumbnails.
        if (!read)
            return errorWithoutSlot;
        // A picture without width or height counts as failed even if the plug reports success.
        // ErrorOf then gives kErrorUnknown if the plug kept no code.
        return read(image.plug, info) && info->width != 0 && info->height != 0 ? 0 : ErrorOf(image.plug);
    });
}

// 0, or the plug's error when it fails or doesn't support the step.
template <class... Slot, class... Arguments>
int32_t Do(ZelIOImage* image, int32_t (*PlugInstance::*slot)(PlugInstance*, Slot...),
           Arguments... arguments) {
    if (!image)
        return kErrorLock;
    const auto step = image->plug->*slot;
    // A missing slot and a step that answers 0 both end in ErrorOf, so the caller can't tell them
    // apart unless the plug's code does.
    return step && step(image->plug, arguments...) ? 0 : ErrorOf(image->plug);
}

// The rows moved, or the plug's error.
int32_t MoveRows(ZelIOImage* image,
                 int32_t (*PlugInstance::*slot)(PlugInstance*, int32_t, uint8_t* const*, int32_t),
                 int32_t count, uint8_t* const* planes, int32_t step) {
    if (!image)
        return kErrorLock;
    const auto move = image->plug->*slot;
    const int32_t moved = move ? move(image->plug, count, planes, step) : 0;
    // No rows moved is an error, also at the end of the picture; a positive answer may still be
    // less than count.
    return moved > 0 ? moved : ErrorOf(image->plug);
}

int32_t AddItem(ZelIOImage* image,
                int32_t (*PlugInstance::*slot)(PlugInstance*, int32_t, const void*, int32_t), int32_t id,
                const void* data, int32_t size) {
    if (!image)
        return kErrorLock;
    // Unlike in Do, a missing slot is no error: a format that takes no items is written without
    // them. A plug that has the slot but refuses the item does give an error.
    return image->plug->*slot ? Do(image, slot, id, data, size) : 0;
}

} // namespace

// ---- Plug tables

PlugTable* zelIOLoadPlugs() {
    return zelIOLoadPlugsEx(nullptr);
}

PlugTable* zelIOLoadPlugsEx(const char16_t* folder) {
    try {
        auto table = std::make_unique<PlugTable>(folder ? folder : u"");
        table->LoadFiles();
        return table.release();
    } catch (...) {
        // A table loaded halfway is freed by its unique_ptr. The functions that take a table
        // accept this null and make one of their own.
        return nullptr;
    }
}

PlugTable* zelIOLoadPlugsByZelVector(void*) {
    return nullptr;
}

void zelIOUnloadPlugs(PlugTable* table) {
    // Close the images opened with this table first, as a table has to outlive the plugs taken
    // from it.
    delete table;
}

void zelIOEnumPlugsInfo(PlugInfoCallback callback, void* user) {
    zelIOEnumPlugsInfoEx(nullptr, callback, user);
}

void zelIOEnumPlugsInfoEx(PlugTable* table, PlugInfoCallback callback, void* user) {
    if (!callback)
        return;
    try {
        std::unique_ptr<PlugTable> own;
        PlugTable& plugs = TableFor(table, own);
        for (size_t i = 0; const PlugTable::Entry* entry = plugs.At(i); i++) {
            PlugInfo info{};
            // Tells the plug how much room there is: CopyPlugInfo copies no more than this size.
            info.size = sizeof info;
            // The record lives on the stack for one round only, so the callback must copy what it
            // wants to keep.
            if (entry->getInfo && entry->getInfo(&info))
                callback(&info, user);
        }
    } catch (const std::bad_alloc&) {
    }
}

int32_t zelIOGetSaveList(PlugTable* table, int32_t format, int32_t room, SaveListEntry* entries) {
    try {
        std::unique_ptr<PlugTable> own;
        PlugTable& plugs = TableFor(table, own);
        int32_t total = 0;
        for (size_t i = 0; const PlugTable::Entry* entry = plugs.At(i); i++) {
            // No stream is needed, as the instance only answers for its save list and is destroyed
            // at once.
            PlugInstance* plug = entry->getPlug(nullptr, kPlugCreate, format);
            if (!plug)
                continue;
            // total counts every entry, also those without room. With room 5 and lists of 3 and 4,
            // the second plug gets left = 2 and writes from entries + 3, and total becomes 7. A
            // third would get 0 and null, and only count.
            const int32_t left = entries ? std::max(0, room - total) : 0;
            if (plug->getSaveList)
                total += plug->getSaveList(left, left > 0 ? entries + total : nullptr);
            plug->destroy(plug);
        }
        // May be larger than room; a call with null entries gives the number to allocate for.
        return total;
    } catch (const std::bad_alloc&) {
        return 0;
    }
}

// ---- Opening and closing

ZelIOImage* zelIOOpenImage(PlugTable* table, ZelIOStream* stream, ImageInfo* info, int32_t format,
                           int32_t* error) {
    return Open(table, stream, info, format, error, &PlugInstance::readInfo, kErrorUnsupported);
}

ZelIOImage* zelIOOpenThumb(PlugTable* table, ZelIOStream* stream, ImageInfo* info, int32_t format,
                           int32_t* error) {
    return Open(table, stream, info, format, error, &PlugInstance::readThumbInfo, kErrorNoThumbnail);
}

ZelIOImage* zelIOOpenImageToUpdateInfo(PlugTable* table, ZelIOStream* stream, int32_t format,
                                       int32_t* error) {
    return MakeImage(table, stream, error, [&](ZelIOImage& image, PlugTable& plugs) -> int32_t {
        if (!TakeWriter(image, plugs, stream, kPlugUpdate, format))
            return kErrorNoWriter;
        // No records go along. A plug from MakePlug whose format has OpenForUpdate ignores both
        // arguments.
        return Do(&image, &PlugInstance::createImage, nullptr, nullptr);
    });
}

ZelIOImage* zelIOCreateImage(PlugTable* table, ZelIOStream* stream, const ImageCreateInfo* info,
                             WriteLayout* layout, int32_t* error) {
    return MakeImage(table, stream, error, [&](ZelIOImage& image, PlugTable& plugs) -> int32_t {
        // info is checked first because its format is needed to choose the plug; a null one gives
        // the same error as finding no writer.
        if (!info || !TakeWriter(image, plugs, stream, kPlugCreate, info->format))
            return kErrorNoWriter;
        return Do(&image, &PlugInstance::createImage, info, layout);
    });
}

void zelIOCloseImage(ZelIOImage* image) {
    // Destroys the plug, which for one from MakePlug runs the format's Finish. No error comes back
    // from here.
    delete image;
}

void zelIOAssignProcCtrl2Prepare(ZelIOImage* image, const PlugProcCtrl* control) {
    if (image && control && image->assignControl)
        image->assignControl(image->plug, control);
}

// ---- Steps

void zelIOEnumImageInfo(ZelIOImage* image, InfoItemCallback callback, void* user) {
    // The plug itself needs no check: MakeImage hands out an image only after a plug was taken.
    if (image && image->plug->enumImageInfo)
        image->plug->enumImageInfo(image->plug, callback, user);
}

void zelIOEnumLayerInfo(ZelIOImage* image, InfoItemCallback callback, void* user) {
    if (image && image->plug->enumLayerInfo)
        image->plug->enumLayerInfo(image->plug, callback, user);
}

int32_t zelIOStartReadImage(ZelIOImage* image, RowFormat* rows) {
    return Do(image, &PlugInstance::startReadImage, rows);
}

int32_t zelIOStartReadLayer(ZelIOImage* image, RowFormat* rows) {
    return Do(image, &PlugInstance::startReadLayer, rows);
}

int32_t zelIOReadRows(ZelIOImage* image, int32_t count, uint8_t* const* planes, int32_t step) {
    return MoveRows(image, &PlugInstance::readRows, count, planes, step);
}

int32_t zelIOPassRows(ZelIOImage* image, int32_t count, uint8_t* const* planes, int32_t step) {
    // Plugs from MakePlug leave passRows empty, so their rows are read instead. A null image ends
    // up in MoveRows, which answers kErrorLock.
    const bool canPass = image && image->plug->passRows;
    return MoveRows(image, canPass ? &PlugInstance::passRows : &PlugInstance::readRows, count, planes, step);
}

int32_t zelIOCreateLayer(ZelIOImage* image, const RowFormat* rows, WriteLayout* layout) {
    // For plugs from MakePlug, layout works both ways: the caller's values are the starting point,
    // and the format's changes are copied back.
    return Do(image, &PlugInstance::createLayer, rows, layout);
}

int32_t zelIOAddImageInfo(ZelIOImage* image, int32_t id, const void* data, int32_t size) {
    return AddItem(image, &PlugInstance::addImageInfo, id, data, size);
}

int32_t zelIOAddLayerInfo(ZelIOImage* image, int32_t id, const void* data, int32_t size) {
    return AddItem(image, &PlugInstance::addLayerInfo, id, data, size);
}

int32_t zelIOStartWriteImage(ZelIOImage* image) {
    return Do(image, &PlugInstance::startWriteImage);
}

int32_t zelIOStartWriteLayer(ZelIOImage* image) {
    return Do(image, &PlugInstance::startWriteLayer);
}

int32_t zelIOWriteRows(ZelIOImage* image, int32_t count, uint8_t* const* planes, int32_t step) {
    return MoveRows(image, &PlugInstance::writeRows, count, planes, step);
}

int32_t zelIONextLayer(ZelIOImage* image) {
    // Having no further layer also shows as an error: a format's false becomes 0, and with no code
    // kept the answer is kErrorUnknown.
    return Do(image, &PlugInstance::nextLayer);
}
