/*
 * Hands out made-up handles for drag pictures and finds the pictures again by them in a map, where
 * each stays until ImageList_Destroy removes it.
 */
#include "platform/transfer/drag_pictures.h"

#include <QImage>

#include <map>

namespace {

constexpr uintptr_t kFirstList = 0x100; // above the shell's list

// They belong to the thread of the desktop.
std::map<HIMAGELIST, QImage> pictures;
uintptr_t nextList = kFirstList;

} // namespace

// Numbers count up from 0x100 and are not used again, so the handle of a destroyed picture can't
// lead to a newer one.
HIMAGELIST NewDragPicture(QImage picture) {
    const auto list = reinterpret_cast<HIMAGELIST>(nextList++);
    pictures[list] = std::move(picture);
    return list;
}

QImage DragPictureIn(HIMAGELIST list) {
    const auto found = pictures.find(list);
    return found == pictures.end() ? QImage() : found->second;
}

BOOL ImageList_Destroy(HIMAGELIST list) {
    return pictures.erase(list) > 0;
}

BOOL ImageList_GetIconSize(HIMAGELIST list, int* width, int* height) {
    const QImage picture = DragPictureIn(list);
    // An unknown list ends here too, and both sizes stay untouched.
    if (picture.isNull() || !width || !height)
        return FALSE;
    *width = picture.width();
    *height = picture.height();
    return TRUE;
}
