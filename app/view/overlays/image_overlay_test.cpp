/*
 * Checks the conversion of points with scroll and zoom, and that a hit test finds the upper of two
 * overlapping layers.
 */
#include "app/view/overlays/image_overlay.h"

#include "app/decoding/upright_bitmap.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/pictures/test_pictures.h"
#include "viewpane/viewpane.h"

namespace {

TEST_F(PictureTest, OverlaysMapPointsAndFindTheirTopmostItem) {
    CImageOverlay overlay;
    EXPECT_TRUE(overlay.SetScale(2, 1) && overlay.SetOffset(10, 0));
    EXPECT_FALSE(overlay.SetOffset(10, 0));
    EXPECT_EQ(overlay.ImageToView({7, 3}).x, 4);
    EXPECT_EQ(overlay.ViewToImage({4, 6}).x, 7);
    overlay.SetScale(1, 10);
    // -1.7 plus a half is -1.2, which is cut to -1.
    EXPECT_EQ(overlay.ImageToView({0, -17}).y, -1);

    const HeapBlock large = NewDib({40, 40}), small = NewDib({10, 10});
    overlay.Attach(ImageControl(ObjectRef::New(kClassImageControl)));
    overlay.SetPicture(CreatePictureFromDibHandle(large.Handle()));
    MoveLayersInto(CreatePictureFromDibHandle(small.Handle()), overlay.GetPicture(), 20, 20);
    // The small layer covers 20 to 30 with its right edge exclusive, so x 30 already falls to the
    // large one and x 40 to none.
    EXPECT_EQ(overlay.HitTestItem({25, 25}), 2);
    EXPECT_EQ(overlay.HitTestItem({30, 25}), 1);
    EXPECT_EQ(overlay.HitTestItem({40, 25}), 0);
}

} // namespace
