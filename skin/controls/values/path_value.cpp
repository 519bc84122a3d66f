#include "skin/controls/values/path_value.h"

#include "platform/system/text.h"

#include <algorithm>
#include <cstring>

namespace {

// Copies up to the terminator and fills the rest of the view with zeros.
template <class Character>
void SetText(ZelObject path, const Character* text) {
    PathValue* value = PathValue::Writable(path);
    if (!value)
        return;
    std::fill_n(value->bytes.begin(), MAX_PATH * sizeof(Character), std::byte{});
    if (text)
        CopyText(reinterpret_cast<Character*>(value->bytes.data()), MAX_PATH, text);
}

} // namespace

Word PathValue::Handle(const Call& call) {
    switch (call.message) {
    case kPathGetA:
    case kPathGet:
        if (void* out = call.B(kPathGet)) {
            std::memcpy(out, bytes.data(), call.message == kPathGet ? bytes.size() : MAX_PATH);
            return 1;
        }
        return 0;
    case kPathSetA:
        SetText(call.self, call.B(kPathSetA));
        return 0;
    case kPathSet:
        SetText(call.self, call.B(kPathSet));
        return 0;
    }
    return call.Base();
}
