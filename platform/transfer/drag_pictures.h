// The picture that follows the pointer during a drag. It is the only one of an image list.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

class QImage;
using HIMAGELIST = struct PlatformImageList*;

// Other lists are left alone, with FALSE.
EXPORTED_C BOOL ImageList_Destroy(HIMAGELIST list);
EXPORTED_C BOOL ImageList_GetIconSize(HIMAGELIST list, int* width, int* height);

// ---- Private to the platform

HIMAGELIST NewDragPicture(QImage picture);
// A null picture for any other list.
QImage DragPictureIn(HIMAGELIST list);
