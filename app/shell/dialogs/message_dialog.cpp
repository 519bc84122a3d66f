/*
 * Shows a modal message whose buttons and icon are picked by one number of flags, and returns the
 * user's answer. The free functions find the text and the parent window, then build a dialog
 * object on the stack that lives for one run. The layout holds all buttons and icons; once it is
 * created, those that the flags don't ask for are hidden. Clicks and keys both end in EndModal
 * with an answer. A message about a silent disk is skipped after a cancel, and the caller gets
 * kAnswerNone.
 */
#include "app/shell/dialogs/message_dialog.h"

#include "app/shell/base/paths.h"
#include "app/shell/dialogs/centered_dialog.h"
#include "app/shell/dialogs/help.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/windows/application.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_placement.h"

#include <algorithm>

namespace {

// Each half of the flags holds a number, not single bits, so it is masked and compared as a whole.
// With 0x33 the buttons are 3, Yes, No and Cancel, and the icon is 0x30, the warning, although
// 0x30 also contains the bits of error and question.
constexpr uint32_t kButtonBits = 0x0F;
constexpr uint32_t kIconBits = 0xF0;

struct AnswerButton {
    int answer;
    ControlName name;
};

struct Icon {
    uint32_t flag;
    ControlName name;
};

// From left to right.
constexpr AnswerButton kButtons[] = {
    {kAnswerCancel, "butn_cancel"}, {kAnswerNo, "butn_no"}, {kAnswerYes, "butn_yes"}, {kAnswerOk, "butn_ok"}};

// Stands apart from the others because it gives no answer: the message stays open while the
// browser shows the page.
constexpr ControlName kSupportButton = "butn_ok1";

constexpr Icon kIcons[] = {{kIconError, "cata_error"},
                           {kIconQuestion, "cata_question"},
                           {kIconWarning, "cata_warning"},
                           {kIconInformation, "cata_information"}};

class CMessageDialog : public CenteredDialog<CSkinDialog> {
public:
    CMessageDialog(std::u16string text, uint32_t flags) : text_(std::move(text)), flags_(flags) {}

    int Run(HWND parent) {
        CreateFromLayout(u"GeneralDialog.vui", nullptr, parent);
        return DoModal();
    }

private:
    // Decides which buttons are seen, and which answers the keys may give. An unknown number of
    // buttons offers none.
    bool Offers(int answer) const {
        switch (flags_ & kButtonBits) {
        case kButtonsOk:
            return answer == kAnswerOk;
        case kButtonsOkCancel:
            return answer == kAnswerOk || answer == kAnswerCancel;
        case kButtonsYesNoCancel:
            return answer != kAnswerOk;
        case kButtonsYesNo:
            return answer == kAnswerYes || answer == kAnswerNo;
        }
        return false;
    }

    // Lets Enter and Esc fall back to a second answer, so that a key never gives one whose button
    // is hidden.
    int FirstOffered(int first, int second) const {
        return Offers(first) ? first : Offers(second) ? second : kAnswerNone;
    }

    // No button has the keyboard before the first Tab.
    int FocusedAnswer() {
        // The engine keeps the control with the keyboard in a global slot; the answer is found by
        // comparing each button with it.
        for (const auto& [answer, name] : kButtons) {
            if (FindControl(name) == Zel0GetGValue(kSlotFocus))
                return answer;
        }
        return kAnswerNone;
    }

    // Goes by the order of the table, so Yes and No start at No, and Yes, No and Cancel start at
    // Cancel.
    void FocusFirstButton() {
        for (const auto& [answer, name] : kButtons) {
            if (Offers(answer)) {
                Zel0SetGValue(kSlotFocus, FindControl(name));
                return;
            }
        }
    }

    void OnCreated() override {
        CenteredDialog::OnCreated();
        BindByRole("cata_drag", ControlRole::kCaption);
        for (const auto& [answer, name] : kButtons) {
            SetElementVisible(FindControl(name), Offers(answer));
            // The answer is copied into the handler, which runs long after this loop has ended.
            BindClick(name, [this, answer = answer] { EndModal(answer); });
        }
        BindClick(kSupportButton, [] { OpenTutorialLink(HelpPage::kSupport); });
        for (const auto& [icon, name] : kIcons)
            SetElementVisible(FindControl(name), (flags_ & kIconBits) == icon);
        SetElementText(FindControl("view_text"), text_);
    }

    LRESULT OnMessage(UINT message, WPARAM key, LPARAM details, bool* handled) override {
        // A key that is still held from the page that led here is no answer.
        if (!IsKeyDown(message) || IsRepeatedKey(details))
            return 0;
        const int focused = FocusedAnswer();
        // Enter takes the button with the keyboard, else Yes, else OK. With OK and Cancel and no
        // Tab yet, Yes is not offered and the result is OK.
        const int accepted = focused != kAnswerNone ? focused : FirstOffered(kAnswerYes, kAnswerOk);
        // Only the first Tab is handled here; once a button has the keyboard, later ones are left
        // unhandled.
        const bool isFirstTab = key == VK_TAB && focused == kAnswerNone;
        // When only OK is offered, Esc still closes the message, with kAnswerNone.
        if (key == VK_ESCAPE)
            EndModal(FirstOffered(kAnswerCancel, kAnswerNo));
        else if (key == VK_RETURN && accepted != kAnswerNone)
            EndModal(accepted);
        else if (key == VK_F1)
            OpenTutorialLink();
        else if (isFirstTab)
            FocusFirstButton();
        *handled = key == VK_ESCAPE || key == VK_RETURN || isFirstTab;
        return 0;
    }

    const std::u16string text_;
    const uint32_t flags_;
};

// The cancel flag is that of the latest outermost work, so the message has to be asked for before
// other work resets it.
bool IsKnownAlready(int stringId) {
    return stringId == kStringDiskIsSilent && LongWork::WasCancelled();
}

} // namespace

int ShowMessageWithParent(HWND parent, const std::u16string& text, uint32_t flags) {
    return CMessageDialog(text, flags).Run(parent);
}

int ShowMessageTextById(HWND parent, int stringId, uint32_t flags) {
    return IsKnownAlready(stringId) ? kAnswerNone
                                    : ShowMessageWithParent(parent, GetSkinString(stringId), flags);
}

// A minimised frame is restored first, as the message is centred over it and belongs to it.
int ShowMessageActivated(const std::u16string& text, uint32_t flags) {
    const HWND frame = MainFrameWindow();
    if (IsIconic(frame))
        ShowWindow(frame, SW_RESTORE);
    BringWindowToTop(frame);
    SetForegroundWindow(frame);
    return ShowMessageWithParent(frame, text, flags);
}

int ShowMessageById(int stringId, uint32_t flags) {
    return IsKnownAlready(stringId) ? kAnswerNone : ShowMessageActivated(GetSkinString(stringId), flags);
}

int ShowMessageAboutFiles(std::span<const std::u16string> paths, int stringId, uint32_t flags) {
    return IsKnownAlready(stringId)
               ? kAnswerNone
               : ShowMessageActivated(GetSkinString(stringId) + u"\n" + NamesOfFiles(paths), flags);
}
