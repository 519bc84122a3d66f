#include "app/shell/windows/event_target.h"

CSkinEventTarget::~CSkinEventTarget() {
    RemoveBindings();
}

void CSkinEventTarget::AttachRoot(ZelObject root) {
    RemoveBindings();
    root_ = ObjectRef::Keep(root);
    if (root)
        BindDefaults();
}

ZelObject CSkinEventTarget::FindControl(ControlName name, bool recursive) const {
    return name == "" ? nullptr : Send(root_, kContainerFind, recursive, name.Text());
}

bool CSkinEventTarget::BindControlEventHandler(ControlName name, uint32_t code, BoundEventHandler handler) {
    return AddBinding(FindControl(name), code,
                      [handler = std::move(handler)](ZelObject control, uint32_t, Word param) {
                          return handler(control, param);
                      });
}

bool CSkinEventTarget::BindControlHandler(ControlName name, BoundAnyEventHandler handler) {
    return AddBinding(FindControl(name), kAnyCode, std::move(handler));
}

bool CSkinEventTarget::BindAction(ControlName name, uint32_t code, std::function<void()> action) {
    return AddBinding(FindControl(name), code, [action = std::move(action)](ZelObject, uint32_t, Word) {
        action();
        return 0;
    });
}

bool CSkinEventTarget::AddBinding(ZelObject control, uint32_t code, BoundAnyEventHandler handler) {
    if (!control)
        return false;
    Bindings& bindings = bindings_[control];
    if (!bindings.control) {
        bindings.control = ObjectRef::Keep(control);
        Send(control, kElementSetHandler, &ControlEventThunk, Word(this));
    }
    bindings.handlers[code] = std::move(handler);
    return true;
}

intptr_t CSkinEventTarget::ControlEventThunk(ZelObject control, uint32_t code, intptr_t param,
                                             intptr_t target) {
    return reinterpret_cast<CSkinEventTarget*>(target)->DispatchControlEvent(control, code, param);
}

intptr_t CSkinEventTarget::DispatchControlEvent(ZelObject control, uint32_t code, Word param) {
    const auto bindings = bindings_.find(control);
    if (bindings == bindings_.end())
        return 0;
    const auto& handlers = bindings->second.handlers;
    const auto found = handlers.find(handlers.contains(code) ? code : kAnyCode);
    if (found == handlers.end())
        return 0;
    const BoundAnyEventHandler handler = found->second; // it may remove its own binding
    return handler(control, code, param);
}

void CSkinEventTarget::RemoveBindings() {
    for (const auto& [control, bindings] : std::exchange(bindings_, {}))
        Send(control, kElementSetHandler);
}
