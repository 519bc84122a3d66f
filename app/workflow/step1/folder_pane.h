// The tree of folders on the first page.
#pragma once

#include "app/shell/windows/event_target.h"
#include "foldertree/foldertree.h"

#include <string>

class FolderPane : public CSkinEventTarget {
public:
    // `pane` holds the tree "trev1". The functions are called from a timer, a moment after another folder was
    // selected, or after pictures of the selected one have changed; when they answer false, again later. A
    // click selects the selected folder again.
    FolderPane(ZelObject pane, std::function<bool(bool isClicked)> onSelected,
               std::function<bool()> onChanged);
    ~FolderPane() override;

    // False when the tree has no such folder.
    bool Select(const std::u16string& folder);
    std::u16string SelectedFolder() const;
    void Reload();
    void SetWatching(bool on);
    // Calls onSelected soon.
    void AnnounceSelection();

private:
    intptr_t OnTreeEvent(uint32_t code, Word param);
    bool ConcernsSelectedFolder(const ShellChangeRecord& change) const;

    const ControlOf<kClassFolderTree> tree_;
    const std::function<bool(bool)> onSelected_;
    const std::function<bool()> onChanged_;
    bool isClicked_ = false;
};

// The documents and the desktop stand in it by their names, not by their paths.
std::u16string FolderDisplayText(const std::u16string& folder);
