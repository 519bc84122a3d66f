/*
 * Defines an element class that keeps a function and a pointer for it, and lets that function
 * answer its messages. Without a function it behaves as a plain container.
 */
#include "app/shell/windows/callback_panel.h"

namespace {

struct CallbackPanel : ZelClass<CallbackPanel, kClassCallbackPanel, kClassContainer> {
    PanelCallback callback = nullptr;
    void* user = nullptr;

    Word Handle(const Call& call) {
        switch (call.message) {
        case kPanelSetCallback:
            callback = call.A(kPanelSetCallback);
            user = call.B(kPanelSetCallback);
            break;
        // Answered here, so the callback never sees it. Either place may be null.
        case kPanelGetCallback:
            if (PanelCallback* place = call.A(kPanelGetCallback))
                *place = callback;
            if (void** place = call.B(kPanelGetCallback))
                *place = user;
            return 1;
        }
        // After a change, the new callback is already the one called.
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
