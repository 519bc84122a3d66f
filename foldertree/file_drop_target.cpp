// Lets any window take dropped files.
#include "foldertree/foldertree.h"
#include "platform/transfer/dragging.h"
#include "platform/windows/messages.h"
#include "platform/windows/windows.h"

namespace {

constexpr WCHAR kAcceptsProperty[] = u"TreeCtrlDragAcceptFiles";

// Passes dropped files on to a window as WM_DROPFILES. The effect is copy or nothing, decided once
// when the drag enters and repeated while it moves.
class FileDropTarget : public Counted<IDropTarget, IID_IDropTarget> {
public:
    explicit FileDropTarget(HWND window) : window_(window) {}

    HRESULT DragEnter(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        hasFiles_ = !FilesOf(data).empty();
        return DragOver(keys, point, effect);
    }
    HRESULT DragOver(DWORD, POINTL, DWORD* effect) override {
        *effect = hasFiles_ ? DROPEFFECT_COPY : DROPEFFECT_NONE;
        return S_OK;
    }
    HRESULT DragLeave() override { return S_OK; }
    HRESULT Drop(IDataObject* data, DWORD, POINTL, DWORD* effect) override {
        FORMATETC format = {CF_HDROP};
        STGMEDIUM files;
        *effect =
            SUCCEEDED(data->GetData(&format, &files)) && files.hGlobal ? DROPEFFECT_COPY : DROPEFFECT_NONE;
        // SendMessageW returns only after the window has handled the message, so the memory with
        // the files is still there while the window reads it.
        if (*effect)
            SendMessageW(window_, WM_DROPFILES, reinterpret_cast<WPARAM>(files.hGlobal), 0);
        ReleaseStgMedium(&files);
        return S_OK;
    }

private:
    const HWND window_;
    bool hasFiles_ = false;
};

} // namespace

void TreeCtrlDragAcceptFiles(HWND window, BOOL accept) {
    // The property marks a target registered here. Taking it off first lets a second call with
    // TRUE replace the old target, and makes FALSE harmless for a window that never had one.
    if (RemovePropW(window, kAcceptsProperty))
        RevokeDragDrop(window);
    if (!accept)
        return;
    const auto target = InterfaceRef<IDropTarget>::Take(new FileDropTarget(window));
    if (SUCCEEDED(RegisterDragDrop(window, target)))
        SetPropW(window, kAcceptsProperty, target);
}
