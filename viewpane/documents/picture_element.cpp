/*
 * Turns messages into calls on one engine picture, which picture_ holds, and gives its layers out
 * as elements. Handle itself answers the messages that make, load, save or reveal the picture.
 * With a picture present, the rest run through HandleLayers, HandlePixels and HandleProperties,
 * then the table of numbers, and end at the base class. Hold is where one picture replaces
 * another, and it ends the old one with its layers and selection first. Layers are counted from 1,
 * and one that is taken out passes to whoever asked for it.
 */
#include "viewpane/documents/picture_element.h"

#include "ops/geometry/geometry.h"
#include "viewpane/documents/blocks.h"
#include "viewpane/documents/layer_element.h"
#include "viewpane/documents/number_properties.h"
#include "viewpane/documents/plug_table.h"

#include <string_view>

namespace viewpane {
namespace {

// SetSelection writes the mask here as well, after it has given it to zelSetSelection.
constexpr PictureProperty<ZelLayer*> kPictureSelection{-213};

// HandleProperties looks here last. A row names the property, the message that reads it and the
// one that writes it: kPictureSetUndoCapacity with 5 in a writes 5 to kPictureUndoCapacity.
constexpr NumberProperty<ZelPicture> kNumbers[] = {
    {kPictureLayerCount, kPictureGetLayerCount, kOnlyRead},
    {kPictureCurrentLayer, kPictureGetCurrentIndex, kPictureSetCurrentIndex},
    {kPictureModified, kPictureIsModified, kPictureSetModified},
    {kPictureBitsPerPixel, kPictureGetDepth, kPictureSetDepth},
    {kPictureUndoCapacity, kPictureGetUndoCapacity, kPictureSetUndoCapacity},
    {kPictureRecordsUndo, kPictureGetRecordsUndo, kPictureSetRecordsUndo},
    {kPictureShowsLevels, kOnlyWritten, kPictureSetShowsLevels},
};

// ---- Properties

bool SetSize(ZelPicture* picture, const SIZE* size) {
    // A null size answers false before the picture is touched, and the height is written only when
    // the width was accepted.
    return size && SetPropertyOf(picture, kPictureWidth, size->cx) &&
           SetPropertyOf(picture, kPictureHeight, size->cy);
}

int32_t SetPath(ZelPicture* picture, const char16_t* path) {
    char16_t whole[MAX_PATH] = {};
    // A copy that fills the buffer has left no room for the closing zero, so the longest path
    // taken has 259 characters; one of 260 or more is refused rather than cut.
    if (!path || std::u16string_view(path).copy(whole, MAX_PATH) == MAX_PATH)
        return kImagingArgument;
    // The whole buffer goes to the engine, not just the text; it was zeroed above, so the part
    // behind the path is zeros.
    return zelSetPictureProperty(picture, kPicturePath, whole, sizeof whole, 0);
}

// A resolution is kept twice: as an item of the picture, and as an EXIF tag, which is believed first.
struct Resolution {
    PictureProperty<> item;
    // The number under which zelGetExifInfo and zelSetExifInfo know the tag, counted from
    // kItemTagsPicture.
    int32_t tag;
};
constexpr Resolution kAcross = {{kItemXResolution}, kItemTagsPicture + 14};
constexpr Resolution kDown = {{kItemYResolution}, kItemTagsPicture + 15};

// EXIF keeps a resolution as a fraction of two unsigned 32-bit numbers. The struct is passed as
// raw bytes, so its layout must stay just that.
struct Rational {
    uint32_t numerator, denominator;
};

// Writes both places, because ResolutionOf asks the tag first and would go on giving an old tag if
// only the item changed. 240 is stored as 240 in the item and as 240/1 in the tag.
bool SetResolution(ZelPicture* picture, Resolution which, int32_t dotsPerInch) {
    const Rational exact = {static_cast<uint32_t>(dotsPerInch), 1};
    SetPropertyOf(picture, which.item, dotsPerInch);
    zelSetExifInfo(picture, which.tag, &exact, sizeof exact);
    return true;
}

int32_t ResolutionOf(ZelPicture* picture, Resolution which) {
    // Starts as 0/0, so that a tag that is not filled in leaves a denominator of 0 and the item is
    // asked instead.
    Rational exact = {};
    zelGetExifInfo(picture, which.tag, &exact, sizeof exact);
    // The fraction is cut to a whole number: 725/10 gives 72. A result of 0, as from 1/2 or from a
    // zero denominator, counts as no resolution.
    const uint32_t whole = exact.denominator ? exact.numerator / exact.denominator : 0;
    // The quotient is unsigned and can exceed what the answer holds, so 4294967295/1 becomes
    // INT32_MAX instead of a negative number.
    return whole ? static_cast<int32_t>(std::min<uint32_t>(whole, INT32_MAX))
                 : PropertyOf(picture, which.item);
}

// HandleProperties sends just four messages here, so the default case is kPictureGetMetadata.
int32_t PassRecord(ZelPicture* picture, Message message, const PicturePropertyRecord& record) {
    switch (message) {
    case kPictureSetProperty:
        return zelSetPictureProperty(picture, record.id, record.data, record.size, 0);
    case kPictureGetProperty:
        return zelGetPictureProperty(picture, record.id, record.data, record.size, nullptr);
    case kPictureSetMetadata:
        return zelSetExifInfo(picture, record.id, record.data, record.size);
    default:
        return zelGetExifInfo(picture, record.id, record.data, record.size);
    }
}

// ---- Pixels

ZelLayer* Flatten(ZelPicture* picture, const RECT* area, const BlockRecord* background) {
    // The merge gets a bare pointer to the tile, so the owner must live until zelMergeLayers
    // returns. Without a background the tile is null.
    const OwnedBlock tile = background ? CopyIntoBlock(*background) : nullptr;
    return zelMergeLayers(picture, 1, 1, tile, area, 0, nullptr);
}

bool ReadBits(ZelPicture* picture, const LayerBitsRecord* bits) {
    // The block is made with size 0 because it is only a description: its fields are overwritten
    // below to point at the caller's memory, into which the engine then composes.
    const OwnedBlock block(bits && bits->data ? zelCreateBlock(0, bits->kind, nullptr) : nullptr);
    if (!block)
        return false;
    const RECT& rect = bits->rect;
    *block = {bits->kind, static_cast<uint8_t*>(bits->data), rect, bits->bitsPerPixel, bits->stride};
    // The rectangle is in coordinates of the picture. The stride may be negative, for a buffer
    // whose first row lies last in memory.
    return zelGetPictureBits(block, picture, rect.left, rect.top, rect.right, rect.bottom, bits->stride) == 0;
}

// Both readers have the same signature, so the message decides which one comes in and the record
// is unpacked in one place.
int32_t ReadConvertedBits(decltype(&zelGetBitsInTargetCS) read, ZelPicture* picture,
                          const TargetBitsRecord* bits) {
    if (!bits)
        return kImagingArgument;
    return read(picture, bits->target, bits->intent, bits->area, bits->output, bits->outputFormat,
                bits->outputStride, bits->progress);
}

bool ResizeBitmap(ZelPicture* picture, int32_t depth, const SIZE* size) {
    // The new layer takes the place of the whole picture, so one with several layers is refused.
    if (!size || PropertyOf(picture, kPictureLayerCount) != 1)
        return false;
    // Made before the picture is changed, so a failed resize leaves size, depth and layer as they
    // were.
    ZelLayer* resized = zelDibLayerLinearResize(zelGetLayer(picture, 1, nullptr), depth, size->cx, size->cy);
    if (!resized)
        return false;
    SetSize(picture, size);
    SetPropertyOf(picture, kPictureBitsPerPixel, depth);
    // The old layer goes before the new one comes, so the new one is again layer 1 and the only
    // one.
    DisposeLayer(zelRemoveLayer(picture, 1, nullptr));
    return zelInsertLayer(picture, resized, 1) > 0;
}

// What an element without a picture answers in place of 0.
int32_t ErrorWithoutPicture(Message message) {
    // Messages that are not listed, such as kPictureGetLayerCount, do answer 0 without a picture.
    switch (message) {
    case kPictureUndo:
    case kPictureRedo:
    case kPictureGetFormat:
    case kPictureSetFormat:
    case kPictureCopyProperties:
        return kImagingFailed;
    case kPictureReadTargetBits:
    case kPictureReadPrintBits:
        return kImagingHistory;
    }
    return 0;
}

} // namespace

// ---- Life and files

PictureElement::PictureElement(const PictureElement& other)
    : ZelClass(other), picture_(zelClonePicture(other.picture_, 1, nullptr)) {
    // A null clone is a failure only if there was something to clone; copying an element without a
    // picture is fine. The finder in actions_ is not copied but starts new.
    if (other.picture_ && !picture_)
        throw std::bad_alloc();
}

void PictureElement::OnDestroy() {
    Hold(nullptr);
}

// Takes over the given picture, which may be null. It must not be the one already held, since that
// is destroyed first.
void PictureElement::Hold(ZelPicture* picture) {
    if (picture_) {
        zelRemoveAction(picture_); // its steps end while the picture is whole
        // Goes from the last layer down, so that removing one does not move those still to come:
        // with three it takes 3, 2, 1. Upwards, the second would slide to 1 and be missed.
        for (int32_t index = PropertyOf(picture_, kPictureLayerCount); index > 0; index--)
            DisposeLayer(zelRemoveLayer(picture_, index, nullptr));
        // The selection is not among the numbered layers, so it is taken out by setting none, and
        // then disposed of likewise.
        DisposeLayer(zelSetSelection(picture_, nullptr, nullptr));
        zelDestroyPicture(picture_);
    }
    picture_ = picture;
}

bool PictureElement::Create(const SIZE* size) {
    // A null size keeps the picture that is held; SetSize then answers false without using
    // picture_, which may be null.
    if (size)
        Hold(zelCreatePicture(nullptr));
    return SetSize(picture_, size);
}

template <class Import, class File>
int32_t PictureElement::Load(Import import, const PictureLoadRecord* record, File* file) {
    static constexpr PictureLoadRecord kDefault = DefaultLoadRecord();
    // The old picture ends before the file is read, so a load that fails leaves a new picture
    // without layers, not the earlier one.
    Hold(zelCreatePicture(nullptr));
    return import(FindPlugTable(), picture_, file, record ? record : &kDefault);
}

template <class Export, class File>
int32_t PictureElement::Save(Export write, PictureSaveRecord* record, File* file) {
    // The arguments are checked before the picture, so a missing record gives kImagingArgument
    // even when there is nothing to save.
    if (!record || !file)
        return kImagingArgument;
    if (!picture_)
        return kImagingRefused;
    const int32_t result = write(FindPlugTable(), file, picture_, record);
    // Only a save that succeeded clears the mark; after a failure the picture still counts as
    // modified.
    if (result == 0)
        SetPropertyOf(picture_, kPictureModified, 0);
    return result;
}

// ---- Messages

Word PictureElement::Handle(const Call& call) {
    // Messages of other groups go to the base class at once, so a missing picture does not change
    // their answer.
    if (call.message.group != kPictureCreate.group)
        return call.Base();
    switch (call.message) {
    case kPictureCreate:
        return Create(call.B(kPictureCreate));
    case kPictureLoad:
        return Load(zelImportToPicture, call.A(kPictureLoad), call.B(kPictureLoad));
    case kPictureLoadRef:
        return Load(zelImportToPictureRef, call.A(kPictureLoadRef), call.B(kPictureLoadRef));
    case kPictureSave:
        return Save(zelExportImage, call.A(kPictureSave), call.B(kPictureSave));
    case kPictureSaveRef:
    case kPictureExportRef:
        return Save(zelExportImageRef, call.A(kPictureSaveRef), call.B(kPictureSaveRef));
    case kPictureGetHandle:
    case kPictureGetDocument:
        return call.Answer(kPictureGetHandle, picture_);
    }
    // The handlers from here on use picture_ without checking it, so this is the test that they
    // rely on.
    return picture_ ? HandleLayers(call) : Word(ErrorWithoutPicture(call.message));
}

Word PictureElement::HandleLayers(const Call& call) {
    const auto number = static_cast<int32_t>(call.a);
    switch (call.message) {
    case kPictureGetLayer:
        return ElementOfLayer(zelGetLayer(picture_, number, nullptr));
    case kPictureGetCurrentLayer:
        return ElementOfLayer(zelGetLayer(picture_, PropertyOf(picture_, kPictureCurrentLayer), nullptr));
    case kPictureInsertLayer:
        return InsertLayer(number, call.B(kPictureInsertLayer));
    case kPictureRemoveLayer:
        // The engine gives the layer up, and the caller must release the element it receives.
        return ElementOfLayer(zelRemoveLayer(picture_, number, nullptr));
    case kPictureSwapLayers:
        return zelSwapLayer(picture_, number, call.B(kPictureSwapLayers)) == 0;
    case kPictureSetSelection:
        return SetSelection(call.A(kPictureSetSelection));
    case kPictureGetSelection:
        return ElementOfLayer(zelGetSelection(picture_, nullptr));
    case kPictureIsPointSelected:
        return zelIsPtInSelection(zelGetSelection(picture_, nullptr), call.B(kPictureIsPointSelected));
    case kPictureClearHistory:
        return zelRemoveAction(picture_) == 0;
    case kPictureUndo:
        return zelUndoAction(picture_);
    case kPictureRedo:
        return zelRedoAction(picture_);
    case kPictureSeekAction:
        return zelSeekAction(picture_, number);
    case kPictureGetAction:
        return actions_.Find(zelGetPictureAction, picture_, number, call.B(kPictureGetAction));
    }
    return HandlePixels(call);
}

Word PictureElement::HandlePixels(const Call& call) {
    switch (call.message) {
    case kPictureFlatten:
        return LayerElement::NewOwning(Flatten(picture_, call.A(kPictureFlatten), call.B(kPictureFlatten)));
    case kPictureReadBits:
        return ReadBits(picture_, call.B(kPictureReadBits));
    case kPictureReadTargetBits:
        return ReadConvertedBits(zelGetBitsInTargetCS, picture_, call.B(kPictureReadTargetBits));
    case kPictureReadPrintBits:
        return ReadConvertedBits(zelGetBitsInPrintPreview, picture_, call.B(kPictureReadPrintBits));
    case kPictureConvert:
        return Convert(call.A(kPictureConvert), call.B(kPictureConvert));
    case kPictureResizeBitmap:
        return ResizeBitmap(picture_, call.A(kPictureResizeBitmap), call.B(kPictureResizeBitmap));
    }
    return HandleProperties(call);
}

Word PictureElement::HandleProperties(const Call& call) {
    const auto number = static_cast<int32_t>(call.a);
    switch (call.message) {
    case kPictureGetSize:
        if (SIZE* size = call.B(kPictureGetSize))
            *size = {PropertyOf(picture_, kPictureWidth), PropertyOf(picture_, kPictureHeight)};
        return call.B(kPictureGetSize) != nullptr;
    case kPictureSetSize:
        return SetSize(picture_, call.B(kPictureSetSize));
    case kPictureSetProperty:
    case kPictureGetProperty:
    case kPictureSetMetadata:
    case kPictureGetMetadata: {
        // The four messages carry the same record in b, so one accessor serves them all.
        const PicturePropertyRecord* record = call.B(kPictureSetProperty);
        return record ? PassRecord(picture_, call.message, *record) : 0;
    }
    case kPictureSetPalette:
        return SetPropertyOf(picture_, kPicturePalette, call.A(kPictureSetPalette));
    case kPictureGetPalette:
        return call.Answer(kPictureGetPalette, PropertyOf(picture_, kPicturePalette));
    case kPictureSetResolutionX:
        return SetResolution(picture_, kAcross, number);
    case kPictureGetResolutionX:
        return ResolutionOf(picture_, kAcross);
    case kPictureSetResolutionY:
        return SetResolution(picture_, kDown, number);
    case kPictureGetResolutionY:
        return ResolutionOf(picture_, kDown);
    case kPictureGetPath:
        // The caller's buffer must hold MAX_PATH characters, since the full 520 bytes are offered
        // to the engine.
        return zelGetPictureProperty(picture_, kPicturePath, call.B(kPictureGetPath),
                                     MAX_PATH * sizeof(char16_t), nullptr);
    case kPictureSetPath:
        return SetPath(picture_, call.B(kPictureSetPath));
    case kPictureGetFormat: {
        const int32_t format = PropertyOf(picture_, kPictureFormat);
        // A picture whose format is not known answers with an error code, not with kFormatAny.
        return format == kFormatAny ? kImagingFailed : format;
    }
    case kPictureSetFormat:
        return zelSetPictureProperty(picture_, kPictureFormat, &number, sizeof number, 0);
    case kPictureCopyProperties:
        // The other picture is reached by a message to its element, as its engine object is
        // private to it.
        return zelClonePictureProp(picture_, Send(call.B(kPictureCopyProperties), kPictureGetHandle),
                                   nullptr);
    }
    const std::optional<Word> answer = AnswerNumberProperty(kNumbers, picture_, call);
    return answer ? *answer : call.Base();
}

// ---- Layers

bool PictureElement::InsertLayer(int32_t position, ZelObject element) {
    if (zelInsertLayer(picture_, LayerElement::LayerOf(element), position) <= 0)
        return false;
    // The owner is set only once the engine has taken the layer; a refused element keeps the owner
    // it had.
    Send(element, kLayerSetOwner, self);
    return true;
}

ZelObject PictureElement::SetSelection(ZelObject element) {
    ZelLayer* mask = LayerElement::LayerOf(element);
    ZelLayer* before = zelSetSelection(picture_, mask, nullptr);
    SetPropertyOf(picture_, kPictureSelection, mask);
    // The mask before passes to the caller, who has to release it. Setting the same mask again
    // answers null, or the caller would release the one still in use.
    return before == mask ? nullptr : ElementOfLayer(before);
}

// Builds a second picture and gives it out only when every layer was converted. On an early return
// the reference in element drops the unfinished one, and this picture stays unchanged.
ZelObject PictureElement::Convert(intptr_t mode, const FilterProgress* progress) const {
    // Indexed by the mode itself, 0 to 3, so the order must follow ConvertMode.
    constexpr int32_t kDepthOfMode[] = {kPixel8, kPixel16, kPixel24, kPixel48};
    if (mode < 0 || mode >= std::ssize(kDepthOfMode))
        return nullptr;
    ObjectRef element = ObjectRef::New(kClassPicture);
    PictureElement* converted = Of(element);
    if (!converted)
        return nullptr;
    // Cloned with 0, where the copy constructor has 1, since the converted layers are put in
    // below.
    converted->Hold(zelClonePicture(picture_, 0, nullptr));
    if (!SetPropertyOf(converted->picture_, kPictureBitsPerPixel, kDepthOfMode[mode]))
        return nullptr;
    for (int32_t index = 1; ZelLayer* layer = zelGetLayer(picture_, index, nullptr); index++) {
        // The operation writes into its record, so each layer starts with a fresh copy of the
        // caller's.
        FilterProgress own = progress ? *progress : FilterProgress{};
        ZelLayer* result = zopConvertLayer(layer, mode, &own, nullptr);
        if (!converted->InsertLayer(index, LayerElement::NewOwning(result)))
            return nullptr;
    }
    // Comes after the loop, when the layer that the index names exists in the new picture.
    SetPropertyOf(converted->picture_, kPictureCurrentLayer, PropertyOf(picture_, kPictureCurrentLayer));
    return element.Release();
}

} // namespace viewpane
