// The second page, in its three forms: the pictures are put in order, and stitched.
#pragma once

#include "app/shell/frame/neighbour_pages.h"
#include "app/workflow/albums/picture_table.h"
#include "app/workflow/step1/stitch_start.h"

class CAlbumPage final : public CSubLayout,
                         public CSkinEventTarget,
                         public PictureReceiver,
                         public AlbumPageInterface {
public:
    // kPageAlbum for rows and full circles, kPageAlbumVertical or kPageTileAlbum.
    CAlbumPage(Panorama& panorama, ZelObject parent, PageSlot slot);

    void Show() override;
    void Hide() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnCommand(Command command) override;
    void LimitMenu(MenuState& menu) const override;
    bool MayBeLeft() override;
    void StepTowardsStart() override { OnBack(); }

    void TakePictures(std::vector<ChosenPicture> pictures, int32_t rows, int32_t columns) override;
    bool ReloadAlbum() override { return table_->Reload(); }

private:
    void BindDefaults() override;
    void OnBack();
    void OnStitch();
    void ShowResult(HeapDib result, GridShape shape);

    std::unique_ptr<CPictureTable> table_;
};
