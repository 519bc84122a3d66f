#include "skin/engine/animation/property_record.h"

#include "skin/engine/base/names.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

namespace {

// How many whole numbers of how many bytes a value consists of.
struct Shape {
    size_t count, size;
};

Shape ShapeOf(ValueKind kind) {
    switch (kind) {
    case ValueKind::kInteger:
    case ValueKind::kMode:
    case ValueKind::kSwitch:
    case ValueKind::kFloat:
        return {1, 4};
    case ValueKind::kByte:
        return {1, 1};
    case ValueKind::kPoint:
    case ValueKind::kSize:
        return {2, 4};
    case ValueKind::kRectangle:
        return {4, 4};
    }
    return {0, 0};
}

template <class Number>
Number Read(const void* value, size_t index) {
    Number number;
    std::memcpy(&number, static_cast<const uint8_t*>(value) + index * sizeof(Number), sizeof(Number));
    return number;
}

template <class Number>
void MixOne(const void* from, const void* to, double share, size_t index, void* out) {
    const double a = Read<Number>(from, index), b = Read<Number>(to, index);
    double mixed = a + share * (b - a);
    if constexpr (std::is_integral_v<Number>)
        mixed = std::clamp<double>(std::trunc(mixed), std::numeric_limits<Number>::min(),
                                   std::numeric_limits<Number>::max());
    const Number number = static_cast<Number>(mixed);
    std::memcpy(static_cast<uint8_t*>(out) + index * sizeof(Number), &number, sizeof(Number));
}

} // namespace

PropertyRecord::PropertyRecord(const AnimatedProperty& property) : fields(property) {
    const Shape shape = ShapeOf(property.kind);
    if (property.value)
        std::memcpy(bytes_.data(), property.value, shape.count * shape.size);
    fields.value = bytes_.data();
}

PropertyRecord& PropertyRecord::operator=(const PropertyRecord& other) {
    fields = other.fields;
    bytes_ = other.bytes_;
    fields.value = bytes_.data();
    return *this;
}

HWND PropertyRecord::Window() const {
    HWND window;
    std::memcpy(&window, fields.target, sizeof(window));
    return window;
}

bool PropertyRecord::IsSameAs(const PropertyRecord& other) const {
    const AnimatedProperty &a = fields, &b = other.fields;
    const auto name = [](const AnimatedProperty& property) {
        return std::string_view(property.target, strnlen(property.target, sizeof(property.target)));
    };
    return a.group == b.group && a.getCode == b.getCode && a.setCode == b.setCode && a.getMode == b.getMode &&
           a.setMode == b.setMode && a.kind == b.kind &&
           (IsForWindow() ? Window() == other.Window() : SameName(name(a), name(b)));
}

Word PropertyRecord::Passed() const {
    switch (fields.kind) {
    case ValueKind::kInteger:
    case ValueKind::kMode:
    case ValueKind::kSwitch:
        return Read<int32_t>(fields.value, 0);
    case ValueKind::kByte:
        return Read<uint8_t>(fields.value, 0);
    default:
        return Word(fields.value);
    }
}

PropertyRecord Mix(const PropertyRecord& from, const PropertyRecord& to, double share) {
    PropertyRecord mixed = from;
    const ValueKind kind = from.fields.kind;
    const Shape shape = ShapeOf(kind);
    for (size_t i = 0; i < shape.count; i++) {
        void* out = mixed.fields.value;
        if (kind == ValueKind::kFloat)
            MixOne<float>(from.fields.value, to.fields.value, share, i, out);
        else if (shape.size == 1)
            MixOne<uint8_t>(from.fields.value, to.fields.value, share, i, out);
        else
            MixOne<int32_t>(from.fields.value, to.fields.value, share, i, out);
    }
    return mixed;
}
