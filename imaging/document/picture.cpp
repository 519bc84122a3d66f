/*
 * Holds the state of a picture: its layers, views, history, palette and colour transform, and a
 * bag of further properties. SetField and GetField serve the numbered properties that live in
 * members, and setting some of them has effects on the views, the history or the zoom levels. The
 * picture owns heap blocks, a transform and perhaps a temporary file, so the Drop functions and
 * setters release the old one when another takes its place, and the destructor releases what is
 * left.
 */
#include "imaging/document/picture.h"

#include "imaging/document/action.h"
#include "imaging/render/zoom_levels.h"

#include <algorithm>

CPicture::~CPicture() {
    zelDestroyLayer(std::exchange(selection, nullptr));
    zelDestroyLayer(std::exchange(auxiliaryLayer, nullptr));
    // Thumbnail and temporary file are found through the property bag, so it must still be filled
    // here.
    DropThumbnail();
    SetColorTransform(nullptr);
    DropTemporaryFile();
    DestroyObject(std::exchange(history, nullptr));
    // The list is emptied before the loop, so a view that detaches itself while leaving does not
    // change the list being walked.
    for (ZelView* view : std::exchange(views_, {}))
        if (auto shown = Find<CPictureView>(view))
            shown->LeavePicture();
    while (!layers_.empty()) {
        // Taken before RemoveLayer shortens the list. Positions count from 1, so LayerCount() is
        // the last one.
        ZelLayer* last = layers_.back();
        RemoveLayer(LayerCount());
        DestroyObject(last);
    }
    zelHeapFree(nullptr, palette);
}

// ---- Views

void CPicture::AttachView(ZelView* view) {
    // A view is listed once, however often it is attached, and one DetachView is enough.
    if (std::find(views_.begin(), views_.end(), view) == views_.end())
        views_.push_back(view);
}

void CPicture::DetachView(ZelView* view) {
    std::erase(views_, view);
}

void CPicture::NotifyViews(int32_t code, const void* data) {
    // The loop walks the list itself, so views must not attach or detach while they are being
    // notified.
    for (ZelView* view : views_)
        if (auto shown = Find<CPictureView>(view))
            shown->Notify(code, data);
}

// ---- Properties

int32_t CPicture::IsModified() const {
    auto steps = Find<CAction>(history);
    // A positive flag wins, and without a history the flag is all there is. Otherwise the history
    // decides: flag 0 with a sequenceId of 3 answers 1.
    return modifiedFlag > 0 || !steps ? modifiedFlag : steps->sequenceId != 0;
}

void CPicture::SetPalette(HANDLE block) {
    // Copied before the old palette is freed, so a failure leaves that one in place. A null block
    // just clears the palette.
    HANDLE copy = CopyHeapBlock(block);
    if (block && !copy)
        throw CodedError(kImagingMemory);
    zelHeapFree(nullptr, std::exchange(palette, copy));
}

void CPicture::SetColorTransform(ZelColorTransform transform) {
    ZelColorTransform old = std::exchange(colorTransform, transform);
    const ZelColorSystem* colors = zelGetDefaultColorSystem();
    // Setting the same transform again must not release it, as it is still in use.
    if (old && old != transform && colors)
        colors->releaseTransform(old);
}

// A picture may own the temporary file that it was read from.
void CPicture::DropTemporaryFile() {
    // One character more than GetProperty may fill, so the path always ends with a zero.
    char16_t path[MAX_PATH + 1] = {};
    int32_t isOwned = 0;
    GetProperty(kItemFlashPixReported, &isOwned, sizeof(isOwned));
    if (isOwned && GetProperty(kItemFlashPixFile, path, MAX_PATH * sizeof(char16_t)) && path[0])
        zelFileDelete(path);
}

void CPicture::DropThumbnail() {
    HANDLE thumbnail = nullptr;
    GetProperty(kItemThumbnail, &thumbnail, sizeof(thumbnail));
    zelHeapFree(nullptr, thumbnail);
    // The bag would otherwise keep the handle of a freed block.
    SetProperty(kItemThumbnail, nullptr, 0);
}

void CPicture::CopyProperties(CPicture& source) {
    if (&source == this)
        return;
    // Both must go before CopyBag replaces the handle and the path through which they are found.
    DropThumbnail();
    DropTemporaryFile();
    NotifyViews(kViewColorManaged, nullptr); // the profile may be another
    SetColorTransform(nullptr);
    CopyBag(source);
    // The thumbnail and the temporary file stay the source's.
    HANDLE none = nullptr;
    int32_t no = 0;
    // CopyBag brought the source's values along. If they stayed, both pictures would free the same
    // thumbnail and delete the same file.
    SetProperty(kItemThumbnail, &none, sizeof(none));
    SetProperty(kItemFlashPixReported, &no, sizeof(no));
    width = source.width;
    height = source.height;
    // Brings the source's number into range before it is copied.
    source.KeepCurrentLayerInside();
    currentLayer = source.currentLayer;
    sourceFormat = source.sourceFormat;
    SetPalette(source.palette);
    bitsPerPixel = source.bitsPerPixel;
}

int32_t CPicture::SetField(int32_t id, const void* buffer, int32_t size) {
    if (id == kItemFlashPixFile) {
        // The old path is read from the bag, so this has to run before the new one is stored
        // there. The flag is cleared with it: whoever hands over a file sets the path first and
        // the flag after.
        DropTemporaryFile();
        int32_t no = 0;
        SetProperty(kItemFlashPixReported, &no, sizeof(no));
        return 0;
    }
    if (id == kItemColorProfile || id == kPictureColorTransform)
        NotifyViews(kViewColorManaged, nullptr);
    // The transform was made for the old profile.
    if (id == kItemColorProfile)
        SetColorTransform(nullptr);
    // The member properties lie between these two ids. The steps above run even for a null buffer.
    if (!buffer || id > kPicturePath || id < kPictureColorTransform)
        return 0;
    if (id == kPicturePalette) {
        SetPalette(TakeWhole<HANDLE>(buffer, size));
        return sizeof(HANDLE);
    }
    if (id == kPictureAuxiliaryLayer) {
        auxiliaryLayer = TakeWhole<ZelLayer*>(buffer, size);
        return sizeof(auxiliaryLayer);
    }
    if (id == kPictureColorTransform) {
        SetColorTransform(TakeWhole<ZelColorTransform>(buffer, size));
        return sizeof(ZelColorTransform);
    }

    // Numbers that can be set; ids such as kPictureLayerCount are missing because they can only be
    // read.
    struct {
        int32_t id;
        int32_t CPicture::*field;
    } constexpr kNumbers[] = {
        {kPictureFormat, &CPicture::sourceFormat},
        {kPictureWidth, &CPicture::width},
        {kPictureHeight, &CPicture::height},
        {kPictureModified, &CPicture::modifiedFlag},
        {kPictureBitsPerPixel, &CPicture::bitsPerPixel},
        {kPictureUndoCapacity, &CPicture::undoCapacity},
        {kPictureCurrentLayer, &CPicture::currentLayer},
        {kPictureCallerValue, &CPicture::callerValue},
        {kPictureShowsLevels, &CPicture::showsLevels},
    };
    auto number = std::find_if(std::begin(kNumbers), std::end(kNumbers),
                               [id](const auto& candidate) { return candidate.id == id; });
    if (number == std::end(kNumbers))
        return 0;
    this->*number->field = TakeWhole<int32_t>(buffer, size);
    if (id == kPictureUndoCapacity)
        SetActionCapacity(history, undoCapacity);
    // IsModified also asks the history, so a flag of 0 alone would not make the picture count as
    // saved.
    if (auto steps = Find<CAction>(history); steps && id == kPictureModified && modifiedFlag == 0)
        MarkHistorySaved(*steps);
    // Reduced copies made under the old setting are dropped in all layers.
    if (id == kPictureShowsLevels)
        for (int32_t position = 1; position <= LayerCount(); ++position)
            if (CLayer* layer = Layer(position))
                DropZoomLevels(*layer);
    return sizeof(int32_t);
}

int32_t CPicture::GetField(int32_t id, void* buffer, int32_t size) {
    switch (id) {
    case kPictureFormat:
        return GiveField(sourceFormat, buffer, size);
    case kPictureWidth:
        return GiveField(width, buffer, size);
    case kPictureHeight:
        return GiveField(height, buffer, size);
    case kPictureModified:
        // The computed answer, not the bare flag that SetField stores.
        return GiveField(IsModified(), buffer, size);
    case kPictureLayerCount:
        return GiveField(LayerCount(), buffer, size);
    case kPictureAuxiliaryLayer:
        return GiveField(auxiliaryLayer, buffer, size);
    case kPictureBitsPerPixel:
        return GiveField(bitsPerPixel, buffer, size);
    case kPictureUndoCapacity:
        return GiveField(undoCapacity, buffer, size);
    case kPicturePalette:
        return GiveField(palette, buffer, size);
    case kPictureCurrentLayer:
        // Layers may have gone since the number was set, so it is corrected before it is given
        // out.
        KeepCurrentLayerInside();
        return GiveField(currentLayer, buffer, size);
    case kPictureViewCount:
        return GiveField(static_cast<int32_t>(views_.size()), buffer, size);
    case kPictureCallerValue:
        return GiveField(callerValue, buffer, size);
    case kPictureShowsLevels:
        return GiveField(showsLevels, buffer, size);
    case kPictureColorTransform:
        return GiveField(colorTransform, buffer, size);
    }
    return 0;
}
