/*
 * Collects the handles of a control's picture, judges whether a layer can be painted on, and
 * connects a filter's plain callbacks to the host.
 */
#include "tools/base/site.h"

namespace tools {

Site Site::OfControl(ZelObject control) {
    const ZelObject element = viewpane::PictureIn(control);
    return {control, Send(control, kImageControlGetView), element, Send(element, kPictureGetHandle)};
}

bool Site::CanPaintOn(ZelLayer* layer) const {
    const int32_t depth = DepthOf(layer);
    // The palette is the picture's, so it rules out 8-bit layers but not 24-bit ones.
    if ((depth == kPixel8 && !HasPalette()) || depth == kPixel24)
        return true;
    if (layer)
        NotifyHost(control, kNotifyPictureChanged, depth);
    return false;
}

ZelLayer* GetEditLayer(ZelObject operation) {
    const ZelObject list = Send(operation, kElementGetParent);
    return Zel0GetType(list) == kClassToolList ? Send(list, kToolListGetEditLayer) : nullptr;
}

FilterProgress* HostProgress::Range(int32_t start, int32_t end) {
    // The record points back to this object, which must stay in place while the filter runs.
    record_ = {start, end, this,
               [](int32_t percent, void* user) { static_cast<HostProgress*>(user)->Report(percent); },
               [](void* user) -> int32_t { return static_cast<HostProgress*>(user)->IsCancelled(); }};
    return &record_;
}

} // namespace tools
