// What the shell itself says, in English and German.
#include "platform/shell/common_dialogs.h"
#include "platform/shell/shell_item.h"
#include "platform/shell/shell_private.h"
#include "platform/system/language.h"
#include "platform/system/text.h"
#include "platform/windows/windows.h"

#include <cerrno>
#include <cstring>

namespace {

// Both views point at literals, which last as long as the program. A "%" marks where TextOf() puts
// a name or a number; ShellText serves as the index, so an entry belongs at the same position in
// both.
struct Translations {
    std::u16string_view english, german;
};

// In the order of ShellText.
constexpr Translations kTexts[] = {
    {u"Desktop", u"Schreibtisch"},
    {u"Home", u"Persönlicher Ordner"},
    {u"File system", u"Dateisystem"},
    {u"Trash", u"Papierkorb"},
    {u"New folder", u"Neuer Ordner"},
    {u"Choose a colour", u"Farbe wählen"},
    {u"Move “%” to the trash?", u"„%“ in den Papierkorb legen?"},
    {u"Move these % items to the trash?", u"Diese % Objekte in den Papierkorb legen?"},
    {u"Delete “%” for good?", u"„%“ endgültig löschen?"},
    {u"Delete these % items for good?", u"Diese % Objekte endgültig löschen?"},
    {u"There is a file “%” already. Replace it?", u"Es gibt schon eine Datei „%“. Soll sie ersetzt werden?"},
    {u"There is a folder “%” already. Put the files of both together?",
     u"Es gibt schon einen Ordner „%“. Sollen die Dateien beider zusammengelegt werden?"},
    {u"Copying “%”", u"„%“ wird kopiert"},
    {u"Moving “%”", u"„%“ wird verschoben"},
    {u"Deleting “%”", u"„%“ wird gelöscht"},
    {u"Opening “%”", u"„%“ wird geöffnet"},
    {u"“%” could not be copied.", u"„%“ konnte nicht kopiert werden."},
    {u"“%” could not be moved.", u"„%“ konnte nicht verschoben werden."},
    {u"“%” could not be moved to the trash.", u"„%“ konnte nicht in den Papierkorb gelegt werden."},
    {u"“%” could not be deleted.", u"„%“ konnte nicht gelöscht werden."},
    {u"“%” could not be renamed.", u"„%“ konnte nicht umbenannt werden."},
    {u"Printer settings", u"Druckereinstellungen"},
    {u"Printer", u"Drucker"},
    {u"Paper", u"Papier"},
    {u"Custom size", u"Eigene Größe"},
    {u"%, borderless", u"%, randlos"},
    {u"Width", u"Breite"},
    {u"Length", u"Länge"},
    {u"Orientation", u"Ausrichtung"},
    {u"Portrait", u"Hochformat"},
    {u"Landscape", u"Querformat"},
    {u"Paper source", u"Papierzufuhr"},
    {u"Media type", u"Papiersorte"},
    {u"Printer’s default", u"Druckervorgabe"},
    {u"Quality", u"Qualität"},
    {u"Draft", u"Entwurf"},
    {u"Normal", u"Normal"},
    {u"Best", u"Beste"},
    {u"Colour mode", u"Farbmodus"},
    {u"Colour", u"Farbe"},
    {u"Black and white", u"Schwarzweiß"},
    {u"Copies", u"Exemplare"},
    {u"Collate", u"Sortieren"},
    {u"The name is taken.", u"Der Name ist schon vergeben."},
    {u"This name is not possible.", u"Dieser Name ist nicht möglich."},
    {u"A folder cannot be put into itself.", u"Ein Ordner kann nicht in sich selbst gelegt werden."},
    {u"You do not have the permission.", u"Ihnen fehlt die Berechtigung."},
    {u"The disk is full.", u"Der Datenträger ist voll."},
    {u"It is no longer there.", u"Es ist nicht mehr da."},
    {u"Another disk is mounted in it. Eject that first.",
     u"Darin ist ein anderer Datenträger eingehängt. Werfen Sie ihn zuerst aus."},
    {u"Another program is still writing to it.", u"Ein anderes Programm schreibt noch hinein."},
    {u"The disk does not answer. Is it connected?", u"Der Datenträger antwortet nicht. Ist er verbunden?"},
};
// Finds a missing or surplus entry, but not two that are swapped. It counts up to kDiskIsSilent,
// so that has to stay the last of ShellText, or this line must name the new last one.
static_assert(std::size(kTexts) == static_cast<size_t>(ShellText::kDiskIsSilent) + 1);

// Several errors share a sentence where the user could do nothing different about them. EDEADLK
// and EBUSY have the narrower meanings that ShowShellError() gives them.
std::u16string ReasonOf(int error) {
    switch (error) {
    case EEXIST:
    // Renaming onto a folder that has something in it may fail with either of these.
    case ENOTEMPTY:
        return TextOf(ShellText::kNameTaken);
    case EINVAL:
    case ENAMETOOLONG:
        return TextOf(ShellText::kBadName);
    case EDEADLK:
        return TextOf(ShellText::kIntoItself);
    case EACCES:
    case EPERM:
    case EROFS:
        return TextOf(ShellText::kNotAllowed);
    case ENOSPC:
    case EDQUOT:
        return TextOf(ShellText::kDiskFull);
    case ENOENT:
        return TextOf(ShellText::kGone);
    case EBUSY:
        return TextOf(ShellText::kHoldsDisk);
    case ETXTBSY:
        return TextOf(ShellText::kStillWritten);
    default:
        // The C library's own words. Their language follows its locale and not SpeaksGerman(), so
        // they may differ from the sentence above them.
        return ToUtf16(std::strerror(error));
    }
}

} // namespace

// Gives the text by value, with the name already in it: kCopying with "a.txt" becomes Copying
// “a.txt” in English. The language is asked for at each call.
std::u16string TextOf(ShellText which, std::u16string_view name) {
    const Translations& both = kTexts[static_cast<size_t>(which)];
    std::u16string text(SpeaksGerman() ? both.german : both.english);
    // Only the first "%" is replaced and the search isn't repeated, so a name like "50%.txt" comes
    // through whole. Without a name the mark is removed, and a text without a mark ignores the
    // name.
    if (const size_t place = text.find(u'%'); place != text.npos)
        text.replace(place, 1, name);
    return text;
}

std::u16string NewFolderName() {
    return TextOf(ShellText::kNewFolder);
}

std::u16string TitleOf(HWND owner) {
    // Zeroed, so that an owner without a title, or a call that fails, gives an empty one. A title
    // longer than MAX_PATH - 1 characters is cut off.
    WCHAR title[MAX_PATH] = {};
    GetWindowTextW(owner, title, MAX_PATH);
    return title;
}

int ShowShellMessage(HWND owner, const std::u16string& text, UINT flags) {
    // The temporary title lives until the whole expression ends, and so until the message box has
    // returned.
    return MessageBoxW(owner, text.c_str(), TitleOf(owner).c_str(), flags);
}

void ShowDiskIsSilent(HWND owner) {
    ShowShellMessage(owner, TextOf(ShellText::kDiskIsSilent), MB_OK | MB_ICONWARNING);
}

void ShowShellError(HWND owner, ShellText what, const std::filesystem::path& path, int error) {
    // Shows only the last part of the path, with the reason on a line of its own: for
    // "/home/ann/a.txt" and EACCES in English, “a.txt” could not be renamed, then that the
    // permission is missing. A path that ends with a separator would show an empty name.
    ShowShellMessage(owner, TextOf(what, FromHostPath(path.filename())) + u"\n" + ReasonOf(error),
                     MB_OK | MB_ICONERROR);
}
