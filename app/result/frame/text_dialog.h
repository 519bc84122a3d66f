// Writes and styles one text of the document. Every change goes into the document at once, so that the
// picture behind the dialog shows it; leaving without OK takes them all back.
#pragma once

#include "app/result/frame/typing.h"
#include "app/shell/dialogs/centered_dialog.h"
#include "app/shell/windows/window_filter.h"
#include "app/view/image_controls.h"
#include "app/view/overlays/result_document.h"

class CTextDialog final : public CenteredDialog<CSkinDialog> {
public:
    // `control` shows the picture. The page's field follows while the caption is edited.
    CTextDialog(CResultDoc& document, const ImageControl& control, TypingField& captionField);

    // Both answer kDialogOk when the text was accepted.
    int AddText(HWND parent, COLORREF color);
    int EditCurrentText(HWND parent);

private:
    int Run(HWND parent);
    void OnCreated() override;
    void OnClosed() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnOK() override;

    void InitField();
    void InitFonts();
    void InitSize();
    void InitStyle();
    void HideAlignment();
    void UncoverText();
    void FocusField();

    void OnTyped(const std::u16string& words);
    void OnFontChosen();
    void OnSizeMoved(int32_t size, bool isHeld);
    void OnAlignmentChosen(std::string_view name);
    void ChooseColor();
    bool RefuseIfTooLarge(int32_t size, size_t length);
    void Apply();

    std::u16string_view Prefix() const;
    std::u16string Words() const { return item_.text.substr(Prefix().size()); }

    CResultDoc& document_;
    ImageControl control_;
    SIZE picture_;
    TypingField& captionField_;
    int32_t index_ = kNoItem;
    TextItem item_;
    std::vector<std::u16string> faces_; // as in the list
    std::optional<TypingField> field_;
    std::optional<WindowFilter> boxFilter_, hostFilter_;
};
