// Private: how a file adds its classes to the module. It defines, beside them,
//
//     const ModuleClasses<PencilTool, AirbrushTool> classes;
//
// and they are registered by the module's first start and unregistered by its last stop.
#pragma once

#include "outside/zelbase/zelbase.h"

namespace tools {

class ClassFamily {
public:
    ClassFamily(const ClassFamily&) = delete;

    static void StartAll(intptr_t module) {
        for (const ClassFamily* family = first_; family; family = family->next_)
            family->start_(module);
    }
    static void StopAll() {
        for (const ClassFamily* family = first_; family; family = family->next_)
            family->stop_();
    }

protected:
    ClassFamily(void (*start)(intptr_t module), void (*stop)())
        : start_(start), stop_(stop), next_(std::exchange(first_, this)) {}

private:
    static inline constinit const ClassFamily* first_ = nullptr;

    void (*start_)(intptr_t module);
    void (*stop_)();
    const ClassFamily* next_;
};

template <class... Classes>
class ModuleClasses : ClassFamily {
public:
    ModuleClasses() : ClassFamily([](intptr_t module) { list_.Start(module); }, [] { list_.Stop(); }) {}

private:
    static inline constinit ClassList<Classes...> list_;
};

} // namespace tools
