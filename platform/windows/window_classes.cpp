// The table of window classes.
#include "platform/controls/built_in_classes.h"
#include "platform/locks.h"
#include "platform/system/text.h"
#include "platform/windows/cursor_private.h"
#include "platform/windows/window_private.h"

namespace {

// Guards the table and the counting of atoms. Classes are handed out as shared pointers, so they
// may be used after the lock is released.
Mutex lock;

// Makes the key of the table. The class itself keeps its name as it was spelled at registration.
std::u16string Folded(std::u16string_view name) {
    std::u16string folded(name);
    std::transform(folded.begin(), folded.end(), folded.begin(), LowerCase);
    return folded;
}

using ClassTable = std::map<std::u16string, std::shared_ptr<WindowClass>>;

ClassTable MakeBuiltInClasses() {
    ClassTable classes;
    for (const BuiltInClass& builtIn : BuiltInClasses()) {
        auto& made = classes[Folded(builtIn.name)] = std::make_shared<WindowClass>();
        made->name = builtIn.name;
        made->style = builtIn.style;
        made->procedure = builtIn.procedure;
    }
    return classes;
}

// The built-in classes are put in at the first use, whichever function comes first, so a program
// can't register one of their names before them.
ClassTable& Classes() REQUIRES(lock) {
    static ClassTable classes = MakeBuiltInClasses();
    return classes;
}

// Serves all four record types, because the fields it reads have the same names in each. The name
// comes separately, already in UTF-16, since its character type differs. `cbClsExtra`, the menu
// name and the small icon are not kept.
template <class Record>
ATOM Register(const Record* record, std::u16string name) {
    if (!record || name.empty() || !record->lpfnWndProc || record->cbWndExtra < 0) {
        return 0;
    }
    auto made = std::make_shared<WindowClass>();
    made->name = std::move(name);
    made->style = record->style;
    made->procedure = record->lpfnWndProc;
    made->extraBytes = record->cbWndExtra;
    made->module = record->hInstance;
    made->icon = record->hIcon;
    made->cursor = record->hCursor;
    made->background = record->hbrBackground;
    const Guard guard(lock);
    static ATOM count GUARDED_BY(lock) = 0xC000;
    // An existing class is left as it is when the name is taken, and the count does not advance.
    // The count is raised before it is answered, so 0xC000 itself is never given out.
    return Classes().try_emplace(Folded(made->name), made).second ? ++count : 0;
}

BOOL Unregister(std::u16string_view name) {
    const Guard guard(lock);
    const auto found = Classes().find(Folded(name));
    // The table and the window count are checked under the same lock that the erasing needs, so no
    // other registration or removal comes between.
    if (found == Classes().end() || found->second->windows > 0) {
        return FALSE;
    }
    Classes().erase(found);
    return TRUE;
}

// Fills in all but the class name, whose character type differs between the records; the callers
// add it. `cbClsExtra` is answered as 0 whatever was registered, because it is not stored.
template <class Record>
BOOL Describe(std::u16string_view name, Record* record) {
    const auto found = FindWindowClass(name);
    if (!found || !record) {
        return FALSE;
    }
    record->style = found->style;
    record->lpfnWndProc = found->procedure;
    record->cbClsExtra = 0;
    record->cbWndExtra = found->extraBytes;
    record->hInstance = found->module;
    record->hIcon = found->icon;
    record->hCursor = found->cursor;
    record->hbrBackground = found->background;
    record->lpszMenuName = nullptr;
    return TRUE;
}

// A null name becomes an empty one, which Register refuses.
std::u16string Name(const char* name) {
    return name ? ToUtf16(name) : std::u16string();
}
std::u16string Name(const WCHAR* name) {
    return name ? name : std::u16string();
}

} // namespace

// Whoever holds the answer keeps the class alive, even after Unregister has taken it out of the
// table.
std::shared_ptr<WindowClass> FindWindowClass(std::u16string_view name) {
    const Guard guard(lock);
    const auto found = Classes().find(Folded(name));
    return found == Classes().end() ? nullptr : found->second;
}

ATOM RegisterClassW(const WNDCLASSW* record) {
    return Register(record, Name(record ? record->lpszClassName : nullptr));
}
ATOM RegisterClassA(const WNDCLASSA* record) {
    return Register(record, Name(record ? record->lpszClassName : nullptr));
}
ATOM RegisterClassExW(const WNDCLASSEXW* record) {
    return Register(record, Name(record ? record->lpszClassName : nullptr));
}
ATOM RegisterClassExA(const WNDCLASSEXA* record) {
    return Register(record, Name(record ? record->lpszClassName : nullptr));
}

BOOL UnregisterClassW(const WCHAR* name, HINSTANCE) {
    return Unregister(Name(name));
}
BOOL UnregisterClassA(const char* name, HINSTANCE) {
    return Unregister(Name(name));
}

BOOL GetClassInfoW(HINSTANCE, const WCHAR* name, WNDCLASSW* record) {
    // The record gets the caller's own pointer, not a copy, so the name in it lasts as long as the
    // caller's string. The pointer can't be null when Describe has found a class by it.
    return Describe(Name(name), record) && (record->lpszClassName = name);
}
BOOL GetClassInfoA(HINSTANCE, const char* name, WNDCLASSA* record) {
    return Describe(Name(name), record) && (record->lpszClassName = name);
}

// Calls `use` with the word, when there is such a one.
template <class Use>
static void WithWord(WindowClass& windowClass, int index, Use use) {
    // The words differ in type, so `use` has to be generic. For another index it is not called at
    // all: reading then answers 0 and writing changes nothing.
    switch (index) {
    case GCL_HCURSOR:
        return use(windowClass.cursor);
    case GCL_HBRBACKGROUND:
        return use(windowClass.background);
    case GCL_HICON:
        return use(windowClass.icon);
    case GCL_STYLE:
        return use(windowClass.style);
    }
}

intptr_t GetClassLongW(HWND handle, int index) {
    const auto window = FindWindowRecord(handle);
    intptr_t value = 0;
    if (window && window->windowClass) {
        WithWord(*window->windowClass, index, [&](auto& word) { value = (intptr_t)word; });
    }
    return value;
}

intptr_t SetClassLongW(HWND handle, int index, intptr_t value) {
    // Read before the word is overwritten. An answer of 0 may mean an unknown window, an unknown
    // index or a word that was 0.
    const intptr_t before = GetClassLongW(handle, index);
    const auto window = FindWindowRecord(handle);
    if (window && window->windowClass) {
        WithWord(*window->windowClass, index,
                 [&](auto& word) { word = (std::decay_t<decltype(word)>)value; });
        // A new cursor is passed on at once. The other words are just stored in the class.
        if (index == GCL_HCURSOR) {
            FollowClassCursor(*window->windowClass);
        }
    }
    return before;
}

intptr_t GetClassLongA(HWND window, int index) {
    return GetClassLongW(window, index);
}
intptr_t SetClassLongA(HWND window, int index, intptr_t value) {
    return SetClassLongW(window, index, value);
}
