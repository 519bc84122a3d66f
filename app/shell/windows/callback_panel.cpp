#include "app/shell/windows/callback_panel.h"

namespace {

struct CallbackPanel : ZelClass<CallbackPanel, kClassCallbackPanel, kClassContainer> {
    PanelCallback callback = nullptr;
    void* user = nullptr;

    Word Handle(const Call& call) {
        switch (call.message) {
        case kPanelSetCallback:
            callback = reinterpret_cast<PanelCallback>(static_cast<intptr_t>(call.a));
            user = call.b;
            break;
        case kPanelGetCallback:
            if (PanelCallback* place = call.a)
                *place = callback;
            if (void** place = call.b)
                *place = user;
            return 1;
        }
        return callback ? callback(call, user) : call.Base();
    }
};

} // namespace

void RegisterCallbackPanelClass() {
    CallbackPanel::Register(0);
}

void UnregisterCallbackPanelClass() {
    CallbackPanel::Unregister();
}
