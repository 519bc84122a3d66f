// The dialogs that the desktop's toolkit has ready: files to open, a folder, a colour, a message. Each
// returns when it is closed. Meanwhile its owner is disabled and the messages of all windows are dispatched.
#pragma once

#include "platform/controls/notifications.h"
#include "platform/shell/item_lists.h"

#include <functional>
#include <string>
#include <vector>

// ---- Messages

constexpr UINT MB_OK = 0x0;
constexpr UINT MB_OKCANCEL = 0x1;
constexpr UINT MB_YESNOCANCEL = 0x3;
constexpr UINT MB_YESNO = 0x4;
constexpr UINT MB_TYPEMASK = 0xF;
constexpr UINT MB_ICONERROR = 0x10;
constexpr UINT MB_ICONQUESTION = 0x20;
constexpr UINT MB_ICONEXCLAMATION = 0x30;
constexpr UINT MB_ICONWARNING = MB_ICONEXCLAMATION;
constexpr UINT MB_ICONINFORMATION = 0x40;
constexpr UINT MB_ICONMASK = 0xF0;
constexpr UINT MB_DEFBUTTON2 = 0x100; // Enter presses the second button

constexpr int IDOK = 1;
constexpr int IDCANCEL = 2;
constexpr int IDYES = 6;
constexpr int IDNO = 7;

// Answers the button; closing the box is Cancel, or else No, or else OK.
EXPORTED_C int MessageBoxW(HWND owner, const WCHAR* text, const WCHAR* title, UINT type);

// ---- Hooks

// Gets a window that stands for the dialog: it can be measured, and moved while the dialog starts. For the
// file dialog that is the parent of the window that the hook gets.
using DialogHook = uintptr_t (*)(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// ---- Files

constexpr DWORD OFN_HIDEREADONLY = 0x000004;
constexpr DWORD OFN_ENABLEHOOK = 0x000020;
constexpr DWORD OFN_ALLOWMULTISELECT = 0x000200;
constexpr DWORD OFN_FILEMUSTEXIST = 0x001000;
constexpr DWORD OFN_EXPLORER = 0x080000;
constexpr DWORD OFN_ENABLESIZING = 0x800000;

struct OPENFILENAMEW {
    DWORD lStructSize = sizeof(OPENFILENAMEW);
    HWND hwndOwner = nullptr;
    const WCHAR* lpstrFilter =
        nullptr;            // pairs of a name and patterns with ";" between; an empty text ends them
    DWORD nFilterIndex = 0; // from 1; written back
    // Gets the path. Of several files: the folder, then the names, each with its zero, and one more zero.
    WCHAR* lpstrFile = nullptr;
    DWORD nMaxFile = 0;
    const WCHAR* lpstrInitialDir = nullptr;
    const WCHAR* lpstrTitle = nullptr;
    DWORD Flags = 0;
    WORD nFileOffset = 0;               // written: where the first name begins
    const WCHAR* lpstrDefExt = nullptr; // tried first on a typed name that no file has
    LPARAM lCustData = 0;
    DialogHook lpfnHook = nullptr;
};

// What the hook hears as WM_NOTIFY, with an OFNOTIFYW for lParam.
constexpr UINT CDN_INITDONE = static_cast<UINT>(-601);
// lpstrFile holds the choice, or as much as fits. Any answer but 0 keeps the dialog open.
constexpr UINT CDN_FILEOK = static_cast<UINT>(-606);

struct OFNOTIFYW {
    NMHDR hdr;
    OPENFILENAMEW* lpOFN;
};

// FALSE when it was cancelled, and when the choice does not fit the buffer: no path is ever cut.
EXPORTED_C BOOL GetOpenFileNameW(OPENFILENAMEW* request);

constexpr DWORD FNERR_BUFFERTOOSMALL = 0x3003;
// Why the last file dialog answered FALSE; 0 when it was cancelled.
EXPORTED_C DWORD CommDlgExtendedError();

// ---- Folders

constexpr UINT BIF_RETURNONLYFSDIRS = 0x01;
constexpr UINT BIF_NEWDIALOGSTYLE = 0x40;

// What the callback hears.
constexpr UINT BFFM_INITIALIZED = 1;
constexpr UINT BFFM_SELCHANGED = 2; // lParam: the item list of the folder
// What it may send to its window.
constexpr UINT BFFM_ENABLEOK = 0x465;       // lParam: 0 or 1
constexpr UINT BFFM_SETSELECTIONW = 0x467;  // wParam: TRUE; lParam: path
constexpr UINT BFFM_SETSTATUSTEXTW = 0x468; // lParam: text, shown below the folders

using BFFCALLBACK = int (*)(HWND dialog, UINT message, LPARAM lParam, LPARAM user);

struct BROWSEINFOW {
    HWND hwndOwner = nullptr;
    const WCHAR* lpszTitle = nullptr;
    UINT ulFlags = 0;
    BFFCALLBACK lpfn = nullptr;
    LPARAM lParam = 0;
};

// An item list for SHGetPathFromIDListW, which the caller frees with ILFree; null when cancelled.
EXPORTED_C ITEMIDLIST* SHBrowseForFolderW(BROWSEINFOW* request);

// ---- Colours

constexpr DWORD CC_RGBINIT = 0x01;
constexpr DWORD CC_ENABLEHOOK = 0x10;
constexpr int kCustomColors = 16;

struct CHOOSECOLORW {
    DWORD lStructSize = sizeof(CHOOSECOLORW);
    HWND hwndOwner = nullptr;
    COLORREF rgbResult = 0;
    COLORREF* lpCustColors = nullptr; // kCustomColors of them, written back also after Cancel
    DWORD Flags = 0;
    LPARAM lCustData = 0;
    DialogHook lpfnHook = nullptr; // hears WM_INITDIALOG, with this record for lParam
};

EXPORTED_C BOOL ChooseColorW(CHOOSECOLORW* request);

// ---- For tests

// An open dialog, used as a person would.
class ShownDialog {
public:
    virtual std::u16string Title() const = 0;
    virtual std::u16string Text() const = 0; // of a message; the folder that a file or folder dialog shows
    virtual RECT Place() const = 0;
    virtual void ChoosePaths(const std::vector<std::u16string>& paths) = 0; // all in one folder
    virtual void ChooseColor(COLORREF color) = 0;
    // In the printer dialogs: the lists "printer", "paper", "orientation", "source", "media", "quality" and
    // "color". False when there is no such line.
    virtual bool ChooseLine(std::string_view list, std::u16string_view line) = 0;
    // IDOK and so on. Answers whether the dialog has closed.
    virtual bool Press(int button) = 0;

protected:
    ~ShownDialog() = default;
};

// The next dialog that opens is handed to `use`, and cancelled if it is still open afterwards. Calls add up.
EXPORTED void UseNextDialogForTests(std::function<void(ShownDialog&)> use);
