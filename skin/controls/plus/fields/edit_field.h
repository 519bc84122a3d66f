// Private: an edit box of the desktop inside a skin. The box lies in a host window, which is laid over as
// much of the element as shows. The faces are never drawn: they give the colour and the font of each state.
//
// edit_field.cpp has the element, edit_options.cpp its options, edit_windows.cpp the procedures of the
// windows.
#pragma once

#include "skin/controls/faces/faces.h"
#include "skin/controls/plus/fields/native_parts.h"

#include <array>

// What a field is told by its layout and by the program. A copy keeps it.
struct EditSettings {
    uint32_t flags = 0; // kEditScrollsHorizontally to kEditOemText
    int32_t alignment = 0;
    int32_t letterCase = 0;
    int32_t limit = 0;
    std::array<std::optional<COLORREF>, 3> backgrounds; // by state
    int32_t selectsOnFocus = 1;
    bool isInComboBox = false;
    bool hasNoMenu = false;
    bool passesMouse = false;

    bool Has(uint32_t flag) const { return flags & flag; }
    // The bits of the edit box's style that follow from all this.
    DWORD Style() const;
};

struct EditField : ZelClass<EditField, kClassEditField, kClassRegionElement> {
    static constexpr FaceKind kFaces[] = {{Tag("norm"), 0, 0}, {Tag("rdos"), 1, 0}, {Tag("disa"), 2, 0}};

    EditField() = default;
    EditField(const EditField& other);
    void OnCopy(ZelObject source);
    void OnDestroy();
    Word Handle(const Call& call);

private:
    // ---- The element
    Word TakeInput(const Call& call);
    Word HandleText(const Call& call);
    std::u16string Text() const;
    int FaceOf(int32_t state) const;
    void UpdateState();
    void ApplyFont();
    void MakeWindows(const std::u16string& text);
    void PlaceWindows();

    // ---- Options
    Word HandleOptions(const Call& call);
    Word LoadProperty(const Call& call);
    bool GetOption(EditOption option, void* value) const;
    void SetOption(EditOption option, const void* value);
    void SetFlag(uint32_t flag, bool isOn);
    void SetLimit(int32_t limit);
    void TakeOptions(const EditOptions& options);
    void FollowStyle();

    // ---- The windows
    void ConnectWindows();
    void DisconnectWindows();
    static LRESULT HostProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static LRESULT BoxProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void TakeNotice(WORD notice);
    HBRUSH ChooseColors(HDC context, bool isWritable);
    std::optional<LRESULT> TakeBoxMessage(UINT message, WPARAM wParam, LPARAM lParam);
    bool PassMouse(UINT message, WPARAM wParam);
    bool TakeKey(WPARAM key, LPARAM details);
    bool TakeEditingKey(KeyRecord& key);
    bool IsCaretAtEdge(const KeyRecord& key) const;

    Faces faces_{kFaces, 0};
    EditSettings settings_;
    bool takesOptions_ = true; // kEditSetOptions
    int32_t state_ = kNoFace;

    OwnWindow host_;
    HWND box_ = nullptr;
    HFONT font_ = nullptr;
    HBRUSH brush_ = nullptr;
    std::optional<std::u16string> keptText_; // while there is no box
};

// Between 0x00RRGGBB and the desktop's order, either way.
constexpr uint32_t SwapRedAndBlue(uint32_t color) {
    return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
