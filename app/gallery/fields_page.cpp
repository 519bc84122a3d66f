/*
 * Runs a page for trying out combo boxes, system dialogs, the clipboard and dragging.
 * FillFieldsPage must come first, as it fills the lists, links the text box and accepts drops;
 * HandleFieldsPage then answers clicks and starts drags. Files that are chosen, pasted or dropped
 * all pass through ShowFiles, which keeps them for the next copy or drag.
 */
#include "app/gallery/fields_page.h"

#include "app/shell/windows/elements.h"
#include "platform/shell/common_dialogs.h"
#include "platform/system/text.h"
#include "platform/transfer/clipboard.h"
#include "platform/transfer/dragging.h"
#include "platform/windows/input.h"
#include "skin/controls/plus/fields.h"
#include "skin/engine/element_calls.h"

namespace {

// What was last chosen, pasted or dropped; it can be copied and dragged.
std::vector<std::u16string> files;
// Linked in FillFieldsPage; Show sends its text there.
ElementLink filesBox;

// Leaves `files` alone, so a colour shown here doesn't change what is copied or dragged.
void Show(const std::u16string& text) {
    Send(filesBox, kTextSet, 0, text.c_str());
    Send(filesBox, kElementRedraw);
}

// Replaces the earlier list rather than adding to it. An empty list clears the text.
void ShowFiles(std::vector<std::u16string> paths) {
    files = std::move(paths);
    std::u16string text;
    for (const std::u16string& path : files)
        text += (text.empty() ? u"" : u"\n") + path;
    Show(text);
}

InterfaceRef<IDataObject> FilesAsData() {
    auto data = InterfaceRef<IDataObject>::Take(new StoredData);
    SetFiles(data, files);
    return data;
}

struct FileTarget : Counted<IDropTarget, IID_IDropTarget> {
    HRESULT DragEnter(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        // Remembered here, because DragOver is not given the data and has to answer again and
        // again.
        hasFiles = !FilesOf(data).empty();
        return DragOver(keys, point, effect);
    }
    HRESULT DragOver(DWORD, POINTL, DWORD* effect) override {
        *effect = hasFiles ? DROPEFFECT_COPY : DROPEFFECT_NONE;
        return S_OK;
    }
    HRESULT DragLeave() override { return S_OK; }
    // Answers with the same effect as DragOver did, so the source learns that its files were
    // copied and not moved.
    HRESULT Drop(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        ShowFiles(FilesOf(data));
        return DragOver(keys, point, effect);
    }

    bool hasFiles = false;
};

struct FileSource : Counted<IDropSource, IID_IDropSource> {
    HRESULT QueryContinueDrag(BOOL escape, DWORD keys) override {
        // Escape comes first, so it cancels even while the button is held. Otherwise the drag
        // lasts as long as the left button is down, and letting go drops.
        return escape ? DRAGDROP_S_CANCEL : keys & MK_LBUTTON ? S_OK : DRAGDROP_S_DROP;
    }
    HRESULT GiveFeedback(DWORD) override { return DRAGDROP_S_USEDEFAULTCURSORS; }
};

void ChooseFiles(HWND owner) {
    // Room for many names. The units start as zeros, so the dialog finds no name to begin with,
    // and the list read below has an end.
    std::vector<char16_t> choice(4096 * MAX_PATH);
    OPENFILENAMEW request;
    request.hwndOwner = owner;
    // Pairs of a label and its patterns. The list ends with two zeros, the second being the
    // literal's own.
    request.lpstrFilter = u"Pictures\0*.jpg;*.jpeg;*.tif;*.png\0All files\0*.*\0";
    request.lpstrFile = choice.data();
    request.nMaxFile = static_cast<DWORD>(choice.size());
    request.Flags = OFN_ALLOWMULTISELECT | OFN_FILEMUSTEXIST;
    if (!GetOpenFileNameW(&request))
        return;
    // `nFileOffset` is where the first name starts, and the unit before it ends the folder. With
    // an offset of 3, both "/p/a.jpg" and "/p", "a.jpg", "b.jpg" with zeros between them give the
    // folder "/p". The loop then goes from name to name until it meets an empty one.
    const std::u16string folder(choice.data(), request.nFileOffset - 1u);
    std::vector<std::u16string> paths;
    for (const char16_t* name = choice.data() + request.nFileOffset; *name; name += lstrlenW(name) + 1)
        paths.push_back(folder + u'/' + name);
    ShowFiles(std::move(paths));
}

void ChooseFolder(HWND owner) {
    BROWSEINFOW request = {owner};
    ITEMIDLIST* folder = SHBrowseForFolderW(&request);
    // `folder` is null when the dialog was cancelled, and some folders of the shell have no path.
    // ILFree takes null, so one call serves all cases.
    if (char16_t path[MAX_PATH]; folder && SHGetPathFromIDListW(folder, path))
        ShowFiles({path});
    ILFree(folder);
}

void ChooseColor(HWND owner) {
    CHOOSECOLORW request;
    request.hwndOwner = owner;
    // Shown as a decimal number with red in the lowest byte: pure red is 255, pure blue 16711680.
    if (ChooseColorW(&request))
        Show(ToUtf16(std::to_string(request.rgbResult)));
}

void Click(HWND window, const std::string& name) {
    // Declared outside the chain because the condition for pasting fills it. If the clipboard
    // can't be had, nothing happens; if it holds no files, the list is emptied.
    InterfaceRef<IDataObject> pasted;
    if (name == "choose_files")
        ChooseFiles(window);
    else if (name == "choose_folder")
        ChooseFolder(window);
    else if (name == "choose_colour")
        ChooseColor(window);
    else if (name == "show_message")
        MessageBoxW(window, u"A folder of this name is there already.", u"Gallery",
                    MB_YESNOCANCEL | MB_ICONWARNING);
    else if (name == "copy_files")
        OleSetClipboard(FilesAsData());
    else if (name == "paste_files" && SUCCEEDED(OleGetClipboard(pasted.Receive())))
        ShowFiles(FilesOf(pasted));
}

} // namespace

void FillFieldsPage(ZelObject root) {
    for (const auto name :
         std::initializer_list<ControlNameOf<kClassComboBox>>{"combo_short", "combo_typed", "combo_off"}) {
        const auto combo = FindIn(root, name);
        for (const char16_t* kind : {u"JPEG", u"TIFF", u"BMP", u"PNG"})
            Send(combo, kComboAdd, 0, kind);
        Send(combo, kComboSelect, 0);
    }
    // From 5 % to 200 % in steps of 5. Index 19 is the twentieth entry, 100 %.
    constexpr int kSizes = 40;
    const auto sizes = FindIn<kClassComboBox>(root, "combo_long");
    for (int size = 1; size <= kSizes; size++)
        Send(sizes, kComboAddA, 0, (std::to_string(size * 5) + " %").c_str());
    Send(sizes, kComboSelect, kSizes / 2 - 1);

    filesBox = FindIn(root, "files");
    // The whole window takes drops, not just the box. The registration holds its own reference to
    // the target, so the one made here may go.
    RegisterDragDrop(SurfaceWindowOf(root), InterfaceRef<IDropTarget>::Take(new FileTarget));
}

void HandleFieldsPage(ZelObject element, const std::string& name, uint32_t code) {
    if (code == kNotifyClick)
        Click(SurfaceWindowOf(element), name);
    // A drag begins as soon as the button goes down on the box, but not without files to offer.
    if (name == "files" && code == kNotifyInput + static_cast<uint32_t>(Input::kLeftDown) && !files.empty()) {
        DWORD effect = DROPEFFECT_NONE;
        // Returns only when the files were dropped or the drag was cancelled. Only copying is
        // offered, so the outcome changes nothing here and `effect` is not looked at.
        DoDragDrop(FilesAsData(), InterfaceRef<IDropSource>::Take(new FileSource), DROPEFFECT_COPY, &effect);
    }
}
