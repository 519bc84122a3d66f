// For tests of speed: the control of viewpane/test_stage.h with a tool list.
#pragma once

#include "tools/tools.h"
#include "viewpane/test_stage.h"

// The picture records one step, and the control has a tool or operation of this class.
inline ZelObject StageWith(uint32_t toolClass, int64_t megapixels) {
    [[maybe_unused]] static const int isStarted = BrushworkInit();
    const ZelObject control = Stage::Showing(static_cast<int>(megapixels));
    ZelObject list = nullptr, picture = nullptr;
    Send(control, kImageControlGetToolList, 0, &list);
    if (!list)
        Send(control, kImageControlSetToolList, list = ObjectRef::New(kClassToolList).Release());
    if (!Send(list, kToolListFind, 0, toolClass))
        Send(ObjectRef::New(toolClass), kElementMove, list, kLastChild);
    Send(control, kImageControlGetPicture, 0, &picture);
    Send(picture, kPictureSetUndoCapacity, 1);
    Send(picture, kPictureSetRecordsUndo, 1);
    return control;
}
