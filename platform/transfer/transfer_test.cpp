/*
 * Sends data objects through the clipboard and through simulated drags, and checks what arrives at
 * the other end. The clipboard tests look at both sides: the formats that Qt offers to other
 * programs, and the object that OleGetClipboard gives back. The file list test damages a stored
 * block on purpose. The drag test registers a Target, which notes what it is given and chooses its
 * effect by place and keys.
 */
#include "platform/drawing/desktop.h"
#include "platform/system/text.h"
#include "platform/transfer/clipboard.h"
#include "platform/transfer/dragging.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/windows.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using Paths = std::vector<std::u16string>;

InterfaceRef<IDataObject> NewData() {
    return InterfaceRef<IDataObject>::Take(new StoredData);
}

// Asks the clipboard anew at each call, so comparing two results shows whether the same object
// came back.
InterfaceRef<IDataObject> Pasted() {
    InterfaceRef<IDataObject> data;
    EXPECT_EQ(OleGetClipboard(data.Receive()), S_OK);
    return data;
}

TEST(Clipboard, GivesOtherProgramsAddressesAndThisOneTheObject) {
    // A space, a percent sign, a letter beyond ASCII, a line break that would split the list, and
    // a byte that is not valid UTF-8.
    const Paths paths = {u"/a b/é#1%.jpg", u"/line\nbreak", FromHostPath("/not\xFFutf8")};
    const auto data = NewData();
    SetFiles(data, paths);
    SetEffect(data, CFSTR_PREFERREDDROPEFFECT, DROPEFFECT_MOVE);
    OleSetClipboard(data);
    EXPECT_EQ(QGuiApplication::clipboard()->mimeData()->data("text/uri-list").toStdString(),
              "file:///a%20b/%C3%A9%231%25.jpg\r\nfile:///line%0Abreak\r\nfile:///not%FFutf8\r\n");
    EXPECT_EQ(Pasted(), data);
    // From here on the object itself no longer arrives, so the files and the effect below have
    // been read back from the offered formats.
    OleFlushClipboard();
    EXPECT_NE(Pasted(), data);
    EXPECT_EQ(FilesOf(Pasted()), paths);
    EXPECT_EQ(EffectOf(Pasted(), CFSTR_PREFERREDDROPEFFECT), DROPEFFECT_MOVE);
    OleSetClipboard(nullptr);
    EXPECT_EQ(FilesOf(Pasted()), Paths());
}

TEST(Clipboard, TakesOnlyFilesOfThisMachine) {
    // Qt's clipboard is used directly here, before any call of the transfer functions, so the
    // desktop is started first.
    StartDesktop();
    auto* foreign = new QMimeData;
    foreign->setData("text/uri-list", "# remark\r\nhttp://site/a\r\nfile://elsewhere/b\r\nfile:relative\r\n"
                                      "file:///zero%00\r\nfile://localhost/c\r\nfile:/d%20e");
    // The clipboard takes ownership of the data, so it is not deleted here.
    QGuiApplication::clipboard()->setMimeData(foreign);
    // The others fall out for a missing or different scheme, a foreign host, a path without a
    // root, and a zero byte.
    EXPECT_THAT(FilesOf(Pasted()), ElementsAre(u"/c", u"/d e"));
    EXPECT_EQ(EffectOf(Pasted(), CFSTR_PREFERREDDROPEFFECT), DROPEFFECT_COPY);
}

TEST(FileLists, AreNeverReadPastTheirEndOrCut) {
    const auto data = NewData();
    SetFiles(data, {u"/one", u"/three"});
    FORMATETC format = {CF_HDROP};
    STGMEDIUM medium;
    ASSERT_EQ(data->GetData(&format, &medium), S_OK);
    // Room for "/one" and its terminator, but "/three" needs seven characters and is answered with
    // 0 rather than cut.
    WCHAR path[6];
    EXPECT_EQ(DragQueryFileW(medium.hGlobal, 0xFFFFFFFF, nullptr, 0), 2u);
    EXPECT_EQ(DragQueryFileW(medium.hGlobal, 0, path, 6), 4u);
    EXPECT_EQ(DragQueryFileW(medium.hGlobal, 1, path, 6), 0u);
    ReleaseStgMedium(&medium);

    std::string block = BytesOf(data, CF_HDROP);
    // Seven bytes less take the terminator of the second name along, so only the first is still
    // whole.
    SetBytes(data, CF_HDROP, block.substr(0, block.size() - 7));
    EXPECT_THAT(FilesOf(data), ElementsAre(u"/one"));
    // The block starts with the offset of its names, and 127 points past the end of one this
    // short.
    block[0] = 127;
    SetBytes(data, CF_HDROP, block);
    EXPECT_EQ(FilesOf(data), Paths());
}

// Takes files in its left half, and moves them with Shift.
struct Target : Counted<IDropTarget, IID_IDropTarget> {
    // Refuses at first, so an effect other than none must come from DragOver or Drop.
    HRESULT DragEnter(IDataObject*, DWORD, POINTL, DWORD* effect) override {
        *effect = DROPEFFECT_NONE;
        return S_OK;
    }
    // Points lie on the screen and the window starts at x = 100, so 110 is accepted and 160
    // refused.
    HRESULT DragOver(DWORD keys, POINTL point, DWORD* effect) override {
        *effect = point.x >= 150 ? DROPEFFECT_NONE : keys & MK_SHIFT ? DROPEFFECT_MOVE : DROPEFFECT_COPY;
        return S_OK;
    }
    HRESULT DragLeave() override {
        ++leaves;
        return S_OK;
    }
    HRESULT Drop(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        dropped = FilesOf(data);
        return DragOver(keys, point, effect);
    }

    Paths dropped;
    int leaves = 0;
};

TEST(Dragging, ReachesTheTargetOfAWindowThatTakesInput) {
    const HWND window = CreateWindowExW(0, u"STATIC", u"", WS_POPUP | WS_VISIBLE, 100, 100, 100, 100, nullptr,
                                        nullptr, nullptr, nullptr);
    const auto target = InterfaceRef<Target>::Take(new Target);
    ASSERT_EQ(RegisterDragDrop(window, target), S_OK);
    EXPECT_EQ(RegisterDragDrop(window, target), DRAGDROP_E_ALREADYREGISTERED);
    EXPECT_EQ(DragFilesForTests({u"/a"}, {160, 110}, 0, true), DROPEFFECT_NONE);
    EXPECT_EQ(DragFilesForTests({u"/a"}, {110, 110}, 0, false), DROPEFFECT_COPY);
    // Neither drag ended in Drop: the first was released where nothing is taken, the second was
    // carried away.
    EXPECT_EQ(target->leaves, 2);
    EXPECT_EQ(target->dropped, Paths());
    // The other program would delete what it hears was moved.
    EXPECT_EQ(DragFilesForTests({u"/a", u"/b"}, {110, 110}, MK_SHIFT, true), DROPEFFECT_COPY);
    EXPECT_THAT(target->dropped, ElementsAre(u"/a", u"/b"));
    // A disabled window takes no input, so its target isn't asked although it is still registered.
    EnableWindow(window, FALSE);
    EXPECT_EQ(DragFilesForTests({u"/c"}, {110, 110}, 0, true), DROPEFFECT_NONE);
    EXPECT_EQ(RevokeDragDrop(window), S_OK);
    EXPECT_EQ(RevokeDragDrop(window), DRAGDROP_E_NOTREGISTERED);
    DestroyWindow(window);
}

} // namespace
