// The pictures of a folder in an album: loads the thumbnails of those in and near the view first, and keeps
// the user's choice.
#pragma once

#include "app/shell/windows/event_target.h"
#include "app/workflow/thumbnails/thumb_item.h"
#include "skin/controls/controls.h"

#include <deque>

class CThumbnailView : public CSkinEventTarget {
public:
    // `root` holds the album "albm_standard". The function hears how many pictures are chosen.
    CThumbnailView(ZelObject root, std::function<void(int32_t)> onSelectionChanged);
    ~CThumbnailView() override;

    void Show();
    void Hide();
    bool IsShown() const { return isShown_; }
    // While it is set nothing is loaded in the background.
    void SetLoaderPaused(bool paused);

    // The folder that is open already is read again if it has changed; choice and scroll position stay.
    // `named`: files that are shown even if they are hidden.
    void OpenFolder(const std::u16string& path, const std::vector<std::u16string>& named);
    void Clear();
    const std::u16string& GetFolderPath() const { return folder_; }
    // The string that says why its pictures could not be listed the last time; 0 when they were.
    int FolderComplaint() const { return folderComplaint_; }
    int32_t GetFileCount() const { return static_cast<int32_t>(items_.size()); }

    // The side of the thumbnails' box, in pixels of the screen.
    void SetThumbSize(int32_t side);
    void ScrollToCurrent();
    // After the window was sized, when the lines may hold other pictures.
    void KeepPlace();

    // On: a click chooses a whole series. Off: it chooses or releases one picture.
    void SetGroupMode(bool on);
    void SelectCurrentGroup();
    // False when the folder has no such picture.
    bool SelectByPath(std::u16string_view path);
    // Null when there is none.
    const PictureEntry* FindCurrentEntry() const;
    std::vector<std::u16string> SelectedPaths() const;
    // The chosen pictures in their order, then those of `others`; without the ones that can't be read. The
    // loader is paused first. Nothing when their disk doesn't answer: the user was told.
    std::optional<std::vector<ChosenPicture>> CollectSelected(const std::vector<std::u16string>& others = {});
    // After these files have changed.
    void Reload(const std::vector<std::u16string>& paths);

private:
    struct Range {
        int32_t first, end;
    };

    void BindDefaults() override;
    intptr_t OnAlbumEvent(uint32_t code, Word param);
    CThumbItem* ItemAt(int32_t index);
    void BindCell(CThumbItem& item, int32_t index);
    SIZE CellSize() const;
    GridPlace PlaceOf(int32_t index) const;
    GridPlace TopPlace() const;
    void NotePlace();

    void ShowListing(const std::u16string& folder, FolderListing listing);
    void StartRefreshing();
    void RefreshVisible();
    Range VisibleRange() const;
    void DropPicturesOutside(Range window);
    bool LoadItem(int32_t index, int32_t side);
    bool LoadIf(int32_t index, ThumbState state, int32_t side);

    void Select(int32_t index, bool selected);
    std::vector<int32_t> SelectedIndexes() const;
    void SelectGroup(int32_t index);
    void OnSelectionChanged();
    void TellSelection();

    const std::function<void(int32_t)> onSelectionChanged_;
    ControlOf<kClassAlbum> album_;
    CThumbLoader loader_;
    std::deque<CThumbItem> items_; // item i shows the loader's file i
    std::u16string folder_, wantedFolder_;
    std::u16string openSeries_; // the chosen picture whose series may lack some that are not looked into yet
    int32_t thumbSide_ = 0;
    int32_t selectedCount_ = 0;
    int32_t topItem_ = 0; // one of the first line in view
    bool isShown_ = false, isPaused_ = false, isGroupMode_ = true;
    bool isCounting_ = false;
    int folderComplaint_ = 0;
};
