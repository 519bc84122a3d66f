// The stitch of pictures that come without an order.
#include "stitch/calls/stitch_calls.h"
#include "stitch/order/layout_chooser.h"

#include <algorithm>
#include <cstring>

namespace {

// Compares the coarsest level first, so that pictures which differ there are told apart without
// the larger level. Where the coarsest is 2 or less, both rounds look at the same level.
bool AreCopies(StitchSession& session, ImageEntry& first, ImageEntry& second) {
    // A stitch gives up what lies between the coarsest level and the finest: it would be made again.
    for (const int level : {session.coarsestLevel, std::min(2, session.coarsestLevel)}) {
        LevelPicture a(session, first, level), b(session, second, level);
        // The sizes come first: only when they agree may as many bytes be read from both.
        if (a->Width() != b->Width() || a->Height() != b->Height() ||
            std::memcmp(a->Pixels(), b->Pixels(), a->PixelBytes()) != 0)
            return false;
    }
    return true;
}

} // namespace

void LeaveOutCopies(StitchSession& session) {
    ImageGrid& grid = session.grid;
    // From the last picture down, each is compared with those before it. The count is asked for
    // before every comparison, so two pictures are never compared, and a pair of copies stays a
    // pair.
    for (int i = grid.count - 1; i > 0; i--)
        for (int other = 0; other < i && grid.count > 2; other++)
            if (AreCopies(session, grid.entries[other], grid.entries[i])) {
                grid.Drop(i, other);
                break;
            }
}

int32_t MosAutoStyleStitch(StitchSession* stitch, COLORREF background, const ImageSize* sizes,
                           int32_t* columns, int32_t* rows, char16_t* paths, int32_t* layout, void** result,
                           RECT* crop, RECT** overlaps, int32_t* overlapCount, uint16_t*** seams,
                           int32_t* seamCount) {
    // Multiplied in 64 bits, so that a large grid can't overflow before it is refused; the count
    // below then fits an int.
    if (!stitch || !paths || !sizes || !columns || !rows || !result || *columns < 1 || *rows < 1 ||
        int64_t{*columns} * *rows > INT32_MAX / kPathUnits)
        return kStitchNoPicture;
    return Guarded([&] {
        const int count = *columns * *rows;
        stitch->background = background;
        stitch->LoadList(count, paths, sizes);
        stitch->files.MakeFolder();
        // Copies go before the layout is chosen, so that it is chosen for the pictures that stay.
        LeaveOutCopies(*stitch);
        ChooseAutoStyleLayout(*stitch);
        if (layout)
            *layout = stitch->grid.mode;
        StitchGrid(*stitch);
        GiveResults(*stitch, {result, overlaps, overlapCount, seams, seamCount, crop}, true);
        GiveOrder(*stitch, *columns, *rows, paths);
    });
}
