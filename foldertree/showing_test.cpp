// What the tree shows, how it is used by mouse and keys, and how it follows the disk.
#include "foldertree/test_tree.h"
#include "platform/kernel/test_mount.h"
#include "platform/kernel/test_user.h"
#include "platform/shell/common_dialogs.h"
#include "platform/transfer/drag_pictures.h"
#include "skin/engine/element_calls.h"

#include <gtest/gtest.h>

namespace {

namespace fs = std::filesystem;

// Both bases are built anew for each test, so no test sees the folders, the selection or the flags
// that another one left behind.
class Showing : public testing::Test, public TestTree {};

TEST_F(Showing, TheDesktopHoldsThePlacesAndItsOwnFolders) {
    Make({"Documents/letters", "Desktop/trip"});
    Send(tree, kTreeReload, top);
    EXPECT_EQ(Listing(top), "Home,Documents,File system,Trash,trip");
    // The answer, 3, stands for the flags before the call. The list is read again after the
    // change, and Trash is the one entry that drops out.
    EXPECT_EQ(Send(tree, kTreeSetViewFlags, kTreeFoldersOnly | kTreeNoRecycleBin), 3);
    Send(tree, kTreeReload, top);
    EXPECT_EQ(Listing(top), "Home,Documents,File system,trip");

    // This folder can be reached through the place Documents and also through Home. The search has
    // to take the place, so two steps up from letters is already the top item.
    const HTREEITEM documents = Send(tree, kTreeGetNextItem, Item("Documents/letters"), TVGN_PARENT);
    EXPECT_EQ(HTREEITEM(Send(tree, kTreeGetNextItem, documents, TVGN_PARENT)), top);
    // The slash at the end is no part of the path that the item reports.
    EXPECT_EQ(PathOf(Send(tree, kTreeFindPath, top, u"/usr/lib/")), u"/usr/lib");
}

TEST_F(Showing, FoldersAreSortedAndFiltered) {
    // The names cover what a plain sort or a text conversion gets wrong: numbers, capitals, a line
    // break, and a byte that is not valid UTF-8.
    Make({"p/day 10", "p/day 9", "p/Zoo", "p/apple", "p/.hidden", "p/two\nlines", "p/\xFF", "only/.hidden"});
    home.Write("p/a.jpg", "");
    fs::create_symlink("nowhere", home.Path() / "p/dangling");
    fs::create_symlink("circle", home.Path() / "p/circle");
    // This link leads to the home folder, so it counts as a folder that contains itself by way of
    // p.
    fs::create_symlink("..", home.Path() / "p/up");
    // Numbers are compared by value, so 9 comes before 10, and case is ignored, so Zoo comes after
    // up. The picture and the two links that lead to no folder are left out, as is the hidden
    // folder.
    EXPECT_EQ(Listing(Opened("p")), "apple,day 9,day 10,two\nlines,up,Zoo,\xFF");
    // The hidden folder isn't listed, yet it is found when asked for by its path. A way through
    // the link keeps its own spelling, even when it goes round twice.
    for (const char* path : {"p/two\nlines", "p/\xFF", "p/up/p/up/p", "p/.hidden"})
        EXPECT_EQ(PathOf(Item(path)), home / path);
    for (const char* path : {"p/dangling", "p/circle", "p/a.jpg", "p/missing"})
        EXPECT_EQ(Item(path), nullptr) << path;

    // Until the folder is opened its button only says that something may be inside. Reading it
    // finds nothing to list, and the button goes.
    EXPECT_EQ(Fields(Item("only")).cChildren, 1);
    EXPECT_EQ(Fields(Opened("only")).cChildren, 0);

    // These flags leave out kTreeFoldersOnly, so files show too, after the folders. A link that
    // leads nowhere is listed among the files.
    Send(tree, kTreeSetViewFlags, kTreeNoHidden);
    Send(tree, kTreeReload, Item("p"));
    EXPECT_TRUE(Listing(Item("p")).ends_with(",a.jpg,circle,dangling"));
}

TEST_F(Showing, ADiskThatDoesNotAnswerShowsButKeepsNobodyWaiting) {
    Make({"p/far away", "p/near"});
    TestMount mount(home.Path() / "p/far away", TestMount::kSilent);
    if (!mount.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    // Reading p must not depend on an answer from the disk mounted inside it.
    EXPECT_EQ(Listing(Opened("p")), "far away,near");
    const HTREEITEM item = Send(tree, kTreeGetNextItem, Item("p"), TVGN_CHILD);
    EXPECT_EQ(Fields(item).cChildren, 1);
    // The path leads into the silent disk, so the call has to come back with a failure instead of
    // waiting for it.
    EXPECT_FALSE(Send(tree, kTreeSelectPath, top, (home / "p/far away/photos").c_str()));
    fs::create_symlink("far away/1.jpg", home.Path() / "p/1.jpg"); // which is looked at when it is reported
    Make({"p/new"});
    // The new folder must appear although the link made just before it points into the silent
    // disk. The link itself isn't listed.
    EXPECT_TRUE(ComesToList(Item("p"), "far away,near,new"));
    Click(item);
    EXPECT_EQ(Selected(), item); // whoever shows it says why it is empty
    Make({".local/share/Trash/files/rubbish"});
    // Trash stands right after the file system among the items below the top. It has to open as
    // usual while the other disk is silent.
    const HTREEITEM trash = Send(tree, kTreeGetNextItem, Item("/"), TVGN_NEXT);
    Send(tree, kTreeExpand, trash, TVE_EXPAND);
    EXPECT_EQ(Listing(trash), "rubbish");
    std::u16string message;
    // The dialog opens while the next message is still being handled, so whoever answers it must
    // be in place before.
    UseNextDialogForTests([&](ShownDialog& dialog) { message = dialog.Text(); });
    Send(tree, kTreeExpand, item, TVE_EXPAND);
    EXPECT_FALSE(message.empty());
    mount.GiveUp();
    Send(tree, kTreeExpand, item, TVE_EXPAND);
    EXPECT_EQ(Fields(item).cChildren, 0);
}

TEST_F(Showing, SelectingAPathOpensTheWayOrFallsBackToTheStart) {
    // The two names and the slash make 401 characters, more than the MAX_PATH (260) that a
    // caller's buffer holds.
    const std::string deep = std::string(200, 'a') + "/" + std::string(200, 'b');
    Make({"a/b/c", deep});
    EXPECT_TRUE(Send(tree, kTreeSelectPath, top, (home / "a/b/c").c_str()));
    EXPECT_EQ(PathOf(Selected()), home / "a/b/c");
    EXPECT_TRUE(Fields(Item("a")).state & TVIS_EXPANDED);
    // The selection was on a/b/c, so a failed search doesn't leave it alone but moves it to the
    // item where the search began.
    for (const WCHAR* path : {u"/not/there", u"relative", u""}) {
        EXPECT_FALSE(Send(tree, kTreeSelectPath, top, path));
        EXPECT_EQ(Selected(), top);
    }
    ASSERT_TRUE(Item(deep));
    EXPECT_EQ(PathOf(Item(deep)), u""); // not its beginning
}

TEST_F(Showing, MouseAndKeysSelectButNotWhatCannotBeRead) {
    Make({"p/a/inner", "p/locked/secret", "p/z"});
    fs::permissions(home.Path(), fs::perms::all);
    fs::permissions(home.Path() / "p/locked", fs::perms::none);
    {
        // Permissions do not hold back root, so the part that needs a locked folder runs as
        // another user. The rights on the home folder were widened above to let that user in.
        const AsOrdinaryUser user;
        Click(Item("p/a"));
        EXPECT_EQ(Zel0GetGValue(kSlotFocus), tree);
        Click(Item("p/locked"));
        // The click on the locked folder leaves the selection where the click before had put it.
        EXPECT_EQ(Selected(), Item("p/a"));
        EXPECT_EQ(Listing(Opened("p/locked")), "");
        // Down and Up pass over the locked folder between a and z. The first Right opens a and
        // stays there, the second goes to its child, and Left and Backspace each go to the parent.
        const std::pair<int, const char*> steps[] = {{VK_DOWN, "p/z"},  {VK_UP, "p/a"},
                                                     {VK_RIGHT, "p/a"}, {VK_RIGHT, "p/a/inner"},
                                                     {VK_LEFT, "p/a"},  {VK_BACK, "p"}};
        for (const auto& [key, path] : steps) {
            Key(key);
            EXPECT_EQ(PathOf(Selected()), home / path);
        }
        // A typed letter finds the label whatever its case.
        SendMessageW(View(), WM_CHAR, u'Z', 0);
        EXPECT_EQ(Selected(), Item("p/z"));
    }
    // Without these rights an ordinary user couldn't delete the folder together with what it
    // holds.
    fs::permissions(home.Path() / "p/locked", fs::perms::owner_all);
}

TEST_F(Showing, TheBarsComeWhenNeededAndScrollTheTree) {
    EXPECT_FALSE(Send(container, kTreeViewShowsVerticalBar));
    EXPECT_FALSE(Send(container, kTreeViewShowsHorizontalBar));
    for (int i = 0; i < 50; i++)
        Make({"p/" + std::to_string(i)});
    // The fifty folders are too many for the height, and this name is too long for the width, so
    // each bar has its own cause.
    Make({"p/" + std::string(100, 'w')});
    const HTREEITEM folder = Opened("p");
    HandleMessages();
    EXPECT_TRUE(Send(container, kTreeViewShowsVerticalBar));
    EXPECT_TRUE(Send(container, kTreeViewShowsHorizontalBar));
    ScrollInfo info;
    Send(verticalBar, kScrollGetInfo, 0, &info);
    EXPECT_EQ(info.maximum, Send(tree, kTreeCount));
    // The horizontal bar takes its 12 pixels from the height of 400, and only whole rows count as
    // a page.
    EXPECT_EQ(info.page, (kHeight - kBarWidth) / Send(tree, kTreeGetItemHeight));

    // Rows count from 0: the desktop, Home and p are rows 0 to 2, and folder n is row n + 3.
    // Position 13 therefore brings folder 10 to the top.
    const ScrollMoved moved = {13, 0};
    Notify(verticalBar, kNotifyDrag, &moved);
    EXPECT_EQ(PathOf(Send(tree, kTreeGetNextItem, nullptr, TVGN_FIRSTVISIBLE)), home / "p/10");

    Send(tree, kTreeExpand, folder, TVE_COLLAPSE);
    HandleMessages();
    EXPECT_FALSE(Send(container, kTreeViewShowsVerticalBar));
    // The answer is the policy before the call. The bar shows at once, although everything would
    // fit without it.
    EXPECT_EQ(Send(tree, kTreeSetVerticalBar, ScrollPolicy::kAlways), ScrollPolicy::kWhenNeeded);
    EXPECT_TRUE(Send(container, kTreeViewShowsVerticalBar));
}

TEST_F(Showing, ADragPictureHoldsIconAndLabel) {
    Make({"p/harbour"});
    const TreeRectRequest request = {Opened("p/harbour"), TRUE};
    RECT label = {};
    Send(tree, kTreeGetItemRect, &request, &label);
    const HIMAGELIST picture = Send(tree, kTreeCreateDragImage, Item("p/harbour"));
    int width = 0, height = 0;
    ASSERT_TRUE(ImageList_GetIconSize(picture, &width, &height));
    EXPECT_GT(width, label.right - label.left);
    EXPECT_EQ(height, label.bottom - label.top);
    // The picture belongs to the caller. That the second call fails shows that the first really
    // destroyed it.
    EXPECT_TRUE(ImageList_Destroy(picture));
    EXPECT_FALSE(ImageList_Destroy(picture));
}

TEST_F(Showing, TheWindowFollowsItsElement) {
    RECT client = {};
    GetClientRect(View(), &client);
    EXPECT_EQ(client.right, kWidth);
    // Off comes first, so that the second round proves the way back and leaves the window usable.
    for (const int on : {0, 1}) {
        Send(container, kElementSetEnabled, on);
        Send(container, kElementSetVisible, on);
        HandleMessages();
        EXPECT_EQ(IsWindowVisible(View()), on);
        EXPECT_EQ(IsWindowEnabled(View()), on);
    }
    // A copied container must be tied to the tree copied with it, which has a window of its own,
    // and not to the first one.
    const ObjectRef copy = ObjectRef::Take(Zel0CopyObject(container));
    ZelObject other = Send(copy, kTreeViewGetTree);
    ASSERT_TRUE(other && other != tree);
    EXPECT_NE(HWND(Send(other, kTreeGetWindow)), View());

    // The tree is about to lose its parent, so the test holds its own reference while it looks at
    // what became of it.
    const ObjectRef kept = ObjectRef::Keep(tree);
    Send(tree, kElementMove, nullptr, kLastChild);
    EXPECT_FALSE(Send(container, kTreeViewGetTree));
    EXPECT_FALSE(IsChild(window, View()));
}

TEST_F(Showing, TheOwnersOwnItemsAreSorted) {
    Send(tree, kTreeDeleteAllItems);
    for (std::u16string text : {u"b", u"C", u"a"}) {
        // The last field is the code of the first letter: 98 for b, 67 for C and 97 for a. The
        // second sort below goes by it.
        TVINSERTSTRUCTW item = {
            TVI_ROOT, TVI_LAST, {TVIF_TEXT | TVIF_PARAM, {}, 0, 0, text.data(), 0, 0, 0, 0, text[0]}};
        Send(tree, kTreeInsertItem, &item);
    }
    Send(tree, kTreeSortChildren, TVI_ROOT);
    EXPECT_EQ(Listing(TVI_ROOT), "a,b,C");
    // The larger number comes first, which gives 98, 97, 67 and so b, a, C. The sort by label
    // ignores case and gives a, b, C.
    const TVSORTCB order = {TVI_ROOT, [](LPARAM a, LPARAM b, LPARAM) { return static_cast<int>(b - a); }, 0};
    Send(tree, kTreeSortChildrenBy, 0, &order);
    EXPECT_EQ(Listing(TVI_ROOT), "b,a,C");
}

// ---- Changes by other programs

TEST_F(Showing, FoldersComeAndGoWhereverTheirParentShows) {
    Make({"Documents/b", "Documents/d"});
    Send(tree, kTreeReload, top);
    const HTREEITEM place = Opened("Documents");
    // Documents is the only folder in Home that isn't hidden, so its first child is a second item
    // for the folder that the place shows. Both have to follow each change.
    const HTREEITEM twin = Send(tree, kTreeGetNextItem, Opened("."), TVGN_CHILD);
    Send(tree, kTreeExpand, twin, TVE_EXPAND);
    Make({"Documents/.hidden", "Documents/c/deep/er", "Documents/b/inner"});
    fs::remove(home.Path() / "Documents/d");
    fs::create_symlink("b", home.Path() / "Documents/link");
    EXPECT_TRUE(ComesToList(place, "b,c,link"));
    EXPECT_TRUE(ComesToList(twin, "b,c,link"));
    // What lies inside b and c may come after the folders themselves are known, so their buttons
    // have to follow as well.
    EXPECT_TRUE(Fields(Item("Documents/b")).cChildren && Fields(Item("Documents/c")).cChildren);
    fs::remove(home.Path() / "Documents/link");
    EXPECT_TRUE(ComesToList(place, "b,c"));
}

TEST_F(Showing, ARenamedFolderStaysOpenAndSelected) {
    Make({"p/old/in/side"});
    Send(tree, kTreeSelectPath, top, (home / "p/old/in/side").c_str());
    fs::rename(home.Path() / "p/old", home.Path() / "p/new");
    EXPECT_TRUE(ComesToList(Item("p"), "new"));
    // The selected item lies two levels below the renamed folder, and its path has to change
    // without its being read again by hand.
    EXPECT_EQ(PathOf(Selected()), home / "p/new/in/side");
    // Changes below the renamed folder must be reported under the new path.
    Make({"p/new/in/more"});
    EXPECT_TRUE(ComesToList(Item("p/new/in"), "more,side"));
    fs::remove_all(home.Path() / "p/new");
    EXPECT_TRUE(ComesToList(Item("p"), ""));
    // The selection was inside the deleted folder and falls back to the nearest item that is left.
    EXPECT_EQ(Selected(), Item("p"));
}

TEST_F(Showing, AFolderThatIsReplacedIsWatchedAgain) {
    Make({"p/a/one", "other/two"});
    const HTREEITEM item = Opened("p/a");
    fs::remove_all(home.Path() / "p/a");
    // The path is the same as before but the folder on the disk is another one. The item is kept
    // across the change, so its handle stays good for the checks below.
    fs::rename(home.Path() / "other", home.Path() / "p/a");
    EXPECT_TRUE(ComesToList(item, "two"));
    // This is noticed only if the new folder is watched, since a watch on the deleted one would
    // report nothing.
    Make({"p/a/zero"});
    EXPECT_TRUE(ComesToList(item, "two,zero"));
}

TEST_F(Showing, TheOwnerHearsOfFilesAndPausesAreCaughtUpOn) {
    // It is static because the handler is a plain function pointer, and a lambda that becomes one
    // can't capture anything.
    static std::vector<std::pair<LONG, std::u16string>> heard;
    heard.clear(); // of an earlier round
    const ControlHandler hear = [](ZelObject, uint32_t code, intptr_t param, intptr_t) -> intptr_t {
        if (code == kTreeNotifyShellChange) {
            const auto* change = reinterpret_cast<const ShellChangeRecord*>(param);
            WCHAR path[MAX_PATH];
            // A rename carries two paths and the second is the new one, so b.jpg is what gets
            // noted. Other changes may carry just the first.
            SHGetPathFromIDListW(change->second ? change->second : change->first, path);
            heard.emplace_back(change->event, path);
        }
        return 0;
    };
    Make({"p"});
    Send(tree, kTreeSelectPath, top, (home / "p").c_str());
    // What is still to be reported about p is handled before the handler is set, so it doesn't end
    // up in the list.
    HandleMessages();
    Send(tree, kElementSetHandler, hear);
    home.Write("p/a.jpg", "x");
    fs::rename(home.Path() / "p/a.jpg", home.Path() / "p/b.jpg");
    HandleMessagesUntil([] { return heard.size() >= 3; });
    EXPECT_EQ(heard, (decltype(heard){{SHCNE_CREATE, home / "p/a.jpg"},
                                      {SHCNE_UPDATEITEM, home / "p/a.jpg"},
                                      {SHCNE_RENAMEITEM, home / "p/b.jpg"}}));
    Send(tree, kTreeSetWatching, 0);
    // Nobody is watching when q is made, so turning the watch on again has to look for what was
    // missed.
    Make({"q"});
    Send(tree, kTreeSetWatching, 1);
    EXPECT_TRUE(ComesToList(Item("."), "p,q"));
}

} // namespace
