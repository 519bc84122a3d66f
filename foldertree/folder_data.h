// Private: a folder on its way through the clipboard or a drag.
#pragma once

#include "foldertree/tree_view_window.h"
#include "platform/transfer/data_objects.h"

namespace foldertree {

// Tells its tree view when the taker says that it has moved the folder.
class FolderDataObject : public StoredData {
public:
    static InterfaceRef<IDataObject> Make(HWND owner, const std::u16string& path) {
        auto data = InterfaceRef<IDataObject>::Take(new FolderDataObject(owner));
        SetFiles(data, {path});
        return data;
    }

    HRESULT SetData(FORMATETC* format, STGMEDIUM* medium, BOOL release) override {
        const HRESULT result = StoredData::SetData(format, medium, release);
        if (SUCCEEDED(result) && format->cfFormat == RegisterClipboardFormatW(CFSTR_PERFORMEDDROPEFFECT) &&
            EffectOf(this, CFSTR_PERFORMEDDROPEFFECT) & DROPEFFECT_MOVE)
            for (const std::u16string& path : FilesOf(this))
                owner_.Send(kMovedAwayMessage, 0, path.c_str());
        return result;
    }

private:
    explicit FolderDataObject(HWND owner) : owner_(owner) {}
    const TreeViewWindow owner_;
};

} // namespace foldertree
