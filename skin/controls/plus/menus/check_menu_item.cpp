#include "skin/controls/plus/menus/check_menu_item.h"

Word CheckMenuItem::Handle(const Call& call) {
    switch (call.message) {
    case kLoadProperty:
        return call.A(kLoadProperty) == Tag("ckmu") ? Word(LoadLabel(call.B(kLoadProperty))) : call.Base();
    case kCheckItemGetLabelA:
        return Send(label_, kTextGetA, call.A(kCheckItemGetLabelA), call.B(kCheckItemGetLabelA));
    case kCheckItemSetLabelA:
        SetLabel(call.B(kCheckItemSetLabelA));
        return 1;
    }
    return call.Base();
}

int32_t CheckMenuItem::LoadLabel(ZelObject file) {
    int32_t id = -1;
    if (!Send(file, kFileReadInteger, 0, &id))
        return -1;
    label_ = ObjectRef::Keep(Send(file, kFileGetString, id));
    return id;
}

// In a new string: that of the layout file may be shown elsewhere too.
void CheckMenuItem::SetLabel(const char* text) {
    ObjectRef label = ObjectRef::New(kClassString);
    if (Send(label, kTextSetA, 0, text))
        label_ = std::move(label);
}
