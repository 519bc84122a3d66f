/*
 * Opens a help page from the folder of the interface's language, or the English one when that page
 * isn't found.
 */
#include "app/shell/dialogs/help.h"

#include "app/shell/base/folders.h"
#include "app/shell/base/paths.h"
#include "app/shell/base/strings.h"
#include "app/shell/windows/application.h"
#include "platform/shell/documents.h"
#include "platform/windows/messages.h"

static const char16_t* FileOf(HelpPage page) {
    switch (page) {
    case HelpPage::kQuestions:
        return u"shooting.html";
    case HelpPage::kSupport:
        return u"support.html";
    default:
        return u"tutorial.html";
    }
}

void OpenTutorialLink(HelpPage page) {
    const auto pathIn = [&](const std::u16string& language) {
        return GetProgramFolder() + u"Help/" + language + u"/" + FileOf(page);
    };
    const std::u16string own = pathIn(GetCurrentLanguageCode());
    // Only the page in the user's language is checked; a disk that doesn't answer also leads to
    // the English one.
    const std::u16string path = PathExistsDeep(own) ? own : pathIn(u"en");
    // The callback only posts, leaving the message to the main window.
    OpenDocument(path, [] { PostMessageW(MainFrameWindow(), kMessageNoBrowser, 0, 0); });
}
