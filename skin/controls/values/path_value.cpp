#include "skin/controls/values/path_value.h"

#include "platform/system/text.h"

#include <algorithm>
#include <cstring>

namespace {

// Copies up to the terminator and fills the rest of the view with zeros.
template <class Character>
void SetText(const Call& call) {
    PathValue* value = PathValue::Writable(call.self);
    if (!value)
        return;
    std::fill_n(value->bytes.begin(), MAX_PATH * sizeof(Character), std::byte{});
    if (const Character* text = call.b)
        CopyText(reinterpret_cast<Character*>(value->bytes.data()), MAX_PATH, text);
}

} // namespace

Word PathValue::Handle(const Call& call) {
    switch (call.message) {
    case kPathGetA:
    case kPathGet:
        if (void* out = call.b)
            std::memcpy(out, bytes.data(), call.message == kPathGet ? bytes.size() : MAX_PATH);
        return call.b != 0;
    case kPathSetA:
        SetText<char>(call);
        return 0;
    case kPathSet:
        SetText<char16_t>(call);
        return 0;
    }
    return call.Base();
}
