#include "skin/surface/images/text/text_block.h"

#include <algorithm>

namespace {

// What was handed in may be shown elsewhere too, and must not change with this block.
void MakeOwn(OwnObject& object, uint32_t type) {
    if (!object)
        object = ObjectRef::New(type);
    else if (Zel0RetainCount(object) > 1)
        object = ObjectRef::Take(Zel0CopyObject(object));
}

} // namespace

ZelObject ResourceSource::Fetch(MessageOf<ZelObject(int32_t id)> get) const {
    ZelObject current = nullptr;
    ZelObject previous = nullptr;
    if (layout_ && id_)
        layout_->GetPair(&current, &previous);
    return Send(current, get, id_);
}

Word TextBlock::Handle(const Call& call) {
    switch (call.message) {
    case kMeasure:
        if (SIZE* out = call.B(kMeasure))
            return Measure(call.A(kMeasure), out);
        return 0;
    case kSetSize:
        return 1; // the text decides it
    case kPrepareDrawing:
        Render();
        return 1;

    case kTextGetColor:
        if (uint32_t* out = call.B(kTextGetColor))
            *out = color;
        return call.B(kTextGetColor) != nullptr;
    case kTextSetColor:
        if (const uint32_t* wanted = call.B(kTextSetColor); wanted && *wanted != color) {
            color = *wanted;
            Changed();
        }
        return call.B(kTextSetColor) != nullptr;
    case kTextSetA:
    case kTextSet:
        return SetText(call);
    case kTextSetString:
        text = ObjectRef::Keep(call.B(kTextSetString));
        return Changed();
    case kTextGetString:
        return text.Get();

    case kTextGetFontA:
    case kTextGetPartFontA:
        if (FontRecordA* out = call.B(kTextGetFontA); out && font) {
            const FontRecordA* record = Send(font, kFontGetA);
            *out = *record;
            return 1;
        }
        return 0;
    case kTextGetFont:
        if (FontRecord* out = call.B(kTextGetFont); out && font) {
            const FontRecord* record = Send(font, kFontGet);
            *out = *record;
            return 1;
        }
        return 0;
    case kTextSetFontA:
    case kTextSetPartFontA:
        return SetFont(call.A(kTextSetFontA).As<ZelObject>(), kFontSetA, call.B(kTextSetFontA));
    case kTextSetFont:
        return SetFont(call.A(kTextSetFont).As<ZelObject>(), kFontSet, call.B(kTextSetFont));

    // How the text is laid out is the element's affair.
    case kTextGetEllipsis:
        return Element() ? Send(Element(), call.message) : Word(1);
    case kTextGetLineBreak:
        return Element() ? Send(Element(), call.message) : Word(-1);
    case kTextHasMnemonic:
        return Send(Element(), call.message);

    case kTextBlockIs:
        return 1;
    case kTextBlockSetStringSource:
        textSource = ResourceSource(call.B(kTextBlockSetStringSource), call.A(kTextBlockSetStringSource));
        return 0;
    case kTextBlockSetFontSource:
        fontSource = ResourceSource(call.B(kTextBlockSetFontSource), call.A(kTextBlockSetFontSource));
        return 0;
    case kTextBlockSetCut:
        if (!Zel0IsTypeOf(Zel0GetType(Element()), kClassMenuCell))
            isCut = call.A(kTextBlockSetCut);
        return 0;
    case kTextBlockIsCut:
        return isCut;
    // These two take the address in either word.
    case kTextBlockGetVisible:
        if (RECT* out = (call.b ? call.b : call.a).As<RECT*>())
            *out = Canvas::Of(self)->visible;
        return 0;
    case kTextBlockGetWidths:
        if (SIZE* out = (call.b ? call.b : call.a).As<SIZE*>()) {
            const RECT& insets = Canvas::Of(self)->insets;
            *out = {widths.cx - insets.left - insets.right, widths.cy - insets.left - insets.right};
        }
        return 0;
    case kResourcesChanged:
        FetchAgain();
        return 0;
    }
    if (call.message.group == kTextGet.group)
        return Send(text, call.message, call.a, call.b);
    return call.Base();
}

// ---- Contents

bool TextBlock::Changed() {
    isChanged = true;
    Send(Element(), kElementLayoutChanged);
    return true;
}

bool TextBlock::SetText(const Call& call) {
    MakeOwn(text, kClassString);
    return Send(text, call.message, call.a, call.b) && Changed();
}

template <class Record>
bool TextBlock::SetFont(ZelObject newFont, MessageOf<bool(Unused, const Record*)> set, const Record* record) {
    if (newFont) {
        font = ObjectRef::Keep(newFont);
        return Changed();
    }
    MakeOwn(font, kClassFont);
    return record && Send(font, set, 0, record) && Changed();
}

void TextBlock::FetchAgain() {
    if (ZelObject string = textSource.Fetch(kFileGetString)) {
        text = ObjectRef::Keep(string);
        Changed();
    }
    if (ZelObject source = fontSource.Fetch(kFileGetFont))
        SetFont(nullptr, kFontSet, Send(source, kFontGet));
}

// ---- Measuring

int32_t TextBlock::Measure(int32_t width, SIZE* out) {
    Canvas& canvas = *Canvas::Of(self);
    if (Send(text, kTextGetLength) <= 0) {
        canvas.DropPictures();
        needsRendering = false;
        return 0;
    }
    const auto follow = [&](int32_t& known, int32_t now) {
        isChanged |= known != now;
        known = now;
    };
    follow(lineMode, Send(Element(), kTextGetLineBreak));
    if (lineMode == kLineSingle)
        follow(ellipsis, Send(Element(), kTextGetEllipsis));

    const int32_t across = canvas.insets.left + canvas.insets.right;
    const int32_t present = canvas.content.cx + across;
    const bool staysSame = (width <= widths.cx && present == widths.cx) ||
                           (width >= widths.cy && present == widths.cy) ||
                           (width > widths.cx && width < widths.cy &&
                            width >= std::min(askedWidth, present) && width <= std::max(askedWidth, present));
    SIZE measured = canvas.content;
    if (isChanged || !staysSame) {
        askedWidth = width;
        MeasureAnew(width - across, &measured);
    }
    *out = {0, across + measured.cx};
    return canvas.insets.top + canvas.insets.bottom + measured.cy;
}

void TextBlock::MeasureAnew(int32_t width, SIZE* measured) {
    ObjectRef surface = ObjectRef::Keep(Surface());
    if (!surface)
        return;
    Canvas& canvas = *Canvas::Of(self);
    TextStyleRequest style = {isChanged ? &widths : nullptr, self, lineMode, ellipsis};
    Send(surface, kSurfaceSetTextStyle, 0, &style);
    if (isChanged) {
        widths.cx += canvas.insets.left + canvas.insets.right;
        widths.cy += canvas.insets.left + canvas.insets.right;
    }
    SIZE size = {width, 0};
    if (!Send(surface, kSurfaceMeasureText, &size, self))
        return;
    *measured = size;
    if (!isChanged && size.cx == canvas.content.cx && size.cy == canvas.content.cy && width == measuredWidth)
        return;
    measuredWidth = width;
    if (size.cx < 1 || size.cy < 1) {
        canvas.DropPictures();
        return;
    }
    canvas.content = size;
    needsRendering = true;
    isChanged = false;
}

// ---- Rendering

void TextBlock::Render() {
    Canvas& canvas = *Canvas::Of(self);
    if (ObjectRef surface = ObjectRef::Keep(needsRendering ? Surface() : nullptr)) {
        canvas.DropPictures();
        TextStyleRequest style = {nullptr, self, lineMode, ellipsis};
        Send(surface, kSurfaceSetTextStyle, 0, &style);
        Send(surface, kSurfaceRenderText, &canvas.content, self);
        needsRendering = false;
    }
    for (const OwnObject& picture : canvas.pictures)
        Send(picture, kImageSetVisible, 0, &canvas.visible);
}
