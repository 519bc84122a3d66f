// Making, renaming, deleting, pasting and dropping, with the shell's questions.
#include "foldertree/test_tree.h"
#include "platform/shell/common_dialogs.h"
#include "platform/transfer/clipboard.h"
#include "platform/transfer/dragging.h"

#include <gtest/gtest.h>

namespace {

namespace fs = std::filesystem;

// Each test leaves an empty clipboard behind, so that its files can't turn up in the next one, and
// fails if an expected message box never came.
class Operations : public testing::Test, public TestTree {
protected:
    ~Operations() override {
        OleSetClipboard(nullptr);
        EXPECT_EQ(unanswered_, 0);
    }
    // The next message box has these words and gets this answer.
    void Answer(std::u16string words, int button) {
        unanswered_++;
        // The answer is given after this method has returned, so the words and the button are
        // captured by value. The words need only occur somewhere in the text.
        UseNextDialogForTests([words, button](ShownDialog& dialog) {
            EXPECT_NE(dialog.Text().find(words), words.npos) << ToUtf8(dialog.Text());
            dialog.Press(button);
            unanswered_--;
        });
    }
    // Answers the effect that the source of the drag gets to hear, which need not tell what
    // happened to the files. Waiting messages are handled before the test looks at the result.
    DWORD Drop(const std::vector<std::u16string>& files, HTREEITEM target, DWORD keys = 0) {
        const DWORD effect = DragFilesForTests(files, OnScreen(target), keys, true);
        HandleMessages();
        return effect;
    }

private:
    static inline int unanswered_ = 0; // an answer that nobody asked for outlives its test
};

TEST_F(Operations, TreeAndItemBothHaveToAllowThem) {
    Make({"Documents", "p"});
    constexpr ItemOps kInside = kItemDrop | kItemNewFolder;
    // Everything but pasting, as the clipboard holds no files.
    EXPECT_EQ(Send(tree, kTreeGetItemOperations, Item("p")), 0xFF & ~kItemPaste);
    // The home folder takes things in and can be copied, but it can't be moved, renamed or
    // deleted.
    EXPECT_EQ(Send(tree, kTreeGetItemOperations, Item(".")), kInside | kItemCopy);
    EXPECT_FALSE(Send(tree, kTreeGetItemOperations, Item("Documents")) & kItemDelete);
    // With dropping alone allowed by the tree, Allows finds nothing left of the other operations,
    // although the item itself would permit them.
    Send(tree, kTreeSetOperations, kItemDrop);
    for (const auto& message : {kTreeNewFolder, kTreeRename})
        EXPECT_FALSE(Send(tree, message, Item("p"), u"q"));
    for (const auto& message : {kTreeDeleteFolder, kTreeCut, kTreeCopy})
        EXPECT_FALSE(Send(tree, message, Item("p")));
}

TEST_F(Operations, ANewFolderGetsAFreeNameAndIsRenamedInPlace) {
    Make({"p/New folder", "p/New folder (1)"});
    // A wanted name is never replaced by a free one: "New folder" is taken and fails, where no
    // name at all leads to a number.
    for (const WCHAR* name : {u"a/b", u"..", u"  ", u"New folder"})
        EXPECT_FALSE(Send(tree, kTreeNewFolder, Item("p"), name));
    ASSERT_TRUE(Send(tree, kTreeNewFolder, Item("p")));
    EXPECT_EQ(PathOf(Selected()), home / "p/New folder (2)");
    const HWND edit = Send(tree, kTreeGetEditControl);
    ASSERT_EQ(GetFocus(), edit);
    SetWindowTextW(edit, u"Alps");
    Key(VK_RETURN);
    EXPECT_EQ(Listing(Item("p")), "Alps,New folder,New folder (1)");
    EXPECT_EQ(PathOf(Selected()), home / "p/Alps");
    EXPECT_EQ(GetFocus(), View());

    // Escape ends the edit without a text, so the typed name must not arrive.
    SetWindowTextW(Send(tree, kTreeEditLabel, Selected()), u"never");
    Key(VK_ESCAPE);
    EXPECT_TRUE(Exists("p/Alps"));
}

TEST_F(Operations, RenamingReplacesNothingAndStaysInTheFolder) {
    Make({"p/a", "p/empty", "p/two\nlines"});
    // A name that differs only in case counts as the same and is refused before the shell is
    // asked, so no message box is expected here.
    EXPECT_FALSE(Send(tree, kTreeRename, Item("p/a"), u"A"));
    Answer(u"taken", IDOK);
    EXPECT_FALSE(Send(tree, kTreeRename, Item("p/a"), u"empty"));
    Answer(u"not possible", IDOK);
    EXPECT_FALSE(Send(tree, kTreeRename, Item("p/a"), u"../a"));
    // Enter on an unchanged name must leave it alone, line break included.
    Send(tree, kTreeEditLabel, Item("p/two\nlines"));
    Key(VK_RETURN);
    EXPECT_EQ(Listing(Item("p")), "a,empty,two\nlines");
}

TEST_F(Operations, DeletingAsksAndLeavesAloneWhatLinksLeadTo) {
    Make({"p/a", "p/b", "keep"});
    home.Write("keep/1.jpg", "kept");
    // Both links lead to "keep" in the home folder, one from inside a folder that is deleted and
    // one deleted itself.
    fs::create_symlink("../../keep", home.Path() / "p/b/out");
    fs::create_symlink("../keep", home.Path() / "p/link");
    // Without watching, the tree can learn of the deletions only from the operations themselves.
    Send(tree, kTreeSetWatching, 0);
    Click(Item("p/a"));
    Answer(u"trash", IDNO);
    Key(VK_DELETE);
    EXPECT_TRUE(Exists("p/a"));
    // The message box took the keyboard, and the tree view must have it back.
    EXPECT_EQ(GetFocus(), View());
    Answer(u"trash", IDYES);
    Key(VK_DELETE);
    EXPECT_TRUE(Exists(".local/share/Trash/files/a"));
    // With Shift the question changes from the trash to deleting for good. The links go, and the
    // file behind them stays.
    for (const char* path : {"p/b", "p/link"}) {
        Click(Item(path));
        Answer(u"for good", IDYES);
        Key(VK_DELETE, VK_SHIFT);
    }
    EXPECT_EQ(Listing(Item("p")), "");
    EXPECT_EQ(home.Read("keep/1.jpg"), "kept");
}

TEST_F(Operations, FoldersGoThroughTheClipboard) {
    Make({"p/a", "q"});
    home.Write("p/a/1.jpg", "one");
    Click(Item("p/a"));
    Key('C', VK_CONTROL);
    // Pasted beside its original, the copy gets a free name instead of a question.
    EXPECT_TRUE(Send(tree, kTreePaste, Item("p")));
    EXPECT_EQ(home.Read("p/a (2)/1.jpg"), "one");

    Key('X', VK_CONTROL);
    EXPECT_TRUE(Fields(Item("p/a")).state & TVIS_CUT);
    // The failed paste must not report a move, or the clipboard would be empty when "q" takes the
    // folder below.
    Answer(u"into itself", IDOK);
    EXPECT_FALSE(Send(tree, kTreePaste, Item("p/a")));
    Click(Item("q"));
    Key('V', VK_CONTROL);
    EXPECT_EQ(Listing(Item("p")), "a (2)");
    EXPECT_EQ(Listing(Opened("q")), "a");
    // The finished move has emptied the clipboard, so there is nothing left to paste.
    EXPECT_FALSE(Send(tree, kTreeGetItemOperations, Item("q")) & kItemPaste);
}

TEST_F(Operations, DropsMoveCopyAndAskBeforeReplacing) {
    Make({"p/in", "q"});
    home.Write("p/1.jpg", "new");
    // A folder can't go into one that lies inside it.
    EXPECT_EQ(Drop({home / "p"}, Item("p/in")), DROPEFFECT_NONE);
    EXPECT_EQ(Drop({home / "p/1.jpg"}, Item("p/in"), MK_CONTROL), DROPEFFECT_COPY);
    EXPECT_TRUE(Exists("p/1.jpg") && Exists("p/in/1.jpg"));

    home.Write("q/1.jpg", "old");
    Answer(u"Replace", IDNO);
    // No keeps both versions of "1.jpg", but the folder still moves: "old" in "q", "new" in "p"
    // and "new" in "q/in". The separator after "p/in" is there on purpose, as other programs send
    // it.
    Drop({home / "p/1.jpg", home / "p/in/"}, Item("q"));
    EXPECT_EQ(home.Read("q/1.jpg") + home.Read("p/1.jpg") + home.Read("q/in/1.jpg"), "oldnewnew");
    Answer(u"Replace", IDYES);
    EXPECT_EQ(Drop({home / "p/1.jpg"}, Item("q")), DROPEFFECT_COPY); // as the other program hears
    EXPECT_EQ(home.Read("q/1.jpg"), "new");
    EXPECT_FALSE(Exists("p/1.jpg"));

    Answer(u"trash", IDYES);
    // The trash is the item that follows the root folder in the tree.
    Drop({home / "q/1.jpg"}, Send(tree, kTreeGetNextItem, Send(tree, kTreeFindPath, top, u"/"), TVGN_NEXT));
    EXPECT_TRUE(Exists(".local/share/Trash/files/1.jpg"));
}

// The trashes of this machine's other disks show too, so the test looks for its own folders.
TEST_F(Operations, TheTrashShowsWhatLiesInItButLetsNothingBeDoneToIt) {
    Make({".local/share/Trash/files/earlier/below", "later"});
    const HTREEITEM trash = Send(tree, kTreeGetNextItem, Send(tree, kTreeFindPath, top, u"/"), TVGN_NEXT);
    Send(tree, kTreeReload, trash);
    EXPECT_NE(Listing(trash).find("earlier"), std::string::npos);
    Answer(u"trash", IDYES);
    Drop({home / "later"}, trash);
    EXPECT_NE(Listing(trash).find("later"), std::string::npos);
    const HTREEITEM first = Send(tree, kTreeGetNextItem, trash, TVGN_CHILD);
    // What lies in the trash allows no operation at all and shows no children, so the tree goes no
    // deeper there.
    EXPECT_EQ(Send(tree, kTreeGetItemOperations, first), 0);
    EXPECT_EQ(Fields(first).cChildren, 0);
}

TEST_F(Operations, AHookTakesThePlaceOfTheShell) {
    Make({"p"});
    // Reports success without touching a file. The assignment stops at the first null, so it notes
    // only the first path of the list.
    const FileOpHook pretend = [](SHFILEOPSTRUCTW* operation, intptr_t asked) {
        *reinterpret_cast<std::u16string*>(asked) = operation->pFrom;
        return 0;
    };
    std::u16string asked;
    Send(tree, kTreeSetFileOpHook, pretend, Word(&asked));
    EXPECT_FALSE(Send(tree, kTreeDeleteFolder, Item("p"))); // it is still there
    EXPECT_EQ(asked, home / "p");
}

TEST_F(Operations, AnyWindowCanTakeFiles) {
    // Static, because a window procedure can't capture anything.
    static std::vector<std::u16string> dropped;
    const HWND other = CreateWindowExW(0, u"STATIC", u"", WS_POPUP | WS_VISIBLE, 500, 500, 50, 50, nullptr,
                                       nullptr, nullptr, nullptr);
    const WNDPROC take = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_DROPFILES)
            dropped = FilesOf(reinterpret_cast<HDROP>(wParam));
        return DefWindowProcW(window, message, wParam, lParam);
    };
    SetWindowLongW(other, GWL_WNDPROC, reinterpret_cast<intptr_t>(take));
    for (const BOOL accepts : {TRUE, FALSE}) {
        TreeCtrlDragAcceptFiles(other, accepts);
        // The point lies inside the window, which covers 500 to 550 in both directions.
        DragFilesForTests({u"/a.jpg"}, {510, 510}, 0, true);
        // The exchange empties the list, so the second round, after the window stopped accepting,
        // can't pass or fail on files from the first.
        EXPECT_EQ(std::exchange(dropped, {}).size(), accepts ? 1u : 0u);
    }
    DestroyWindow(other);
}

} // namespace
