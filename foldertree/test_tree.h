// For tests: a window with a folder tree and its bars, on the desktop of a user whose home is a test folder.
#pragma once

#include "foldertree/foldertree.h"
#include "platform/kernel/test_folder.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "skin/controls/plus/plus.h"
#include "skin/surface/test_window.h"

// The constructor leaves the tree bound, watched and with its first messages handled, so a test
// can begin with folders of its own.
class TestTree {
public:
    static constexpr int kWidth = 300, kHeight = 400, kBarWidth = 12;

    TestTree() {
        // The surroundings are set before the libraries start. The XDG variables would lead out of
        // the test folder, and the fixed locale keeps labels and sorting the same on each machine.
        setenv("HOME", home.Path().c_str(), 1);
        setenv("LC_ALL", "C.UTF-8", 1);
        for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "LANGUAGE"})
            unsetenv(name);
        Zel0InitCommon();
        Zel0InitCommonET();
        TreeControlInit();
        constexpr Measure kFill = {kSizeWeighted, 1}, kBar = {kSizeFixed, kBarWidth};
        root = ObjectRef::Take(Add(nullptr, kClassContainer, {kSizeFixed, 0}, {kSizeFixed, 0}));
        container = Add(root, kClassFolderTreeView, kFill, kFill);
        Send(container, kContainerSetHorizontal, 0);
        // The row holds the tree with the vertical bar beside it, and the horizontal bar lies
        // below the row over the full width. With both bars showing, the tree has 288 by 388 of
        // the 300 by 400 pixels.
        ZelObject row = Add(container, kClassContainer, kFill, kFill);
        Send(row, kContainerSetHorizontal, 1);
        // FolderTreeView::Bind finds the tree and the bars by these names, so they can't be chosen
        // freely.
        tree = Add(row, kClassFolderTree, kFill, kFill, "TreeControl");
        verticalBar = Add(row, kClassScrollBar, kBar, kFill, "TreeView_VScrollBar");
        Add(container, kClassScrollBar, kFill, kBar, "TreeView_HScrollBar");
        window = OpenWindow(root, kWidth, kHeight);
        Send(tree, kTreeSetStyle, TVS_HASBUTTONS | TVS_SHOWSELALWAYS | TVS_FULLROWSELECT | TVS_EDITLABELS);
        Send(tree, kTreeSetWatching, 1);
        Send(tree, kTreeSetOperations, 0xFF);
        TVINSERTSTRUCTW first = {TVI_ROOT, TVI_LAST, {}};
        // The item must exist before it can be bound, so top is set while the binding is filled
        // in.
        const TreeBinding binding = {top = Send(tree, kTreeInsertItem, &first), nullptr};
        Send(tree, kTreeBind, 0, &binding);
        HandleMessages();
    }
    ~TestTree() {
        // The focus may still be on the tree after a click, so it is taken away before the
        // elements go. The libraries then end in the reverse of the order in which they started.
        Zel0SetGValue(kSlotFocus, nullptr);
        root.Reset();
        DestroyWindow(window);
        TreeControlUninit();
        Zel0UninitCommonET();
        Zel0UninitCommon();
    }

    // Paths begin in the home folder.
    void Make(std::initializer_list<std::string> folders) const {
        for (const std::string& folder : folders)
            std::filesystem::create_directories(home.Path() / folder);
    }
    bool Exists(const std::string& path) const {
        // The link itself is looked at, so one that leads nowhere exists too.
        return exists(std::filesystem::symlink_status(home.Path() / path));
    }
    HTREEITEM Item(const std::string& path) const {
        return Send(tree, kTreeFindPath, top, (home / path).c_str());
    }
    // The item is returned even when it didn't open, so a test can check a folder that can't be
    // read.
    HTREEITEM Opened(const std::string& path) const {
        const HTREEITEM item = Item(path);
        Send(tree, kTreeEnsureVisible, item);
        Send(tree, kTreeExpand, item, TVE_EXPAND);
        return item;
    }
    HTREEITEM Selected() const { return Send(tree, kTreeGetSelected); }
    std::u16string PathOf(HTREEITEM item) const {
        // The buffer starts out empty, so a path that isn't delivered reads as an empty one.
        WCHAR path[MAX_PATH] = {};
        Send(tree, kTreeGetPath, item, path);
        return path;
    }
    TVITEMW Fields(HTREEITEM item, WCHAR* text = nullptr) const {
        // A text buffer must hold MAX_PATH characters. All state bits are asked for.
        TVITEMW fields = {TVIF_TEXT | TVIF_STATE | TVIF_CHILDREN, item, 0, ~0u, text, MAX_PATH, 0, 0, 0, 0};
        Send(tree, kTreeGetItem, &fields);
        return fields;
    }
    // The labels of its children with commas between.
    std::string Listing(HTREEITEM parent) const {
        std::string listing;
        for (HTREEITEM item = Send(tree, kTreeGetNextItem, parent, TVGN_CHILD); item;
             item = Send(tree, kTreeGetNextItem, item, TVGN_NEXT)) {
            WCHAR text[MAX_PATH] = {};
            Fields(item, text);
            listing += (listing.empty() ? "" : ",") + ToHostPath(text).native();
        }
        return listing;
    }
    bool ComesToList(HTREEITEM parent, const std::string& listing) const {
        // Changes on the disk arrive as messages, so the list is compared again while they are
        // handled.
        return HandleMessagesUntil([&] { return Listing(parent) == listing; });
    }

    HWND View() const { return Send(tree, kTreeGetWindow); }
    POINT OnScreen(HTREEITEM item) const {
        const TreeRectRequest request = {item, TRUE};
        RECT label = {};
        // The item is scrolled into view first, since the rectangle is read afterwards and the
        // click has to hit it.
        Send(tree, kTreeEnsureVisible, item);
        Send(tree, kTreeGetItemRect, &request, &label);
        POINT point = {(label.left + label.right) / 2, (label.top + label.bottom) / 2};
        ClientToScreen(View(), &point);
        return point;
    }
    void Click(HTREEITEM item) const {
        const POINT point = OnScreen(item);
        QueueMouseForTests(WM_LBUTTONDOWN, point.x, point.y, MK_LBUTTON);
        QueueMouseForTests(WM_LBUTTONUP, point.x, point.y, 0);
        HandleMessages();
    }
    // With another key held, or 0.
    static void Key(int key, int held = 0) {
        // The held key goes down first and comes up last, so it covers both halves of the other
        // key.
        if (held)
            QueueKeyForTests(held, TRUE, 0);
        QueueKeyForTests(key, TRUE, 0);
        QueueKeyForTests(key, FALSE, 0);
        if (held)
            QueueKeyForTests(held, FALSE, 0);
        HandleMessages();
    }

    // It is declared first, so it exists before the constructor needs its path and is destroyed
    // after the other members.
    TestFolder home;
    TestDesktop desktop;
    ObjectRef root;
    ZelObject container, tree, verticalBar;
    HWND window;
    HTREEITEM top;
};
