// Dragging data from a window to another, of this program or of any other. The desktop shows the drag with
// its own cursors. All of it belongs to the thread of the desktop.
#pragma once

#include "platform/transfer/data_objects.h"
#include "platform/transfer/drag_pictures.h"

using POINTL = POINT;

constexpr HRESULT DRAGDROP_S_DROP = 0x00040100;
constexpr HRESULT DRAGDROP_S_CANCEL = 0x00040101;
constexpr HRESULT DRAGDROP_S_USEDEFAULTCURSORS = 0x00040102;
constexpr HRESULT DRAGDROP_E_NOTREGISTERED = static_cast<HRESULT>(0x80040100);
constexpr HRESULT DRAGDROP_E_ALREADYREGISTERED = static_cast<HRESULT>(0x80040101);
constexpr HRESULT DRAGDROP_E_INVALIDHWND = static_cast<HRESULT>(0x80040102);

inline constexpr IID IID_IDropSource = {0x121};
inline constexpr IID IID_IDropTarget = {0x122};

// `keys`: MK_... Points lie on the screen. `effect` comes with what the source allows, and takes what a drop
// would do.
struct IDropTarget : IUnknown {
    virtual HRESULT DragEnter(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) = 0;
    virtual HRESULT DragOver(DWORD keys, POINTL point, DWORD* effect) = 0;
    virtual HRESULT DragLeave() = 0;
    virtual HRESULT Drop(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) = 0;
};

// The desktop drops when the button is released, and cancels at Escape. The source may cancel sooner.
struct IDropSource : IUnknown {
    virtual HRESULT QueryContinueDrag(BOOL escape, DWORD keys) = 0;
    virtual HRESULT GiveFeedback(DWORD effect) = 0;
};

// The target also serves the children of the window that have none. It is kept until it is revoked.
EXPORTED_C HRESULT RegisterDragDrop(HWND window, IDropTarget* target);
EXPORTED_C HRESULT RevokeDragDrop(HWND window);

// Returns when the drag is over, with DRAGDROP_S_DROP or DRAGDROP_S_CANCEL; messages are dispatched
// meanwhile.
EXPORTED_C HRESULT DoDragDrop(IDataObject* data, IDropSource* source, DWORD allowed, DWORD* effect);
// The same with a picture at the pointer, which stays the caller's.
EXPORTED HRESULT DragWithPicture(IDataObject* data, IDropSource* source, DWORD allowed, DWORD* effect,
                                 HIMAGELIST picture);

// For tests: another program drags these files to a point of the screen, and drops them or takes them away
// again. Answers the effect that it is told of.
EXPORTED DWORD DragFilesForTests(const std::vector<std::u16string>& paths, POINT point, DWORD keys,
                                 bool drops);
