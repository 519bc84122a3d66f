/*
 * Leads a journey from the splash to the panorama: a folder in the tree, a thumbnail, the Return
 * key, then the wait for a result page. Stitch runs the whole chain through ChooseSeries,
 * ChooseFolder and ClickThumbnail. The program gets its turns inside the waits, so what is looked
 * up right after a wait is still as the wait found it.
 */
#include "app/journeys/harness/steps.h"

#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/windows/application.h"
#include "foldertree/foldertree.h"
#include "platform/system/text.h"
#include "platform/windows/focus.h"
#include "platform/windows/window_placement.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace {

// A cell shows one of its labels, in a container of its own; the lower one stands directly in the cell.
ZelObject CellOf(ZelObject label) {
    return Send(Send(label, kElementGetParent), kElementGetParent);
}

// Null while the cell is missing or still shows its "Waiting" element, so that a wait can poll it.
ZelObject ReadyCell(const std::string& name) {
    for (const ZelObject label : FindAllShown("Bottom"))
        if (TextOf(label) == name && FindAllShown("Waiting", CellOf(label)).empty())
            return CellOf(label);
    return nullptr;
}

// Opens the way to it without choosing anything.
HTREEITEM UncoverFolder(const ControlOf<kClassFolderTree>& tree, const fs::path& path) {
    const auto find = [&]() -> HTREEITEM {
        return Send(tree, kTreeFindPath, Send(tree, kTreeGetRootItem), FromHostPath(path).c_str());
    };
    // Goes up until a folder is found in the tree, then expands on the way back. If only /a is
    // there, /a/b/c expands /a, waits for /a/b, expands that and waits for /a/b/c. A root has no
    // relative path, which ends the climb.
    if (!find() && path.has_relative_path())
        Send(tree, kTreeExpand, UncoverFolder(tree, path.parent_path()), TVE_EXPAND);
    WaitFor(path.string() + " in the tree", find);
    return find();
}

void ClickFolder(const ControlOf<kClassFolderTree>& tree, HTREEITEM folder) {
    TreeRectRequest request = {folder, TRUE};
    Send(tree, kTreeEnsureVisible, request.item);
    // Scrolling may move the item, so its rectangle is asked for only after the program has caught
    // up.
    Settle();
    RECT place = {};
    Send(tree, kTreeGetItemRect, &request, &place);
    // One pixel from the left edge is inside the item however short it is.
    POINT point = {place.left + 1, MiddleOf(place).y};
    ClientToScreen(Send(tree, kTreeGetWindow), &point);
    Click(point);
}

} // namespace

void ChooseFolder(const std::string& path) {
    // The page's text is compared by its end only, with the folder's name put on one line as
    // there. The path must not end in a slash, as its filename would then be empty.
    const std::string shown = ToUtf8(OnOneLine(FromHostPath(fs::path(path).filename())));
    WaitForPage(kPageStep1);
    const auto tree = Control<kClassFolderTree>("TreeControl");
    ClickFolder(tree, UncoverFolder(tree, path));
    WaitFor("the folder " + path, [&] { return TextOf("text_folderpath").ends_with(shown); });
    Settle();
}

void ClickChosenFolder() {
    const auto tree = Control<kClassFolderTree>("TreeControl");
    ClickFolder(tree, Send(tree, kTreeGetSelected));
}

ZelObject Thumbnail(const std::string& name) {
    WaitFor("the thumbnail of " + name, [&] { return ReadyCell(name); });
    return ReadyCell(name);
}

void ClickThumbnail(const std::string& name) {
    Click(MiddleOf(PlaceOf(FindAllShown("PanelThumb", Thumbnail(name)).at(0))));
}

std::vector<std::string> ThumbnailNames(ZelObject album) {
    std::vector<ZelObject> labels = FindAllShown("Bottom", album);
    // Sorts by top, then left, so cells at (top 10, left 200), (120, 5) and (10, 5) come out as
    // (10, 5), (10, 200), (120, 5).
    std::ranges::sort(labels, {},
                      [](ZelObject label) { return std::pair(PlaceOf(label).top, PlaceOf(label).left); });
    std::vector<std::string> names;
    for (const ZelObject label : labels)
        names.push_back(TextOf(label));
    return names;
}

void ChooseSeries(const std::string& picture) {
    DismissSplash();
    ChooseFolder(fs::path(picture).parent_path());
    ClickThumbnail(fs::path(picture).filename());
}

void Stitch(const std::string& picture) {
    ChooseSeries(picture);
    WaitFor("the chosen pictures", [] { return IsEnabled("butn_next"); });
    Press("Return");
    WaitForPanorama();
}

void WaitForStitch() {
    const std::string working = ToUtf8(GetSkinString(kStringStitching));
    // An open progress is not enough, since other work opens it too; the status text tells the
    // stitch apart.
    WaitFor("the stitch", [&] { return ProgressIsOpen() && StatusText() == working; });
}

void WaitForPanorama() {
    WaitFor("the panorama", [] {
        // The main window is disabled as long as something modal lies over it, so the page alone
        // would not show that the program is ready for input.
        return IsWindowEnabled(MainFrameWindow()) && MainView().CurrentPage() == MainView().ResultPage();
    });
    Settle();
}
