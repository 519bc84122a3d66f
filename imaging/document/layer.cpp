/*
 * Keeps a layer's life, its place in a picture and its properties; the pixels lie in a store that
 * layers may share. SetField is the centre: for most ids it calls Notify before it stores the
 * value, so that reduced copies and the picture's views hear of the change while the old value
 * still stands. A new size, a new block size or a format set before there are blocks goes on to
 * RebuildGrid, which leaves an empty grid. Picture, place and opacity are handed on to the mask or
 * the floating layer where they concern them.
 */
#include "imaging/document/layer.h"

#include "imaging/document/masks.h"
#include "imaging/document/picture.h"
#include "imaging/render/layer_drawing.h"
#include "imaging/render/zoom_levels.h"

#include <algorithm>

HANDLE CopyHeapBlock(HANDLE block) {
    size_t size = zelHeapSize(nullptr, block);
    // Null and an empty block both end here, so a caller that must know whether a copy failed has
    // to look at its source handle too, as Clone and SetText do.
    if (!size)
        return nullptr;
    HANDLE copy = zelHeapAlloc(nullptr, size, 0);
    if (copy)
        zelMemCopy(zelHeapLock(nullptr, copy, 0), zelHeapLock(nullptr, block, 0), size);
    return copy;
}

// The block may be shorter than a whole palette. The record starts out zeroed and takes as many
// bytes as the block has, so that colours past its end stay black.
PaletteCopy ReadPalette(HANDLE block) {
    constexpr size_t kHeadSize = offsetof(LayerPalette, colors);
    const size_t size = zelHeapSize(nullptr, block);
    // Without this test the subtraction for the room below would wrap, since size_t has no sign.
    if (size < kHeadSize)
        return nullptr;
    auto palette = std::make_shared<LayerPalette>();
    zelMemCopy(palette.get(), zelHeapLock(nullptr, block, 0), std::min(size, sizeof(LayerPalette)));
    const size_t room = std::min<size_t>((size - kHeadSize) / sizeof(PaletteColor), 256);
    // The count comes from the block and may promise more than it holds: a count of 256 in a block
    // with room for 16 colours becomes 16, and a negative one becomes 0.
    palette->count = std::clamp(palette->count, 0, static_cast<int32_t>(room));
    return palette;
}

HeapBlock MakePaletteBlock(const LayerPalette& palette) {
    // Full size whatever the count says, so that ReadPalette finds room for all the colours.
    HeapBlock block(sizeof(LayerPalette));
    if (!block)
        throw CodedError(kImagingMemory);
    *block.As<LayerPalette>() = palette;
    return block;
}

// ---- Life

CLayer::CLayer(const RECT& rect, bool isBitmap) : CObjectOf(kObjectLayer), rect(rect), isBitmap(isBitmap) {
    // One block covers the whole bitmap. The grid divides by the block sizes, so an empty
    // rectangle still gets 1.
    if (isBitmap) {
        blockWidth = std::max(WidthOf(rect), 1);
        blockHeight = std::max(HeightOf(rect), 1);
    }
}

CLayer::~CLayer() {
    // Strikes this layer from the users of its pixels; the store goes with its last user.
    UseData(nullptr);
    zelHeapFree(nullptr, palette);
    DestroyObject(floating);
    DropZoomLevels(*this);
    DestroyObject(mask);
    DestroyObject(extraMask);
    DestroyObject(effectLayer);
    SetText(nullptr);
    DestroyObject(runMask);
}

// Raises kImagingArgument for sizes that no layer has, and so far away that sums of coordinates overflow.
static void CheckSize(const RECT& rect) {
    constexpr int32_t kFarthest = 1 << 30;
    // Needs 64 bits: sides of 59999 pass, and 59999 * 59999 = 3599880001 is more than an int32_t
    // holds. So is the width of a rectangle from INT32_MIN to INT32_MAX.
    int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
    if (width < 0 || height < 0 || width >= kLayerSideLimit || height >= kLayerSideLimit ||
        width * height > kLayerAreaLimit || rect.left < -kFarthest || rect.top < -kFarthest ||
        rect.right > kFarthest || rect.bottom > kFarthest)
        throw CodedError(kImagingArgument);
}

Owned<CLayer> CLayer::Make(const RECT& rect, bool isBitmap) {
    // Comes before CheckSize, which would raise for a negative side. An empty rectangle passes
    // both.
    if (rect.right < rect.left || rect.bottom < rect.top)
        return nullptr;
    CheckSize(rect);
    return MakeObject<CLayer>(rect, isBitmap);
}

Owned<CLayer> CLayer::Clone(bool withPixels) const {
    auto copy = MakeObject<CLayer>(rect, isBitmap);
    copy->CopyBag(*this);
    // CopyBag brings the element handle along; the copy keeps the property, but with a null
    // handle, so that two layers do not name one element.
    if (copy->GetProperty(kLayerElement, nullptr, 0)) {
        HANDLE none = nullptr;
        copy->SetProperty(kLayerElement, &none, sizeof(none));
    }
    copy->callerWord = callerWord;
    copy->mergeMark = mergeMark;
    copy->coverageLock = coverageLock;
    copy->opacity = opacity;
    copy->bitsPerPixel = bitsPerPixel;
    copy->contentKind = contentKind;
    copy->isVisible = isVisible;
    copy->blockWidth = blockWidth;
    copy->blockHeight = blockHeight;
    copy->palette = CopyHeapBlock(palette);
    // A null copy is a failure only if there was a palette to copy. The unfinished layer is
    // destroyed with its owner.
    if (palette && !copy->palette)
        return nullptr;
    if (text_)
        copy->SetText(&*text_);
    // IsVectorMasked is also true when just the mask is an outline; then the layer itself may have
    // no matrix to copy.
    if (IsVectorMasked() && outline)
        SetOutline(*copy, *outline, OutlinedRect(*this));
    // The copy gets a store of its own, so that writing to one layer does not show in the other.
    if (withPixels && data_)
        copy->UseData(data_->Clone().release());
    return copy;
}

// ---- Place and notices

void CLayer::Notify(int32_t code, const void* data) {
    // The reduced copies hold no effect, and a preview sets its effect anew with every move of a slider.
    const bool clearsEffect =
        code == kLayerEffect && !(data && *static_cast<const LayerEffect* const*>(data));
    // Rests on being called before the change: `rect` is still the old rectangle and `data` the
    // new one, and equal ones leave the reduced copies alone. Written pixels only mark their part
    // of the copies as pending.
    if (clearsEffect || code == kLayerPalette || code == kLayerBitsPerPixel ||
        (code == kLayerRect && data && !AreEqual(*static_cast<const RECT*>(data), rect)))
        DropZoomLevels(*this);
    else if (code == kNoticePixels && data)
        MarkZoomLevelsPending(*this, *static_cast<const RECT*>(data));
    if (auto owner = Find<CPicture>(picture))
        owner->NotifyViews(code, data);
}

void CLayer::SetPicture(ZelPicture* newPicture) {
    if (!newPicture)
        return;
    // Masks and floating layers belong to a picture without a place in its stack.
    auto old = Find<CPicture>(picture);
    // The position alone proves nothing: a mask whose position is 0 would otherwise throw out the
    // layer that stands at 0.
    if (old && old->LayerHandle(position) == Handle())
        old->RemoveLayer(position);
    picture = newPicture;
    for (CLayer* follower : {Floating(), Mask()})
        if (follower)
            follower->SetPicture(newPicture);
}

// Clears the links only and leaves the picture's stack as it is.
void CLayer::ForgetPicture() {
    picture = nullptr;
    for (CLayer* follower : {Floating(), Mask()})
        if (follower)
            follower->ForgetPicture();
}

void CLayer::SetRect(const RECT& newRect) {
    // The new rectangle must be in place before RebuildGrid, which takes the size of the grid from
    // it; the old one is kept for the distance of the move.
    RECT old = std::exchange(rect, newRect);
    // Pixels are in layer coordinates, so a mere move keeps them. A new size empties the grid.
    if (!HaveSameSize(old, newRect)) {
        if (isBitmap) {
            blockWidth = std::max(WidthOf(rect), 1);
            blockHeight = std::max(HeightOf(rect), 1);
        }
        RebuildGrid();
    }
    CLayer* maskLayer = Mask();
    if (!maskLayer)
        return;
    // An outline is shifted and keeps its size: from left 10 to left 25 it moves by 15. A raster
    // mask takes the same rectangle as the layer and so loses its pixels too when its size
    // changes.
    if (maskLayer->contentKind == kContentOutline)
        MoveOutline(*maskLayer, newRect.left - old.left, newRect.top - old.top);
    else
        maskLayer->SetRect(newRect);
}

RECT CLayer::ShownArea() const {
    RECT area = rect;
    for (const CLayer* part : {Floating(), ExtraMask()})
        if (part)
            area = Unite(area, part->rect);
    return area;
}

PaletteCopy CLayer::Palette() const {
    return ReadPalette(palette);
}

PaletteKind CLayer::KindOfPalette() const {
    if (bitsPerPixel == kPixel24 || bitsPerPixel == kPixel48)
        return PaletteKind::TrueColor;
    if (bitsPerPixel == 1 || bitsPerPixel == 4)
        return PaletteKind::Indexed;
    // Only 8 and 16 bits are left for the palette to decide.
    if (bitsPerPixel != kPixel8 && bitsPerPixel != kPixel16)
        return PaletteKind::Other;
    const PaletteCopy colors = Palette();
    if (!colors)
        return PaletteKind::Grey;
    if (colors->count != 256)
        return PaletteKind::Indexed;
    // Entry i has to hold i, as entry 7 holds 7; the first one that differs makes the palette an
    // indexed one.
    for (int32_t i = 0; i < 256; ++i)
        if (colors->colors[i].blue != i || colors->colors[i].green != i)
            return PaletteKind::Indexed;
    return PaletteKind::Grey;
}

bool CLayer::IsVectorMasked() const {
    const CLayer* maskLayer = Mask();
    return contentKind == kContentOutline || (maskLayer && maskLayer->contentKind == kContentOutline);
}

// ---- Properties

void CLayer::SetText(const TextLayerRecord* record) {
    std::optional<TextLayerRecord> fresh;
    if (record) {
        fresh = *record;
        // The copy is made before the old text is freed, so that a failure leaves the layer with
        // the text it had.
        fresh->text = CopyHeapBlock(record->text);
        if (record->text && !fresh->text)
            throw CodedError(kImagingMemory);
    }
    if (text_)
        zelHeapFree(nullptr, text_->text);
    text_ = fresh;
}

int32_t CLayer::SetField(int32_t id, const void* buffer, int32_t size) {
    if (id > kLayerName || id < kLayerIsBitmap)
        return 0;
    constexpr int32_t kTaken = 4;
    if (id == kLayerTextRecord) {
        if (buffer && size < static_cast<int32_t>(sizeof(TextLayerRecord)))
            throw CodedError(kImagingArgument);
        Notify(id, buffer);
        SetText(static_cast<const TextLayerRecord*>(buffer));
        return kTaken;
    }
    if (id == kLayerEffect) {
        // Some callers clear it with a record of zeros, so the size says nothing.
        auto record = buffer ? TakeWhole<const LayerEffect*>(buffer, sizeof(effect)) : nullptr;
        // Notify gets the address of the pointer, and looks through it to tell an effect that is
        // cleared from one that is set.
        Notify(id, &record);
        // The pointer is kept, not a copy of the record, so the record must live as long as the
        // layer uses it.
        effect = record;
        DropEffect(*this);
        return sizeof(record);
    }
    // Fixed when the layer is made; the call is answered as taken and changes nothing.
    if (id == kLayerIsBitmap)
        return kTaken;
    if (!buffer)
        return 0;

    switch (id) {
    case kLayerPicture:
        // Stores the link alone: no notice, no change to a stack, and mask and floating layer are
        // not told. SetPicture does those.
        picture = TakeWhole<ZelPicture*>(buffer, size);
        return sizeof(picture);
    case kLayerRect: {
        RECT newRect = TakeWhole<RECT>(buffer, size);
        // Checked before the notice, so that a refused rectangle is not announced.
        CheckSize(newRect);
        Notify(id, &newRect);
        SetRect(newRect);
        return sizeof(RECT);
    }
    case kLayerOpacity:
        if (size != 1 && size != 2 && size != 4)
            throw CodedError(kImagingArgument);
        Notify(id, buffer);
        // Reads the first byte whatever the size, the low one on a little-endian machine: 300 in
        // four bytes gives 44.
        opacity = *static_cast<const uint8_t*>(buffer);
        if (CLayer* rider = Floating())
            rider->SetProperty(id, buffer, size);
        return size;
    case kLayerPalette:
        Notify(id, buffer);
        palette = TakeWhole<HANDLE>(buffer, size);
        return sizeof(HANDLE);
    case kLayerOutline:
        SetOutline(*this, TakeWhole<TransformMatrix>(buffer, size), OutlinedRect(*this));
        return sizeof(TransformMatrix);
    }

    // Plain numbers share one path: range check, notice, store. Block sizes start at 1 because the
    // grid divides by them.
    struct {
        int32_t id;
        int32_t CLayer::*field;
        int32_t least, most;
    } constexpr kNumbers[] = {
        {kLayerPosition, &CLayer::position, INT32_MIN, INT32_MAX},
        {kLayerCallerWord, &CLayer::callerWord, INT32_MIN, INT32_MAX},
        {kLayerMergeMark, &CLayer::mergeMark, INT32_MIN, INT32_MAX},
        {kLayerVisible, &CLayer::isVisible, INT32_MIN, INT32_MAX},
        {kLayerContentKind, &CLayer::contentKind, INT32_MIN, INT32_MAX},
        {kLayerBitsPerPixel, &CLayer::bitsPerPixel, 1, kPixel48},
        {kLayerBlockWidth, &CLayer::blockWidth, 1, INT32_MAX},
        {kLayerBlockHeight, &CLayer::blockHeight, 1, INT32_MAX},
        {kLayerCoverageLock, &CLayer::coverageLock, INT32_MIN, INT32_MAX},
    };
    auto number = std::find_if(std::begin(kNumbers), std::end(kNumbers),
                               [id](const auto& candidate) { return candidate.id == id; });
    if (number == std::end(kNumbers))
        return 0;
    auto value = TakeWhole<int32_t>(buffer, size);
    if (value < number->least || value > number->most)
        throw CodedError(kImagingArgument);
    Notify(id, &value);
    // Compared before the store: setting 256 over 256 keeps the pixels, while 128 over 256 empties
    // the grid. The content kind matters below because Shape takes the order of rows from it.
    bool isGrid = (id == kLayerBlockWidth || id == kLayerBlockHeight) && this->*number->field != value;
    this->*number->field = value;
    // A format that is set before there are pixels is the format of the pixels to come.
    if (isGrid || (data_ && (id == kLayerBitsPerPixel || id == kLayerContentKind) && !data_->HasBlocks()))
        RebuildGrid();
    return sizeof(int32_t);
}

int32_t CLayer::GetField(int32_t id, void* buffer, int32_t size) {
    switch (id) {
    case kLayerPicture:
        return GiveField(picture, buffer, size);
    case kLayerBlockCount:
        // Makes the grid if there is none yet, and counts its cells, whether they have blocks or
        // not.
        return GiveField(EnsureData().CellCount(), buffer, size);
    case kLayerRect:
        return GiveField(rect, buffer, size);
    case kLayerPosition:
        return GiveField(position, buffer, size);
    case kLayerCallerWord:
        return GiveField(callerWord, buffer, size);
    case kLayerMergeMark:
        return GiveField(mergeMark, buffer, size);
    case kLayerOpacity: {
        uint32_t value = opacity;
        GiveField(value, buffer, size);
        // Sizes other than 1 and 2 are answered with 4.
        return size == 1 || size == 2 ? size : 4;
    }
    case kLayerPalette:
        return GiveField(palette, buffer, size);
    case kLayerVisible:
        return GiveField(isVisible, buffer, size);
    case kLayerContentKind:
        return GiveField(contentKind, buffer, size);
    case kLayerBitsPerPixel:
        return GiveField(bitsPerPixel, buffer, size);
    case kLayerBlockWidth:
        return GiveField(blockWidth, buffer, size);
    case kLayerBlockHeight:
        return GiveField(blockHeight, buffer, size);
    case kLayerCoverageLock:
        return GiveField(coverageLock, buffer, size);
    case kLayerEffect:
        return GiveField(effect, buffer, size);
    case kLayerIsBitmap:
        return GiveField(int32_t{isBitmap}, buffer, size);
    case kLayerTextRecord:
        if (!text_)
            return 0;
        // The caller gets a text block of its own and has to free it, so it is copied only when
        // the buffer can take the record. Otherwise the answer just tells that there is a text.
        if (buffer && size >= static_cast<int32_t>(sizeof(TextLayerRecord))) {
            TextLayerRecord copy = *text_;
            copy.text = CopyHeapBlock(text_->text);
            GiveField(copy, buffer, size);
        }
        return 4;
    }
    return 0;
}
