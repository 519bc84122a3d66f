// Functions bound to the named controls of a layout: the base of every window and every page.
#pragma once

#include "app/shell/windows/control.h"
#include "app/shell/windows/control_name.h"
#include "skin/engine/engine.h"

#include <functional>
#include <map>

// What they answer is the answer of the control's notification.
using BoundEventHandler = std::function<intptr_t(ZelObject control, Word param)>;
using BoundAnyEventHandler = std::function<intptr_t(ZelObject control, uint32_t code, Word param)>;

class CSkinEventTarget {
public:
    CSkinEventTarget() = default;
    CSkinEventTarget(const CSkinEventTarget&) = delete;
    CSkinEventTarget& operator=(const CSkinEventTarget&) = delete;
    virtual ~CSkinEventTarget();

    // Drops all bindings and keeps the root; unless that is null, BindDefaults follows.
    void AttachRoot(ZelObject root);
    ZelObject GetRootElement() const { return root_; }
    // Null when the layout has none of that name.
    ZelObject FindControl(ControlName name, bool recursive = true) const;
    template <uint32_t kind>
    ControlOf<kind> FindControl(ControlNameOf<kind> name) const {
        return ControlOf<kind>(FindControl(ControlName(name)));
    }

    // These answer false for a name that the layout lacks. A binding replaces the one of the same control and
    // code. A handler may close its window or bind anew.
    bool BindControlEventHandler(ControlName name, uint32_t code, BoundEventHandler handler);
    // For all codes that have no handler of their own.
    bool BindControlHandler(ControlName name, BoundAnyEventHandler handler);
    // For a handler that needs no parameter and answers 0.
    bool BindAction(ControlName name, uint32_t code, std::function<void()> action);
    bool BindClick(ControlName name, std::function<void()> action) {
        return BindAction(name, kNotifyClick, std::move(action));
    }

    static constexpr uint32_t kAnyCode = 0xFFFFFFFF;
    // For a control that is at hand, wherever it lies.
    bool AddBinding(ZelObject control, uint32_t code, BoundAnyEventHandler handler);

protected:
    virtual void BindDefaults() {}

private:
    struct Bindings {
        ObjectRef control;
        std::map<uint32_t, BoundAnyEventHandler> handlers;
    };

    static intptr_t ControlEventThunk(ZelObject control, uint32_t code, intptr_t param, intptr_t target);
    intptr_t DispatchControlEvent(ZelObject control, uint32_t code, Word param);
    void RemoveBindings();

    ObjectRef root_;
    std::map<ZelObject, Bindings> bindings_;
};
