// What an element reads from its layout file, which of it can be animated, and the texts of its parts.
#include "skin/engine/elements/element.h"

#include "skin/engine/base/configuration.h"
#include "skin/engine/base/names.h"

#include <algorithm>

namespace {

constexpr size_t kLongestCursorName = 19;

struct CursorName {
    const char* name;
    int32_t id;
};

constexpr CursorName kCursorNames[] = {{"IBeam", 1},    {"Cross", 2},    {"Plus", 3},    {"Watch", 4},
                                       {"Wait", 4},     {"Arrow", 5},    {"SizeNS", 6},  {"SizeWE", 7},
                                       {"SizeNESW", 9}, {"SizeNWSE", 8}, {"SizeALL", 10}};

std::string TextOf(ZelObject string) {
    std::string text(static_cast<size_t>(std::max<intptr_t>(Send(string, kTextGetA), 0)) + 1, '\0');
    Send(string, kTextGetA, text.size(), text.data());
    text.resize(std::char_traits<char>::length(text.c_str()));
    return text;
}

// Reads a number; the target keeps its value when there is none.
template <class Number>
bool ReadInto(ZelObject file, Number& target) {
    int32_t value = 0;
    bool read = Send(file, kFileReadInteger, 0, &value);
    if (read)
        target = static_cast<Number>(value);
    return read;
}

template <class Pair, class Scale>
bool ReadPair(ZelObject file, Pair& target, Scale scale) {
    POINT value = {};
    bool read = Send(file, kFileReadPoint, 0, &value);
    if (read)
        target = {scale(value.x), scale(value.y)};
    return read;
}

} // namespace

Word Element::LoadProperty(uint32_t tag, ZelObject file) {
    if (!source)
        source = SourceRef::Take(Send(file, kFileShareSource));
    switch (tag) {
    case Tag("enab"):
    case Tag("visi"): {
        uint32_t bit = tag == Tag("enab") ? kStateEnabled : kStateVisible;
        int32_t on = 1;
        bool read = Send(file, kFileReadInteger, 0, &on);
        if (read)
            state = on ? state | bit : state & ~bit;
        return read;
    }
    case Tag("wcmd"):
        return ReadInto(file, widthMode);
    case Tag("hcmd"):
        return ReadInto(file, heightMode);
    case Tag("spec"):
        return ReadPair(file, spec, ScaledSize);
    case Tag("minf"):
        return ReadPair(file, minimum, ScaledSize);
    case Tag("maxf"):
        return ReadPair(file, maximum, ScaledSize);
    case Tag("orig"):
        return ReadPair(file, position, Scaled);
    case Tag("posi"): {
        bool read = ReadInto(file, alignment);
        if (alignment < kPlacedInCenter || alignment > kPlacedAtEnd)
            alignment = kPlacedAtStart;
        return read;
    }
    case Tag("pror"):
        return ReadInto(file, priority);
    case Tag("lnbk"):
        return ReadInto(file, lineBreak);
    case Tag("cmdk"):
        return ReadInto(file, key);
    case Tag("cmdm"):
        return ReadInto(file, keyModifiers);
    case Tag("evui"):
        return ReadInto(file, tooltipIsLinked);
    case Tag("abbr"):
    case Tag("cfoc"): {
        int32_t on = 0;
        bool read = ReadInto(file, on);
        (tag == Tag("abbr") ? cutsText : takesFocus) = read && on;
        return read;
    }
    case Tag("fcgp"): {
        int32_t id = 0;
        bool read = ReadInto(file, id);
        if (read)
            focusGroup = TextOf(Send(file, kFileGetString, id));
        return read;
    }
    case Tag("tips"): {
        int32_t id = 0;
        bool read = ReadInto(file, id);
        ObjectRef linked = read && tooltipIsLinked ? LinkedFileOf(file, 1) : ObjectRef();
        if (read)
            tooltip = ObjectRef::Keep(Send(linked ? linked.Get() : file, kFileGetString, id));
        return read;
    }
    case Tag("rgms"): {
        int32_t id = -1;
        bool read = ReadInto(file, id);
        if (read)
            region = Region(Send(file, kFileMakeRegion, id));
        return read;
    }
    case Tag("curs"): {
        int32_t id = 0;
        if (!ReadInto(file, id))
            return 0;
        cursorName = CutName(TextOf(Send(file, kFileGetString, id)), kLongestCursorName);
        for (const CursorName& known : kCursorNames)
            if (SameName(known.name, cursorName))
                cursorId = known.id;
        return !cursorName.empty();
    }
    }
    return Inherited(kLoadProperty, tag, file);
}

Word Element::GetAnimatedProperty(uint32_t tag, const PropertyRequest* request) {
    // Numbers travel in the message itself and jump from value to value; records travel by address.
    struct Form {
        int size;
        Message read;
        PropertyGetMode getMode;
        PropertySetMode setMode;
        uint8_t hold;
    };
    static constexpr Form kNumber{sizeof(int32_t), kFileReadInteger, kGetAsAnswer, kSetInA, kHoldsValue};
    static constexpr Form kPoint{sizeof(POINT), kFileReadPoint, kGetThroughB, kSetInB, 0};
    static constexpr Form kRectangle{sizeof(RECT), kFileReadRectangle, kGetThroughB, kSetInB, 0};
    static constexpr struct {
        uint32_t tag;
        Message get, set;
        Form form;
        ValueKind kind;
    } kAnimated[] = {
        {Tag("enab"), kElementIsEnabled, kElementSetEnabled, kNumber, ValueKind::kSwitch},
        {Tag("visi"), kElementIsVisible, kElementSetVisible, kNumber, ValueKind::kSwitch},
        {Tag("wcmd"), kElementGetWidthMode, kElementSetWidthMode, kNumber, ValueKind::kMode},
        {Tag("hcmd"), kElementGetHeightMode, kElementSetHeightMode, kNumber, ValueKind::kMode},
        {Tag("spec"), kElementGetSpec, kElementSetSpec, kPoint, ValueKind::kPoint},
        {Tag("minf"), kElementGetMinimumSize, kElementSetMinimumSize, kPoint, ValueKind::kPoint},
        {Tag("bord"), kGetInsets, kSetInsets, kRectangle, ValueKind::kRectangle},
    };
    for (const auto& known : kAnimated) {
        if (known.tag != tag)
            continue;
        if (!request)
            return known.form.size;
        AnimatedProperty* property = request->property;
        if (!property || !property->value)
            return 0;
        property->group = known.get.group;
        property->getCode = known.get.code;
        property->setCode = known.set.code;
        property->getMode = known.form.getMode;
        property->setMode = known.form.setMode;
        property->kind = known.kind;
        property->hold |= known.form.hold;
        return Send(request->layoutFile, known.form.read, 0, Word(property->value));
    }
    return 0;
}

// Texts, colours and fonts belong to the parts. Codes with a part's index go to that part, the others to all.
Word Element::HandleText(const Call& call) {
    switch (call.message) {
    case kTextGetA:
    case kTextGet:
        for (int i = 0, count = PartCount(); i < count; i++)
            if (intptr_t length = Send(Part(i), call.message, call.a, call.b); length > 0)
                return length;
        return 0;
    case kTextGetString:
        for (int i = 0, count = PartCount(); i < count; i++)
            if (Word string = Send(Part(i), call.message, call.a, call.b))
                return string;
        return 0;
    case kTextSetA:
    case kTextSet:
    case kTextSetString: {
        bool taken = false;
        for (int i = 0, count = PartCount(); i < count; i++)
            taken |= Send(Part(i), call.message, call.a, call.b) != 0;
        return taken;
    }
    case kTextGetColor:
    case kTextSetColor:
    case kTextGetFontA:
    case kTextSetFontA:
    case kTextSetPartFontA:
    case kTextSetFont:
    case kTextGetPartFontA:
    case kTextGetFont:
        return Send(Send(self, kElementGetPart, 1, call.A(kTextGetColor)), call.message, 0, call.b);
    case kTextGetEllipsis:
        return cutsText;
    case kTextGetLineBreak:
        return lineBreak;
    case kTextSetEllipsis:
    case kTextSetLineBreak: {
        int32_t value = static_cast<int32_t>(call.a);
        if (call.message == kTextSetLineBreak && (value < kLineSingle || value > kLastLineMode))
            value = kLinesWrapped;
        if (std::exchange(call.message == kTextSetEllipsis ? cutsText : lineBreak, value) != value)
            Send(self, kElementLayoutChanged);
        return 1;
    }
    case kTextHasMnemonic:
        return 0;
    }
    return call.Base();
}
