#include "app/shell/frame/panorama.h"

#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/frame/pages.h"

Panorama::Panorama() : stitchSession_(MakeStitchBridge()), resultDoc_(MakeResultDoc()) {}

bool Panorama::IsVertical() const {
    if (stitchMode_ == StitchMode::kHorizontal || stitchMode_ == StitchMode::k360)
        return false;
    return stitchMode_ == StitchMode::kVertical || isPortrait_;
}

void Panorama::SetModified(bool modified) {
    isModified_ = modified;
    if (modified)
        onModified();
}

// A web page or a movie is no picture that could be edited or printed again: after it, the question comes
// back.
bool Panorama::MayBeDropped(const std::function<bool()>& save) {
    while (isModified_ && !isGivenUp) {
        const int answer = ShowMessageById(kStringSaveChanges, kButtonsYesNoCancel | kIconQuestion);
        if (answer != kAnswerYes)
            return answer == kAnswerNo;
        if (!save())
            return false;
    }
    return true;
}
