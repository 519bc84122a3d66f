// Asks for the name, the folder, the kind and the quality of the file. It does not close with a name that
// can't be used, nor with one that would replace a file.
#pragma once

#include "app/result/export/export_settings.h"
#include "app/shell/dialogs/centered_dialog.h"

bool IsValidExportFileName(std::u16string_view name);
// Movies and pages turn about a wide picture of some size.
bool IsOnlyForImageFiles(SIZE picture);

class CExportDialog : public CenteredDialog<CSkinDialog> {
public:
    // It changes the settings in place, also when it is cancelled.
    CExportDialog(SIZE picture, ExportSettings& settings) : picture_(picture), settings_(settings) {}

    // kDialogOk when the user wants to save.
    int Run(HWND parent);

private:
    void OnCreated() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnOK() override;

    void InitLists();
    void InitFields();
    void BindList(ControlNameOf<kClassComboBox> name, int32_t& value,
                  std::function<int32_t(int32_t index)> valueAt);
    void ShowQuality();
    void ShowFolder();
    void ProposeName();
    void FocusName();
    void Browse();
    bool Validate();
    bool RefuseName(int stringId, uint32_t icon);
    bool RefuseExisting(const std::u16string& path);

    SIZE picture_;
    ExportSettings& settings_;
};
