/*
 * Answers the messages of a layer object by calling the engine on the layer it holds. Handle takes
 * those that work without a layer; the rest pass through HandleLayer, HandleProperty and the table
 * of number properties to HandleOperation, each taking what the one before left. The layer's
 * kLayerElement property points back to the element, so that asking twice for a mask or a floating
 * layer finds the same object. An element disposes of its layer when it ends, unless the layer is
 * borrowed or has been bound to another element.
 */
#include "viewpane/documents/layer_element.h"

#include "platform/rects.h"
#include "viewpane/documents/bitmap_import.h"
#include "viewpane/documents/number_properties.h"

namespace viewpane {
namespace {

// The property that holds bytes of the caller's own; their number comes with the message.
constexpr int32_t kLayerExtra = -122;

// Each row has a property, the message that reads it and the one that writes it. A further number
// property needs just a row here.
constexpr NumberProperty<ZelLayer> kNumbers[] = {
    {kLayerPosition, kLayerGetIndex, kOnlyRead},
    {kLayerMergeMark, kLayerIsLinked, kLayerSetLinked},
    {kLayerOpacity, kLayerGetOpacity, kLayerSetOpacity},
    {kLayerVisible, kLayerIsVisible, kLayerSetVisible},
    {kLayerBitsPerPixel, kLayerGetDepth, kLayerSetDepth},
    {kLayerCoverageLock, kLayerGetCoverageLock, kLayerSetCoverageLock},
    {kLayerContentKind, kLayerGetContentKind, kLayerSetContentKind},
};

bool WriteBits(ZelLayer* layer, const LayerBitsRecord* bits) {
    // The engine reports success as 0, the message as true. A missing record is a failure.
    return bits && zelSetLayerBits(bits->data, layer, bits->rect.left, bits->rect.top, bits->rect.right,
                                   bits->rect.bottom, bits->stride, bits->value) == 0;
}

bool ReadBits(ZelLayer* layer, const LayerBitsRecord* bits) {
    return bits && zelGetLayerBits(bits->data, layer, bits->rect.left, bits->rect.top, bits->rect.right,
                                   bits->rect.bottom, bits->stride) == 0;
}

} // namespace

// ---- Life

ZelObject LayerElement::NewOwning(ZelLayer* layer) {
    // What was made from a layer has the elements of neither that nor its mask.
    for (ZelLayer* part : {layer, MaskOf(layer)})
        if (ExistingElementOf(part))
            SetPropertyOf(part, kLayerElement, ZelObject{});
    // With an old link still in place, this would find the source's element instead of making one
    // for the new layer.
    ZelObject element = ElementOfLayer(layer);
    // The caller has given the layer away, so without an element nobody else would end it.
    if (!element)
        DisposeLayer(layer);
    return element;
}

ZelObject LayerElement::NewBorrowing(ZelLayer* layer) {
    ZelObject element = layer ? Zel0CreateObj(kClassLayer) : nullptr;
    if (LayerElement* part = Of(element)) {
        // Set directly, because Bind would mark the layer as owned and write a link into it. The
        // layer therefore doesn't know this element, and a second request makes another.
        part->layer_ = layer;
        part->isBorrowed_ = true;
    }
    return element;
}

ZelLayer* LayerElement::LayerOf(ZelObject element) {
    const LayerElement* part = Of(element);
    return part ? part->layer_ : nullptr;
}

LayerElement::LayerElement(const LayerElement& other)
    : ZelClass(other), layer_(zelCloneLayer(other.layer_, 1, nullptr)) {
    // Null is a failure only if there was something to clone. isBorrowed_ isn't taken over: even
    // the copy of a borrowing element owns its clone.
    if (other.layer_ && !layer_)
        throw std::bad_alloc();
}

void LayerElement::OnCopy(ZelObject) {
    // A link that came along with the clone names the original; this replaces it.
    Bind(layer_);
}

void LayerElement::OnDestroy() {
    // Read before Bind, which resets both fields.
    ZelLayer* layer = isBorrowed_ ? nullptr : layer_;
    Bind(nullptr);
    if (layer && !ExistingElementOf(layer)) // else another element was bound to it since
        DisposeLayer(layer);
}

void LayerElement::Bind(ZelLayer* layer) {
    // A borrowed layer was never given a link, so there is none to remove. Bind moves the link and
    // disposes of nothing.
    if (!isBorrowed_ && ExistingElementOf(layer_) == self)
        SetPropertyOf(layer_, kLayerElement, ZelObject{});
    layer_ = layer;
    isBorrowed_ = false;
    SetPropertyOf(layer_, kLayerElement, self);
}

bool LayerElement::Create(const RECT& rect) {
    ZelLayer* layer = zelCreateLayer(rect.left, rect.top, rect.right, rect.bottom, nullptr);
    if (layer)
        Bind(layer);
    return layer;
}

// ---- Messages

Word LayerElement::Handle(const Call& call) {
    switch (call.message) {
    case kLayerCreate: {
        const RECT* rect = call.B(kLayerCreate);
        return rect && Create(*rect);
    }
    case kLayerBind:
        Bind(call.A(kLayerBind));
        return 1;
    case kLayerGetOwner:
        return owner_;
    case kLayerFromBitmap:
        return NewOwning(LayerFromPackedBitmap(call.A(kLayerFromBitmap)).release());
    }
    // An element that has no layer yet leaves all other messages to the base class, so the
    // handlers below can rely on layer_.
    return layer_ && call.message.group == kLayerCreate.group ? HandleLayer(call) : call.Base();
}

Word LayerElement::HandleLayer(const Call& call) {
    // What the number means depends on the message: a value to fill with, or an argument that is
    // passed on to the engine.
    const auto number = static_cast<int32_t>(call.a);
    switch (call.message) {
    case kLayerGetHandle:
        return call.Answer(kLayerGetHandle, layer_);
    case kLayerFill:
        return Fill(number);
    case kLayerWriteBits:
        return WriteBits(layer_, call.B(kLayerWriteBits));
    case kLayerReadBits:
        return ReadBits(layer_, call.B(kLayerReadBits));
    case kLayerEnumBlocks:
        return zelEnumBlocks(layer_, call.A(kLayerEnumBlocks), call.B(kLayerEnumBlocks)) == 0;
    case kLayerSetFloat:
        return zelLayerAttachFloat(layer_, LayerOf(call.A(kLayerSetFloat))) == 0;
    case kLayerGetFloat:
        // The floating layer and the mask stay with this layer, so their existing elements are
        // wanted. Operations that produce a new layer go through NewOwning instead.
        return ElementOfLayer(zelLayerGetFloat(layer_, nullptr));
    case kLayerSetMask:
        return zelLayerAttachMask(layer_, LayerOf(call.A(kLayerSetMask))) == 0;
    case kLayerGetMask:
        return ElementOfLayer(MaskOf(layer_));
    case kLayerCreateFloat:
        return NewOwning(zelCreateFloatLayer(layer_, LayerOf(call.A(kLayerCreateFloat)),
                                             call.B(kLayerCreateFloat), nullptr));
    case kLayerMergeFloat:
        return NewOwning(MergedWithFloat(layer_).release());
    case kLayerToPicture:
        zelLPtoPP(layer_, call.B(kLayerToPicture), number);
        return 1;
    case kLayerFromPicture:
        zelPPtoLP(layer_, call.B(kLayerFromPicture), number);
        return 1;
    case kLayerClone:
        // The flag is turned round: the engine's 1, which the copy constructor passes too, asks
        // for the pixels as well.
        return NewOwning(zelCloneLayer(layer_, !call.A(kLayerClone), nullptr));
    case kLayerGetReduced:
        // The reduced copy belongs to the engine, so its element must not dispose of it.
        return NewBorrowing(zelGetlayerZCache(layer_, number));
    }
    return HandleProperty(call);
}

Word LayerElement::HandleProperty(const Call& call) {
    const auto size = static_cast<int32_t>(call.a);
    switch (call.message) {
    case kLayerSetName:
        zelSetLayerProperty(layer_, kLayerName, call.B(kLayerSetName), size, 0);
        return 1;
    case kLayerGetName:
        return zelGetLayerProperty(layer_, kLayerName, call.B(kLayerGetName), size, nullptr);
    case kLayerSetOwner:
        owner_ = call.A(kLayerSetOwner);
        // owner_ is set first, since the picture's handle is asked of the new owner.
        SetPropertyOf(layer_, kLayerPicture, Send(owner_, kPictureGetHandle));
        return 1;
    case kLayerSetRect: // the engine takes the mask along
        // A null rectangle changes nothing, and is still answered with 1.
        if (const RECT* rect = call.B(kLayerSetRect))
            SetPropertyOf(layer_, kLayerRect, *rect);
        return 1;
    case kLayerGetRect:
        return call.B(kLayerGetRect) &&
               zelGetLayerProperty(layer_, kLayerRect, call.B(kLayerGetRect), sizeof(RECT), nullptr);
    case kLayerSetPalette:
        SetPropertyOf(layer_, kLayerPalette, call.A(kLayerSetPalette));
        return 1;
    case kLayerGetPalette:
        return call.Answer(kLayerGetPalette, PropertyOf(layer_, kLayerPalette));
    case kLayerSetText:
        return zelSetLayerProperty(layer_, kLayerTextRecord, call.B(kLayerSetText), sizeof(TextLayerRecord),
                                   0);
    case kLayerGetText:
        return zelGetLayerProperty(layer_, kLayerTextRecord, call.B(kLayerGetText), sizeof(TextLayerRecord),
                                   nullptr);
    case kLayerSetExtra:
        return zelSetLayerProperty(layer_, kLayerExtra, call.B(kLayerSetExtra), size, 0);
    case kLayerGetExtra:
        return zelGetLayerProperty(layer_, kLayerExtra, call.B(kLayerGetExtra), size, nullptr);
    }
    // An optional, because 0 is a valid answer, for instance the opacity of a fully transparent
    // layer. Only an empty one means that the message isn't about a number.
    const std::optional<Word> answer = AnswerNumberProperty(kNumbers, layer_, call);
    return answer ? *answer : HandleOperation(call);
}

bool LayerElement::Fill(int32_t value) {
    const int32_t depth = DepthOf(layer_);
    // Other depths are refused before a pixel is written.
    if (depth != kPixel8 && depth != kPixel24)
        return false;
    return FillPixels(layer_, BoundsOf(layer_), value);
}

} // namespace viewpane
