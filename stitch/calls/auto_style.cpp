// The stitch of pictures that come without an order.
#include "stitch/calls/stitch_calls.h"
#include "stitch/order/layout_chooser.h"

int32_t MosAutoStyleStitch(StitchSession* stitch, COLORREF background, const ImageSize* sizes,
                           int32_t* columns, int32_t* rows, char16_t* paths, int32_t* layout, void** result,
                           RECT* crop, RECT** overlaps, int32_t* overlapCount, uint16_t*** seams,
                           int32_t* seamCount) {
    if (!stitch || !paths || !sizes || !columns || !rows || !result || *columns < 1 || *rows < 1 ||
        int64_t{*columns} * *rows > INT32_MAX / kPathUnits)
        return kStitchNoPicture;
    return Guarded([&] {
        const int count = *columns * *rows;
        stitch->background = background;
        stitch->grid.mode = kLayoutRow;
        stitch->LoadList(count, paths, sizes);
        stitch->files.MakeFolder();
        ChooseAutoStyleLayout(*stitch, count, count);
        if (layout)
            *layout = stitch->grid.mode;
        StitchGrid(*stitch);
        stitch->isLayoutFound = true;
        GiveResults(*stitch, {result, overlaps, overlapCount, seams, seamCount, crop}, true);
        stitch->ReleaseDropped(stitch->grid.mode == kLayoutColumn ? 1 : count,
                               stitch->grid.mode == kLayoutColumn ? count : 1);
        *columns = stitch->grid.columns;
        *rows = stitch->grid.rows;
        WritePaths(*stitch, paths);
    });
}
